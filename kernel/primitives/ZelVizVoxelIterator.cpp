/*
 * Tests voxel trees against each other or against a plane by going down only where the enclosing
 * spheres come near enough. FindChild supplies the existing children, and the first hit among the
 * finest cubes ends the whole search.
 */
#include "kernel/primitives/ZelVizVoxelIterator.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/Zel4x4Matrix.h"

ZelVizVoxelIterator::ZelVizVoxelIterator(const ZelVizVoxelGP& gp, const Zel4x4Matrix* placement)
    : m_gp(&gp), m_placement(placement), m_center(gp.GetOrigin()), m_size(gp.GetSize())
{
    if (!placement) return;
    // The radius of a transformed unit sphere gives the scale, which child iterators inherit by
    // copy.
    Zel3DBoundingSphere unit(ZelMathPointf(0, 0, 0), 1, 0);
    unit *= *placement;
    m_scale = unit.radius;
}

ZelMathPointf ZelVizVoxelIterator::GetPlacedCenter() const { return m_placement ? *m_placement * m_center : m_center; }

// A corner lies size away on each axis, so size 2 gives about 3.46 before scaling.
float ZelVizVoxelIterator::GetRadius() const { return std::sqrt(3.0f) * m_size * m_scale; }

// Both trees take turns in going down.
bool ZelVizVoxelIterator::Intersect(const ZelVizVoxelIterator& other, float tolerance) const
{
    const float reach = GetRadius() + other.GetRadius() + tolerance;
    if (!(GetPlacedCenter().DistanceTo(other.GetPlacedCenter()) < reach)) return false;
    // Swapping the roles makes the other tree go down next; once this one is at its bottom, only
    // the other goes on.
    if (!IsAtBottom()) return FindChild([&](const auto& child) { return other.Intersect(child, tolerance); });
    return other.IsAtBottom() || other.FindChild([&](const auto& child) { return Intersect(child, tolerance); });
}

bool ZelVizVoxelIterator::Intersect(const float* plane, float tolerance) const
{
    const ZelMathVectorf normal(plane[0], plane[1], plane[2]);
    // Dividing by the norm allows normals of any length: plane 0 0 2 -4 and z = 5 give 6 / 2 = 3.
    const float distance = std::abs(normal * GetPlacedCenter() + plane[3]) / normal.Norm();
    if (!(distance < GetRadius() + tolerance)) return false;
    return IsAtBottom() || FindChild([&](const auto& child) { return child.Intersect(plane, tolerance); });
}
