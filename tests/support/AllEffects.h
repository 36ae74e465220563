#pragma once

#include "kernel/frames/ZelPassContainer.h"
#include "kernel/passes/ZelPassAdvancedEffetOnMirroring.h"
#include "kernel/passes/ZelPassGlowing.h"
#include "kernel/passes/ZelPassHighlight.h"
#include "kernel/passes/ZelPassSSAO.h"
#include "kernel/passes/ZelSupportAlgoFactory.h"
#include "kernel/supports/ZelSupport.h"

// Frames with all effects that an application can add.
class AllEffects : public ZelSupportAlgoFactory {
    void AddEffects(ZelSupport& support, ZelPassContainer& drawing) override
    {
        if (support.GetMirroring())
            drawing.AddChildPass(new ZelPassAdvancedEffetOnMirroring("AdvancedMirroring", &support, "Mirrors"));
        if (support.IsAdvancedHighlightActivated()) drawing.AddChildPass(new ZelPassHighlight(&support, "Outlines"));
        if (support.IsSSAOActivated()) drawing.AddChildPass(new ZelPassSSAO(&support, "Occlusion"));
        if (support.IsGlowingActivated()) drawing.AddChildPass(new ZelPassGlowing(&support, "Glow"));
    }
};
