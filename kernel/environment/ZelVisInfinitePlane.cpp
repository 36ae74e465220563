// Where the ground lies, and what it takes over from the one before.
#include "kernel/environment/ZelVisInfinitePlane.h"

#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"
#include "kernel/environment/ZelVisInfiniteLight.h"
#include "kernel/render/Zel3DBoundingBoxRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathTransformation.h"

#include <algorithm>
#include <cmath>

ZelVisInfinitePlane* ZelVisInfinitePlane::Create(const ZelVisPlaneEnvExtendedData& data,
                                                 list<ZelVisInfiniteLight>& lights, const ZelVisColorf& ambient,
                                                 unsigned int inDepthBuffer, Zel3DBagRep& bag,
                                                 ZelVisInfinitePlane* previous, unsigned int& flags)
{
    ZelOwned<ZelVisInfinitePlane> plane(new ZelVisInfinitePlane);
    plane->_inDepthBuffer = inDepthBuffer || data._tilePrinting;
    plane->Build(data, lights, ambient, bag, previous, flags);
    return plane.release();
}

ZelVisInfinitePlane::ZelVisInfinitePlane()
{
    SetColor(255);
    SetColorRGBA(255, 255, 255, 255);
    SetInheritanceMode(0x1000); // its transparency holds for what is below
}

ZelVisInfinitePlane::~ZelVisInfinitePlane() = default;

void ZelVisInfinitePlane::Destroy()
{
    Empty();
    Zel3DBagRep::Destroy();
}

void ZelVisInfinitePlane::Attach(ZelSupport& support)
{
    Empty();
    Zel3DViewpoint* const viewpoint = support.GetMain3DViewpoint();
    if (!viewpoint || !viewpoint->GetMainBag()) return;
    ChangeFlags([](unsigned int flags) { return flags | Deaf; });
    AddChild(*viewpoint->GetMainBag());
    ChangeFlags([](unsigned int flags) { return flags & ~Deaf; });
}

void ZelVisInfinitePlane::Build(const ZelVisPlaneEnvExtendedData& data, list<ZelVisInfiniteLight>& lights,
                                const ZelVisColorf& ambient, Zel3DBagRep& bag, ZelVisInfinitePlane* previous,
                                unsigned int& flags)
{
    SetPlacement(data);
    if (_inDepthBuffer) {
        _depthRep.reset(new Zel3DRep);
        _depthRep->SetShowFreeMode(1); // the ground lies below hidden parts, too
    }
    if (_positionKind == Placement::Manual) Place(_origin, _size);
    SetColors(data, lights, ambient);
    if (data._groundActivation) BuildGround(data);
    if (const auto* const texture = data.GetBasicTextureData())
        _material = ZelRef<ZelVisInfinitePlaneMaterial>::Take(ZelVisInfinitePlaneBasicMaterial::Create(*texture));
    else if (const auto* const textures = data.GetMultiTextureData())
        _material = ZelRef<ZelVisInfinitePlaneMaterial>::Take(
            ZelVisInfinitePlaneMultiMaterial::Create(*textures, data._mirrorCoef));
    BuildGrid(data);

    const bool placed = previous && TakePlacement(*previous);
    if (!_groundVertices.empty() && data._shadowsAllowed) BuildShadows(lights, previous);
    _mirrorCoef = data._mirrorCoef;
    if (!_groundVertices.empty() && _mirrorCoef > 0) {
        if (placed && previous->_mirror && previous->_mirror->IsSimilarWithData(data)) _mirror = previous->_mirror;
        if (!_mirror) {
            _mirror = ZelRef<ZelVisInfinitePlaneMirror>::Take(ZelVisInfinitePlaneMirror::Create(data, _matrix));
            flags = 1;
        }
    }
    if (_depthRep) bag.AddChild(*_depthRep);
}

