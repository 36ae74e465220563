#include "kernel/picking/ZelPickingZoneRender.h"

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/picking/ScreenPolygon.h"
#include "kernel/picking/ZelDecodeFacesInSelectionTrapRender.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/render/DynamicPrimitives.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <typeinfo>
#include <utility>

using namespace zel;

namespace {

constexpr unsigned int crossing = ZelPickingZoneRender::Inside | ZelPickingZoneRender::Outside;
constexpr int zonePlanes = 6;

// A convex polygon, perhaps of one or two points, against a convex zone: distance(side, point) is positive outside.
template<class Distance> unsigned int Relate(const ZelMathPointf* points, int count, int sides, Distance distance)
{
    std::array<ZelMathPointf, 24 + zonePlanes> polygon, cut; // each side adds a corner at most
    if (count > 24) return crossing;
    std::copy_n(points, count, polygon.begin());
    bool isCut = false;
    for (int side = 0; side < sides; ++side) {
        int left = 0;
        for (int i = 0; i < count; ++i) {
            if (left + 2 > int(cut.size())) return crossing; // rounding has bent it
            const ZelMathPointf &from = polygon[size_t(i)], &to = polygon[size_t((i + 1) % count)];
            const float fromHere = distance(side, from), fromThere = distance(side, to);
            if (fromHere <= 0) cut[size_t(left++)] = from;
            if (fromHere > 0) isCut = true;
            if ((fromHere <= 0) != (fromThere <= 0))
                cut[size_t(left++)] = from + (fromHere / (fromHere - fromThere)) * (to - from);
        }
        if (left == 0) return ZelPickingZoneRender::Outside;
        std::swap(polygon, cut);
        count = left;
    }
    return isCut ? crossing : unsigned(ZelPickingZoneRender::Inside);
}

} // namespace

ZelPickingZoneRender::ZelPickingZoneRender(const ZelSupport& support, float x, float y, float dx, float dy,
                                           ZelPickPathList& list, Choice isWanted)
    : ZelPickingRender(support, x, y, dx, dy, list), m_isWanted(isWanted)
{
    constexpr int everything = 100000000;
    list.SetMaxPickLimit(everything);
}

void ZelPickingZoneRender::SetPolygon(const float* points, int count)
{
    std::vector<ZelMathPoint2Df> corners;
    for (int i = 0; points && i < count; ++i) corners.push_back({points[2 * i], m_height - points[2 * i + 1]});
    m_polygon = std::make_shared<const ScreenPolygon>(std::move(corners));
}

// --- Leaves. One is known when the next rep is asked, or its parent ends ---

void ZelPickingZoneRender::Leave()
{
    if (m_parts && !m_forgets && m_isWanted(m_parts)) AddWhole(m_center);
    m_parts = 0;
    m_forgets = false;
}

void ZelPickingZoneRender::EndDraw(ZelViewpoint& viewpoint)
{
    Leave();
    ZelPickingRender::EndDraw(viewpoint);
}

void ZelPickingZoneRender::PopReference()
{
    if (m_level == m_references.size()) Leave(); // else there may be more of it
    ZelPickingRender::PopReference();
}

int ZelPickingZoneRender::Enter(const ZelGraphicAttributeSet& set, const ZelRep& rep, unsigned int parts,
                                const ZelMathPointf& center, bool isShownWhole)
{
    if (m_polygon && parts == Inside) parts = crossing; // of the zone
    if (parts != crossing && !m_isWanted(parts)) return 0;
    const bool isKnown = parts != crossing && isShownWhole && m_takesReps;
    ZelPickingRender::Enter(set, rep);
    if (const_cast<ZelRep&>(rep).GetChildren()) return 1;
    m_center = center;
    m_level = m_references.size();
    if (isKnown) AddWhole(center);
    return !isKnown;
}

int ZelPickingZoneRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere,
                                     const ZelRep& rep, ZelGraphicMaterial*)
{
    Leave();
    if (!set.IsPickable() || sphere.GetState() == ZelBoundingElement::Empty) return 0;
    return EnterSphere(set, rep, sphere);
}

