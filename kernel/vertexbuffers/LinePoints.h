#pragma once

class ZelStreamer;

// How the points of a line are joined.
enum ZelLineJoin : unsigned char { ZelLineSegments = 0, ZelLineOpen = 1, ZelLineClosed = 2 };

namespace zel {
// The points of a line, three floats each: its own, from malloc, or borrowed ones.
class LinePoints {
public:
    LinePoints() = default;
    LinePoints(const float* points, unsigned int count, unsigned int join, bool copy);
    LinePoints(const LinePoints& other) : LinePoints(other.m_points, other.m_count, other.m_join, true) {}
    LinePoints(LinePoints&& other) noexcept { Swap(other); }
    LinePoints& operator=(LinePoints other) noexcept
    {
        Swap(other);
        return *this;
    }
    ~LinePoints();

    const float* Get() const { return m_points; }
    unsigned int GetCount() const { return m_count; }
    unsigned int GetJoin() const { return m_join; }
    bool IsOwner() const { return m_owner; }
    void SetOwner(bool on) { m_owner = on; }

    float* Allocate(unsigned int count, unsigned int join); // null, and no points, when memory is short
    void Read(ZelStreamer& streamer, unsigned int count, unsigned int join);

private:
    void Swap(LinePoints& other) noexcept;

    float* m_points = nullptr;
    unsigned int m_count = 0;
    unsigned char m_join = ZelLineSegments;
    bool m_owner = true;
};
}
