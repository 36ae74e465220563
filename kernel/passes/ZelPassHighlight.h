#pragma once

#include "kernel/passes/ZelPassAdvancedEffetOnTexture.h"

class l_ZelVisAdvancedHighlight;

// Draws the highlighted reps alone for the outlines of the advanced highlight, and grows a halo around them.
class ZelPassHighlight : public ZelPassAdvancedEffetOnTexture {
    ZEL_CLASS(ZelPassHighlight, ZelPassAdvancedEffetOnTexture)
    ZelPassHighlight(ZelSupport* support, const char* name);
    // Whether the frame shows these outlines in place of the highlight's colour.
    static bool ReplacesColor(const ZelFrameData& frame);

protected:
    void Execute(ZelFrameData* frame) override;

private:
    static list<ZelViewpoint> ShowHighlighted(ZelFrameData& frame); // each with a reference
    void DrawOutlines(ZelFrameData& frame, l_ZelVisAdvancedHighlight& highlight, list<ZelViewpoint>& viewpoints);
    void Draw(list<ZelViewpoint>& viewpoints);
};
