#include "kernel/hiddenlines/ZelOutlineCullingRender.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/vertexbuffers/ZelOutlineBuilder.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

using namespace zel;

void ZelOutlineCullingRender::SetPolygonMode(int mode)
{
    m_asLines = mode != 0;
    ZelCullingRender::SetPolygonMode(mode);
}

// Faces are given without the view of faces, too, for renders that make something else of them.
void ZelOutlineCullingRender::RecordSurface(Zel3DBoundingGP& surface, const void* element, DisplayListOpcode opcode)
{
    if (m_asLines || ViewMode(ZelViewFaces)) ZelCullingRender::RecordSurface(surface, element, opcode);
}

std::shared_ptr<Zel3DLineGP> ZelOutlineCullingRender::GetOutline(ZelRep& rep, ZelRender& render, bool alsoEdges)
{
    const auto* const viewpoint = static_cast<Zel3DViewpoint*>(render.Get3DViewpoint());
    const ZelOutlineBuilder* const builder =
        viewpoint && rep.IsA3DRep() ? static_cast<Zel3DRep&>(rep).GetOutlineBuilder() : nullptr;
    return builder ? builder->GetLine(ZelOutlineBuilder::Eye(*viewpoint), alsoEdges) : nullptr;
}

// A rep reports itself once more for its hidden edges. Dashes of two lines in one place would fill each other's gaps.
void ZelOutlineCullingRender::AddInstance(ZelRep* rep)
{
    if (!rep || !m_displayList || !ViewMode(ZelViewOutlines)) return;
    if (const std::shared_ptr<Zel3DLineGP> outline = GetOutline(*rep, *this, !ViewMode(ZelViewEdges))) {
        m_displayList->Share(outline);
        Draw3DLine(*outline);
    }
}

int ZelHRDCullingRender::IsDrawable(const ZelGraphicAttributeSet& set)
{
    if (set.GetGeometryKind() >= ZelKindSkin && set.IsTransparent() && !ZelGetOpaqueFaces()) return 0;
    SetCurrentAttribute(set);
    return 1;
}

bool ZelHRDCullingRender::IsInHighlight() const
{
    const bool isSurface = m_currentAttribute.GetGeometryKind() >= ZelKindSkin && !AreFacesLines();
    return isSurface && (m_list == ZelVizElementTypes::HighlightPath || m_list == ZelVizElementTypes::Highlight);
}

void ZelHRDCullingRender::RecordSurface(Zel3DBoundingGP& surface, const void* element, DisplayListOpcode opcode)
{
    if (!IsInHighlight()) ZelOutlineCullingRender::RecordSurface(surface, element, opcode);
}

// What it reflects is drawn when all surfaces have been.
void ZelHRDCullingRender::Draw3DMirror(Zel3DMirrorGP& mirror)
{
    if (IsInHighlight()) return;
    ZelOutlineCullingRender::Draw3DMirror(mirror);
    if (!m_displayList || !OnlyHidesLines()) return;
    const AmongLines scope(*this, Lines);
    ZelOutlineCullingRender::Draw3DMirror(mirror);
}
