// What the picking render makes of primitives: triangles, segments and points, each tested against the zone.
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/render/DynamicPrimitives.h"
#include "kernel/render/WalkVolume.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/vertexbuffers/LinePoints.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizPrimitive.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

using namespace zel;

namespace {

constexpr float edgeDimension = 1, faceDimension = 2;
constexpr int ofLine = 2, ofBlock = 3, ofEdge = 4; // kinds of hits

ZelMathPointf ToPoint(const float* p) { return {p[0], p[1], p[2]}; }

struct InSpace { // a point of a drawing
    explicit InSpace(const float* xy) : xyz{xy[0], xy[1], 0} {}
    float xyz[3];
};

// Cuts the segment down to the part where the distances to a line or plane aren't positive.
template<class Point> bool CutSegment(Point& a, Point& b, float fromA, float fromB)
{
    if (fromA > 0 && fromB > 0) return false;
    if (fromA > 0)
        a = a + (fromA / (fromA - fromB)) * (b - a);
    else if (fromB > 0)
        b = b + (fromB / (fromB - fromA)) * (a - b);
    return true;
}

// Where the ray meets the triangle, also as a part of the ray; false when it passes by or along it.
bool MeetsTriangle(const ZelMathPointf& from, const ZelMathVectorf& along, const float* a, const float* b,
                   const float* c, float& part, ZelMathPointf& place)
{
    const ZelMathVector direction(along), e1(ToPoint(b) - ToPoint(a)), e2(ToPoint(c) - ToPoint(a)),
        w(from - ToPoint(a));
    const ZelMathVector normal = (e1 ^ e2);
    const double slope = direction * normal;
    if (std::abs(slope) <= 1e-12 * direction.Norm() * normal.Norm()) return false;
    const ZelMathVector q = (direction ^ w);
    const double u = (e2 * q) / slope, v = -(e1 * q) / slope;
    part = float(-(normal * w) / slope);
    place = ToPoint(a) + ZelMathVectorf(u * e1 + v * e2);
    constexpr double slack = ZelEpsilon; // no gaps between triangles
    return u >= -slack && v >= -slack && u + v <= 1 + slack;
}

// Else the whole surface has one, or none.
bool HasNormalsAtCorners(const std::array<const float*, 3>& normals)
{
    const auto& [a, b, c] = normals;
    return a && b && c && a != b;
}

} // namespace

// --- Single elements in space ---

bool ZelPickingRender::GetDepth(const ZelMathPointf& point, float& depth) const
{
    const Zel4x4Matrix& toScene = m_path->GetMatrix(); // below it, what is upright on the ray may lean
    const ZelMathVector direction(toScene * m_ray.direction), offset(toScene * (point - m_ray.nearPoint));
    const double square = direction.SquareNorm();
    if (!(square > 0)) return false;
    depth = float(direction * offset / square);
    return depth > -m_slackAtNear && depth < 1 + ZelEpsilon;
}

bool ZelPickingRender::FindPoint(const float* point, Hit& hit) const
{
    hit.point = ToPoint(point);
    if (IsOutsideZone(point, 0)) return false;
    bool isSeen = false;
    ForEachSeenPart(&hit.point, 1, GetMargin(&hit.point, 1), [&](const ZelMathPointf*, int) { isSeen = true; });
    return isSeen && GetDepth(hit.point, hit.depth);
}

