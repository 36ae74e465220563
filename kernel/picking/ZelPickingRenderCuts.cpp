// What clipping planes, sections, scissors and the support's box leave of the scene.
#include "kernel/clipping/VisKeptSpace.h"
#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/render/ZelClippingPlaneRecord.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <algorithm>
#include <cmath>

using namespace zel;

namespace {

using Space = VisibleSpace;

// In double precision: the cells of sections are large, and their faces must meet.
ZelMathPoint Place(const Zel4x4Matrix& matrix, const ZelMathPoint& p)
{
    const auto at = [&](int column) {
        const auto& m = matrix.m;
        return p.x * m[0][column] + p.y * m[1][column] + p.z * m[2][column] + m[3][column];
    };
    return {at(0), at(1), at(2)};
}

// Through three points; the fourth one is kept.
Space::Plane MakePlane(const ZelMathPoint& a, const ZelMathPoint& b, const ZelMathPoint& c, const ZelMathPoint& kept)
{
    ZelMathDirection normal((b - a) ^ (c - a));
    if (normal * (kept - a) > 0) normal = -normal;
    return {normal, -(normal * a)};
}

// Through a point; what lies on the normal's side is kept.
Space::Plane MakePlane(const Zel4x4Matrix& toScene, const float* point, const float* normal)
{
    const ZelMathPointf p(point[0], point[1], point[2]);
    const ZelMathDirectionf n(normal[0], normal[1], normal[2]);
    const ZelMathVectorf aside = std::abs(n.x) < 0.7f ? ZelMathVectorf(1, 0, 0) : ZelMathVectorf(0, 1, 0);
    const ZelMathVectorf u = (n ^ aside), v = (n ^ u);
    return MakePlane(Place(toScene, p), Place(toScene, p + u), Place(toScene, p + v), Place(toScene, p + n));
}

Space::Cell MakeCell(const Zel4x4Matrix& toScene, int count, const float* points, const float* normals)
{
    Space::Cell cell;
    for (int i = 0; i < count; ++i) cell.push_back(MakePlane(toScene, points + 3 * i, normals + 3 * i));
    return cell;
}

// Each part that sections keep; what lies around it is known.
void AddCells(const Zel4x4Matrix& toScene, const VisKeptSpace& space, int part, Space::Cell& around,
              std::vector<Space::Cell>& cells)
{
    if (part == VisKeptSpace::Kept) cells.push_back(around);
    if (part < 0) return;
    const auto& [plane, over, under] = space.GetDivisions()[size_t(part)];
    const ZelMathVector aside = std::abs(plane.normal.x) < 0.7 ? ZelMathVector(1, 0, 0) : ZelMathVector(0, 1, 0);
    const ZelMathVector u = plane.normal ^ aside, v = plane.normal ^ u;
    const ZelMathPoint point = ZelMathPoint() - plane.distance * plane.normal;
    const Space::Plane inScene = MakePlane(Place(toScene, point), Place(toScene, point + u), Place(toScene, point + v),
                                           Place(toScene, point - plane.normal));
    around.push_back(inScene);
    AddCells(toScene, space, under, around, cells);
    around.back() = {-inScene.normal, -inScene.constant};
    AddCells(toScene, space, over, around, cells);
    around.pop_back();
}

// The inside of a polygon, where a line from outside has crossed an odd number of its sides, in trapezoids.
struct Side {
    ZelMathPoint2Df low, high;
    float At(float y) const { return low.x + (high.x - low.x) * (y - low.y) / (high.y - low.y); }
};
struct Trapezoid {
    float low, high;
    Side left, right;
};
std::vector<Trapezoid> Part(const std::vector<ZelMathPoint2Df>& polygon)
{
    std::vector<Side> sides;
    std::vector<float> levels; // no two sides cross between them
    for (size_t i = 0; i < polygon.size(); ++i) {
        const ZelMathPoint2Df &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        levels.push_back(a.y);
        if (a.y != b.y) sides.push_back(a.y < b.y ? Side{a, b} : Side{b, a});
    }
    for (size_t i = 0; i < sides.size(); ++i)
        for (size_t j = 0; j < i; ++j) {
            const float from = std::max(sides[i].low.y, sides[j].low.y),
                        to = std::min(sides[i].high.y, sides[j].high.y);
            if (from >= to) continue;
            const float before = sides[i].At(from) - sides[j].At(from), behind = sides[i].At(to) - sides[j].At(to);
            if (before * behind < 0) levels.push_back(from + (to - from) * before / (before - behind));
        }
    std::ranges::sort(levels);

    std::vector<Trapezoid> parts;
    for (size_t i = 0; i + 1 < levels.size(); ++i) {
        const float low = levels[i], high = levels[i + 1], middle = (low + high) / 2;
        if (!(low < middle && middle < high)) continue;
        std::vector<const Side*> crossed;
        for (const Side& side : sides)
            if (side.low.y < middle && side.high.y > middle) crossed.push_back(&side);
        std::ranges::sort(crossed, {}, [middle](const Side* side) { return side->At(middle); });
        for (size_t k = 0; k + 1 < crossed.size(); k += 2) parts.push_back({low, high, *crossed[k], *crossed[k + 1]});
    }
    return parts;
}

} // namespace

