/*
 * Cleans up a screen outline, judges which of its corners can be cut off as ears, and lets an
 * outline grow by triangles. The ear test combines a count of ray crossings, which tells inside
 * from outside, with a check of the remaining corners and of the edges at those that touch the
 * ear. Corners are identified by address, but their places are compared by coordinates. The array
 * and count are shared with the base class, whose triangulation calls back into the methods here.
 */
#include "kernel/clipping/ZelVisPolygon2D.h"

#include "platform/mathematics/ZelMathLine2D.h"

#include <algorithm>

namespace {
using Point = ZelMathPoint2D;

constexpr double sideBand = 0.001; // pixels
constexpr double lineBand = 1e-6;  // a corner this near to the straight isn't needed

// Where the edge crosses the height, if a ray from the point to the right can reach the edge at all.
struct Crossing {
    bool isExamined = false, isSlanted = false, isHit = false;
    double x = 0;
};
Crossing crossRay(const Point& from, const Point& a, const Point& b)
{
    Crossing crossing;
    // The lower end of an edge belongs to it and the upper one doesn't, so a ray through a corner
    // between a rising and another rising edge counts once. Level edges never pass, which also
    // keeps the division below from having a zero divisor.
    if (!(std::min(a.y, b.y) <= from.y && from.y < std::max(a.y, b.y) && from.x <= std::max(a.x, b.x))) return crossing;
    crossing.isExamined = true;
    crossing.isSlanted = a.x != b.x;
    // From (0, 1), the edge from (2, 0) to (4, 4) is met at 2 + 1 / 4 * 2 = 2.5.
    crossing.x = a.x + (from.y - a.y) / (b.y - a.y) * (b.x - a.x);
    // For an upright edge the test against the larger x has already decided.
    crossing.isHit = !crossing.isSlanted || from.x < crossing.x;
    return crossing;
}

bool cross(const Point& a, const Point& b, const Point& c, const Point& d) // strictly inside both
{
    double t = 0, u = 0;
    return ZelMathLine2D(a, b).Intersect({c, d}, t, u) && t > 0 && t < 1 && u > 0 && u < 1;
}

enum class Place { Outside, Touching, Inside };

Place placeIn(const Point (&ear)[3], const Point& q)
{
    const auto [lowX, highX] = std::minmax({ear[0].x, ear[1].x, ear[2].x});
    const auto [lowY, highY] = std::minmax({ear[0].y, ear[1].y, ear[2].y});
    if (q == ear[0] || q == ear[1] || q == ear[2]) return Place::Touching;
    if (q.x < lowX || q.x > highX || q.y < lowY || q.y > highY) return Place::Outside;
    for (int i = 0; i < 3; ++i) {
        const Point &a = ear[i], &b = ear[(i + 1) % 3];
        if ((a.x == b.x && q.x == a.x && (q.y - a.y) * (q.y - b.y) < 0) ||
            (a.y == b.y && q.y == a.y && (q.x - a.x) * (q.x - b.x) < 0))
            return Place::Touching;
    }
    // A triangle reaches the border of its box only in corners and in level or upright edges, and
    // those have been dealt with.
    if (q.x == lowX || q.x == highX || q.y == lowY || q.y == highY) return Place::Outside;

    int hits = 0;
    for (int i = 0; i < 3; ++i) {
        const Crossing crossing = crossRay(q, ear[i], ear[(i + 1) % 3]);
        // The distance is measured along the ray, not at right angles to the edge.
        if (crossing.isExamined && crossing.isSlanted && std::abs(q.x - crossing.x) < sideBand) return Place::Touching;
        hits += crossing.isHit;
    }
    return hits % 2 ? Place::Inside : Place::Outside;
}
}

void ZelVisPolygon2D::Set(Vertex** corners, int count)
{
    Init();
    m_corners = corners;
    // A null array counts as empty, whatever `count` says.
    m_count = corners ? count : 0;
}

ZelVisTriangle2D* ZelVisPolygon2D::MakeTriangle(Vertex* a, Vertex* b, Vertex* c) const
{
    return new ZelVisTriangle2D(a, b, c);
}

