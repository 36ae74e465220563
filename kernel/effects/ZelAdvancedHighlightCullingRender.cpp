#include "kernel/effects/ZelAdvancedHighlightCullingRender.h"

#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelInheritance.h"

namespace {
void MakePlain(ZelGraphicAttributeSet& set)
{
    set.SetColor(ZelColorGreen);
    set.SetHighlightMode(0);
    set.SetLowlightMode(0);
    set.SetTransparentMode(0);
}
}

void ZelAdvancedHighlightCullingRender::SetCurrentAttribute(const ZelGraphicAttributeSet& set)
{
    ZelGraphicAttributeSet plain = set;
    MakePlain(plain);
    ZelCullingRender::SetCurrentAttribute(plain);
}

// A rep that forces its highlight on what lies below it forces the plain colour instead.
void ZelAdvancedHighlightCullingRender::InheritAttributes(ZelGraphicAttributeSet* set, int mode)
{
    if (!set) return;
    ZelGraphicAttributeSet plain = *set;
    auto bits = unsigned(mode) & ~(ZelInheritSeparateColor | ZelEndSeparateColor);
    MakePlain(plain);
    if (bits & ZelInheritHighlight)
        bits = (bits & ~ZelInheritHighlight) | ZelInheritColor | ZelInheritTransparency;
    else if (bits & ZelEndHighlight)
        bits = (bits & ~ZelEndHighlight) | ZelEndColor | ZelEndTransparency;
    ZelCullingRender::InheritAttributes(&plain, int(bits));
}

void ZelAdvancedHighlightCullingRender::InheritElementType(int type, int mode)
{
    using namespace ZelVizElementTypes;
    ZelCullingRender::InheritElementType(type == TransparentFaces ? int(OpenFaces) : type, mode);
}
