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

int ZelOutlineCullingRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    m_rep = &rep;
    m_eyeGiven = m_repeats = false;
    return ZelCullingRender::DrawRepresentation(rep, inside, cookie);
}

int ZelOutlineCullingRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    const int result = ZelCullingRender::EndDrawRepresentation(rep, cookie);
    m_rep = nullptr;
    return result;
}

ZelOutlineBuilder* ZelOutlineCullingRender::GetBuilder()
{
    ZelOutlineBuilder* builder =
        m_rep && m_rep->IsA3DRep() ? static_cast<Zel3DRep*>(m_rep)->GetOutlineBuilder() : nullptr;
    if (builder) builder->SetToleranceScale(m_toleranceScale);
    return builder;
}

bool ZelOutlineCullingRender::AddMesh(Zel3DBoundingGP& gp)
{
    ZelOutlineBuilder* builder = ViewMode(ZelViewOutlines) ? GetBuilder() : nullptr;
    if (builder) {
        const auto* viewpoint = m_eyeGiven ? nullptr : static_cast<Zel3DViewpoint*>(Get3DViewpoint());
        if (viewpoint) {
            builder->SetEye(viewpoint->GetOrigin(), viewpoint->GetSightDirection(), viewpoint->IsPerspective());
            m_eyeGiven = true;
        }
        builder->AddTesselation(gp);
    }
    return ViewMode(ZelViewFaces) != 0;
}

void ZelOutlineCullingRender::Draw3DFace(Zel3DFaceGP& face)
{
    if (AddMesh(face)) ZelCullingRender::Draw3DFace(face);
}
void ZelOutlineCullingRender::Draw3DPlanarFace(Zel3DPlanarFaceGP& face)
{
    if (AddMesh(face)) ZelCullingRender::Draw3DPlanarFace(face);
}
void ZelOutlineCullingRender::Draw3DCylinder(Zel3DCylinderGP& cylinder, int)
{
    if (AddMesh(cylinder)) ZelCullingRender::Draw3DCylinder(cylinder, 0);
}
void ZelOutlineCullingRender::Draw3DCurvedPipe(Zel3DCurvedPipeGP& pipe)
{
    if (AddMesh(pipe)) ZelCullingRender::Draw3DCurvedPipe(pipe);
}

void ZelOutlineCullingRender::AddInstance(ZelRep* rep)
{
    ZelOutlineBuilder* builder = rep == m_rep ? GetBuilder() : nullptr;
    if (!builder || !m_displayList) return;
    if (!m_repeats) builder->ComputeOutlines();
    if (ViewMode(ZelViewHiddenEdges)) m_repeats = !m_repeats;
    if (const int count = builder->GetOutlineCount()) {
        auto* line = new Zel3DLineGP(builder->GetOutlines(), 2 * count, 1, 0);
        m_displayList->Adopt(line);
        Draw3DLine(*line);
    }
    if (!m_repeats) builder->ClearOutlines();
}

int ZelHRDCullingRender::IsDrawable(const ZelGraphicAttributeSet& set)
{
    if (set.GetGeometryKind() >= ZelKindSkin && set.IsTransparent() && !ZelGetOpaqueFaces()) return 0;
    SetCurrentAttribute(set);
    return 1;
}
