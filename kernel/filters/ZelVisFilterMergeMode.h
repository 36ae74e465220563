#pragma once

#include <cstdint>

// How a layer filter joins those pushed before it. The last two also remember what it was made with.
enum ZelVisFilterMergeMode : int32_t {
    ZelVisFilterReplace = 0,
    ZelVisFilterUnite = 1,
    ZelVisFilterUniteUpdated = 2,  // an update replaces the table
    ZelVisFilterReplaceUpdated = 3 // an update hides more than the first table does
};