void ZelVisInfinitePlane::SetPlacement(const ZelVisPlaneEnvExtendedData& data)
{
    _normal = data._normal;
    const ZelMathVectorf direction = data._direction;
    ZelMathVectorf within = direction - (direction * _normal) * _normal;
    if (within.SquareNorm() < 1e-12f) // along the normal: any other axis
        within = _normal ^ (std::abs(_normal.x) < 0.9f ? ZelMathVectorf(1, 0, 0) : ZelMathVectorf(0, 1, 0));
    _axisU = ZelMathDirectionf(within);
    _axisV = _normal ^ _axisU;
    _origin = data._origin + (data._deltaPosition.x * _axisU + data._deltaPosition.y * _axisV);

    _backFaceActivation = data._backFaceActivation;
    _radiusRatio = data._radiusRatio;
    _size = data._radius * _radiusRatio;
    _altitudeRatio = data._altitudeRatio;
    _fadingExponent = data._fadingStrength;
    switch (data._positionMode) {
    case ZelVisPlaneEnvData::ZelVisPositionHalfManualWithZBuffer: _inDepthBuffer = true; [[fallthrough]];
    case ZelVisPlaneEnvData::ZelVisPositionHalfManual: _positionKind = Placement::HalfManual; break;
    case ZelVisPlaneEnvData::ZelVisPositionManualWithZBuffer: _inDepthBuffer = true; [[fallthrough]];
    case ZelVisPlaneEnvData::ZelVisPositionManual: _positionKind = Placement::Manual; break;
    default: break;
    }
}

void ZelVisInfinitePlane::Place(const ZelMathPointf& position, float size)
{
    _position = position;
    _size = size;
    _matrix = Zel4x4Matrix(size * _axisU, size * _axisV, size * _normal, ZelMathVectorf(position));
    SetBounds(position, size);
}

// What stands for the plane lies in the scene, so this would count as a change there.
void ZelVisInfinitePlane::SetBounds(const ZelMathPointf& center, float radius)
{
    const Zel3DBoundingSphere sphere(center, radius, 0);
    if (_depthRep) {
        ChangeFlags([](unsigned int flags) { return flags | Deaf; });
        _depthRep->SetBoundingElement(sphere);
        ChangeFlags([](unsigned int flags) { return flags & ~Deaf; });
    }
    SetBoundingElement(sphere);
}

// --- What the plane before has computed ---

bool ZelVisInfinitePlane::TakePlacement(const ZelVisInfinitePlane& previous)
{
    const unsigned int before = previous._flags;
    if (previous._positionKind != _positionKind || !(before & PositionComputed)) return false;
    const bool same = previous._origin == _origin && previous._normal == _normal && previous._axisU == _axisU &&
                      previous._altitudeRatio == _altitudeRatio && previous._radiusRatio == _radiusRatio &&
                      (_positionKind != Placement::Manual || previous._size == _size);
    if (!same && !(before & PositionLocked)) return false;

    if (_positionKind != Placement::Manual) {
        _position = previous._position;
        _size = previous._size;
        _matrix = previous._matrix;
    }
    SetBounds(previous._position, previous._size);
    _sceneCenter = previous._sceneCenter;
    _sceneRadius = previous._sceneRadius;
    ChangeFlags([before](unsigned int flags) {
        return (flags & ~PositionInvalid) | PositionComputed | (before & (PositionPending | Stands));
    });
    return true;
}

bool ZelVisInfinitePlane::HasSamePlace(const ZelVisInfinitePlane& previous) const
{
    const unsigned int before = previous._flags;
    return previous._positionKind == _positionKind &&
           (_positionKind == Placement::Manual || _flags & before & PositionComputed) && previous._normal == _normal &&
           (_position - previous._position) * previous._normal == 0 && before & ShadowsComputed;
}

