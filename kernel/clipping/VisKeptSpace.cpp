/*
 * Turns tetrahedra into a tree of planes that tells whether a point or a sphere lies in kept
 * space. The constructor gathers the faces between a kept cell and one that is not, with their
 * planes turned so that the kept side lies over. Add sorts these surfaces into nested boxes, and
 * only then does Divide build the tree, because its pieces point at planes inside m_surfaces,
 * which Add reorders. The queries walk down from m_root: a negative number is the answer, another
 * one an index into m_divisions.
 */
#include "kernel/clipping/VisKeptSpace.h"

#include "kernel/clipping/VisZones.h"
#include "kernel/clipping/ZelVisClippingGeom.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"

#include <algorithm>
#include <cmath>
#include <map>

using namespace zel;

using Plane = VisKeptSpace::Plane;

namespace {
Plane turn(const Plane& plane) { return {-plane.normal, -plane.distance}; }

// The normal may have any length: (0, 0, 2) at the point (0, 0, 3) gives the normal (0, 0, 1) and
// the distance -3, so (0, 0, 5) lies 2 over the plane. A zero normal stays zero.
Plane through(const ZelMathPoint& point, ZelMathVector normal)
{
    const double length = normal.Norm();
    if (length > 0) normal = normal / length;
    return {normal, -(normal * (point - ZelMathPoint()))};
}

// The section on which all three corners lie. Its own plane is better than one through corners that lie far out.
class Sections {
public:
    explicit Sections(const list<ZelVisClippingGeom>& geometries) : m_geometries(geometries) {}
    Plane Find(const ZelVisPolyhedronVertex* const (&corners)[3])
    {
        for (const unsigned int pair : corners[0]->GetPairs()) {
            if (!corners[1]->IsInsideSection(pair) || !corners[2]->IsInsideSection(pair)) continue;
            int geometry = 0, section = 0;
            corners[0]->ConvertGeomAndSectionNum(pair, geometry, section);
            if (geometry >= m_geometries.Count()) continue;
            // Surfaces on one section get the very same numbers from this map, and Divide
            // recognises them by exact comparison.
            const auto [place, isNew] = m_planes.try_emplace(pair);
            ZelMathPlane plane;
            ZelMathVector clipVector;
            if (isNew && m_geometries[geometry]->GetSectionPlane(section, plane, clipVector) == S_OK)
                place->second = through(plane.GetOrigin(), plane.GetNormal());
            return place->second;
        }
        const ZelMathPoint& first = corners[0]->point;
        return through(first, (corners[1]->point - first) ^ (corners[2]->point - first));
    }

private:
    const list<ZelVisClippingGeom>& m_geometries;
    std::map<unsigned int, Plane> m_planes;
};
}

// A surface, or what divisions have left of it.
struct VisKeptSpace::Piece {
    std::vector<ZelMathPoint> corners;
    const Plane* plane;
};

VisKeptSpace::VisKeptSpace(const list<ZelVisTetrahedron>& cells, const VisZones& zones,
                           const list<ZelVisClippingGeom>& geometries)
{
    Sections sections(geometries);
    // A cell whose state cannot be found out counts as not kept.
    const auto isKept = [&](const ZelVisTetrahedron* cell) {
        int full = 0;
        return zones.IsFullTetrahedron(cell, full) == S_OK && full;
    };
    double farthest = 0;
    for (int i = 0; i < cells.Count(); ++i) {
        if (!isKept(cells[i])) continue;
        // Remains the answer for all of space when no kept cell borders on a removed one.
        m_root = Kept;
        for (int face = 0; face < 4; ++face) {
            const ZelVisTetrahedron* const neighbour = cells[i]->GetAdjacentTetrahedronFromFace(face);
            // The outer end of the cells is no border, so a face without a neighbour gives no
            // surface.
            if (!neighbour || isKept(neighbour)) continue;
            const ZelVisPolyhedronVertex* corners[3];
            cells[i]->GetOthersVertices(face, corners);
            Surface surface{{corners[0]->point, corners[1]->point, corners[2]->point}, sections.Find(corners)};
            for (const ZelMathPoint& p : surface.corners)
                farthest = std::max({farthest, std::abs(p.x), std::abs(p.y), std::abs(p.z)});

            double side = 0; // of the cell, or where that one is flat of its neighbour
            // The three shared corners cancel out, which leaves the far corner of the cell less
            // that of the neighbour: 2 and -3 give 5, and the plane stays as it is.
            for (int k = 0; k < 4; ++k)
                side += surface.plane.DistanceTo(cells[i]->GetVertices()[k]->point) -
                        surface.plane.DistanceTo(neighbour->GetVertices()[k]->point);
            if (side < 0) surface.plane = turn(surface.plane);
            const auto& [a, b, c] = surface.corners;
            // The order of the corners must agree with the normal, because Divide reads from it
            // which side is kept.
            if (((b - a) ^ (c - a)) * surface.plane.normal < 0) std::swap(surface.corners[1], surface.corners[2]);
            m_surfaces.push_back(surface);
        }
    }
    if (m_surfaces.empty()) return;
    // Relative to the size of the coordinates, as rounding errors are: corners as far out as 1000
    // give a band of 1e-8.
    m_band = 1e-11 * farthest;
    Add(0, int(m_surfaces.size()));

    Pieces pieces;
    for (const Surface& surface : m_surfaces)
        pieces.push_back({{surface.corners.begin(), surface.corners.end()}, &surface.plane});
    m_root = Divide(pieces);
}

