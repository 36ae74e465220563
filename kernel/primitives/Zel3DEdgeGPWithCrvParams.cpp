#include "kernel/primitives/Zel3DEdgeGPWithCrvParams.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/streaming/ZelStreamer.h"

#include <vector>

Zel3DEdgeGP* Zel3DEdgeGPWithCrvParams::Clone(Zel3DBoundingGP* first, Zel3DBoundingGP* second) const
{
    auto copy = ZelRef<Zel3DEdgeGPWithCrvParams>::Take(new Zel3DEdgeGPWithCrvParams(m_curve));
    copy->CopyEdge(*this, first, second);
    return copy.Detach();
}

void Zel3DEdgeGPWithCrvParams::Get(Zel3DBoundingGP** first, Zel3DBoundingGP** second, float** vertices, int** offsets,
                                   int* count, float** parameters)
{
    Get(first, second, vertices, offsets, count);
    *parameters = m_curve.GetParameters(GetSize());
}

HRESULT Zel3DEdgeGPWithCrvParams::GetCrvParams(float** parameters)
{
    *parameters = m_curve.GetParameters(GetSize());
    return S_OK;
}

HRESULT Zel3DEdgeGPWithCrvParams::GetTangents(float** tangents)
{
    *tangents = m_curve.GetTangents(GetSize());
    return S_OK;
}

HRESULT Zel3DEdgeGPWithCrvParams::SetTangents(float* tangents, int copy)
{
    if (!copy) {
        m_curve.SetTangents(tangents, GetSize());
        return S_OK;
    }
    if (!tangents || GetSize() == 0) return E_FAIL;
    m_curve.CopyTangents(tangents, GetSize());
    return m_curve.GetTangentCount() > 0 ? S_OK : E_FAIL;
}

void Zel3DEdgeGPWithCrvParams::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagEdgeWithCrvParams);
    StreamRecord(streamer);
    const int count = m_curve.GetTangentCount();
    streamer.WriteBoolean(count > 0);
    if (count == 0) return;
    streamer.WriteUInt(unsigned(count));
    streamer.WriteFloat(m_curve.GetTangents(count), 3 * count);
}

void Zel3DEdgeGPWithCrvParams::UnStream(ZelStreamer& streamer)
{
    Zel3DEdgeGP::UnStream(streamer);
    m_curve.SetTangents(nullptr, 0);
    if (!streamer.ReadBoolean()) return;
    unsigned int stored = 0;
    streamer.ReadUInt(stored);
    const int count = streamer.CheckCount(stored, 3 * sizeof(float));
    std::vector<float> tangents(3 * size_t(count));
    streamer.ReadFloat(tangents.data(), 3 * count);
    m_curve.CopyTangents(tangents.data(), count);
}
