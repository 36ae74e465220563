/*
 * Keeps nested cuts of space, each a set of convex cells, and tells how spheres and outlines lie
 * to them. What is visible lies in at least one cell of every cut, and inside a cell the distance
 * to each plane is zero or negative.
 */
#include "kernel/picking/ZelVisibleSpace.h"

#include <algorithm>
#include <utility>

void ZelVisibleSpace::Cut(std::vector<Cell> kept)
{
    m_innermost = std::make_shared<const Kept>(Kept{std::move(kept), m_innermost});
}

void ZelVisibleSpace::EndCut()
{
    if (m_innermost) m_innermost = m_innermost->outer;
}

// The sphere must fit into a single cell of each cut. One that spans two adjoining cells gives
// false.
bool ZelVisibleSpace::HasAll(const ZelMathPointf& center, float radius) const
{
    const auto holds = [&](const Cell& cell) {
        return std::all_of(cell.begin(), cell.end(),
                           [&](const Plane& plane) { return plane.DistanceTo(center) <= -radius; });
    };
    for (const Kept* kept = m_innermost.get(); kept; kept = kept->outer.get())
        if (std::none_of(kept->cells.begin(), kept->cells.end(), holds)) return false;
    return true;
}

// One cut is enough to hide the sphere, if each of its cells has a plane with the sphere wholly
// beyond. Near a corner false may also come for a sphere outside.
bool ZelVisibleSpace::HasNone(const ZelMathPointf& center, float radius) const
{
    const auto isBeside = [&](const Cell& cell) {
        return std::any_of(cell.begin(), cell.end(),
                           [&](const Plane& plane) { return plane.DistanceTo(center) > radius; });
    };
    for (const Kept* kept = m_innermost.get(); kept; kept = kept->outer.get())
        if (std::all_of(kept->cells.begin(), kept->cells.end(), isBeside)) return true;
    return false;
}

bool ZelVisibleSpace::CutBy(const Cell& cell, Outline& outline)
{
    Outline left;
    for (const Plane& plane : cell) {
        const size_t count = outline.size(), sides = count > 2 ? count : count - 1; // the last one closes an outline
        left.clear();
        for (size_t i = 0; i < count; ++i) {
            const ZelMathPointf &from = outline[i], &to = outline[(i + 1) % count];
            const double fromHere = plane.DistanceTo(from), fromThere = plane.DistanceTo(to);
            if (fromHere <= 0) left.push_back(from);
            // Where a side crosses the plane, the crossing is added: distances -1 and 3 give -1 /
            // -4, a quarter of the way.
            if (i < sides && (fromHere <= 0) != (fromThere <= 0))
                left.push_back(from + float(fromHere / (fromHere - fromThere)) * (to - from));
        }
        // The outline then stays as the planes before this one have left it.
        if (left.empty()) return false;
        std::swap(outline, left);
    }
    return true;
}
