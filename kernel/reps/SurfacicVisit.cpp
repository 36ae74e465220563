#include "kernel/reps/SurfacicVisit.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "platform/commands/ZelRecord.h"

#include <algorithm>
#include <limits>

using namespace zel;

int GetReplayedLevel()
{
    static const int level = [] {
        const ZelRecord* record = ZelRecord::GetMain();
        if (!record || !record->IsReplay()) return std::numeric_limits<int>::max();
        int recorded = 0;
        record->GetSoftwareRecordLevel("UQDRecordLevel", &recorded);
        return recorded;
    }();
    return level;
}

SurfacicVisit::SurfacicVisit(ZelSurfacicRep& rep, ZelRender& render)
    : RepDrawing(render), m_rep(rep), m_geometry(rep.m_geometry)
{
}

ZelMutex& SurfacicVisit::GetLock() const { return RepDrawing::GetLock(m_rep); }

bool SurfacicVisit::IsShaded() const { return Shows(ZelViewFaces) && !Shows(ZelViewAnyHiddenLine); }

ZelGraphicAttributeSet SurfacicVisit::GetEdgeAttributes() const
{
    if (!m_geometry.edges.empty()) return m_geometry.edgesAttribute;
    ZelGraphicAttributeSet attributes;
    attributes.SetColor(ZelColorBlack);
    attributes.SetThickness(2);
    attributes.SetGeometryKind(ZelKindEdge);
    return attributes;
}

// Outlines look like the rep's edges, or else like its lines.
ZelGraphicAttributeSet SurfacicVisit::GetOutlineAttributes(const ZelGraphicAttributeSet& edges)
{
    const ZelGeomGPSet* lines = m_geometry.edges.empty() ? FindLineSet() : nullptr;
    return lines ? m_rep.GeomDrawingEdgeAttribute(m_render, lines->GetType(), &m_dominant) : edges;
}

void SurfacicVisit::GiveDominantColor(ZelGraphicAttributeSet& edges)
{
    if (!edges.IsBlack()) return;
    if (!m_dominant) m_dominant = m_rep.DominantAttribute();
    if (m_dominant) edges.SetColorOf(*m_dominant);
}

ZelGraphicAttributeSet SurfacicVisit::GetHidden(const ZelGraphicAttributeSet& set) const
{
    ZelGraphicAttributeSet hidden = GetDotted(set);
    if (GetReplayedLevel() >= 14) hidden.SetGeometryKind(ZelKindNone);
    return hidden;
}

void SurfacicVisit::DropOutdatedCopies() { m_rep.DropOutdatedCopies(); }
void SurfacicVisit::MarkCopied() { m_rep.MarkCopied(); }

ZelGeomGPSet* SurfacicVisit::FindLineSet() const
{
    ZelGeomGPSet* set = m_geometry.gpSets.get();
    while (set && set->GetType() <= ZelGeomSmoothEdges && set->GetCount() == 0) set = set->GetNext();
    return set && set->GetType() <= ZelGeomSmoothEdges ? set : nullptr;
}

bool SurfacicVisit::HasLines() const { return !m_geometry.edges.empty() || FindLineSet(); }

bool SurfacicVisit::IsSeenThrough()
{
    return m_rep.IsPartlyTransparent() && !(Shows(ZelViewHiddenLineCulling) && ZelGetOpaqueFaces());
}

int SurfacicVisit::ChooseLevelOfDetail() const
{
    constexpr int maxLevels = 8; // with more of them the full geometry is always drawn
    const int count = m_rep.NumberOfLODs();
    if (count < 1 || count > maxLevels) return 0;
    float sags[maxLevels + 1] = {m_rep.GetGeomSag()};
    for (int i = 0; i < count; ++i) sags[i + 1] = m_rep.LODSag(i);
    return std::clamp(m_render.Get3DLODNumber(m_rep.GetBoundingElement(), count + 1, sags), 0, count);
}