bool ZelPickingRender::FindLine(const float* a, const float* b, Hit& hit) const
{
    if (!m_3DViewport) return false;
    ZelMathPointf from = ToPoint(a), to = ToPoint(b);
    const ZelMathPointf whole[] = {from, to};
    for (int i = 0; i < std::min(m_3DViewport->GetPlaneCount(), 6); ++i)
        if (!CutSegment(from, to, m_3DViewport->DistanceTo(i, from.Data()), m_3DViewport->DistanceTo(i, to.Data())))
            return false;
    const bool isInZone[] = {from == whole[0], to == whole[1]};
    const Margin margin = GetMargin(whole, 2);
    if (margin.slack > 0) { // what only ends in a cut is gone
        const ZelMathVectorf along = to - from;
        const ZelMathVectorf end = std::min(4 * margin.slack / (m_path->GetMatrix() * along).Norm(), 0.25f) * along;
        from = from + end;
        to = to - end;
    }
    const ZelMathPointf segment[] = {from, to};
    for (const int end : {0, 1})
        if (isInZone[end] && FindPoint(segment[end].Data(), hit) && GetDepth(whole[end], hit.depth)) {
            hit.point = whole[end];
            return true;
        }
    bool isSeen = false;
    ForEachSeenPart(segment, 2, margin, [&](const ZelMathPointf* part, int count) {
        if (!std::exchange(isSeen, true)) hit.point = 0.5f * (part[0] + part[count - 1]);
    });
    return isSeen && GetDepth(hit.point, hit.depth);
}

int ZelPickingRender::PickPoint3D(const float* point, float dimension, const float* normal, int id)
{
    if (m_rep != Tested) return TakeSmallRep();
    Hit hit;
    if (!point || !FindPoint(point, hit)) return 0;
    const ZelMathVectorf direction =
        normal ? ZelMathVectorf(normal[0], normal[1], normal[2]) : hit.point - m_ray.nearPoint;
    return SetPickPath(hit.point, ZelMathDirectionf(direction), hit.depth, dimension, id);
}

int ZelPickingRender::PickLine3D(const float* a, const float* b, float dimension, const float* normal, int id)
{
    if (m_rep != Tested) return TakeSmallRep();
    if (!a || !b) return 0;
    Hit hit;
    const bool leadsHere = (ToPoint(b) - ToPoint(a)) * m_ray.direction < 0; // one sees the nearer end
    if (!(leadsHere ? FindLine(b, a, hit) : FindLine(a, b, hit))) return 0;
    const ZelMathVectorf direction = normal ? ZelMathVectorf(normal[0], normal[1], normal[2]) : ToPoint(b) - ToPoint(a);
    return SetPickPath(hit.point, ZelMathDirectionf(direction), hit.depth, dimension, id);
}

// Whoever has come into a solid sees what lies behind its far side.
bool ZelPickingRender::IsBack(const float* a, const float* b, const float* c)
{
    const bool isOpened = m_3DViewpoint && m_3DViewpoint->GetClippingMode() % 2 != 0;
    if (isOpened || m_lightingDisabled || IsTransparent()) return false;
    const ZelMathVectorf normal = (ToPoint(b) - ToPoint(a)) ^ (ToPoint(c) - ToPoint(a));
    return !ZelRepRender::IsSeen(a, normal.Data()) && (!m_outward || !ZelRepRender::IsSeen(a, m_outward));
}