// --- The support ---

// Frames with shadows of these versions show everything.
const ZelMathPlane* ZelPickingRender::FindSeeThruPlane(const ZelSupport& support)
{
    const ZelVisShadowVersion version = support.GetShadowVersion();
    const bool hasShadows = support.GetShadowOnFlag() && version >= 1 && version <= 4;
    return support.GetSeeThruMode() && !hasShadows ? support.GetSeeThruPlane() : nullptr;
}

void ZelPickingRender::CutAsSupport(ZelViewpoint& viewpoint)
{
    m_seen = m_box = m_faces = {};
    const Zel4x4Matrix asItIs;
    if (!viewpoint.Is3D()) {
        ZelMathPoint2Df a, b;
        if (!static_cast<Zel2DViewpoint&>(viewpoint).GetClippedViewport(a, b)) return;
        const float points[] = {a.x, a.y, 0, b.x, b.y, 0, a.x, a.y, 0, b.x, b.y, 0};
        const float normals[] = {1, 0, 0, -1, 0, 0, 0, -1, 0, 0, 1, 0}; // the first corner is the lower left one
        m_seen.Cut({MakeCell(asItIs, 4, points, normals)});
    } else if (static_cast<Zel3DViewpoint&>(viewpoint).IsMainViewpoint()) {
        if (m_clippingPlaneCount > 0)
            m_seen.Cut({MakeCell(asItIs, m_clippingPlaneCount, m_clippingPoints, m_clippingNormals)});
        if (const ZelMathPlane* const plane = FindSeeThruPlane(*m_support)) {
            const ZelMathPointf origin(plane->GetOrigin());
            const ZelMathVectorf normal(plane->GetNormal());
            m_faces.Cut({MakeCell(asItIs, 1, origin.Data(), normal.Data())});
        }
        if (m_support->GetBoxPlaneCount() != 6) return;
        ZelMathDirectionf inwards[6];
        std::transform(m_support->GetBoxNormals(), m_support->GetBoxNormals() + 6, inwards,
                       [](const ZelMathDirectionf& normal) { return -normal; });
        m_box.Cut({MakeCell(asItIs, 6, m_support->GetBoxPoints()[0].Data(), inwards[0].Data())});
    }
}

int ZelPickingRender::IsOutside(float x, float y, float z)
{
    return !m_box.IsWhole() && !m_box.Contains(m_path->GetMatrix() * ZelMathPointf(x, y, z));
}

bool ZelPickingRender::IsHidden(const float* center, float radius) const
{
    if (m_seen.IsWhole() && m_box.IsWhole()) return false;
    Zel3DBoundingSphere sphere({center[0], center[1], center[2]}, radius, 0);
    sphere *= m_path->GetMatrix();
    return m_seen.HasNone(sphere.center, sphere.radius) || m_box.HasNone(sphere.center, sphere.radius);
}

