#include "kernel/reps/Zel3DLodRep.h"

#include "kernel/render/ZelRender.h"
#include "kernel/reps/BothSpacesScope.h"

#include <algorithm>

Zel3DLodRep::~Zel3DLodRep()
{
    while (!m_reps.empty()) End(*m_reps.back());
}

// As children of bags, those that others show go on. Some end by themselves with their last parent.
void Zel3DLodRep::End(Zel3DRep& rep)
{
    Zel3DLodRep::ForgetChild(rep);
    if (rep.GetNbParents() > 1) return rep.RemoveParent(*this);
    rep.ZelRep::RemoveParent(*this);
    rep.Destroy();
}

int Zel3DLodRep::AddLod(Zel3DRep* rep, float sag)
{
    if (!rep) return -1;
    m_sags.resize(m_reps.size()); // one may be left from a time when memory was short
    m_sags.push_back(sag);
    m_reps.reserve(m_reps.size() + 1);
    // The last that needs memory: both know each other, or neither does. Other reps of levels may share it by
    // thousands.
    if (std::ranges::find(m_reps, rep) == m_reps.end()) rep->AddNewParent(*this);
    m_reps.push_back(rep);
    SetBoundingElement(m_reps.front()->GetBoundingElement());
    return GetNumberOfLods() - 1;
}

void Zel3DLodRep::ReplaceLod(const ZelRep& old, Zel3DRep& rep)
{
    std::replace(m_reps.begin(), m_reps.end(), const_cast<Zel3DRep*>(static_cast<const Zel3DRep*>(&old)), &rep);
    Changed();
    CoverChanged();
}

void Zel3DLodRep::SuppressLod(int index)
{
    if (GetNumberOfLods() == 1) index = 0;
    if (index >= 0 && index < GetNumberOfLods()) End(*m_reps[size_t(index)]);
}

void Zel3DLodRep::ForgetChild(ZelRep& child)
{
    for (size_t i = m_reps.size(); i-- > 0;)
        if (m_reps[i] == &child) {
            m_reps.erase(m_reps.begin() + ptrdiff_t(i));
            m_sags.erase(m_sags.begin() + ptrdiff_t(i));
        }
    if (m_reps.empty()) ResetBoundingElement();
    Changed();
    CoverChanged();
}

void Zel3DLodRep::ComputeBoundingElement(int)
{
    if (!m_reps.empty()) m_bounds = m_reps.front()->GetBoundingElement();
    m_bounds.SetInvalid(0);
}

template<class Visit> void Zel3DLodRep::DrawLevel(ZelRender& render, Visit visit)
{
    const int level = render.Get3DLODNumber(GetBoundingElement(), GetNumberOfLods(), m_sags.data());
    render.PushReference();
    visit(*m_reps[size_t(std::clamp(level, 0, GetNumberOfLods() - 1))]);
    render.PopReference();
}

void Zel3DLodRep::DrawShading(ZelRender& render, int inside)
{
    if (m_reps.empty() || !OkToDraw(render, inside)) return;
    DrawLevel(render, [&](Zel3DRep& rep) { rep.Draw(render, inside); });
}

void Zel3DLodRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (m_reps.empty() || !IsVisitedBy(render) || render.FilterRepresentation(*this)) return;
    const zel::BothSpacesScope both(render, !render.IsShowSpace() && IsHidden());
    DrawLevel(render, [&](Zel3DRep& rep) { rep.DrawPath(render, inside, path); });
    render.EndFilterRepresentation(*this);
}