// The ray has to meet the triangle. The place of the hit then is a corner or edge, when one lies in the zone.
int ZelPickingRender::PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int id)
{
    if (m_rep != Tested) return TakeSmallRep();
    if (!a || !b || !c || !m_3DViewport) return 0;
    float part = 0;
    ZelMathPointf place;
    if (m_mayShowInside && MeetsTriangle(m_ray.nearPoint, m_ray.direction, a, b, c, part, place))
        NoteCrossing(a, b, c, part);
    if (m_3DViewport->LeavesOut(a, b, c)) return 0;
    const auto getDirection = [&] {
        return ZelMathDirectionf(normal ? ZelMathVectorf(normal[0], normal[1], normal[2])
                                        : ((ToPoint(b) - ToPoint(a)) ^ (ToPoint(c) - ToPoint(a))));
    };
    const ZelMathPointf triangle[] = {ToPoint(a), ToPoint(b), ToPoint(c)};
    const Margin margin = GetMargin(triangle, 3);
    const auto isKept = [&](const ZelMathPointf& point) { // sides alone don't know on which side their solid lies
        return m_seen.Contains(m_path->GetMatrix() * point + margin.aside, margin.slack);
    };
    const std::pair<const float*, const float*> edges[] = {{a, b}, {a, c}, {b, c}};
    if (m_areFacesLines) {
        bool isHit = false;
        for (const auto& [from, to] : edges)
            if (Hit hit; FindLine(from, to, hit) && isKept(hit.point))
                isHit |= SetPickPath(hit.point, getDirection(), hit.depth, faceDimension, id) != 0;
        return isHit;
    }

    Ray ray = m_ray;
    const auto isShown = [&](const ZelMathPointf& point) {
        return isKept(point) && (m_faces.IsWhole() || m_faces.Contains(m_path->GetMatrix() * point));
    };
    const auto meetsIt = [&] {
        return MeetsTriangle(ray.nearPoint, ray.direction, a, b, c, part, place) && isShown(place);
    };
    const bool meetsMiddle = meetsIt();
    bool meets = meetsMiddle;
    constexpr int corners[4][2] = {{1, 1}, {1, -1}, {-1, -1}, {-1, 1}};
    for (int i = 0; !meets && m_zoneForFaces && i < 4; ++i) {
        ray = GetRay(m_x + m_dx * float(corners[i][0]), m_y + m_dy * float(corners[i][1]));
        meets = meetsIt();
    }
    Hit hit{ray.nearPoint + part * ray.direction};
    for (const auto& [from, to] : edges) // what is narrower than the zone may lie between all five rays
        if (!meets && m_zoneForFaces) meets = FindLine(from, to, hit) && isShown(hit.point);
    if (!meets || !GetDepth(hit.point, hit.depth)) return 0;
    ZelMathVectorf own;
    const bool isCrossing = FindNormal({a, b, c}, hit.point, own); // each one counts, where the ray goes through
    if (isCrossing && meetsMiddle && HasCrossed(hit.point, own)) return 0;
    const bool isUnseen = m_hidesBacks && IsBack(a, b, c), isFirst = m_path->GetDeep() >= 1;
    if (isUnseen && (m_mayHoldEye || (!isFirst && !m_path->IsUnseen()))) return 0;
    if (!isUnseen && m_path->IsUnseen()) m_path->SetDeep(1); // what is seen of an element counts
    m_path->SetUnseen(isUnseen);

    if (isCrossing) {
        if (SetPickPath(hit.point, ZelMathDirectionf(own), hit.depth, faceDimension, id)) AddPickPath();
        return 0;
    }

    // The place may be an edge or a corner beside the ray; the ray alone tells what the face stands in front of.
    const ZelMathPointf middle = hit.point;
    const float depth = hit.depth;
    bool isOnEdge = false;
    for (const auto& [from, to] : edges) {
        Hit onEdge;
        if (!FindLine(from, to, onEdge)) continue;
        if (isOnEdge && onEdge.point.SquareDistanceTo(middle) >= hit.point.SquareDistanceTo(middle)) continue;
        hit = onEdge;
        isOnEdge = true;
    }
    if (!SetPickPath(hit.point, getDirection(), depth, faceDimension, id)) return 0;
    m_path->SetPlaceDeep(hit.depth);
    if (meetsMiddle) NoteCovering();
    return 1;
}

// Where triangles of a surface meet, the ray goes through all of them.
bool ZelPickingRender::HasCrossed(const ZelMathPointf& point, const ZelMathVectorf& normal) const
{
    constexpr float rounding = 3e-7f, slant = 1e-3f;
    const float nearby = rounding * ((point - ZelMathPointf()).Norm() + m_ray.direction.Norm());
    for (int i = m_firstCrossing; i < m_list.GetPathCount(); ++i) {
        const ZelPickPath& path = *m_list.GetPickPathList()[i];
        if (path.GetIntersection().DistanceTo(point) <= nearby &&
            (ZelMathVectorf(path.GetNormal()) - normal).Norm() <= slant)
            return true;
    }
    return false;
}

