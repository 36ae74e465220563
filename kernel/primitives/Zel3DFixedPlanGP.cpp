#include "kernel/primitives/Zel3DFixedPlanGP.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelViz3DFixedPlan.h"

using namespace zel;

namespace {
constexpr int ModeSince = 1100910;
}

Zel3DFixedPlanGP::Zel3DFixedPlanGP(const ZelMathPointf& origin, const ZelMathDirectionf& u, const ZelMathDirectionf& v,
                                   float size)
    : m_symbol{PlaneSymbol::Square, origin, ZelMathDirectionf(u + v), ZelMathDirectionf(u - v), size}
{
}

void Zel3DFixedPlanGP::Get(ZelMathPointf& origin, ZelMathDirectionf& firstDiagonal,
                           ZelMathDirectionf& secondDiagonal) const
{
    origin = m_symbol.origin;
    firstDiagonal = m_symbol.firstDiagonal;
    secondDiagonal = m_symbol.secondDiagonal;
}

int Zel3DFixedPlanGP::DetailCulling(ZelRender* render)
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    if (!box) return render != nullptr;
    ZelMathPointf points[5];
    const int count = m_symbol.GetPoints(*render, points);
    return box->IsAnyDrawable(points[0].Data(), count) ||
           box->CheckPolylineVersusBox(points[0].Data(), count, 1, nullptr, 0, 1, box->GetWayIntoBox(), 0) > 0;
}

ZelVizPrimitive* Zel3DFixedPlanGP::GetVizPrimitive(int& allocated)
{
    allocated = 1;
    return new ZelViz3DFixedPlan(m_symbol);
}

void Zel3DFixedPlanGP::SetVizPrimitive(ZelVizPrimitive* plane, int keep)
{
    if (!plane) return;
    m_symbol = static_cast<ZelViz3DFixedPlan*>(plane)->Get();
    if (!keep) plane->Destroy();
}

void Zel3DFixedPlanGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagFixedPlan);
    ZelGraphicPrimitive::Stream(streamer, 0);
    if (StreamsGeometry(streamer)) m_symbol.Stream(streamer, streamer.GetVersion() >= ModeSince);
}

void Zel3DFixedPlanGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    if (StreamsGeometry(streamer)) m_symbol.UnStream(streamer, streamer.GetVersion() >= ModeSince);
}
