#include "kernel/picking/ZelCollisionRender.h"

#include "kernel/clipping/VisKeptSpace.h"
#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/render/ZelClippingPlaneRecord.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

ZelCollisionRender::ZelCollisionRender(const ZelSupport& support) : ZelRepRender(support)
{
    m_viewMode = ZelViewDefault; // faces, also where the support shows lines alone
}

ZelCollisionRender::ZelCollisionRender(const ZelCollisionRender& parent)
    : ZelRepRender(parent), m_center(parent.m_center), m_range(parent.m_range), m_toWorld(parent.m_toWorld),
      m_kept(parent.m_kept)
{
}

void ZelCollisionRender::SetPositionDevice(const Zel4x4Matrix& position)
{
    m_center = ZelMathPoint(position * ZelMathPointf());
}

int ZelCollisionRender::GetResultRendering(float scale, ZelMathVectorf& repulsion) const
{
    repulsion = {};
    if (m_contacts.count > 0) repulsion = ZelMathVectorf(m_contacts.push / (m_contacts.area * double(scale)));
    return m_contacts.count;
}

// --- Matrices ---

ZelRender* ZelCollisionRender::PushMatrix(Zel4x4Matrix& matrix)
{
    auto* const child = new ZelCollisionRender(*this);
    *child *= matrix;
    return child;
}

void ZelCollisionRender::operator*=(const Zel4x4Matrix& matrix)
{
    ZelRepRender::operator*=(matrix);
    m_toWorld = matrix * m_toWorld;
}

void ZelCollisionRender::PopMatrix(ZelRender* child)
{
    if (!child) return;
    const Contacts& below = static_cast<ZelCollisionRender*>(child)->m_contacts;
    m_contacts.count += below.count;
    m_contacts.push += below.push;
    m_contacts.area += below.area;
    delete child;
}

// --- Cuts ---

void ZelCollisionRender::BeginDraw(ZelViewpoint& viewpoint)
{
    m_kept = nullptr;
    const bool isMain = viewpoint.Is3D() && static_cast<Zel3DViewpoint&>(viewpoint).IsMainViewpoint();
    if (isMain && m_clippingPlaneCount > 0) KeepBefore(m_clippingPlaneCount, m_clippingPoints, m_clippingNormals);
    if (const ZelMathPlane* const plane = isMain ? ZelPickingRender::FindSeeThruPlane(*m_support) : nullptr)
        KeepBefore(1, ZelMathPointf(plane->GetOrigin()).Data(), ZelMathVectorf(plane->GetNormal()).Data());
    ZelRepRender::BeginDraw(viewpoint);
}

void ZelCollisionRender::Keep(std::function<bool(const ZelMathPoint&)> holds)
{
    Zel4x4Matrix back;
    m_toWorld.GetInvertedMatrix(back);
    m_kept = std::make_shared<const Kept>(Kept{std::move(holds), back, m_kept});
}

bool ZelCollisionRender::IsCutAway(const ZelMathPoint& point) const
{
    const Kept* kept = m_kept.get();
    while (kept && kept->holds(ZelMathPoint(kept->fromWorld * ZelMathPointf(point)))) kept = kept->outer.get();
    return kept != nullptr;
}

void ZelCollisionRender::KeepBefore(int count, const float* points, const float* normals)
{
    const std::vector<float> through(points, points + 3 * count), kept(normals, normals + 3 * count);
    Keep([=](const ZelMathPoint& point) {
        for (size_t i = 0; i < kept.size(); i += 3)
            if ((point.x - through[i]) * kept[i] + (point.y - through[i + 1]) * kept[i + 1] +
                    (point.z - through[i + 2]) * kept[i + 2] <
                0)
                return false;
        return true;
    });
}

void ZelCollisionRender::AddClippingPlanes(float* record)
{
    const auto* const planes = reinterpret_cast<const ZelClippingPlaneRecord*>(record);
    const int count = planes ? std::clamp(int(planes->count), 0, ZelClippingPlaneRecord::Capacity) : 0;
    KeepBefore(count, count ? planes->points[0] : nullptr, count ? planes->normals[0] : nullptr);
}

void ZelCollisionRender::AddClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    const auto space = filter ? filter->GetKeptSpace() : nullptr;
    Keep([=](const ZelMathPoint& point) { return !space || space->Contains(point); });
}

bool ZelCollisionRender::IsInBox(const Zel3DBoundingSphere& sphere) const
{
    const ZelMathPointf* const points = m_support->GetBoxPoints();
    const ZelMathDirectionf* const outwards = m_support->GetBoxNormals();
    Zel3DBoundingSphere inScene = sphere;
    inScene *= m_toWorld;
    for (int i = 0; m_support->GetBoxPlaneCount() == 6 && i < 6; ++i)
        if ((inScene.center - points[i]) * outwards[i] > inScene.radius) return false;
    return true;
}

// --- Culling ---

