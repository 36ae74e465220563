#pragma once

#include "kernel/primitives/ZelVizVoxelGP.h"
#include "kernel/render/ZelRender.h"

// Stands on one cube of a voxel tree, which must outlive it.
class ZelVizVoxelIterator {
public:
    explicit ZelVizVoxelIterator(const ZelVizVoxelGP& gp, const Zel4x4Matrix* placement = nullptr); // on the whole

    bool IsAtBottom() const { return m_level == m_gp->GetLevels().size(); } // one of the finest cubes
    const ZelMathPointf& GetCenter() const { return m_center; }             // in the tree's own space
    float GetSize() const { return m_size; }

    // Calls visit(child) for each child until it answers true, and answers whether it did.
    template<class Visit> bool FindChild(Visit visit) const;

    bool Intersect(const ZelVizVoxelIterator& other, float tolerance) const;
    bool Intersect(const float* plane, float tolerance) const;

private:
    ZelMathPointf GetPlacedCenter() const;
    float GetRadius() const; // of the sphere around the placed cube

    const ZelVizVoxelGP* m_gp;
    const Zel4x4Matrix* m_placement;
    ZelMathPointf m_center;
    float m_size;
    float m_scale = 1; // of the placement
    size_t m_level = 0, m_cell = 0;
};

template<class Visit> bool ZelVizVoxelIterator::FindChild(Visit visit) const
{
    if (IsAtBottom()) return false;
    const uint8_t mask = m_gp->GetLevels()[m_level].masks[m_cell];
    ZelVizVoxelIterator child = *this;
    ++child.m_level;
    child.m_cell = child.IsAtBottom() ? 0 : m_gp->GetFirstChild(m_level, m_cell);
    for (int bit = 0; bit < 8; ++bit) {
        if (!(mask >> bit & 1)) continue;
        ZelVizVoxelGP::GetChildPosition(m_center, m_size, bit, child.m_center, child.m_size);
        if (visit(child)) return true;
        ++child.m_cell;
    }
    return false;
}

// Calls draw(center, size) for the cubes that a view shows: those of one level, or from level -1 on those as fine as
// the screen shows them, with their least size in pixels. Where isWanted(center, size) answers false nothing is shown.
template<class Wanted, class Draw> void ZelForEachDrawnCube(const ZelVizVoxelGP& voxels, int stopLevel, float pixels,
                                                            ZelRender& render, Wanted isWanted, Draw draw)
{
    if (voxels.GetLevels().empty()) return;
    const auto visit = [&](const ZelVizVoxelIterator& cube, int level, const auto& self) -> bool {
        const ZelMathPointf& center = cube.GetCenter();
        const float size = cube.GetSize();
        if (!isWanted(center, size)) return false;
        const bool isFine =
            stopLevel >= 0 ? level >= stopLevel : 2 * size < pixels * render.GetPixelFromModelRatio(center);
        if (isFine || cube.IsAtBottom())
            draw(center, size);
        else
            cube.FindChild([&](const ZelVizVoxelIterator& child) { return self(child, level + 1, self); });
        return false;
    };
    visit(ZelVizVoxelIterator(voxels), 0, visit);
}