bool ZelPickingRender::FindNormal(const float* const (&corners)[3], const ZelMathPointf& point,
                                  ZelMathVectorf& normal) const
{
    if (!m_cornerNormals[0]) return false;
    const auto at = [](const float* p) { return ZelMathVector(p[0], p[1], p[2]); };
    const auto& [a, b, c] = corners;
    const ZelMathVector p(point.x, point.y, point.z), whole = ((at(b) - at(a)) ^ (at(c) - at(a)));
    const auto weigh = [&](const float* from, const float* to) { // by the part of the triangle that lies opposite
        return ((at(to) - at(from)) ^ (p - at(from))) * whole;
    };
    const ZelMathVector sum = at(m_cornerNormals[0]) * weigh(b, c) + at(m_cornerNormals[1]) * weigh(c, a) +
                              at(m_cornerNormals[2]) * weigh(a, b);
    normal = ZelMathVectorf(ZelMathDirection(sum));
    return sum.SquareNorm() > 0;
}

// --- Single elements of drawings: in pixels, where the zone stays a rectangle whatever turns the drawing ---

int ZelPickingRender::PickPoint2D(const float* point, float dimension)
{
    if (!IsIn2D()) return PickPoint3D(InSpace(point).xyz, dimension, nullptr, 0);
    const ZelMathPoint2Df pixel = ToPixel(point[0], point[1]);
    if (std::abs(pixel.x - m_x) > m_dx || std::abs(pixel.y - m_y) > m_dy) return 0;
    return m_seen.Contains({pixel.x, pixel.y, 0}) && SetPickPath(m_ray.nearPoint, dimension);
}

int ZelPickingRender::PickLine2D(const float* a, const float* b, float dimension)
{
    if (!IsIn2D()) return PickLine3D(InSpace(a).xyz, InSpace(b).xyz, dimension, nullptr, 0);
    const ZelMathPoint2Df first = ToPixel(a[0], a[1]), second = ToPixel(b[0], b[1]);
    ZelMathPointf from(first.x - m_x, first.y - m_y, 0), to(second.x - m_x, second.y - m_y, 0);
    for (const float side : {-1.0f, 1.0f})
        if (!CutSegment(from, to, side * from.x - m_dx, side * to.x - m_dx) ||
            !CutSegment(from, to, side * from.y - m_dy, side * to.y - m_dy))
            return 0;
    bool isSeen = false;
    const ZelMathVectorf toWindow(m_x, m_y, 0);
    m_seen.ForEachPart({from + toWindow, to + toWindow}, [&](const VisibleSpace::Outline&) { isSeen = true; });
    return isSeen && SetPickPath(m_ray.nearPoint, dimension);
}

int ZelPickingRender::PickTriangle2D(const float* a, const float* b, const float* c, int edges)
{
    if (!IsIn2D()) return PickTriangle3D(InSpace(a).xyz, InSpace(b).xyz, InSpace(c).xyz, nullptr, 0);
    const ZelMathPointf& p = m_ray.nearPoint;
    const auto side = [&p](const float* from, const float* to) {
        return double(to[0] - from[0]) * (p.y - from[1]) - double(to[1] - from[1]) * (p.x - from[0]);
    };
    const double ab = side(a, b), bc = side(b, c), ca = side(c, a);
    const bool isInside = ab + bc + ca != 0 && ((ab >= 0 && bc >= 0 && ca >= 0) || (ab <= 0 && bc <= 0 && ca <= 0));
    if (isInside && m_seen.Contains({m_x, m_y, 0})) {
        if (!SetPickPath(p, faceDimension)) return 0;
        NoteCovering();
        return 1;
    }
    return edges &&
           (PickLine2D(a, b, faceDimension) || PickLine2D(a, c, faceDimension) || PickLine2D(b, c, faceDimension));
}

void ZelPickingRender::NoteCovering()
{
    if (!IsTransparent()) m_path->SetCovering(true);
}

// --- Points and lines ---

template<class Pick> void ZelPickingRender::PickLines(int kind, int count, int join, bool all, Pick pick)
{
    const bool apart = join == ZelLineSegments;
    bool isHit = false;
    const auto test = [&](int from, int to, int id) {
        if (pick(from, to, id)) isHit = true;
        if (all && std::exchange(isHit, false)) AddPickPath(kind);
    };
    for (int i = 0; i + 1 < count; i += apart ? 2 : 1) test(i, i + 1, apart ? i / 2 + 1 : 0);
    if (join >= ZelLineClosed && count > 2) test(count - 1, 0, 0);
    if (isHit) AddPickPath(kind);
}

