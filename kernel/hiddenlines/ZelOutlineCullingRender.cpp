#include "kernel/hiddenlines/ZelOutlineCullingRender.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/hiddenlines/ZelOutlineBuilder.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

// --- Faces are given without the view of faces, too, for renders that make something else of them ---

void ZelOutlineCullingRender::Draw3DFace(Zel3DFaceGP& face)
{
    if (ViewMode(ZelViewFaces)) ZelCullingRender::Draw3DFace(face);
}
void ZelOutlineCullingRender::Draw3DPlanarFace(Zel3DPlanarFaceGP& face)
{
    if (ViewMode(ZelViewFaces)) ZelCullingRender::Draw3DPlanarFace(face);
}
void ZelOutlineCullingRender::Draw3DCylinder(Zel3DCylinderGP& cylinder, int)
{
    if (ViewMode(ZelViewFaces)) ZelCullingRender::Draw3DCylinder(cylinder, 0);
}
void ZelOutlineCullingRender::Draw3DCurvedPipe(Zel3DCurvedPipeGP& pipe)
{
    if (ViewMode(ZelViewFaces)) ZelCullingRender::Draw3DCurvedPipe(pipe);
}

// A rep reports itself once more for its hidden edges.
void ZelOutlineCullingRender::AddInstance(ZelRep* rep)
{
    const auto* viewpoint = static_cast<Zel3DViewpoint*>(Get3DViewpoint());
    if (!rep || !rep->IsA3DRep() || !viewpoint || !m_displayList || !ViewMode(ZelViewOutlines)) return;
    const ZelOutlineBuilder* const builder = static_cast<Zel3DRep*>(rep)->GetOutlineBuilder();
    if (!builder) return;
    const ZelOutlineBuilder::Outline outline = builder->ComputeOutlines(ZelOutlineBuilder::Eye(*viewpoint));
    if (outline.GetCount() == 0) return;
    auto* const line = new Zel3DLineGP(outline.points.data(), 2 * outline.GetCount(), 1, ZelLineSegments);
    m_displayList->Adopt(line);
    Draw3DLine(*line);
}

int ZelHRDCullingRender::IsDrawable(const ZelGraphicAttributeSet& set)
{
    if (set.GetGeometryKind() >= ZelKindSkin && set.IsTransparent() && !ZelGetOpaqueFaces()) return 0;
    SetCurrentAttribute(set);
    return 1;
}
