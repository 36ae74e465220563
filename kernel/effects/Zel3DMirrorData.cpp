#include "kernel/effects/Zel3DMirrorData.h"

#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cmath>

using namespace zel;

namespace {
// A normal follows the plane, whatever the matrix does to angles.
ZelMathVectorf MoveNormal(const Zel4x4Matrix& matrix, const ZelMathVectorf& normal)
{
    const ZelMathVectorf axis = std::abs(normal.x) < 0.5f ? ZelMathVectorf(1, 0, 0) : ZelMathVectorf(0, 1, 0);
    const ZelMathVectorf u = normal ^ axis, v = normal ^ u;
    const ZelMathVectorf moved = (matrix * u) ^ (matrix * v);
    return moved * (matrix * normal) < 0 ? moved * -1.0f : moved;
}
}

Zel3DMirrorData::Zel3DMirrorData(Zel3DMirrorRep* mirror, ZelRepPath* path, const Zel4x4Matrix* matrix)
    : m_mirror(mirror)
{
    if (path) m_path = ZelRef<ZelRepPath>::Take(new ZelRepPath(*path));
    Update(matrix);
}

Zel3DMirrorData* Zel3DMirrorData::Create(Zel3DMirrorRep* mirror, ZelRepPath* path, const Zel4x4Matrix* matrix)
{
    return new Zel3DMirrorData(mirror, path, matrix);
}

Zel3DMirrorRep* Zel3DMirrorData::GetMirror() const { return static_cast<Zel3DMirrorRep*>(m_mirror.GiveRep()); }

void Zel3DMirrorData::Update(const Zel4x4Matrix* matrix)
{
    const Zel3DMirrorRep* const mirror = GetMirror();
    if (!mirror) return;
    m_point = mirror->GetPlanePoint();
    m_normal = mirror->GetPlaneNormal();
    m_isFlat = false;
    m_place = matrix ? *matrix : Zel4x4Matrix();
    if (matrix) {
        m_point = *matrix * m_point;
        const ZelMathVectorf normal = MoveNormal(*matrix, m_normal);
        const float length = normal.Norm();
        m_isFlat = !(length > 0 && std::isfinite(length));
        if (!m_isFlat) m_normal = normal / length;
    }

    // x becomes x - 2 ((x - p) . n) n
    const double n[] = {m_normal.x, m_normal.y, m_normal.z};
    const double distance = n[0] * m_point.x + n[1] * m_point.y + n[2] * m_point.z;
    const auto row = [&](int i) {
        double v[3];
        for (int k = 0; k < 3; ++k) v[k] = (i == k) - 2 * n[i] * n[k];
        return ZelMathVectorf(float(v[0]), float(v[1]), float(v[2]));
    };
    m_mirrorMatrix = Zel4x4Matrix(
        row(0), row(1), row(2),
        ZelMathVectorf(float(2 * distance * n[0]), float(2 * distance * n[1]), float(2 * distance * n[2])));
    m_inverse = m_mirrorMatrix; // a reflection undoes itself
    if (matrix) {
        Zel4x4Matrix back;
        matrix->GetInvertedMatrix(back);
        m_inverse = back * m_mirrorMatrix;
    }
}

Zel3DViewpoint* Zel3DMirrorData::CreateMirrorViewpoint(const Zel3DViewpoint& viewpoint, Zel3DBagRep* lights) const
{
    const Zel3DMirrorRep* const mirror = GetMirror();
    auto behind = ZelRef<Zel3DViewpoint>::Take(mirror && !m_isFlat ? viewpoint.Clone() : nullptr);
    if (!behind) return nullptr;
    if (mirror->GetMirroredReps()) {
        behind->AddRep(mirror->GetMirroredReps());
        behind->AddRep(lights);
    } else if (const list<ZelRep>* const reps = viewpoint.GetRepList()) {
        for (int i = 0; i < reps->Count(); ++i) behind->AddRep(static_cast<Zel3DRep*>((*reps)[i]));
    }

    const ZelMathDirectionf sight = m_mirrorMatrix * viewpoint.GetSightDirection();
    const ZelMathDirectionf up = m_mirrorMatrix * viewpoint.GetUpDirection();
    const ZelMathPointf eye = m_mirrorMatrix * viewpoint.GetOrigin();
    behind->BeginModification();
    behind->Set(eye, sight, up);
    if (viewpoint.IsProjectionDirection())
        behind->SetProjectionDirectionAs(m_mirrorMatrix * viewpoint.GetProjectionDirection());
    behind->EndModification(0);
    behind->SetIndirectAxisMode();
    if (const View3D& view = viewpoint.GetView(); view.frustumMode != View3D::Computed) { // else it is dropped
        const Frustum& f = view.frustum;
        behind->SetFrustum(f.left, f.right, f.bottom, f.top, f.nearDistance, f.farDistance);
    }
    return behind.Detach();
}

int Zel3DMirrorData::IsLinkToGP(const Zel3DMirrorGP* surface) const
{
    const Zel3DMirrorRep* const mirror = GetMirror();
    return surface && mirror && mirror->GetSurface() == surface;
}

bool Zel3DMirrorData::IsAt(const Zel4x4Matrix& place) const
{
    constexpr float rounding = 1e-5f;
    return std::equal(place.Data(), place.Data() + 16, m_place.Data(),
                      [](float a, float b) { return std::abs(a - b) <= rounding * std::max(1.f, std::abs(a)); });
}

int Zel3DMirrorData::IsBlurred() const
{
    const Zel3DMirrorRep* const mirror = GetMirror();
    return mirror && mirror->GetBlurringLevel() != 0 ? int(mirror->GetBlurringNumPass()) : 0;
}
