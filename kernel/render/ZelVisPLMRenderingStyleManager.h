#pragma once

#include "kernel/render/ZelVisPLMRenderingStyleData.h"

#include <memory>

// The rendering styles of the process: four sets, from which viewpoints choose one and reps a style in each. It exists
// while somebody uses it. Culling threads take and read styles; sets are changed between frames only.
class ZelVisPLMRenderingStyleManager {
public:
    static constexpr unsigned int SetCount = 4;

    static ZelVisPLMRenderingStyleManager* GetManager(); // one more use, which Destroy gives back
    static void Destroy();

    void SetRenderingStyles(unsigned int set, ZelVisPLMRenderingStyleData* styles, unsigned int count); // adopts new[]
    void ResetRenderingStyles(unsigned int set);
    void ModifyRenderingStyle(unsigned int set, unsigned int id, const ZelVisPLMRenderingStyleData& style);
    // Null for one that isn't there. It stands as long as the caller's use of this object.
    ZelVisPLMRenderingStyleData* GetRenderingStyle(unsigned int set, unsigned int id) const;

private:
    ZelVisPLMRenderingStyleManager() = default;

    struct Set {
        std::unique_ptr<ZelVisPLMRenderingStyleData[]> styles;
        unsigned int count = 0;
    };
    Set m_sets[SetCount];
};
