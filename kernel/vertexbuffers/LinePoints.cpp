/*
 * Holds the points of a line in one block that is either its own, freed with free, or borrowed and
 * left alone. The owner flag decides this wherever a block is let go.
 */
#include "kernel/vertexbuffers/LinePoints.h"

#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelShortMemory.h"

#include <cstdlib>
#include <cstring>
#include <utility>

using namespace zel;

namespace {
constexpr size_t pointSize = 3 * sizeof(float);
}

LinePoints::LinePoints(const float* points, unsigned int count, unsigned int join, bool copy)
{
    if (copy) {
        if (Allocate(points ? count : 0, join)) std::memcpy(m_points, points, count * pointSize);
        return;
    }
    // Borrowed points must outlive this object or its next Allocate.
    m_points = const_cast<float*>(points);
    m_count = points ? count : 0;
    m_join = join & 3;
    m_owner = false;
}

void LinePoints::Swap(LinePoints& other) noexcept
{
    std::swap(m_points, other.m_points);
    std::swap(m_count, other.m_count);
    std::swap(m_join, other.m_join);
    std::swap(m_owner, other.m_owner);
}

LinePoints::~LinePoints()
{
    if (m_owner) std::free(m_points);
}

float* LinePoints::Allocate(unsigned int count, unsigned int join)
{
    if (m_owner) std::free(m_points);
    m_points = count ? static_cast<float*>(std::malloc(count * pointSize)) : nullptr;
    if (count && !m_points) ZelTellShortMemory();
    m_count = m_points ? count : 0;
    m_join = join & 3;
    // The new block is its own even if the last one was borrowed.
    m_owner = true;
    return m_points;
}

void LinePoints::Read(ZelStreamer& streamer, unsigned int count, unsigned int join)
{
    count = unsigned(streamer.CheckCount(count, pointSize));
    // Allocate also answers null for a count of 0, which is a valid empty line. Only a positive
    // count without room leaves unread floats in the stream.
    if (Allocate(count, join))
        streamer.ReadFloat(m_points, int(3 * count));
    else if (count > 0)
        streamer.SetCorrupted(); // what follows can't be found any more
}
