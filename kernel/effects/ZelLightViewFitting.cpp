#include "kernel/effects/ZelLightViewFitting.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/ZelDistances.h"
#include "kernel/core/ZelVectorTests.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <memory>
#include <numbers>
#include <span>
#include <utility>
#include <vector>

namespace {
using Cloud = std::vector<ZelMathPointf>;

// Near faces first, then counter-clockwise from the lower left corner as the sides of a box follow each other.
constexpr int sides[6][4] = {{0, 1, 2, 3}, {4, 5, 6, 7}, {0, 1, 5, 4}, {3, 2, 6, 7}, {1, 2, 6, 5}, {0, 3, 7, 4}};

Cloud GetCorners(const ZelMathPointf& min, const ZelMathPointf& max)
{
    return {{min.x, min.y, min.z}, {min.x, max.y, min.z}, {max.x, max.y, min.z}, {max.x, min.y, min.z},
            {min.x, min.y, max.z}, {min.x, max.y, max.z}, {max.x, max.y, max.z}, {max.x, min.y, max.z}};
}

Cloud GetBoxCloud(Zel3DBagRepWithBox& casters)
{
    const float* const box = casters.GetBoundingBox();
    return box ? GetCorners({box[0], box[1], box[2]}, {box[3], box[4], box[5]}) : Cloud();
}

Cloud GetCloud(float width, float height, float aspect, float density, Zel3DViewpoint* camera,
               ZelVisLightViewFittingMode mode, Zel3DBagRepWithBox& casters)
{
    if (mode == ZelFitLightViewToSphere) {
        const Zel3DBoundingSphere& sphere = casters.GetBoundingElement();
        const ZelMathVectorf half(sphere.radius, sphere.radius, sphere.radius);
        return GetCorners(sphere.center - half, sphere.center + half);
    }
    Cloud cloud = GetBoxCloud(casters);
    if (mode != ZelFitLightViewToVisibleBox || !camera || cloud.empty())
        return mode == ZelFitLightViewToBox ? cloud : Cloud();
    ZelMathPointf frustum[8];
    camera->SetNearFar(width, height, density);
    camera->GetAbsoluteFrustum(frustum, width, height, 0, aspect);
    Cloud visible(ZelIntersectedVolumeSize);
    int count = 0;
    ComputeIntersectedVolume(width, height, aspect, camera, frustum, cloud.data(), visible.data(), count);
    visible.resize(size_t(count));
    return visible;
}

// How far a cloud reaches in a view: on its picture, with the points in eye coordinates, and in depth.
struct Extent {
    ZelMathPointf right, left, top, bottom;
    float maxZ = -FLT_MAX, minZ = FLT_MAX;

    Extent() = default;
    Extent(Zel3DViewpoint& view, float width, float height, float aspect, std::span<const ZelMathPointf> cloud)
    {
        Measure(view, width, height, aspect, cloud);
    }
    void Measure(Zel3DViewpoint& view, float width, float height, float aspect, std::span<const ZelMathPointf> cloud)
    {
        Zel4x4Matrix projection;
        view.ComputeProjectionMatrix(width, height, aspect, projection);
        float r = -FLT_MAX, l = FLT_MAX, t = -FLT_MAX, b = FLT_MAX;
        for (const ZelMathPointf& point : cloud) {
            const ZelMathPointf eye = view.GetModelToEyeMatrix() * point;
            ZelMathPointf picture = projection * eye;
            const float scale = !view.IsPerspective() ? 1 : eye.z == 0 ? -1 : -1 / eye.z;
            picture.x *= scale, picture.y *= scale;
            if (IsGreaterf(picture.x, r)) r = picture.x, right = eye;
            if (IsLesserf(picture.x, l)) l = picture.x, left = eye;
            if (IsGreaterf(picture.y, t)) t = picture.y, top = eye;
            if (IsLesserf(picture.y, b)) b = picture.y, bottom = eye;
            if (IsGreaterf(eye.z, maxZ)) maxZ = eye.z;
            if (IsLesserf(eye.z, minZ)) minZ = eye.z;
        }
    }
};
}

// --- The light's view ---