void ZelVisInfinitePlane::BuildShadows(const list<ZelVisInfiniteLight>& lights, const ZelVisInfinitePlane* previous)
{
    std::vector<const ZelVisInfiniteLight*> casting;
    for (int i = 0; i < lights.Count(); ++i)
        if (lights[i]->_shadowActivation && lights[i]->_planeInfluence > 0) casting.push_back(lights[i]);

    if (previous && HasSamePlace(*previous)) {
        for (const ZelVisInfiniteLight* const light : casting)
            for (const auto& shadow : previous->_shadows)
                if (shadow->IsOf(*light)) {
                    _shadows.push_back(shadow);
                    break;
                }
        if (_shadows.size() == casting.size()) {
            const unsigned int pending = previous->_flags & ShadowsPending;
            ChangeFlags(
                [pending](unsigned int flags) { return (flags & ~ShadowsInvalid) | ShadowsComputed | pending; });
            return;
        }
        _shadows.clear();
    }
    for (const ZelVisInfiniteLight* const light : casting)
        _shadows.push_back(ZelRef<ZelVisInfinitePlaneShadow>::Take(ZelVisInfinitePlaneShadow::Create(*light)));
}

// --- Its place below the scene ---

void ZelVisInfinitePlane::ComputePosition(ZelVisInfinitePlaneUpdateData& data)
{
    ChangeFlags([&](unsigned int flags) { // changes from now on are for the next frame
        if (data._computePosition) flags &= ~PositionInvalid;
        if (data._computeShadows) flags &= ~ShadowsInvalid;
        return data._shadowsSuspended ? flags | ShadowsInvalid : flags;
    });
    if (!data._computePosition) return;
    const Zel4x4Matrix turn(_axisU, _axisV, _normal, ZelMathVectorf(0, 0, 0));
    Zel4x4Matrix toPlane;
    turn.GetInvertedMatrix(toPlane);
    Zel3DBoundingBoxRender render(ZelSupport::GetPlain(), ZelMathTransformation());
    render.SetShowSpace(data._showSpace);
    render.SetMatrix(toPlane);
    for (int i = 0; i < m_children.Count(); ++i) m_children[i]->Draw(render, 0);

    ZelMathPointf min, max;
    render.GetBoundingBox(min, max);
    const float diagonal = min.DistanceTo(max);
    const ZelMathPointf middle((min.x + max.x) / 2, (min.y + max.y) / 2, (min.z + max.z) / 2);
    data._sceneCenter = turn * middle;
    data._sceneRadius = diagonal / 2;
    if (_positionKind == Placement::Manual) return;

    const float below = 2 * diagonal * (float(_altitudeRatio) * 0.005f);
    data._position = turn * ZelMathPointf(middle.x, middle.y, min.z - below);
    if (_positionKind == Placement::HalfManual)
        data._position += -((data._position - _origin) * _normal) * _normal; // at the height of the origin
    data._size = 2 * diagonal * _radiusRatio;
    data._matrix =
        Zel4x4Matrix(data._size * _axisU, data._size * _axisV, data._size * _normal, ZelMathVectorf(data._position));
}

void ZelVisInfinitePlane::UpdatePosition(const ZelVisInfinitePlaneUpdateData& data)
{
    if (!data._computePosition) return;
    if (_positionKind != Placement::Manual) {
        Place(data._position, data._size);
        if (_mirror) _mirror->Update(_matrix);
    }
    _sceneCenter = data._sceneCenter;
    _sceneRadius = data._sceneRadius;
    ChangeFlags([&](unsigned int flags) {
        flags = data._sceneRadius > 0 ? flags | Stands : flags & ~Stands;
        return flags & PositionInvalid ? flags : flags | PositionComputed;
    });
}

float ZelVisInfinitePlane::ComputeDrawRatio(const Zel3DViewpoint& viewpoint) const
{
    const ZelMathVectorf toEye = viewpoint.IsPerspective() ? ZelMathDirectionf(viewpoint.GetOrigin() - _position)
                                                           : -viewpoint.GetSightDirection();
    const double d = toEye * _normal;
    if (d == 0) return 0;
    const double ratio = 1 - std::pow(1 - std::min(std::abs(d), 1.0), double(_fadingExponent));
    return float(d > 0 ? ratio : -ratio);
}
