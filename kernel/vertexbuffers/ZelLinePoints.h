#pragma once

class ZelStreamer;

// How the points of a line are joined.
enum ZelLineJoin : unsigned char { ZelLineSegments = 0, ZelLineOpen = 1, ZelLineClosed = 2 };

// The points of a line, three floats each: its own, from malloc, or borrowed ones.
class ZelLinePoints {
public:
    ZelLinePoints() = default;
    ZelLinePoints(const float* points, unsigned int count, unsigned int join, bool copy);
    ZelLinePoints(const ZelLinePoints& other) : ZelLinePoints(other.m_points, other.m_count, other.m_join, true) {}
    ZelLinePoints(ZelLinePoints&& other) noexcept { Swap(other); }
    ZelLinePoints& operator=(ZelLinePoints other) noexcept
    {
        Swap(other);
        return *this;
    }
    ~ZelLinePoints();

    const float* Get() const { return m_points; }
    unsigned int GetCount() const { return m_count; }
    unsigned int GetJoin() const { return m_join; }
    bool IsOwner() const { return m_owner; }
    void SetOwner(bool on) { m_owner = on; }

    float* Allocate(unsigned int count, unsigned int join); // null, and no points, when memory is short
    void Read(ZelStreamer& streamer, unsigned int count, unsigned int join);

private:
    void Swap(ZelLinePoints& other) noexcept;

    float* m_points = nullptr;
    unsigned int m_count = 0;
    unsigned char m_join = ZelLineSegments;
    bool m_owner = true;
};