bool ZelPickingRender::IsShownWhole(const float* center, float radius) const
{
    if (m_seen.IsWhole() && m_box.IsWhole() && m_faces.IsWhole()) return true;
    Zel3DBoundingSphere sphere({center[0], center[1], center[2]}, radius, 0);
    sphere *= m_path->GetMatrix();
    return m_seen.HasAll(sphere.center, sphere.radius) && m_box.HasAll(sphere.center, sphere.radius) &&
           m_faces.HasAll(sphere.center, sphere.radius);
}

// For the rounding of the element, and of cuts that reach through the whole scene.
ZelPickingRender::Margin ZelPickingRender::GetMargin(const ZelMathPointf* points, int count) const
{
    if (m_seen.IsWhole()) return {};
    const Zel4x4Matrix& toScene = m_path->GetMatrix();
    ZelMathPointf inScene[3];
    float size = (toScene * m_ray.direction).Norm() / 8;
    for (int i = 0; i < count; ++i) {
        inScene[i] = toScene * points[i];
        const float fromOrigin = (toScene * (points[i] - ZelMathPointf())).Norm(); // a part may have another unit
        size = std::max({size, fromOrigin, std::abs(inScene[i].x), std::abs(inScene[i].y), std::abs(inScene[i].z)});
    }
    const float slack = 2e-6f * size;
    if (count < 3 && m_edgeOutward.SquareNorm() > 0) {
        Zel4x4Matrix back;
        toScene.GetInvertedMatrix(back);
        const auto along = [&](float x, float y, float z) { return m_edgeOutward * (back * ZelMathVectorf(x, y, z)); };
        return {slack, -4 * slack * ZelMathDirectionf(along(1, 0, 0), along(0, 1, 0), along(0, 0, 1))}; // a normal
    }
    // Faces of solids may come as lines, and where one sees into them as those of a skin.
    const ZelGeometryKind kind = m_currentAttribute.GetGeometryKind();
    const bool isOfSolid = kind == ZelKindVolume || (m_isVolume && (kind != ZelKindSkin || m_hasWindow));
    if (count < 3 || !isOfSolid) return {slack, {}};
    const ZelMathVectorf outward = m_outward ? ZelMathVectorf(m_outward[0], m_outward[1], m_outward[2])
                                             : (points[1] - points[0]) ^ (points[2] - points[0]);
    const ZelMathDirectionf normal((inScene[1] - inScene[0]) ^ (inScene[2] - inScene[0]));
    return {-slack, (normal * (toScene * outward) > 0 ? -2 : 2) * slack * normal};
}

// --- Filters ---

void ZelPickingRender::AddClippingPlanes(float* record)
{
    const auto* const planes = reinterpret_cast<const ZelClippingPlaneRecord*>(record);
    const int count = planes ? std::clamp(int(planes->count), 0, ZelClippingPlaneRecord::Capacity) : 0;
    m_seen.Cut({count ? MakeCell(m_path->GetMatrix(), count, planes->points[0], planes->normals[0]) : Space::Cell()});
}

void ZelPickingRender::RemoveClippingPlanes(float*) { m_seen.EndCut(); }

void ZelPickingRender::AddClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    std::vector<Space::Cell> cells;
    if (const auto space = filter ? filter->GetKeptSpace() : nullptr) {
        Space::Cell cell;
        AddCells(m_path->GetMatrix(), *space, space->GetRoot(), cell, cells);
    } else {
        cells.resize(1); // the picture shows everything, too
    }
    m_seen.Cut(std::move(cells), Space::Solid);
}

void ZelPickingRender::RemoveClippingSections(l_ZelVisClippingSectionsFilter*) { m_seen.EndCut(); }

// --- The surfaces of cuts through solids ---

// Each face of a solid counts where the ray meets it, also when it has been cut away there.
void ZelPickingRender::NoteCrossing(const float* a, const float* b, const float* c, float part)
{
    if (m_currentAttribute.GetGeometryKind() != ZelKindVolume || IsTransparent()) return;
    const auto at = [](const float* p) { return ZelMathVector(p[0], p[1], p[2]); };
    ZelMathVector outward = ((at(b) - at(a)) ^ (at(c) - at(a)));
    if (m_outward && outward * at(m_outward) < 0) outward = -outward;
    m_crossings.push_back({part, outward * ZelMathVector(m_ray.direction) > 0 ? 1 : -1});
}