void ZelPickingRender::ImmediateDraw3DMarker(const float* xyz, int count, ZelSymbolType)
{
    bool isHit = false;
    for (int i = 0; xyz && i < count; ++i) {
        if (PickPoint3D(xyz + 3 * i, 0, nullptr, i + 1)) isHit = true;
        if (m_subSubElements & ZelPickEveryPoint && std::exchange(isHit, false)) AddPickPath(1);
    }
    if (isHit) AddPickPath(1);
}

void ZelPickingRender::Draw3DLine(Zel3DLineGP& line)
{
    m_edgeOutwards = line.GetOutwards();
    m_isEdge = m_edgeOutwards || line.GetOutward() != Outward();
    m_isOfBlock = line.IsEdge();
    m_edgeOutward = ToVector(line.GetOutward());
    ZelRepRender::Draw3DLine(line);
    m_isEdge = m_isOfBlock = false;
    m_edgeOutward = {};
    m_edgeOutwards = nullptr;
}

void ZelPickingRender::ImmediateDraw3DLine(const float* xyz, int count, int type, TessFlag)
{
    if (!xyz) return;
    PickLines(m_isOfBlock ? ofBlock : ofLine, count, type,
              type == ZelLineSegments && m_subSubElements & ZelPickEverySegment, [&](int a, int b, int id) {
                  if (m_edgeOutwards) m_edgeOutward = ToVector((*m_edgeOutwards)[size_t(a / 2)]);
                  return PickLine3D(xyz + 3 * a, xyz + 3 * b, edgeDimension, nullptr, id);
              });
}

void ZelPickingRender::Draw3DIndexedLine(Zel3DIndexedLineGP& line)
{
    float* vertices = nullptr;
    unsigned int vertexCount = 0;
    line.GetVertices(vertices, vertexCount);
    if (!vertices) return;
    const IndexList indices = line.GetIndices();
    const int type = line.GetLineType();
    PickLines(ofEdge, int(indices.count), type, type == ZelLineSegments && m_subSubElements & ZelPickEverySegment,
              [&](int a, int b, int id) {
                  const unsigned int from = indices.Vertex(size_t(a)), to = indices.Vertex(size_t(b));
                  return from < vertexCount && to < vertexCount &&
                         PickLine3D(vertices + 3 * size_t(from), vertices + 3 * size_t(to), edgeDimension, nullptr, id);
              });
}

// Clicks ask for few edges, but rectangles perhaps for all: these are looked at together.
std::vector<ZelMathVectorf> ZelPickingRender::EdgesOfSolid::FindOutwards()
{
    constexpr int fewest = 8, most = 64, edgesInTheTimeOfAFace = 500;
    const int few = rep ? std::clamp(rep->GetNumberOfGeomElements() / edgesInTheTimeOfAFace, fewest, most) : 0;
    if (++asked > few && rep && outwards.empty()) {
        const std::vector<const Zel3DEdgeGP*> edges = rep->FindEdges();
        outwards = Zel3DEdgeGP::GetOutwards(edges);
        size_t place = 0;
        for (const Zel3DEdgeGP* edge : edges)
            if (edge) places[edge] = std::exchange(place, place + size_t(edge->GetSize()));
    }
    const auto known = places.find(current);
    if (known == places.end()) return Zel3DEdgeGP::GetOutwards({&current, 1});
    const auto first = outwards.begin() + ptrdiff_t(known->second);
    return {first, first + current->GetSize()};
}