void SetLightView(float size, float aspect, float density, Zel3DViewpoint* light, Zel3DLightSourceRep* source)
{
    if (!light || !source) return;
    ZelLightSourceType type;
    ZelMathPointf position;
    ZelMathDirectionf direction;
    float angle, parameter;
    source->GetType(type);
    source->GetLocationParameters(position, direction);
    source->GetSpotLightParameters(angle, parameter);
    if (type == ZelDirectionalLight) direction = ZelMathDirectionf(-direction.x, -direction.y, -direction.z);
    const bool vertical = std::abs(direction.y) > 0.999f; // any other up direction will do
    const ZelMathDirectionf up = vertical ? ZelMathDirectionf(0, 0, 1) : ZelMathDirectionf(0, 1, 0);

    light->BeginModification();
    light->Set(position, direction, up);
    if (light->IsPerspective()) {
        light->SetAngle(std::min(angle, 45.f)); // as the fit has it; 360 is a lamp without a cone
        const Zel3DBoundingSphere lit = light->GetBoundingSphere();
        const float reach = lit.center.DistanceTo(position) + lit.radius;
        if (reach > 0 && reach < 1) light->SetFocus(reach); // small scenes want a near plane to their measure
        light->SetNearFar(size, size, density);
    } else {
        light->Reframe(size, size, density, aspect, light->GetBoundingSphere());
    }
    light->EndModification(1);
}

int FitLightView(float size, float width, float height, float aspect, float density, Zel3DViewpoint* light,
                 Zel3DViewpoint* camera, ZelDataShadowMapping* data, Zel3DBagRepWithBox* casters,
                 ZelVisLightViewFittingMode mode)
{
    Zel3DLightSourceRep* const source = data ? data->GetLightSource() : nullptr;
    if (!light || !camera || !casters || !source) return 0;
    const Cloud cloud = GetCloud(width, height, aspect, density, camera, mode, *casters);
    if (cloud.empty()) return 0;
    ZelLightSourceType type;
    source->GetType(type);
    if (type != ZelDirectionalLight && type != ZelSpotLight) return 1;

    const Extent extent(*light, size, size, aspect, cloud);
    const float farDistance = -extent.minZ;
    float nearDistance = data->GetNear();
    if (!(nearDistance > 0 && nearDistance < farDistance)) {
        const float nearest = mode == ZelFitLightViewToVisibleBox
                                  ? GiveMinimalNear(size, light, aspect, density, casters) // others cast into the view
                                  : -extent.maxZ;
        nearDistance = std::max(nearest, (farDistance - nearest) / 5);
    }

    float r = 0, l = 0, u = 0, b = 0;
    ComputeRLUB(light->GetProjectionType(), extent.right, extent.left, extent.top, extent.bottom, nearDistance, r, l, u,
                b);
    if (type == ZelSpotLight) {
        float cutOff, parameter;
        source->GetSpotLightParameters(cutOff, parameter);
        const double widest = std::min(std::numbers::pi / 4, cutOff * std::numbers::pi / 180);
        const float limit = float(std::tan(widest) * nearDistance);
        for (float* bound : {&r, &l, &u, &b}) *bound = std::clamp(*bound, -std::abs(limit), std::abs(limit));
        if (extent.maxZ >= 0) r = u = limit, l = b = -limit; // something lies beside the light: it may be anywhere
        if (nearDistance >= farDistance || l >= r || b >= u) return 0;
        for (float* bound : {&r, &l, &u, &b}) *bound *= 1.01f;
    }
    light->BeginModification();
    light->SetFrustum(l, r, b, u, nearDistance, farDistance);
    light->EndModification(1);
    return 1;
}

// --- Clouds ---

void GiveBoundingCloudOfPoints(float width, float height, float aspect, float density, Zel3DViewpoint* camera,
                               ZelVisLightViewFittingMode mode, Zel3DBagRepWithBox* casters, int& count,
                               ZelMathPointf** points)
{
    count = 0;
    *points = nullptr;
    if (!casters) return;
    const Cloud cloud = GetCloud(width, height, aspect, density, camera, mode, *casters);
    if (cloud.empty()) return;
    *points = new ZelMathPointf[cloud.size()];
    count = int(cloud.size());
    std::copy(cloud.begin(), cloud.end(), *points);
}

void GetBoundingFrustum(float width, float height, float aspect, Zel3DViewpoint* view, ZelMathPointf* points, int count,
                        ZelMathPointf& right, ZelMathPointf& left, ZelMathPointf& top, ZelMathPointf& bottom,
                        float& maxZ, float& minZ)
{
    if (!view || !points || count <= 0) return;
    Extent extent;
    extent.maxZ = maxZ;
    extent.minZ = minZ;
    extent.Measure(*view, width, height, aspect, std::span(points, size_t(count)));
    right = extent.right, left = extent.left, top = extent.top, bottom = extent.bottom;
    maxZ = extent.maxZ, minZ = extent.minZ;
}

void ComputeRLUB(ZelProjectionType type, ZelMathPointf right, ZelMathPointf left, ZelMathPointf top,
                 ZelMathPointf bottom, float nearDistance, float& r, float& l, float& u, float& b)
{
    if (type != ZelPerspective) {
        r = right.x, l = left.x, u = top.y, b = bottom.y;
        return;
    }
    if (right.z == 0 || left.z == 0 || top.z == 0 || bottom.z == 0) return;
    r = right.x * nearDistance / -right.z;
    l = left.x * nearDistance / -left.z;
    u = top.y * nearDistance / -top.z;
    b = bottom.y * nearDistance / -bottom.z;
}

