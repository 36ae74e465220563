#pragma once

#include <vector>

class Zel2DBoundingBox;
class ZelRender;
class ZelStreamer;

namespace zel {
// The points of a 2D primitive, x and y each: its own, or borrowed ones.
class Points2D {
public:
    Points2D() = default;
    Points2D(const float* xy, int count, bool copy);

    const float* Get() const { return m_borrowed ? m_borrowed : m_own.data(); }
    int GetCount() const { return m_borrowed ? m_borrowedCount : int(m_own.size() / 2); }
    std::vector<float>& Own() { return m_own; } // empty while they are borrowed

    void Write(ZelStreamer& streamer, int count) const;
    void Read(ZelStreamer& streamer,
              int storedCount); // a count that can't be true: none, and the streamer is corrupted

private:
    std::vector<float> m_own;
    const float* m_borrowed = nullptr;
    int m_borrowedCount = 0;
};
}

Zel2DBoundingBox ZelGet2DBoxOf(const float* xy, int count); // empty without points

// Whether a render draws anything of a line (its type as in ZelRender's immediate operations) or of single points.
// Without a box all of it counts.
int ZelIs2DLineInBox(ZelRender* render, const float* xy, int count, int lineType);
int ZelIs2DAreaInBox(ZelRender* render, const float* xy, int count); // convex and filled
int ZelIsAny2DPointInBox(ZelRender* render, const float* xy, int count);
