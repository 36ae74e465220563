#pragma once

#include "kernel/core/ZelInheritance.h"

class ZelRender;
class ZelRep;

// Reps that don't keep their attributes are marks. A view that leaves out all others shows them, also along a path.
class MarkScope {
public:
    MarkScope(ZelRender& render, const ZelRep& rep);
    ~MarkScope()
    {
        if (m_isMark) Inherit(ZelInheritSuppression);
    }
    MarkScope(const MarkScope&) = delete;
    MarkScope& operator=(const MarkScope&) = delete;

private:
    void Inherit(ZelInheritanceBit bit);

    ZelRender& m_render;
    const bool m_isMark;
};
