#include "kernel/viewpoints/View3D.h"

using namespace zel;

void View3D::Orthogonalize()
{
    const ZelMathVectorf across = GetAcross();
    up = ZelMathDirectionf(across ^ sight);
    right = ZelMathDirectionf(across);
    sight.Normalize();
    RebuildMatrices();
}

// To the right, of any length. An up direction along the sight says nothing: then the view nods there from the one
// before, as a head does.
ZelMathVectorf View3D::GetAcross() const
{
    const auto lies = [this](const ZelMathVectorf& direction, float least) { // across the sight, not along it
        return (sight ^ direction).Norm() > least;
    };
    if (lies(up, 1e-6f)) return sight ^ up;
    const float(&m)[4][4] = eyeToModel.m;
    const ZelMathVectorf upBefore(m[1][0], m[1][1], m[1][2]), backBefore(m[2][0], m[2][1], m[2][2]);
    return sight ^ (lies(backBefore, 1e-3f) ? backBefore * (sight * up) : upBefore);
}

void View3D::RebuildMatrices()
{
    if (indirectAxis) right = -right;
    eyeToModel.SetComponents(right, up, -sight, eye);
    eyeToModel.GetInvertedMatrix(modelToEye);
}

void View3D::ComputeObliqueShift()
{
    // How far the projection direction leaves the sight until it reaches the near plane. Beyond a right angle it never
    // does.
    obliqueShift = {};
    const float along = sight * projectionDirection;
    if (!oblique || !IsPerspective() || !(along > 0)) return;
    const float distance = GetNearPlane();
    obliqueShift = modelToEye * (projectionDirection * (distance / along) - sight * distance);
}
