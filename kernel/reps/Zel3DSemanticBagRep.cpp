#include "kernel/reps/Zel3DSemanticBagRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRender.h"

bool Zel3DSemanticBagRep::IsLeftOut(ZelRender& render) const
{
    return m_type == 3 && render.ViewMode(ZelViewContextFilter2);
}

void Zel3DSemanticBagRep::DrawShading(ZelRender& render, int inside)
{
    if (!IsLeftOut(render)) Zel3DBagRep::DrawShading(render, inside);
}

void Zel3DSemanticBagRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (!IsLeftOut(render)) Zel3DBagRep::DrawPath(render, inside, path);
}
