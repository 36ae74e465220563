#include "kernel/render/ZelHardOcclusionMapCullingRender.h"

using namespace zel;

using namespace ZelVizElementTypes;
using Opcode = DisplayListOpcode;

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
