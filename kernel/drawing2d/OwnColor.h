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

// The paper of a black-and-white image: what is lit up or dimmed is the drawing on it.
template<class Draw> void DrawPaper(ZelRender& render, int white, const Draw& draw)
{
    ZelGraphicAttributeSet own = render.GetCurrentAttribute();
    own.SetTrueColor(uint32_t(white));
    DrawInOwnColor(render, own, [&] {
        render.SetForegroundRGBA(white); // renders hear of their attributes alone, not of what came past them
        draw();
    });
}