void ZelPickingRender::DrawZelViz3DEdge(ZelViz3DEdge* edge)
{
    const float* const vertices = m_vertexBuffer ? m_vertexBuffer->GetVertices() : nullptr;
    if (!edge || !vertices) return;
    const IndexList indices = edge->GetIndices();
    const unsigned int vertexCount = m_vertexBuffer->GetNumberOfVertices();
    m_isEdge = true;
    m_edgeOutward = ToVector(edge->GetOutward());
    std::vector<ZelMathVectorf> outwards;
    const auto findOutward = [&](const float* from, const float* to, int a, int b) {
        m_edgeOutward = {};
        Hit hit;
        if (!FindLine(from, to, hit)) return;
        const Margin margin = GetMargin(&hit.point, 1);
        if (m_seen.Contains(m_path->GetMatrix() * hit.point, -margin.slack)) return; // only cuts ask for it
        if (outwards.empty()) outwards = m_edgesOfSolid.FindOutwards();
        m_edgeOutward = outwards[size_t(a)] + outwards[size_t(b)];
    };
    PickLines(ofEdge, int(indices.count), ZelLineOpen, false, [&](int a, int b, int) {
        const unsigned int first = indices.Vertex(size_t(a)), last = indices.Vertex(size_t(b));
        if (first >= vertexCount || last >= vertexCount) return 0;
        const float *const from = vertices + 3 * size_t(first), *const to = vertices + 3 * size_t(last);
        if (m_edgesOfSolid.current) findOutward(from, to, a, b);
        return PickLine3D(from, to, edgeDimension, nullptr, 0);
    });
    m_isEdge = false;
    m_edgeOutward = {};
}

void ZelPickingRender::DrawZelViz3DLine(ZelViz3DLine* line)
{
    if (line) ImmediateDraw3DLine(line->GetPoints(), int(line->GetNumberOfPoints()), int(line->GetLineType()), {});
}

void ZelPickingRender::DrawZelViz3DMarker(ZelViz3DMarker* marker)
{
    if (marker) ImmediateDraw3DMarker(marker->GetPoints(), marker->GetNumberOfPoints(), marker->GetSymbolType());
}

void ZelPickingRender::Draw3DEdge(Zel3DEdgeGP& edge)
{
    if (m_isVolume && !m_seen.IsWhole()) m_edgesOfSolid.current = &edge;
    Zel3DBoundingGP* const face = edge.GetFirstFace();
    ZelVizVertexBuffer* const previous = SetCurrentVertexBuffer(face ? face->GetVertexBuffer() : nullptr);
    DrawZelViz3DEdge(edge.GetVizEdge());
    SetCurrentVertexBuffer(previous);
    m_edgesOfSolid.current = nullptr;
}

// --- Faces ---

namespace {
// Of a large face only the runs that touch the zone; of others all.
class TouchedTriangles {
public:
    TouchedTriangles(const BoxPyramid* runs, const WalkVolume& zone) : m_areAll(!runs)
    {
        if (!runs) return;
        runs->Visit(zone, false, [this](int run, bool, float) {
            m_runs.push_back(size_t(run) * TriangleRuns::Length);
            return true;
        });
    }
    // Calls visit(i) for those from first to first + count, until it answers true.
    template<class Visit> bool Find(size_t first, size_t count, const Visit& visit) const
    {
        if (m_areAll) {
            for (size_t i = 0; i < count; ++i)
                if (visit(i)) return true;
            return false;
        }
        auto run = std::upper_bound(m_runs.begin(), m_runs.end(), first);
        if (run != m_runs.begin()) --run;
        for (; run != m_runs.end() && *run < first + count; ++run)
            for (size_t at = std::max(*run, first); at < std::min(*run + TriangleRuns::Length, first + count); ++at)
                if (visit(at - first)) return true;
        return false;
    }

private:
    const bool m_areAll;
    std::vector<size_t> m_runs; // where they begin
};
}

