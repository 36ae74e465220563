#include "kernel/hiddenlines/ZelVisHLRPrimitiveRender.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DLineRep.h"

ZelVisHLRPrimitiveRender::ZelVisHLRPrimitiveRender(const ZelSupport& support) : ZelRepRender(support)
{
    m_viewMode = ZelViewFaces; // reps give each surface once then
}

int ZelVisHLRPrimitiveRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    m_ofLines = rep.IsAKindOf(Zel3DCustomRep::MetaObject()) || rep.IsAKindOf(Zel3DLineRep::MetaObject()) ||
                rep.IsAKindOf(Zel3DArcEllipseRep::MetaObject());
    return ZelRepRender::DrawRepresentation(rep, inside, cookie);
}

void ZelVisHLRPrimitiveRender::Draw3DLine(Zel3DLineGP& line)
{
    if (m_ofLines) AddLine(line.GetPoints(), line.GetNumberOfPoints(), line.GetLineType());
}

void ZelVisHLRPrimitiveRender::DrawDynamicGP(ZelDynamicGP& primitive)
{
    primitive.ImmediateDraw(*this, nullptr, nullptr);
}

void ZelVisHLRPrimitiveRender::ImmediateDraw3DPolyline(const float* xyz, int count, TessFlag)
{
    if (m_ofLines) AddLine(xyz, count, ZelLineOpen);
}
