#pragma once

class ZelRender;
class ZelRep;

namespace zel {
// Reps that don't keep their attributes are marks. A view that leaves out all others shows them, also along a path.
class MarkScope {
public:
    MarkScope(ZelRender& render, const ZelRep& rep);
    ~MarkScope();
    MarkScope(const MarkScope&) = delete;
    MarkScope& operator=(const MarkScope&) = delete;

private:
    ZelRender& m_render;
    const bool m_isMark;
};
}