int ZelPickingZoneRender::EnterSphere(const ZelGraphicAttributeSet& set, const ZelRep& rep,
                                      const Zel3DBoundingSphere& sphere)
{
    const float radius = GetRadius(sphere);
    if (!sphere.IsUnbounded() && IsHidden(sphere.center.Data(), radius)) return 0;
    return Enter(set, rep, GetParts(sphere), sphere.center, IsShownWhole(sphere.center.Data(), radius));
}

int ZelPickingZoneRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, const ZelRep& rep)
{
    Leave();
    if (!set.IsPickable() || box.GetState() == ZelBoundingElement::Empty) return 0;
    const Zel3DBoundingSphere sphere(box);
    if (!IsIn2D()) return EnterSphere(set, rep, sphere);
    if (box.IsUnbounded()) return Enter(set, rep, crossing, sphere.center, false);
    const float grown = box.pixelSize * GetMMFromModelRatio();
    const float corners[4][2] = {{box.xmin - grown, box.ymin - grown},
                                 {box.xmax + grown, box.ymin - grown},
                                 {box.xmax + grown, box.ymax + grown},
                                 {box.xmin - grown, box.ymax + grown}};
    const float* const outline[] = {corners[0], corners[1], corners[2], corners[3]};
    // A polygon asks the elements where a side of it may reach the box: they may lie in it where no corner does.
    const auto polygon = std::exchange(m_polygon, nullptr);
    unsigned int parts = GetPartsIn2D(outline, 4);
    if (polygon && parts == Inside) {
        ZelMathPoint2Df low = ToPixel(corners[0][0], corners[0][1]), high = low;
        for (const auto& corner : corners) {
            const ZelMathPoint2Df pixel = ToPixel(corner[0], corner[1]);
            low = {std::min(low.x, pixel.x), std::min(low.y, pixel.y)};
            high = {std::max(high.x, pixel.x), std::max(high.y, pixel.y)};
        }
        const bool isOnOneSide = m_seen.IsWhole() && !polygon->MayReach(low, high);
        parts = !isOnOneSide ? crossing : polygon->Contains(low) ? unsigned(Inside) : unsigned(Outside);
    }
    const int answer = Enter(set, rep, parts, sphere.center, m_seen.IsWhole());
    m_polygon = polygon;
    return answer;
}

int ZelPickingZoneRender::IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep& rep, ZelGraphicMaterial*)
{
    Leave();
    return set.IsPickable() && Enter(set, rep, crossing, {}, false);
}

// Reps beside the zone aren't visited where nobody wants them.
bool ZelPickingZoneRender::GetWalkVolume(WalkVolume& volume)
{
    const std::type_info& type = typeid(*this);
    return (type == typeid(ZelPickingInsideRender) || type == typeid(ZelPickingInsidePolygonRender) ||
            type == typeid(ZelPickingNoOutsideRender) || type == typeid(ZelDecodeFacesInSelectionTrapRender)) &&
           MakeWalkVolume(volume);
}

// --- Their elements ---

int ZelPickingZoneRender::IsDrawable(const ZelGraphicAttributeSet& set)
{
    SetCurrentAttribute(set); // cuts ask whether it belongs to a solid
    if (set.IsPickable()) return 1;
    m_parts |= Unpickable;
    return 0;
}

int ZelPickingZoneRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox&, int)
{
    return IsDrawable(set);
}
int ZelPickingZoneRender::IsDrawable(const ZelGraphicAttributeSet& set, const float*, float, int)
{
    return IsDrawable(set);
}
int ZelPickingZoneRender::IsDrawable(const ZelGraphicAttributeSet& set, int) { return IsDrawable(set); }
int ZelPickingZoneRender::IsDrawable(const ZelGraphicAttributeSet& set, const list<int>&) { return IsDrawable(set); }

unsigned int ZelPickingZoneRender::GetParts(const Zel3DBoundingSphere& sphere)
{
    const Zel3DViewport* const zone = m_3DViewport;
    if (!zone || sphere.IsUnbounded()) return crossing;
    const float radius = GetRadius(sphere);
    unsigned int parts = Inside;
    for (int i = 0; i < std::min(zone->GetPlaneCount(), zonePlanes); ++i) {
        const float distance = zone->DistanceTo(i, sphere.center.Data());
        if (distance > radius) return Outside;
        if (distance > -radius) parts = crossing;
    }
    return parts;
}