// Triangles, fans and strips are numbered from 1, in this order. The face makes one path, of its nearest hit, or one
// for each of them.
void ZelPickingRender::DrawZelViz3DFace(ZelViz3DFace* face)
{
    const float* const vertices = m_vertexBuffer ? m_vertexBuffer->GetVertices() : nullptr;
    if (!face || face->IsEmpty() || !vertices) return;
    const size_t floats = 3 * size_t(m_vertexBuffer->GetNumberOfVertices());
    const ZelViz3DFace::Parts parts = face->GetParts();
    const bool each = m_subSubElements & ZelPickEveryTriangle;
    bool isHit = false;
    int id = 0;
    const float* const own = m_givesNormals ? parts.normal : nullptr;
    // Vertices that a shared buffer has for plane faces alone come last, and have none.
    const float* const normals = m_vertexBuffer->GetNormals();
    const size_t normalFloats = 3 * size_t(m_vertexBuffer->GetNumberOfNormals());
    m_firstCrossing = m_list.GetPathCount();
    const auto test = [&](const void* indices, size_t a, size_t b, size_t c) { // true: the face is done
        const size_t at[] = {parts.Offset(indices, a), parts.Offset(indices, b), parts.Offset(indices, c)};
        const size_t last = std::max({at[0], at[1], at[2]}) + 2;
        if (last >= floats) return false; // damaged files
        const float* const outwards = last < normalFloats ? normals : nullptr;
        for (int i = 0; m_givesNormals && !own && outwards && i < 3; ++i) m_cornerNormals[i] = outwards + at[i];
        m_outward = parts.normal ? parts.normal : outwards ? outwards + at[0] : nullptr;
        const int before = m_list.GetPathCount();
        if (PickTriangle3D(vertices + at[0], vertices + at[1], vertices + at[2], own, id)) isHit = true;
        m_cornerNormals[0] = m_outward = nullptr;
        return m_stopAfterFirst && (isHit || m_list.GetPathCount() > before);
    };
    const auto end = [&] {
        if (isHit) AddPickPath();
    };
    const auto endElement = [&] {
        if (each && std::exchange(isHit, false)) AddPickPath();
    };

    WalkVolume zone; // a rep that lies there whole answers at once
    const std::shared_ptr<const BoxPyramid> runs =
        m_rep == Tested && !AsksForElementsBeside() && GetWalkVolume(zone) ? face->GetRuns(*m_vertexBuffer) : nullptr;
    const TouchedTriangles touched(runs.get(), zone);

    if (touched.Find(0, parts.triangleCount, [&](size_t i) {
            id = int(i) + 1;
            if (test(parts.triangles, 3 * i, 3 * i + 1, 3 * i + 2)) return true;
            endElement();
            return false;
        }))
        return end();

    const auto countTriangles = [](unsigned int size) { return size > 2 ? size_t(size - 2) : 0; };
    size_t stripTriangles = 0;
    for (unsigned int s = 0; s < parts.stripCount; ++s) stripTriangles += countTriangles(parts.stripSizes[s]);
    id = int(parts.triangleCount);
    size_t first = 0, triangle = parts.triangleCount + stripTriangles; // numbered behind the strips
    for (unsigned int f = 0; f < parts.fanCount; first += parts.fanSizes[f++]) {
        ++id;
        const size_t count = countTriangles(parts.fanSizes[f]);
        if (touched.Find(triangle, count,
                         [&](size_t i) { return test(parts.fans, first, first + i + 1, first + i + 2); }))
            return end();
        triangle += count;
        endElement();
    }
    first = 0;
    triangle = parts.triangleCount;
    for (unsigned int s = 0; s < parts.stripCount; first += parts.stripSizes[s++]) {
        ++id;
        const size_t count = countTriangles(parts.stripSizes[s]);
        if (touched.Find(triangle, count, [&](size_t i) { // every other triangle is turned round
                const size_t last = first + i + 2, odd = i % 2;
                return test(parts.strips, last - 2, last - 1 + odd, last - odd);
            }))
            return end();
        triangle += count;
        endElement();
    }
    end();
}

void ZelPickingRender::Draw3DFace(Zel3DFaceGP& face)
{
    ZelVizVertexBuffer* const previous = SetCurrentVertexBuffer(face.GetVertexBuffer());
    DrawZelViz3DFace(face.GetVizFace());
    SetCurrentVertexBuffer(previous);
}

void ZelPickingRender::DrawSurface(Zel3DBoundingGP& surface)
{
    const zel::Mesh mesh(surface);
    bool isHit = false;
    const float* const points = mesh.GetVertices();
    m_firstCrossing = m_list.GetPathCount();
    mesh.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        const std::array normals{mesh.GetNormal(a), mesh.GetNormal(b), mesh.GetNormal(c)};
        if (m_givesNormals && HasNormalsAtCorners(normals)) std::ranges::copy(normals, m_cornerNormals);
        if (PickTriangle3D(points + a, points + b, points + c, nullptr, 0)) isHit = true;
        m_cornerNormals[0] = nullptr;
    });
    if (isHit) AddPickPath();
}

