#pragma once

#include <cfloat>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

// A convex region of space in the frame of the boxes that are compared with it.
struct ZelVolume {
    static constexpr int Capacity = 12;
    int outer = 0, count = 0; // planes: the first ones leave out what lies outside them, the others only cut
    float a[Capacity], b[Capacity], c[Capacity], d[Capacity]; // distances, positive outside
    float scaling = 1;                                        // of a length of the boxes, to those of the distances
    // A narrow region lies wholly about a segment, which tells more of long boxes than planes do. In lengths of the
    // boxes.
    bool isNarrow = false;
    float from[3], along[3], thickness;
};

// Boxes in a given order, four side by side for each step of the processor. Runs of sixteen have a box around them,
// runs of these boxes again, up to one run for all. Rounding never decides: every box counts as a little larger.
class ZelBoxPyramid {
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

    explicit ZelBoxPyramid(std::vector<Rounded> boxes);
    const Box& GetBox() const { return m_box; } // around all
    std::size_t GetSizeInBytes() const;

    // Calls found(place, inside, distance) in order for each box that may touch the volume. inside: it certainly lies
    // there wholly. distance: of a sphere's middle to the volume, at most. The visit ends when found answers false.
    template<class Found> bool Visit(const ZelVolume& volume, bool inside, Found found) const;

private:
    static constexpr int Lanes = 4;
    typedef float Four __attribute__((vector_size(Lanes * sizeof(float))));
    struct Block {
        Four centre[3], half[3], rim;
    };
    struct Plane {
        Four x, y, z, d, ax, ay, az, margin; // the same number in all lanes
    };
    struct Query {
        Plane planes[ZelVolume::Capacity];
        int outer, count;
        float scaling, margin = 0;
        bool isNarrow;
        Four from[3], inverse[3], thickness;
    };
    void Prepare(Query& query, const ZelVolume& volume) const;
    template<class Found>
    bool Visit(const Query& query, std::size_t level, int first, int end, bool inside, Found& found) const;
    static Four MissSegment(const Query& query, const Block& block); // positive: certainly not touched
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

template<class Found> bool ZelBoxPyramid::Visit(const ZelVolume& volume, bool inside, Found found) const
{
    Query query;
    Prepare(query, volume);
    return Visit(query, std::size_t(m_levelCount - 1), 0, Run, inside, found);
}

inline ZelBoxPyramid::Four ZelBoxPyramid::MissSegment(const Query& query, const Block& block)
{
    Four enter{}, leave = enter + 1; // the part of the segment in the box
    for (int k = 0; k < 3; ++k) {
        const Four half = block.half[k] + block.rim + query.thickness, centre = block.centre[k] - query.from[k];
        const Four a = (centre - half) * query.inverse[k], b = (centre + half) * query.inverse[k];
        const Four first = a < b ? a : b, last = a < b ? b : a;
        enter = enter > first ? enter : first;
        leave = leave < last ? leave : last;
    }
    return enter > leave ? Four{} + 1 : Four{} - FLT_MAX;
}

template<class Found>
bool ZelBoxPyramid::Visit(const Query& query, std::size_t level, int first, int end, bool inside, Found& found) const
{
    const Block* block = &m_blocks[m_starts[level]] + first / Lanes;
    const Block* const last = &m_blocks[m_starts[level]] + end / Lanes;
    const Block* const stop = m_blocks.data() + m_ends[level] < last ? m_blocks.data() + m_ends[level] : last;
    for (; block < stop; ++block, first += Lanes) {
        // The largest distance of the nearest and of the farthest point, over all planes
        Four nearest = query.isNarrow && !inside ? MissSegment(query, *block) : Four{} - FLT_MAX;
        Four farthest = Four{} - FLT_MAX;
        for (int p = 0; p < query.count && !inside && !ArePositive(nearest); ++p) {
            const Plane& plane = query.planes[p];
            const Four at =
                plane.x * block->centre[0] + plane.y * block->centre[1] + plane.z * block->centre[2] + plane.d;
            const Four half = plane.ax * block->half[0] + plane.ay * block->half[1] + plane.az * block->half[2] +
                              query.scaling * block->rim + plane.margin;
            farthest = farthest > at + half ? farthest : at + half;
            if (p >= query.outer) continue;
            nearest = nearest > at - half ? nearest : at - half;
        }
        for (int lane = 0; lane < Lanes; ++lane) {
            if (nearest[lane] > 0 || block->half[0][lane] < 0) continue; // outside, or no box
            const int place = first + lane;
            const bool within = inside || farthest[lane] < 0;
            const bool goesOn =
                level > 0 ? Visit(query, level - 1, place * Run, (place + 1) * Run, within, found)
                          : found(place, within, nearest[lane] + query.scaling * block->rim[lane] + 2 * query.margin);
            if (!goesOn) return false;
        }
    }
    return true;
}