// The rep in the current path is known: where the ray enters what is kept in the middle of its solid, that is hit.
void ZelPickingRender::PickCutSurface()
{
    if (m_crossings.empty()) return;
    constexpr float faceDimension = 2;
    std::vector<Crossing> crossings = std::exchange(m_crossings, {});
    constexpr float slack = 1e-5f; // faces on a cut aren't behind it
    std::ranges::sort(crossings, {}, [](const Crossing& crossing) { return std::pair(crossing.turn, crossing.part); });
    const auto isSame = [](const Crossing& x, const Crossing& y) { // where two triangles meet
        return x.turn == y.turn && y.part - x.part < slack / 10;
    };
    crossings.erase(std::unique(crossings.begin(), crossings.end(), isSame), crossings.end());

    const Zel4x4Matrix& toScene = m_path->GetMatrix();
    for (const auto& [part, normal] :
         m_seen.FindSurfaces(m_rayInScene.nearPoint, m_rayInScene.nearPoint + m_rayInScene.direction)) {
        int depth = 0; // solids that the place lies in
        float end = 1;
        for (const Crossing& crossing : crossings) {
            if (crossing.part <= part + slack) continue;
            depth += crossing.turn;
            if (crossing.turn > 0) end = std::min(end, crossing.part);
        }
        if (depth <= 0) continue;
        const float ofHit = float(part) + slack / 10; // behind faces that lie in the cut
        const ZelMathVectorf inScene(normal);
        const ZelMathDirectionf local(inScene * (toScene * ZelMathVectorf(1, 0, 0)),
                                      inScene * (toScene * ZelMathVectorf(0, 1, 0)),
                                      inScene * (toScene * ZelMathVectorf(0, 0, 1)));
        m_path->Load(-1); // it is no element
        m_path->SetZBuffer(1);
        m_path->SetSolidEnd(end);
        if (SetPickPath(m_ray.nearPoint + float(part) * m_ray.direction, local, ofHit, faceDimension, 0)) AddPickPath();
        m_path->SetSolidEnd(0);
        return;
    }
}

// --- Scissors: polygons of the drawing, which cut along the lines of sight ---

void ZelPickingRender::DrawScissor(float* polygon, ZelGraphicAttributeSet&)
{
    std::vector<ZelMathPoint2Df> pixels;
    const int count = polygon ? int(std::abs(polygon[0])) : 0; // without a border it is negative
    for (int i = 0; m_viewpoint && i < count; ++i) pixels.push_back(ToPixel(polygon[2 * i + 1], polygon[2 * i + 2]));

    const auto onRay = [&](const ZelMathPoint2Df& pixel, float depth) {
        if (IsIn2D()) return ZelMathPoint(pixel.x, pixel.y, depth);
        const Ray ray = GetRay(pixel.x, pixel.y);
        return Place(m_path->GetMatrix(), ray.nearPoint + depth * ray.direction);
    };
    // Along the lines of sight through two pixels. What is kept lies in a direction that no rounding can turn round.
    const auto cut = [&](const ZelMathPoint2Df& from, const ZelMathPoint2Df& to, float keptX, float keptY) {
        return MakePlane(onRay(from, 0), onRay(to, 0), onRay(from, 1), onRay({from.x + keptX, from.y + keptY}, 0));
    };
    constexpr float far = 1000;
    std::vector<Space::Cell> cells;
    for (const auto& [low, high, left, right] : Part(pixels))
        cells.push_back({cut({0, low}, {far, low}, 0, far), cut({0, high}, {far, high}, 0, -far),
                         cut(left.low, left.high, far, 0), cut(right.low, right.high, -far, 0)});
    m_seen.Cut(std::move(cells), Space::Scissor);
}

void ZelPickingRender::EndDrawScissor() { m_seen.EndCut(); }
