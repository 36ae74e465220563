#pragma once

#include "platform/framework/ZelColl.h"

class ZelVisInfiniteEnvironment;

// The environments that come with the system.
class ZelVisInfiniteEnvironmentFactory {
public:
    static ZelVisInfiniteEnvironment* Create(const ZelString& name); // for the caller; null for other names
    // The names of a family, for lists to choose from: "Morva", "VodizAvar", "ZurodEzir", "Visu", "VisuV1", "VisuV2",
    // "RezozAvurov" or "All"; other names give what most users need. "None" among them stands for no environment.
    static const ZelListValZelString& GetPredefinedList(const ZelString& family);
};