float GiveMinimalNear(float size, Zel3DViewpoint* light, float aspect, float, Zel3DBagRepWithBox* casters)
{
    if (!light || !casters) return -1;
    return -Extent(*light, size, size, aspect, GetBoxCloud(*casters)).maxZ;
}

float GiveAutoShadowLightNear(Zel3DViewpoint*, Zel3DLightSourceRep*) { return 0; }

// --- Boxes and frusta ---

void ComputeIntersectedVolume(float width, float height, float aspect, Zel3DViewpoint* camera, ZelMathPointf* frustum,
                              ZelMathPointf* box, ZelMathPointf* out, int& count)
{
    if (!camera || !frustum || !box) return;
    count = 0;
    for (int i = 0; i < 8; ++i)
        if (IsPointInsideFrustum(width, height, aspect, camera, box[i])) out[count++] = box[i];
    for (int i = 0; i < 8; ++i)
        if (IsPointInsideBoundingBox(frustum[i], box)) out[count++] = frustum[i];

    const auto takeSide = [](const ZelMathPointf* corners, const int(&side)[4], ZelMathPointf* to) {
        for (int i = 0; i < 4; ++i) to[i] = corners[side[i]];
    };
    ZelMathPointf ofFrustum[4], ofBox[4];
    for (const auto& frustumSide : sides) {
        takeSide(frustum, frustumSide, ofFrustum);
        for (const auto& boxSide : sides) {
            if (count + 2 > ZelIntersectedVolumeSize) return;
            takeSide(box, boxSide, ofBox);
            if (IntersectPolygones(ofFrustum, ofBox, 4, 4, out[count], out[count + 1])) count += 2;
        }
    }
}

int IsPointInsideBoundingBox(ZelMathPointf p, ZelMathPointf* box)
{
    return p.x >= box[0].x && p.x <= box[3].x && p.y >= box[0].y && p.y <= box[1].y && p.z >= box[0].z &&
           p.z <= box[4].z;
}

void ComputeRelativeFrustumBox(float width, float height, float aspect, Zel3DViewpoint* view, ZelMathPointf* out)
{
    if (!view) return;
    view->GetAbsoluteFrustum(out, width, height, 0, aspect);
    for (int i = 0; i < 8; ++i) out[i] = view->GetModelToEyeMatrix() * out[i];
}

int IsPointInsideFrustum(float width, float height, float aspect, Zel3DViewpoint* view, ZelMathPointf point)
{
    if (!view) return 0;
    ZelMathPointf f[8];
    ComputeRelativeFrustumBox(width, height, aspect, view, f);
    const ZelMathPointf p = view->GetModelToEyeMatrix() * point;
    if (p.z > f[0].z || p.z < f[4].z) return 0;
    const float left = (p.z - f[0].z) * (f[4].x - f[0].x) - (p.x - f[0].x) * (f[4].z - f[0].z);
    const float right = (p.z - f[3].z) * (f[7].x - f[3].x) - (p.x - f[3].x) * (f[7].z - f[3].z);
    const float top = (p.y - f[1].y) * (f[5].z - f[1].z) - (p.z - f[1].z) * (f[5].y - f[1].y);
    const float bottom = (p.y - f[0].y) * (f[4].z - f[0].z) - (p.z - f[0].z) * (f[4].y - f[0].y);
    return !(left < 0 || right > 0 || top < 0 || bottom > 0);
}

// --- What the fit looks like ---

void CreateBox(ZelMathPointf* corners, Zel3DBagRep** bag, int color, Zel3DBagRep* parent)
{
    if (!corners) return;
    auto* const box = new Zel3DBagRep;
    if (bag && !*bag) *bag = box;
    if (parent) parent->AddChild(*box);
    Zel3DBoundingSphere everywhere;
    everywhere.SetState(ZelBoundingElement::Unbounded);
    constexpr int edges[12][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                                  {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
    constexpr int defaultColor = 253;
    for (const auto& edge : edges) {
        auto* const line = new Zel3DLineRep(corners[edge[0]], corners[edge[1]]);
        line->SetBoundingElement(everywhere);
        if (color) line->SetColor(color > 0 && color < 256 ? unsigned(color) : defaultColor);
        box->AddChild(*line);
    }
}

void DestroyBox(Zel3DBagRep** bag, Zel3DBagRep* parent)
{
    if (!bag || !*bag) return;
    if (parent) parent->RemoveChild(**bag);
    std::exchange(*bag, nullptr)->Destroy();
}
