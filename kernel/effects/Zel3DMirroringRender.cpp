#include "kernel/effects/Zel3DMirroringRender.h"

#include "kernel/effects/Zel3DMirrorData.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"

Zel3DMirroringRender::Zel3DMirroringRender(const ZelSupport& support, std::vector<ZelRef<Zel3DMirrorData>>& mirrors,
                                           Zel3DBagRep& lights)
    : ZelRepRender(support), m_mirrors(mirrors), m_lights(lights), m_path(ZelRef<ZelRepPath>::Take(new ZelRepPath))
{
}

int Zel3DMirroringRender::IsDrawable(const ZelGraphicAttributeSet&, const Zel3DBoundingSphere& sphere, const ZelRep&,
                                     ZelGraphicMaterial*)
{
    return sphere.GetState() != ZelBoundingElement::Empty;
}

int Zel3DMirroringRender::FilterRepresentation(ZelRep& rep)
{
    if (ZelRepRender::FilterRepresentation(rep)) return 1;
    if (!m_reps.empty()) m_path->AddRep(&rep, 1);
    m_reps.push_back(&rep);
    return 0;
}

int Zel3DMirroringRender::EndFilterRepresentation(ZelRep& rep)
{
    if (!m_reps.empty()) m_reps.pop_back();
    if (!m_reps.empty()) m_path->RemoveRep(&rep);
    return ZelRepRender::EndFilterRepresentation(rep);
}

ZelRender* Zel3DMirroringRender::PushMatrix(Zel4x4Matrix& matrix)
{
    m_matrices.push_back(m_matrices.empty() ? matrix : matrix * m_matrices.back());
    return this;
}

void Zel3DMirroringRender::PopMatrix(ZelRender*)
{
    if (!m_matrices.empty()) m_matrices.pop_back();
}

// A mirror draws its surface itself: it is the rep entered last.
void Zel3DMirroringRender::Draw3DMirror(Zel3DMirrorGP&)
{
    ZelRep* const rep = m_reps.empty() ? nullptr : m_reps.back();
    if (!rep || !rep->IsAKindOf(Zel3DMirrorRep::MetaObject())) return;
    m_mirrors.push_back(ZelRef<Zel3DMirrorData>::Take(Zel3DMirrorData::Create(
        static_cast<Zel3DMirrorRep*>(rep), m_path.Get(), m_matrices.empty() ? nullptr : &m_matrices.back())));
}

void Zel3DMirroringRender::DrawLightSource(Zel3DLightSourceGP&)
{
    if (m_path->Size() == 0) return;
    const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath(*m_path));
    auto* const light = new ZelVizBasePathElementRep(path.Get(), 0);
    Zel3DBoundingSphere everywhere; // it has no extent of its own, and would be culled
    everywhere.SetState(ZelBoundingElement::Unbounded);
    light->SetBoundingElement(everywhere);
    m_lights.AddChild(*light);
}
