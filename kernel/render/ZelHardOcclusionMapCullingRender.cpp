#include "kernel/render/ZelHardOcclusionMapCullingRender.h"

#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"

using namespace ZelVizElementTypes;
using Opcode = ZelDisplayListOpcode;

ZelHardOcclusionMapCullingRender::ZelHardOcclusionMapCullingRender(const ZelSupport& support)
    : ZelCullingRender(support)
{
    DisableLineicElements();
    DisableMarkerElements();
    DisableDynamicElements();
}

void ZelHardOcclusionMapCullingRender::RecordSolid(const void* element, Opcode opcode)
{
    if (Records(Nothing) && m_list >= ClosedFaces && m_list <= TransparentFaces) Record(element, opcode);
}

void ZelHardOcclusionMapCullingRender::Draw3DFace(Zel3DFaceGP& face) { RecordSolid(&face, Opcode::Draw3DFace); }
void ZelHardOcclusionMapCullingRender::Draw3DPlanarFace(Zel3DPlanarFaceGP& face)
{
    RecordSolid(&face, Opcode::Draw3DPlanarFace);
}
void ZelHardOcclusionMapCullingRender::Draw3DCylinder(Zel3DCylinderGP& cylinder, int)
{
    RecordSolid(&cylinder, Opcode::Draw3DCylinder);
}
void ZelHardOcclusionMapCullingRender::Draw3DCurvedPipe(Zel3DCurvedPipeGP& pipe)
{
    RecordSolid(&pipe, Opcode::Draw3DCurvedPipe);
}