void ZelPickingRender::ImmediateDrawTriangle(float* a, float* b, float* c)
{
    if (IsIn2D() ? PickTriangle2D(a, b, c, 0) : PickTriangle3D(a, b, c, nullptr, 0)) AddPickPath();
}

// --- What depends on the view ---

void ZelPickingRender::DrawDynamicGP(ZelDynamicGP& primitive)
{
    const auto lock = LockDynamicPrimitives();
    if (m_viewpoint) primitive.ImmediateDraw(*this, m_viewpoint.Get(), m_viewport.Get());
}

void ZelPickingRender::DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive)
{
    const auto lock = LockDynamicPrimitives();
    if (m_viewpoint) primitive.ImmediateDraw(*this, m_viewpoint.Get(), m_viewport.Get());
}

// --- Drawings ---

void ZelPickingRender::ImmediateDraw2DMarker(const float* xy, int count, ZelSymbolType)
{
    for (int i = 0; xy && i < count; ++i)
        if (PickPoint2D(xy + 2 * i, 0)) return AddPickPath();
}

void ZelPickingRender::ImmediateDraw2DLine(const float* xy, int count, int type, TessFlag)
{
    if (!xy) return;
    PickLines(ofLine, count, type, IsIn2D(),
              [&](int a, int b, int) { return PickLine2D(xy + 2 * a, xy + 2 * b, edgeDimension); });
}

// Of a surface in a drawing, up to the triangle that the pointer itself lies in.
class ZelPickingRender::SurfaceIn2D {
public:
    explicit SurfaceIn2D(ZelPickingRender& render) : m_render(render) {}
    ~SurfaceIn2D()
    {
        if (m_isHit) m_render.AddPickPath();
    }
    SurfaceIn2D(const SurfaceIn2D&) = delete;
    SurfaceIn2D& operator=(const SurfaceIn2D&) = delete;
    bool Test(const float* a, const float* b, const float* c) // true: the others make no difference
    {
        if (m_render.PickTriangle2D(a, b, c, 1)) m_isHit = true;
        return m_isHit && m_render.m_path->IsCovering();
    }

private:
    ZelPickingRender& m_render;
    bool m_isHit = false;
};

void ZelPickingRender::ImmediateDraw2DPolygon(const float* xy, int count, int fill, int primitives, const int* types,
                                              const int* sizes, const int* indices, TessFlag flag)
{
    if (!xy) return;
    if (primitives <= 0 && !fill) return ImmediateDraw2DLine(xy, count, ZelLineClosed, flag);
    SurfaceIn2D surface(*this);
    if (primitives <= 0) {
        for (int i = 2; i < count; ++i)
            if (surface.Test(xy, xy + 2 * (i - 1), xy + 2 * i)) return;
        return;
    }
    if (!types || !sizes || !indices) return;
    constexpr int triangles = 4, fan = 6; // and strips between them
    for (int p = 0; p < primitives; indices += sizes[p++]) {
        const int step = types[p] == triangles ? 3 : 1;
        if (types[p] < triangles || types[p] > fan) continue;
        for (int i = 2; i < sizes[p]; i += step) {
            const int a = types[p] == fan ? 0 : i - 2;
            if (surface.Test(xy + 2 * (indices[a] - 1), xy + 2 * (indices[i - 1] - 1), xy + 2 * (indices[i] - 1)))
                return;
        }
    }
}

void ZelPickingRender::ImmediateDraw2DQuadStrip(const float* xy, int count, const float*, const unsigned char&)
{
    SurfaceIn2D surface(*this);
    for (int i = 2; xy && i < count; ++i)
        if (surface.Test(xy + 2 * (i - 2), xy + 2 * (i - 1), xy + 2 * i)) return;
}
