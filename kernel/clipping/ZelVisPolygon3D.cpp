/*
 * Edits, triangulates and cuts an outline of corners in space. Ears are accepted by the angles
 * seen from their tip, followed by tests for corners inside and for crossing edges, all about the
 * ear's own normal. A cut drops what lies on the positive side of a plane and puts new corners on
 * the edges that cross it. The list of new corners is meant to be passed on from one outline to
 * the next, so that a shared edge is cut in one common vertex.
 */
#include "kernel/clipping/ZelVisPolygon3D.h"

#include "platform/mathematics/ZelMathLine.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <algorithm>

namespace {
// The first is in radians, the second is the tolerance for two edges that meet in space.
constexpr double angleBand = 0.1, crossingBand = 0.01;

// In (-pi, pi] about the normal.
double turn(const ZelMathVector& from, const ZelMathVector& to, const ZelMathVector& normal)
{
    // An angle of 3/2 pi becomes -1/2 pi, so that turns to the left and right cancel in a sum.
    const double angle = from.AngleTo(to, normal);
    return angle > ZelPI ? angle - Zel2PI : angle;
}
}

HRESULT ZelVisPolygon3D::GetVertexTab(Vertex**& corners, int& count)
{
    // This is the array itself, not a copy. AddPoint frees and replaces it, so a pointer from here
    // must not be used after that.
    corners = m_corners;
    count = m_count;
    return S_OK;
}

void ZelVisPolygon3D::AddPoint(Vertex* vertex, int index)
{
    // An index equal to the count appends; a null corner or a place beyond that is ignored without
    // notice.
    if (!vertex || index < 0 || index > m_count) return;
    auto** longer = new Vertex*[m_count + 1];
    std::copy_n(m_corners, index, longer);
    // No reference is taken here.
    longer[index] = vertex;
    std::copy(m_corners + index, m_corners + m_count, longer + index + 1);
    delete[] m_corners;
    m_corners = longer;
    ++m_count;
}

ZelVisTriangle3D* ZelVisPolygon3D::MakeTriangle(Vertex* a, Vertex* b, Vertex* c) const
{
    auto* triangle = new ZelVisTriangle3D(a, b, c);
    // The triangle gets the normal of the whole polygon, not one worked out from its three
    // corners.
    triangle->SetFullNormal(m_normal);
    return triangle;
}

// Corners that the outline doesn't need

void ZelVisPolygon3D::RemoveAlignedPoints()
{
    if (m_count < 4) return;
    Vertex* previous = m_corners[m_count - 1];
    for (int i = 0; i < m_count;) {
        Vertex *current = m_corners[i], *next = CornerAt(i + 1);
        if (previous && current && next && (current->point - previous->point).IsParallel(next->point - current->point))
            RemovePoint(current, i);
        else
            previous = m_corners[i++];
    }
}

void ZelVisPolygon3D::RemoveUselessPoints(int& changed)
{
    const int before = m_count;
    RemoveSpikesAndRepeats();
    // Taken before the aligned corners go, so their removal alone isn't reported.
    changed = m_count < before;
    RemoveAlignedPoints();
}

// Triangulation

void ZelVisPolygon3D::IsTriangleValid(int i, unsigned char& valid) const
{
    valid = 0;
    const int n = m_count;
    if (n < 3 || i < 0 || i >= n) return;
    Vertex *cornerA = CornerAt(i), *cornerB = CornerAt(i + 1), *cornerC = CornerAt(i + 2);
    if (!cornerA || !cornerB || !cornerC || cornerA == cornerB || cornerB == cornerC || cornerA == cornerC) return;
    // The loops below use the remaining corners unchecked.
    for (int k = 3; k < n; ++k)
        if (!CornerAt(i + k)) return;
    const ZelMathPoint &a = cornerA->point, &b = cornerB->point, &c = cornerC->point;
    const ZelMathVector normal = (a - b) ^ (c - b);

    // Seen from b, the rest of the outline must turn just as far as the straight way from a to c: b lies outside it.
    double sum = 0;
    // Walks the outline backwards from a to c. In a square with b at (0, 0), a at (1, 0) and c at
    // (0, 1), it turns by pi / 4 twice, which equals the straight pi / 2. If b points inwards, the
    // walk goes round the other way and differs by a full turn.
    for (int k = n; k > 2; --k) sum += turn(CornerAt(i + k)->point - b, CornerAt(i + k - 1)->point - b, normal);
    // Written as a negation, so that a sum that isn't a number also refuses the ear.
    if (!(std::abs(sum - turn(a - b, c - b, normal)) <= angleBand)) return;

    // No other corner inside.
    for (int k = 3; k < n; ++k) {
        const ZelMathPoint& q = CornerAt(i + k)->point;
        if (q == a || q == b || q == c) continue;
        // Seen from each corner of the ear, q has to lie between the directions to the other two.
        const bool inside = ((b - a) ^ (q - a)) * ((q - a) ^ (c - a)) > 0 &&
                            ((a - b) ^ (q - b)) * ((q - b) ^ (c - b)) > 0 &&
                            ((a - c) ^ (q - c)) * ((q - c) ^ (b - c)) > 0;
        // Points in line with an edge of the ear don't count as inside.
        if (inside && !(b - a).IsParallel(q - a) && !(c - a).IsParallel(q - a) && !(c - b).IsParallel(q - b)) return;
    }

    // No other edge across the new one.
    const ZelMathLine diagonal(a, c);
    // The bounds leave out the edges next to a and c; the test by address does the same where one
    // of these corners occurs again.
    for (int k = 3; k + 1 < n; ++k) {
        Vertex *from = CornerAt(i + k), *to = CornerAt(i + k + 1);
        if (from == to || from == cornerA || from == cornerC || to == cornerA || to == cornerC) continue;
        double t = 0, tEdge = 0;
        const ZelMathLine edge(from->point, to->point);
        // Strict limits, so touching at an end isn't a crossing.
        if (diagonal.Intersect(edge, t, tEdge, 0, 1, 0, 1, crossingBand) && t > 0 && t < 1 && tEdge > 0 && tEdge < 1)
            return;
    }
    valid = 1;
}