bool ZelPickingZoneRender::IsWorthTesting(const ZelMathPointf& center, float radius)
{
    if (IsHidden(center.Data(), radius)) return false;
    const unsigned int parts = m_polygon ? crossing : GetParts(Zel3DBoundingSphere(center, radius, 0));
    if (parts == crossing || !IsShownWhole(center.Data(), radius)) return true;
    m_parts |= parts;
    return false;
}

// Large faces often lie on one side of a polygon with all their triangles.
void ZelPickingZoneRender::Draw3DFace(Zel3DFaceGP& face)
{
    constexpr unsigned int worthwhile = 8;
    const float* const middle = face.GetSphereCenter();
    const ZelMathPointf center(middle[0], middle[1], middle[2]);
    const float radius = face.GetSphereRadius();
    const bool isWorthwhile =
        m_polygon && m_3DViewport && face.GetVizFace() && face.GetVizFace()->CountTriangles() >= worthwhile &&
        radius > 0 && GetParts({center, radius * std::sqrt(3.f), 0}) == Inside && IsShownWhole(center.Data(), radius);
    if (isWorthwhile) {
        ZelMathPoint2Df low, high;
        for (int i = 0; i < 8; ++i) {
            const ZelMathVectorf toCorner(i & 1 ? radius : -radius, i & 2 ? radius : -radius, i & 4 ? radius : -radius);
            const ZelMathPoint2Df pixel = ToPixel(center + toCorner);
            low = i ? ZelMathPoint2Df(std::min(low.x, pixel.x), std::min(low.y, pixel.y)) : pixel;
            high = i ? ZelMathPoint2Df(std::max(high.x, pixel.x), std::max(high.y, pixel.y)) : pixel;
        }
        if (!m_polygon->MayReach(low, high)) {
            m_parts |= m_polygon->Contains(low) ? Inside : Outside;
            return;
        }
    }
    ZelPickingRender::Draw3DFace(face);
}

void ZelPickingZoneRender::Draw2DGeometricText(Zel2DGeometricTextGP& text) { DrawDynamicGP(text); }

// Images only tell of what lies in the viewport that they get: here that of the window, since what sticks out of the
// zone counts, too.
void ZelPickingZoneRender::DrawDynamicGP(ZelDynamicGP& primitive)
{
    if (!m_viewpoint) return;
    const auto lock = LockDynamicPrimitives();
    const Screen screen = m_viewpoint->GetScreen({m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect, {}});
    if (m_3DViewpoint) {
        const Zel3DViewport window =
            m_3DViewpoint->GetView().GetRegion(screen.GetMiddle(), screen.width / 2, screen.height / 2, screen);
        return primitive.ImmediateDraw(*this, m_3DViewpoint, &window);
    }
    Zel2DBoundingBox shown;
    for (const float right : {0.f, m_width})
        for (const float down : {0.f, m_height}) {
            float x = 0, y = 0;
            m_2DViewpoint->ComputeModelFromPixel(right, down, x, y, m_width, m_height, m_pixelsPerMillimeter,
                                                 m_pixelAspect);
            shown += Zel2DBoundingBox(x, x, y, y);
        }
    const Zel2DViewport window(shown.xmin, shown.xmax, shown.ymin, shown.ymax);
    primitive.ImmediateDraw(*this, m_2DViewpoint, &window);
}

unsigned int ZelPickingZoneRender::GetParts(const float* const* corners, int count) const
{
    if (!m_3DViewport || (m_parts & crossing) == crossing) return 0; // nothing new
    ZelMathPointf points[3];
    for (int i = 0; i < count; ++i) points[i] = {corners[i][0], corners[i][1], corners[i][2]};
    Margin margin = GetMargin(points, count);
    if (m_isEdge) margin.slack = -margin.slack; // in a cut it may be all that is left, and faces tell of the others
    unsigned int parts = 0;
    ForEachSeenPart(points, count, margin,
                    [&](const ZelMathPointf* part, int size) { parts |= RelateInSpace(part, size); });
    return parts;
}

