#pragma once

#include "kernel/render/ZelCullingRender.h"

// Records everything in one plain opaque colour, whatever the reps look like.
class ZelAdvancedHighlightCullingRender : public ZelCullingRender {
    ZEL_CLASS(ZelAdvancedHighlightCullingRender, ZelCullingRender)
    using ZelCullingRender::ZelCullingRender;

    using ZelCullingRender::SetCurrentAttribute;
    void SetCurrentAttribute(const ZelGraphicAttributeSet& set) override;
    void InheritAttributes(ZelGraphicAttributeSet* set, int mode) override;
    void InheritElementType(int type, int mode) override;
    int IsSeen(const float*, const float*) override { return 1; }
};