// Cuts by a plane

void ZelVisPolygon3D::CutAccordingToPlane(ZelMathPlane& plane, float a, float b, float c, float d,
                                          list<Vertex>& newVertices, int& status, Vertex** met)
{
    // The equation decides the sides and `plane` gives the crossing points, so both have to
    // describe the same plane.
    Cut(plane, {a, b, c, d}, true, newVertices, status, met);
}

void ZelVisPolygon3D::CutAsPolylineAccordingToPlane(ZelMathPlane& plane, float a, float b, float c, float d,
                                                    list<Vertex>& newVertices, int& status, Vertex** met)
{
    // An open line: the edge from the last corner back to the first isn't cut.
    Cut(plane, {a, b, c, d}, false, newVertices, status, met);
}

void ZelVisPolygon3D::Cut(const ZelMathPlane& plane, const float (&equation)[4], bool closed, list<Vertex>& newVertices,
                          int& status, Vertex** met)
{
    // Here `status` and `met` stay untouched, so callers have to set them beforehand.
    if (m_count < 2) return;
    status = 0;
    met[0] = met[1] = nullptr;
    const auto side = [&](Vertex* vertex) {
        const ZelMathPoint& p = vertex->point;
        return float(double(equation[0]) * p.x + double(equation[1]) * p.y + double(equation[2]) * p.z + equation[3]);
    };
    // Keeps the first two different vertices on the plane; further ones are dropped.
    const auto meet = [&](Vertex* vertex) {
        if (!met[0])
            met[0] = vertex;
        else if (!met[1] && met[0] != vertex)
            met[1] = vertex;
    };

    // The outline as it comes out. Corners change only through AddPoint and RemovePoint, from the end so that the
    // places before them stay.
    struct Change {
        int index;
        Vertex* added; // or null to remove
    };
    std::vector<Change> changes;
    for (int i = 0; i < m_count; ++i) {
        Vertex *from = m_corners[i], *to = closed || i + 1 < m_count ? CornerAt(i + 1) : nullptr;
        if (!from) continue;
        if (side(from) > 0) changes.push_back({i, nullptr});
        // Both signs are strict: a corner with the value 0 stays and starts no crossing.
        if (!to || !((side(from) > 0 && side(to) < 0) || (side(from) < 0 && side(to) > 0))) continue;

        double t = 0, u = 0, v = 0;
        const ZelMathLine edge(from->point, to->point);
        const int result = plane.Intersect(edge, t, u, v, ZelGetDefaultTolerance().small);
        if (result == 2) {
            status = 2;
            meet(from);
            meet(to);
        }
        if (result != 1) continue;

        status = 1;
        Vertex* between = nullptr;
        Vertex* const* const entries = newVertices.Items();
        // The list consists of triples: two ends and the vertex between them. A neighbouring
        // outline may run along the edge the other way, so both orders match.
        for (int k = 0; k < newVertices.Count() && !between; k += 3)
            if ((entries[k] == from && entries[k + 1] == to) || (entries[k] == to && entries[k + 1] == from))
                between = entries[k + 2];
        if (!between) {
            between = new ZelVisPolyhedronVertex(edge.EvalPoint(t));
            // Every element of the list carries a reference, so the ends need one for each triple
            // they appear in.
            from->AddRef();
            to->AddRef();
            for (Vertex* entry : {from, to, between}) newVertices.Append(entry); // takes over the new one's reference
        }
        meet(between);
        changes.push_back({i + 1, between});
    }
    // With sides +, -, -, + for corners 0 to 3, the changes are: remove 0, add X at 1, add Y at 3,
    // remove 3. Done backwards, they leave X, 1, 2, Y.
    for (size_t k = changes.size(); k-- > 0;) {
        const auto& [index, added] = changes[k];
        if (added)
            AddPoint(added, index);
        else
            RemovePoint(m_corners[index], index);
    }
}