bool ZelCollisionRender::Reaches(const ZelMathPointf& center, float radius) const
{
    Zel3DBoundingSphere sphere(center, radius, 0);
    sphere *= m_toWorld;
    const double reach = m_range + double(sphere.radius);
    return !(m_center.SquareDistanceTo(ZelMathPoint(sphere.center)) > reach * reach);
}

int ZelCollisionRender::IsDrawable(const ZelGraphicAttributeSet&, const float* center, float radius, int)
{
    return Reaches({center[0], center[1], center[2]}, radius);
}

int ZelCollisionRender::IsDrawable(const ZelGraphicAttributeSet&, const Zel3DBoundingSphere& sphere, const ZelRep&,
                                   ZelGraphicMaterial*)
{
    return sphere.IsUnbounded() || (Reaches(sphere.center, sphere.radius) && IsInBox(sphere));
}

// Most reps are out of reach: for these nothing else is asked.
int ZelCollisionRender::FilterRepresentation(ZelRep& rep)
{
    if (rep.IsA3DRep() && m_showSpace) { // else bounds leave out what is hidden
        const Zel3DBoundingSphere& sphere = static_cast<Zel3DRep&>(rep).GetBoundingElement();
        if (!sphere.IsUnbounded() && !Reaches(sphere.center, sphere.radius)) return 1;
    }
    return ZelRepRender::FilterRepresentation(rep);
}

// --- Surfaces ---

void ZelCollisionRender::DrawZelViz3DFace(ZelViz3DFace* face)
{
    ZelVizVertexBuffer* const buffer = GetCurrentVertexBuffer();
    if (face && buffer) Touch(*face, buffer->GetVertices(), buffer->GetNumberOfVertices());
}

void ZelCollisionRender::Touch(Zel3DBoundingGP& surface)
{
    const zel::Mesh mesh(surface);
    if (mesh.GetFace()) Touch(*mesh.GetFace(), mesh.GetVertices(), mesh.GetVertexCount());
}

void ZelCollisionRender::Touch(const ZelViz3DFace& face, const float* vertices, unsigned int vertexCount)
{
    if (!vertices) return; // only the graphics card has them
    face.ForEachTriangle(vertexCount, [&](unsigned int a, unsigned int b, unsigned int c) {
        ZelMathPoint corners[3];
        ZelMathPoint* corner = corners;
        for (const unsigned int offset : {a, b, c}) {
            const float* const v = vertices + offset;
            *corner++ = ZelMathPoint(m_toWorld * ZelMathPointf(v[0], v[1], v[2]));
        }
        TouchTriangle(corners);
    });
}

namespace {

// The area that a disc about the origin has in common with the triangle of the origin and a side; negative when the
// side runs clockwise. Over the sides of any polygon these add up to the area in common with it.
double GetCommonArea(const ZelMathVector2D& from, const ZelMathVector2D& to, double radius)
{
    const auto cross = [](const ZelMathVector2D& a, const ZelMathVector2D& b) { return a.x * b.y - a.y * b.x; };
    const auto sector = [&](const ZelMathVector2D& a, const ZelMathVector2D& b) {
        return radius * radius / 2 * std::atan2(cross(a, b), a * b);
    };
    const ZelMathVector2D side = to - from;
    const double square = side * side, along = from * side, outside = from * from - radius * radius;
    const double discriminant = along * along - square * outside;
    if (square == 0 || discriminant <= 0) return sector(from, to);
    const double enter = (-along - std::sqrt(discriminant)) / square,
                 leave = (-along + std::sqrt(discriminant)) / square;
    if (enter >= 1 || leave <= 0) return sector(from, to);
    const ZelMathVector2D first = enter > 0 ? from + side * enter : from, last = leave < 1 ? from + side * leave : to;
    return sector(from, first) + cross(first, last) / 2 + sector(last, to);
}

} // namespace

void ZelCollisionRender::TouchTriangle(const ZelMathPoint (&corners)[3])
{
    const ZelMathVector side = corners[1] - corners[0], cross = side ^ (corners[2] - corners[0]);
    if (!(cross.SquareNorm() > 0)) return; // no area
    const ZelMathDirection normal(cross);
    const double height = normal * (m_center - corners[0]), depth = m_range - std::abs(height);
    if (!(depth > 0)) return;

    // The probe cuts a disc out of the plane.
    const double radius = std::sqrt(m_range * m_range - height * height);
    const ZelMathPoint middle = m_center - height * normal;
    if (IsCutAway(middle)) return;
    const ZelMathDirection x(side), y(normal ^ x);
    const auto inPlane = [&](const ZelMathPoint& p) { return ZelMathVector2D((p - middle) * x, (p - middle) * y); };
    double area = 0;
    for (int i = 0; i < 3; ++i) area += GetCommonArea(inPlane(corners[i]), inPlane(corners[(i + 1) % 3]), radius);
    if (!(area > 1e-12 * radius * radius)) return;
    ++m_contacts.count;
    m_contacts.push += area * depth * (height < 0 ? -normal : normal);
    m_contacts.area += area;
}
