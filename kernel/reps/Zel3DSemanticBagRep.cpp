#include "kernel/reps/Zel3DSemanticBagRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRender.h"

#include <utility>

bool Zel3DSemanticBagRep::IsLeftOut(ZelRender& render) const
{
    return m_type == 3 && render.ViewMode(ZelViewContextFilter2);
}

void Zel3DSemanticBagRep::SetType(unsigned char type)
{
    Changed();
    if (std::exchange(m_type, type) != type) CoverChanged();
}

void Zel3DSemanticBagRep::DrawShading(ZelRender& render, int inside)
{
    if (!IsLeftOut(render)) Zel3DBagRep::DrawShading(render, inside);
}

void Zel3DSemanticBagRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (!IsLeftOut(render)) Zel3DBagRep::DrawPath(render, inside, path);
}

int ZelVisSetSemanticFilter(ZelRep* root, unsigned char type, unsigned int filtered)
{
    if (!root) return 0;
    if (root->IsAKindOf(Zel3DSemanticBagRep::MetaObject()) &&
        static_cast<Zel3DSemanticBagRep*>(root)->GetType() == type)
        root->SetFiltered(int(filtered));
    const list<ZelRep>* children = root->GetChildren();
    for (int i = 0; children && i < children->Count(); ++i) ZelVisSetSemanticFilter((*children)[i], type, filtered);
    return 0;
}
