#include "kernel/render/Zel3DBoundingElementRender.h"

#include "kernel/reps/Zel3DRep.h"

#include <utility>

int Zel3DBoundingElementRender::FilterRepresentation(ZelRep& rep)
{
    m_isFiltered = ZelCullingRender::FilterRepresentation(rep);
    return m_isFiltered;
}

// Assemblies outside the box belong to those around them, too, but for what filters leave out.
int Zel3DBoundingElementRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere,
                                           const ZelRep& rep, ZelGraphicMaterial* material)
{
    return ZelCullingRender::IsDrawable(set, sphere, rep, material) ||
           (!TreatsAllAlike() && const_cast<ZelRep&>(rep).GetChildren());
}

int Zel3DBoundingElementRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    m_isFiltered = false;
    const int answer = ZelCullingRender::DrawRepresentation(rep, inside, cookie);
    m_walked.push_back({std::exchange(m_isSeen, false), m_isFiltered, {}});
    return answer;
}

int Zel3DBoundingElementRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    Walked own = m_walked.back();
    m_walked.pop_back();
    if (!own.isFiltered && rep.IsA3DRep()) own.shown = InScene(static_cast<Zel3DRep&>(rep).GetBoundingElement());
    if (!m_walked.empty()) {
        m_walked.back().shown += own.shown;
        m_walked.back().isFiltered |= own.isFiltered;
    }
    if (m_walked.empty() || rep.GetChildren()) { // else the assembly around it counts as a whole
        if (m_isSeen) m_sphere += own.shown;
        m_isSeen = false;
    }
    m_isSeen |= own.isSeenAround;
    return ZelCullingRender::EndDrawRepresentation(rep, cookie);
}
