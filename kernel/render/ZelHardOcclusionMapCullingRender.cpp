#include "kernel/render/ZelHardOcclusionMapCullingRender.h"

using namespace ZelVizElementTypes;
using Opcode = ZelDisplayListOpcode;

ZelHardOcclusionMapCullingRender::ZelHardOcclusionMapCullingRender(const ZelSupport& support)
    : ZelCullingRender(support)
{
    DisableLineicElements();
    DisableMarkerElements();
    DisableDynamicElements();
}

void ZelHardOcclusionMapCullingRender::RecordSurface(Zel3DBoundingGP&, const void* element, Opcode opcode)
{
    if (Records(Nothing) && m_list >= ClosedFaces && m_list <= TransparentFaces) Record(element, opcode);
}
