#pragma once

#include <cfloat>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

namespace zel {
// A convex region of space in the frame of the boxes that are compared with it.
struct Volume {
    static constexpr int Capacity = 12;
    int outer = 0, count = 0; // planes: the first ones leave out what lies outside them, the others only cut
    float a[Capacity], b[Capacity], c[Capacity], d[Capacity]; // distances, positive outside
    float scaling = 1;                                        // of a length of the boxes, to those of the distances
    // A narrow region lies wholly about a segment, within distances that grow evenly from one end to the other. This
    // says more of long boxes than planes do, and takes their place. In lengths of the boxes.
    bool isNarrow = false;
    float from[3], along[3], thickness[2];
};

// Boxes in a given order, four side by side for each step of the processor. Runs of sixteen have a box around them,
// runs of these boxes again, up to one run for all. Rounding never decides: every box counts as a little larger.
class BoxPyramid {
public:
    static constexpr int Run = 16;
    struct Box {
        float low[3] = {FLT_MAX, FLT_MAX, FLT_MAX}, high[3] = {-FLT_MAX, -FLT_MAX, -FLT_MAX};
        void Add(const float* point, float rim = 0);
        void Add(const Box& other) { Add(other.low), Add(other.high); }
    };
    struct Rounded : Box { // a sphere is a point with a rim
        float rim = 0;
    };
    static Rounded Everywhere();

    explicit BoxPyramid(std::vector<Rounded> boxes);
    const Box& GetBox() const { return m_box; } // around all
    std::size_t GetSizeInBytes() const;

    // Calls found(place, inside, distance) in order for each box that may touch the volume. inside: it certainly lies
    // there wholly. distance: of a sphere's middle to the volume, at most; a narrow one doesn't tell. The visit ends
    // when found answers false.
    template<class Found> bool Visit(const Volume& volume, bool inside, Found found) const;

private:
    static constexpr int Lanes = 4;
    typedef float Four __attribute__((vector_size(Lanes * sizeof(float))));
    struct Block {
        Four centre[3], half[3], rim;
    };
    // What is known of the distances of four boxes to a volume: nowhere less than nearest, nowhere more than farthest.
    struct Distances {
        Four nearest, farthest;
    };
    struct Plane {
        Four x, y, z, d, ax, ay, az, margin; // the same number in all lanes
    };
    struct Planes {
        Plane planes[Volume::Capacity];
        int outer, count;
        float scaling, margin = 0;
        Distances Measure(const Block& block, bool isLeaf) const;
        float GetDistance(float nearest, float rim) const { return nearest + scaling * rim + 2 * margin; }
    };
    struct Segment {
        Four from[3], direction[3];        // of unit length
        Four inverse[3], size[3];          // what makes lengths along the axes parts of the segment, and its amount
        Four thickness, growth, shortness; // shortness makes lengths along the segment parts of it
        Distances Measure(const Block& block, bool isLeaf) const;
        float GetDistance(float, float) const { return FLT_MAX; }
    };
    Planes MakePlanes(const Volume& volume) const;
    Segment MakeSegment(const Volume& volume) const;
    template<class Region, class Found>
    bool Visit(const Region& region, std::size_t level, int first, int end, bool inside, Found& found) const;
    static bool ArePositive(const Four& lanes)
    {
        const auto mask = lanes > 0; // all bits of a lane, or none
        uint64_t words[2];
        std::memcpy(words, &mask, sizeof mask);
        return (words[0] & words[1]) == ~uint64_t(0);
    }

    static constexpr int MaxLevels = 8;
    std::vector<Block> m_blocks; // of the uppermost level first
    int m_levelCount = 0;
    uint32_t m_ends[MaxLevels] = {}, m_starts[MaxLevels] = {}; // of the boxes, their runs, ... among the blocks
    Box m_box;
    float m_reach = 0; // the largest coordinate of a box that isn't everywhere
};
}

