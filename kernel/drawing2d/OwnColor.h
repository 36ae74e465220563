#pragma once

#include "kernel/core/ZelInheritance.h"
#include "kernel/render/ZelRender.h"

// Draws something in its own colours, whatever colour is forced from above and however its rep stands out, and gives
// the render back as it was.
template<class Draw> void DrawInOwnColor(ZelRender& render, const ZelGraphicAttributeSet& own, const Draw& draw)
{
    ZelGraphicAttributeSet saved = render.GetCurrentAttribute(), set = own;
    set.SetHighlightMode(0);
    set.SetLowlightMode(0);
    render.InheritAttributes(&set, ZelInheritOwnColor);
    draw();
    render.InheritAttributes(&saved, int(ZelEndOwnColor));
    render.SetCurrentAttribute(saved);
}
