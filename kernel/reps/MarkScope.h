#pragma once

#include "kernel/core/ZelInheritance.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/supports/ZelSupport.h"

// Reps that don't keep their attributes are marks. A view that leaves out all others shows them, also along a path.
class MarkScope {
public:
    MarkScope(ZelRender& render, const ZelRep& rep)
        : m_render(render),
          m_isMark(!rep.KeepsAttributes() && render.GetSupport() && render.GetSupport()->GetAttributeResetMode() != 0)
    {
        if (m_isMark) Inherit(ZelEndSuppression);
    }
    ~MarkScope()
    {
        if (m_isMark) Inherit(ZelInheritSuppression);
    }
    MarkScope(const MarkScope&) = delete;
    MarkScope& operator=(const MarkScope&) = delete;

private:
    void Inherit(ZelInheritanceBit bit)
    {
        ZelGraphicAttributeSet defaults;
        m_render.InheritAttributes(&defaults, int(bit));
    }
    ZelRender& m_render;
    const bool m_isMark;
};
