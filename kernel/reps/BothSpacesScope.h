#pragma once

#include "kernel/render/ZelRender.h"

namespace zel {
// A hidden rep in a no-show walk: everything below it counts as hidden, whatever its own state.
class BothSpacesScope {
public:
    BothSpacesScope(ZelRender& render, bool force) : m_render(render), m_forced(force && !render.DrawsBothSpaces())
    {
        if (m_forced) m_render.SetDrawBothSpaces(1);
    }
    ~BothSpacesScope()
    {
        if (m_forced) m_render.SetDrawBothSpaces(0);
    }

private:
    ZelRender& m_render;
    const bool m_forced;
};
}