bool VisKeptSpace::Contains(const ZelMathPoint& point) const
{
    int part = m_root;
    while (part >= 0) {
        const Division& division = m_divisions[size_t(part)];
        // A point exactly on the plane goes over, so each point ends in one part.
        part = division.plane.DistanceTo(point) >= 0 ? division.over : division.under;
    }
    return part == Kept;
}

// A side is skipped only if the sphere lies wholly beyond the plane: with radius 2, distance 3
// asks only the part over it, distance 1 asks both. The whole sphere is passed on, even to a part
// that holds little of it, so false may come too often, but true needs all the parts reached to be
// kept.
bool VisKeptSpace::ContainsSphere(int part, const ZelMathPoint& center, double radius) const
{
    if (part < 0) return part == Kept;
    const Division& division = m_divisions[size_t(part)];
    const double distance = division.plane.DistanceTo(center);
    return (distance < -radius || ContainsSphere(division.over, center, radius)) &&
           (distance > radius || ContainsSphere(division.under, center, radius));
}

// The counterpart with "or": one kept part that the sphere may reach is enough. Touching counts,
// hence the comparisons with equality.
bool VisKeptSpace::MeetsSphere(int part, const ZelMathPoint& center, double radius) const
{
    if (part < 0) return part == Kept;
    const Division& division = m_divisions[size_t(part)];
    const double distance = division.plane.DistanceTo(center);
    return (distance >= -radius && MeetsSphere(division.over, center, radius)) ||
           (distance <= radius && MeetsSphere(division.under, center, radius));
}

// --- Divisions ---

namespace {
// Whether some of the corners lie over and under the plane.
struct Sides {
    bool over = false, under = false;
    template<class Corners> Sides(const Plane& plane, const Corners& corners, double band)
    {
        for (const ZelMathPoint& p : corners) {
            const double distance = plane.DistanceTo(p);
            over |= distance > band;
            under |= distance < -band;
        }
    }
};

// Walks around the outline, beginning with the edge from the last corner to the first, so there
// must be corners. Those within the band go to both halves, and no cut is made beside them.
std::vector<ZelMathPoint> getPartOver(const Plane& plane, const std::vector<ZelMathPoint>& corners, double band)
{
    std::vector<ZelMathPoint> part;
    const ZelMathPoint* from = &corners.back();
    double before = plane.DistanceTo(*from);
    for (const ZelMathPoint& to : corners) {
        const double behind = plane.DistanceTo(to);
        // With distances 3 and -1 the cut lies 3 / 4 of the way along. The signs differ beyond the
        // band, so the divisor cannot be zero.
        if ((before > band && behind < -band) || (before < -band && behind > band))
            part.push_back(*from + before / (before - behind) * (to - *from));
        if (behind >= -band) part.push_back(to);
        from = &to;
        before = behind;
    }
    return part;
}
}