template<class Found> bool zel::BoxPyramid::Visit(const zel::Volume& volume, bool inside, Found found) const
{
    const auto top = std::size_t(m_levelCount - 1);
    return volume.isNarrow ? Visit(MakeSegment(volume), top, 0, Run, inside, found)
                           : Visit(MakePlanes(volume), top, 0, Run, inside, found);
}

inline zel::BoxPyramid::Distances zel::BoxPyramid::Planes::Measure(const Block& block, bool) const
{
    Distances distances{Four{} - FLT_MAX, Four{} - FLT_MAX}; // the largest ones over all planes
    for (int p = 0; p < count && !ArePositive(distances.nearest); ++p) {
        const Plane& plane = planes[p];
        const Four at = plane.x * block.centre[0] + plane.y * block.centre[1] + plane.z * block.centre[2] + plane.d;
        const Four half = plane.ax * block.half[0] + plane.ay * block.half[1] + plane.az * block.half[2] +
                          scaling * block.rim + plane.margin;
        distances.farthest = distances.farthest > at + half ? distances.farthest : at + half;
        if (p >= outer) continue;
        distances.nearest = distances.nearest > at - half ? distances.nearest : at - half;
    }
    return distances;
}

inline zel::BoxPyramid::Distances zel::BoxPyramid::Segment::Measure(const Block& block, bool isLeaf) const
{
    const Four x = block.centre[0] - from[0], y = block.centre[1] - from[1], z = block.centre[2] - from[2];
    const Four extent = block.half[0] + block.half[1] + block.half[2] + block.rim;
    Four along = (x * direction[0] + y * direction[1] + z * direction[2] + extent + thickness) * shortness;
    along = along > 0 ? along : Four{};
    along = along < 1 ? along : Four{} + 1;
    const Four reach = thickness + growth * along;

    Four enter{}, leave = enter + 1; // the part of the segment in the box
    const Four middle[] = {x * inverse[0], y * inverse[1], z * inverse[2]};
    for (int k = 0; k < 3; ++k) {
        const Four half = (block.half[k] + block.rim + reach) * size[k];
        enter = enter > middle[k] - half ? enter : middle[k] - half;
        leave = leave < middle[k] + half ? leave : middle[k] + half;
    }
    Four miss = enter - leave;
    if (isLeaf) { // most of them are spheres
        const Four u = y * direction[2] - z * direction[1], v = z * direction[0] - x * direction[2],
                   w = x * direction[1] - y * direction[0],
                   beside = u * u + v * v + w * w - (extent + reach) * (extent + reach);
        miss = miss > beside ? miss : beside;
    }
    return {miss, Four{} + FLT_MAX};
}

template<class Region, class Found> bool zel::BoxPyramid::Visit(const Region& region, std::size_t level, int first,
                                                                int end, bool inside, Found& found) const
{
    const Block* block = &m_blocks[m_starts[level]] + first / Lanes;
    const Block* const last = &m_blocks[m_starts[level]] + end / Lanes;
    const Block* const stop = m_blocks.data() + m_ends[level] < last ? m_blocks.data() + m_ends[level] : last;
    for (; block < stop; ++block, first += Lanes) {
        Distances distances{Four{} - FLT_MAX, Four{} - FLT_MAX};
        if (!inside) distances = region.Measure(*block, level == 0);
        if (ArePositive(distances.nearest)) continue;
        for (int lane = 0; lane < Lanes; ++lane) {
            if (distances.nearest[lane] > 0 || block->half[0][lane] < 0) continue; // outside, or no box
            const int place = first + lane;
            const bool within = inside || distances.farthest[lane] < 0;
            const bool goesOn =
                level > 0 ? Visit(region, level - 1, place * Run, (place + 1) * Run, within, found)
                          : found(place, within, region.GetDistance(distances.nearest[lane], block->rim[lane]));
            if (!goesOn) return false;
        }
    }
    return true;
}