unsigned int ZelPickingZoneRender::RelatePoint(const ZelMathPointf& point) const
{
    unsigned int parts = 0;
    if (m_3DViewport)
        ForEachSeenPart(&point, 1, GetMargin(&point, 1),
                        [&](const ZelMathPointf* part, int) { parts = RelateInSpace(part, 1); });
    return parts;
}

unsigned int ZelPickingZoneRender::RelateInSpace(const ZelMathPointf* points, int count) const
{
    const unsigned int parts =
        Relate(points, count, std::min(m_3DViewport->GetPlaneCount(), zonePlanes),
               [this](int side, const ZelMathPointf& p) { return m_3DViewport->DistanceTo(side, p.Data()); });
    if (!m_polygon || parts != Inside) return parts;
    return GetPartsInPolygon(count, [&](int i) { return ToPixel(points[i]); });
}

unsigned int ZelPickingZoneRender::GetPartsIn2D(const float* const* corners, int count) const
{
    ZelMathPointf points[4];
    for (int i = 0; i < count; ++i) {
        const ZelMathPoint2Df pixel = ToPixel(corners[i][0], corners[i][1]);
        points[i] = {pixel.x, pixel.y, 0};
    }
    if (m_seen.IsWhole()) return RelateOnScreen(points, count);
    unsigned int parts = 0;
    m_seen.ForEachPart({points, points + count}, [&](const VisibleSpace::Outline& part) {
        parts |= RelateOnScreen(part.data(), int(part.size()));
    });
    return parts;
}

unsigned int ZelPickingZoneRender::RelateOnScreen(const ZelMathPointf* pixels, int count) const
{
    const unsigned int parts = Relate(pixels, count, 4, [this](int side, const ZelMathPointf& p) {
        const float offset = side < 2 ? p.x - m_x : p.y - m_y;
        return (side % 2 ? -offset : offset) - (side < 2 ? m_dx : m_dy);
    });
    if (!m_polygon || parts != Inside) return parts;
    return GetPartsInPolygon(count, [&](int i) { return ZelMathPoint2Df(pixels[i].x, pixels[i].y); });
}

// Inside, when all corners are and no side of the polygon runs between them.
template<class GetPixel> unsigned int ZelPickingZoneRender::GetPartsInPolygon(int count, const GetPixel& getPixel) const
{
    const ZelMathPoint2Df first = getPixel(0);
    ZelMathPoint2Df from = first;
    for (int i = 0; i < count; ++i) {
        if (!m_polygon->Contains(from)) return Outside;
        const ZelMathPoint2Df to = i + 1 < count ? getPixel(i + 1) : first;
        if (m_polygon->Crosses(from, to)) return crossing;
        from = to;
    }
    return Inside;
}

int ZelPickingZoneRender::PickTriangle3D(const float* a, const float* b, const float* c, const float*, int)
{
    const float* const corners[] = {a, b, c};
    m_parts |= GetParts(corners, 3);
    return 0;
}

int ZelPickingZoneRender::PickLine3D(const float* a, const float* b, float, const float*, int)
{
    const float* const ends[] = {a, b};
    m_parts |= GetParts(ends, 2);
    return 0;
}

int ZelPickingZoneRender::PickPoint3D(const float* point, float, const float*, int)
{
    m_parts |= GetParts(&point, 1);
    return 0;
}

int ZelPickingZoneRender::PickTriangle2D(const float* a, const float* b, const float* c, int edges)
{
    if (!IsIn2D()) return ZelPickingRender::PickTriangle2D(a, b, c, edges);
    const float* const corners[] = {a, b, c};
    m_parts |= GetPartsIn2D(corners, 3);
    return 0;
}

int ZelPickingZoneRender::PickLine2D(const float* a, const float* b, float dimension)
{
    if (!IsIn2D()) return ZelPickingRender::PickLine2D(a, b, dimension);
    const float* const ends[] = {a, b};
    m_parts |= GetPartsIn2D(ends, 2);
    return 0;
}

int ZelPickingZoneRender::PickPoint2D(const float* point, float dimension)
{
    if (!IsIn2D()) return ZelPickingRender::PickPoint2D(point, dimension);
    m_parts |= GetPartsIn2D(&point, 1);
    return 0;
}