void ZelVisPolygon2D::RemoveAlignedPoints()
{
    // A triangle has no corner to spare.
    if (m_count < 4) return;
    Vertex* previous = m_corners[m_count - 1];
    for (int i = 0; i < m_count;) {
        Vertex *current = m_corners[i], *next = CornerAt(i + 1);
        bool isNeedless = false;
        if (previous && current && next) {
            const ZelMathVector2D in = current->point - previous->point, out = next->point - current->point;
            const double longest = std::max(in.Norm(), out.Norm()), turn = in.x * out.y - in.y * out.x;
            // Divided by the longer edge, the cross product is the distance of the shorter edge's
            // end from the longer one's line. With (10, 0) and (5, 1e-7) it is 1e-6 / 10 = 1e-7,
            // so the corner goes.
            isNeedless = std::abs(turn) <= lineBand * longest;
        }
        if (isNeedless)
            RemovePoint(current, i);
        else
            previous = m_corners[i++];
    }
}

void ZelVisPolygon2D::RemoveUselessPoints(int& changed)
{
    const int before = m_count;
    Reduce();
    changed = m_count < before;
}

void ZelVisPolygon2D::IsTriangleValid(int i, unsigned char& valid) const
{
    // Denied first, so every early return refuses the ear.
    valid = 0;
    const int n = m_count;
    if (n < 4 || i < 0 || i >= n) return;
    Vertex *a = CornerAt(i), *b = CornerAt(i + 1), *c = CornerAt(i + 2);
    if (!a || !b || !c || a == b || b == c || a == c) return;
    const Point ear[] = {a->point, b->point, c->point};

    // Beside a corner that points inwards, the middle of the ear lies outside the polygon.
    const Point middle((ear[0].x + ear[1].x + ear[2].x) / 3, (ear[0].y + ear[1].y + ear[2].y) / 3);
    int hits = 0;
    for (int k = 0; k < n; ++k) {
        Vertex *from = m_corners[k], *to = CornerAt(k + 1);
        if (!from || !to) return;
        hits += crossRay(middle, from->point, to->point).isHit;
    }
    // An even number of crossings puts the middle outside.
    if (hits % 2 == 0) return;

    // No other corner inside, and no edge of one that touches the ear across the new edge.
    for (int k = 3; k < n; ++k) {
        Vertex* q = CornerAt(i + k);
        const Place place = placeIn(ear, q->point);
        if (place == Place::Inside) return;
        if (place == Place::Outside) continue;
        for (Vertex* other : {CornerAt(i + k + 1), CornerAt(i + k - 1)}) {
            // Edges that end in a or c meet the new edge there anyway and don't count as crossing
            // it.
            if (other == q || other == a || other == c || q == a || q == c) continue;
            if (cross(q->point, other->point, ear[0], ear[2])) return;
        }
    }
    valid = 1;
}

void ZelVisPolygon2DFromTriangle::AddTriangle(const ZelVisTriangle2D* triangle, int& added)
{
    added = 0;
    if (!triangle || !triangle->GetVertex(0) || !triangle->GetVertex(1) || !triangle->GetVertex(2)) return;
    if (m_count == 0) {
        for (int k = 0; k < 3; ++k) AddPoint(triangle->GetVertex(k), k);
        added = 1;
        return;
    }
    for (int i = 0; i < m_count; ++i)
        for (int k = 0; k < 3; ++k) {
            Vertex *a = triangle->GetVertex(k), *b = triangle->GetVertex((k + 1) % 3),
                   *third = triangle->GetVertex((k + 2) % 3), *from = m_corners[i], *to = CornerAt(i + 1);
            // The triangle may turn either way, so the shared edge is looked for in both
            // directions.
            if (!(a == from && b == to) && !(a == to && b == from)) continue;
            if (IsPointIntoPolygon(third, i, (i + 1) % m_count)) continue;
            // The new corner goes between the ends of the shared edge: A B C with the triangle B C
            // D becomes A B D C.
            AddPoint(third, i + 1);
            added = 1;
            return;
        }
}
