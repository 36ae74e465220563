#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/mathematics/ZelMathVector.h"

#include <memory>
#include <vector>

class Zel4x4Matrix;

namespace zel {
// The cells of one level of an octree: a bit for each child that exists, and a value.
struct VizVoxelLevel {
    std::vector<uint8_t> masks;
    std::vector<uint16_t> values; // as many, or none
};
}

// A solid as an octree of cubes. The children of a level's cells are the cells of the next one, in the order of their
// parents and bits; the bits of the last level tell which of the finest cubes are full.
class ZelVizVoxelGP : public ZelDynamicGP {
    ZEL_CLASS(ZelVizVoxelGP, ZelDynamicGP)
    ZelVizVoxelGP() = default;
    // The centre and half the edge of the cube around everything. Levels that don't fit the one above are left out, and
    // all below them.
    ZelVizVoxelGP(const ZelMathPointf& origin, float size, std::vector<zel::VizVoxelLevel> levels);

    const ZelMathPointf& GetOrigin() const { return m_origin; }
    float GetSize() const { return m_size; }
    const std::vector<zel::VizVoxelLevel>& GetLevels() const { return m_levels; }
    // The place of a cell's first child on the next level.
    size_t GetFirstChild(size_t level, size_t cell) const;
    // Another child number leaves the centre where it is.
    static void GetChildPosition(const ZelMathPointf& center, float size, int child, ZelMathPointf& childCenter,
                                 float& childSize);

    // Whether cubes come within the tolerance of each other, or of the plane ax + by + cz + d = 0. A little more than
    // that counts, since cubes are tested by the spheres around them. -1 for null. Matrices place the trees.
    static int Intersection(const ZelVizVoxelGP* a, const ZelVizVoxelGP* b, float tolerance, const Zel4x4Matrix* placeA,
                            const Zel4x4Matrix* placeB);
    static int Intersection(const ZelVizVoxelGP* a, const float* plane, float tolerance, const Zel4x4Matrix* place);

    void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override;
    // All of the tree in one stream.
    void StreamProxy(ZelStreamer& streamer) const;
    void UnStreamProxy(ZelStreamer& streamer);
    // Each level in a container of its own, below the one that the stream belongs to. The levels of further trees
    // follow in the same containers, so trees are read in the order in which they were written.
    using ZelDynamicGP::Stream;
    void Stream(ZelStreamer& streamer) const;
    void UnStream(ZelStreamer& streamer) override;
    // Level by level, for callers that bring in the deep ones later: the level of that number from a stream of its own,
    // and one more below the others. A level that doesn't fit the one above is left out.
    std::unique_ptr<zel::VizVoxelLevel> UnstreamLevel(ZelStreamer* streamer, unsigned int index) const;
    bool AddLevel(zel::VizVoxelLevel level);

private:
    void StreamHead(ZelStreamer& streamer) const;
    void UnStreamHead(ZelStreamer& streamer);
    void SetLevels(std::vector<zel::VizVoxelLevel> levels);

    ZelMathPointf m_origin;
    float m_size = 0;
    std::vector<zel::VizVoxelLevel> m_levels;
    unsigned int m_storedCount = 0;                   // levels that the stream has with their values
    std::vector<std::vector<uint32_t>> m_childCounts; // by level: children of all cells before each block of cells
};
