#include "kernel/vertexbuffers/MarkerPoints.h"

#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelCopyArray.h"

#include <algorithm>
#include <utility>
#include <vector>

using namespace zel;

MarkerPoints::MarkerPoints(const float* points, int count, ZelSymbolType symbol, bool copy)
{
    SetSymbol(symbol);
    if (!points || count < 0) count = 0;
    if (count == 1) {
        std::copy_n(points, 3, m_point);
        return;
    }
    m_form = copy ? Owned : Borrowed;
    m_array = {const_cast<float*>(points), count};
    if (!copy) return;
    m_array.points = ZelCopyArray(points, 3 * size_t(count));
    if (!m_array.points) m_array.count = 0;
}

MarkerPoints::MarkerPoints(const MarkerPoints& other)
    : MarkerPoints(other.Get(), other.GetCount(), other.GetSymbol(), other.m_form != Borrowed)
{
}

MarkerPoints& MarkerPoints::operator=(MarkerPoints other) noexcept
{
    static_assert(sizeof(Array) >= sizeof m_point);
    std::swap(m_array, other.m_array);
    std::swap(m_symbol, other.m_symbol);
    std::swap(m_form, other.m_form);
    return *this;
}

MarkerPoints::~MarkerPoints()
{
    if (m_form == Owned) ::operator delete(m_array.points);
}

void MarkerPoints::Stream(ZelStreamer& streamer) const
{
    streamer.WriteInt(m_symbol, 0);
    streamer.WriteInt(GetCount(), 0);
    streamer.WriteFloat(Get(), 3 * GetCount());
}

void MarkerPoints::UnStream(ZelStreamer& streamer)
{
    int symbol = 0, stored = 0;
    streamer.ReadInt(symbol);
    streamer.ReadInt(stored);
    SetSymbol(ZelSymbolType(symbol));
    const int count = streamer.CheckCount(stored, 3 * sizeof(float));
    if (count == 0) return;
    std::vector<float> points(3 * size_t(count));
    streamer.ReadFloat(points.data(), 3 * count);
    *this = MarkerPoints(points.data(), count, GetSymbol(), true);
}