// By the plane of a surface, or where there are many by one beside it, such as parts a curve in halves.
int VisKeptSpace::Divide(const Pieces& pieces)
{
    constexpr size_t few = 8, samples = 6, tests = 48;
    const size_t count = pieces.size();
    Plane plane = *pieces[0].plane;
    size_t lowest = count * 8;
    const auto consider = [&](const Plane& candidate, bool isOwn) {
        size_t over = 0, under = 0;
        // Looks at a sample of large sets: 100 pieces give a step of 2 and 50 tests.
        const size_t step = std::max<size_t>(count / tests, 1);
        for (size_t i = 0; i < count; i += step) {
            const Sides sides(candidate, pieces[i].corners, m_band);
            over += sides.over;
            under += sides.under;
        }
        // A plane beside a surface need not hold any piece, so it is of use only if it separates
        // some.
        if (!isOwn && (over == 0 || under == 0)) return;
        // Of 20 pieces, an even split costs 30, all on one side 40, and all cut in two 60.
        const size_t cost = std::max(over, under) * 2 + std::min(over, under); // balanced, and without cutting many
        if (cost >= lowest) return;
        lowest = cost;
        plane = candidate;
    };
    for (size_t i = 0; count > few && i < samples; ++i) {
        // The middles of six equal stretches: of 24 pieces numbers 2, 6, 10, 14, 18 and 22.
        const Piece& piece = pieces[(2 * i + 1) * count / (2 * samples)];
        consider(*piece.plane, true);
        for (size_t k = 0; k < piece.corners.size(); ++k) {
            const ZelMathPoint &a = piece.corners[k], &b = piece.corners[(k + 1) % piece.corners.size()];
            // Stands upright on the surface along one of its edges.
            consider(through(a, (b - a) ^ piece.plane->normal), false);
        }
    }

    Pieces over, under;
    double keptOver = 0; // surfaces on the plane that face this way, less the others
    const auto part = [&] {
        for (const Piece& piece : pieces) {
            const Sides sides(plane, piece.corners, m_band);
            const bool isOwn = *piece.plane == plane || turn(*piece.plane) == plane; // however far its corners lie off
            if (isOwn || (!sides.over && !sides.under)) {
                ZelMathVector area;
                // Twice the area, as a vector towards the kept side, so its product with the
                // normal is positive if that side lies over the plane.
                for (size_t i = 2; i < piece.corners.size(); ++i)
                    area += (piece.corners[i - 1] - piece.corners[0]) ^ (piece.corners[i] - piece.corners[0]);
                keptOver += area * plane.normal;
                continue;
            }
            if (sides.over) over.push_back({getPartOver(plane, piece.corners, m_band), piece.plane});
            if (sides.under) under.push_back({getPartOver(turn(plane), piece.corners, m_band), piece.plane});
        }
    };
    part();
    // The sample can mislead, and a plane that separates nothing would hand on the same pieces
    // again. The first piece's own plane takes at least that piece out.
    if (keptOver == 0 && (over.empty() || under.empty())) {
        plane = *pieces[0].plane;
        over.clear(), under.clear();
        part();
    }
    const auto number = m_divisions.size();
    // These answers stay where no surfaces remain on a side. The entry comes before the recursion,
    // so the first division is number 0, the root.
    m_divisions.push_back({plane, keptOver > 0 ? Kept : Removed, keptOver > 0 ? Removed : Kept});
    if (!over.empty()) {
        const int inside = Divide(over);
        // The recursion may move the vector, so the division is found by number again, not through
        // a reference kept from before.
        m_divisions[number].over = inside;
    }
    if (!under.empty()) {
        const int inside = Divide(under);
        m_divisions[number].under = inside;
    }
    return int(number);
}

// --- Boxes ---

void VisKeptSpace::Add(int first, int count)
{
    constexpr int fewSurfaces = 4;
    const auto begin = m_surfaces.begin() + first, end = begin + count;
    ZelMathPoint low = begin->corners[0], high = low;
    for (auto surface = begin; surface != end; ++surface)
        for (const ZelMathPoint& p : surface->corners) {
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
    const size_t number = m_boxes.size();
    // Entered before its contents, so a box stands in front of the smaller ones. Eight surfaces
    // give box 0 with end 3, and boxes 1 and 2 with ends 2 and 3.
    m_boxes.push_back({low, high, 0});
    if (count <= fewSurfaces) {
        m_boxes[number].first = first;
        m_boxes[number].count = count;
    } else {
        const ZelMathVector size = high - low;
        double ZelMathPoint::*const axis = size.x >= std::max(size.y, size.z) ? &ZelMathPoint::x
                                           : size.y >= size.z                 ? &ZelMathPoint::y
                                                                              : &ZelMathPoint::z;
        // Three times the centre along the longest axis; the factor does not change the order.
        const auto middle = [axis](const Surface& s) {
            return s.corners[0].*axis + s.corners[1].*axis + s.corners[2].*axis;
        };
        // Moves surfaces only within this range, before the halves record their own positions.
        std::nth_element(begin, begin + count / 2, end,
                         [&](const Surface& a, const Surface& b) { return middle(a) < middle(b); });
        Add(first, count / 2);
        Add(first + count / 2, count - count / 2);
    }
    m_boxes[number].end = int(m_boxes.size());
}
