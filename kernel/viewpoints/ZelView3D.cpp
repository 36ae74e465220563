#include "kernel/viewpoints/ZelView3D.h"

void ZelView3D::Orthogonalize()
{
    const ZelMathVectorf across = sight ^ up;
    up = ZelMathDirectionf(across ^ sight);
    right = ZelMathDirectionf(across);
    sight.Normalize();
    RebuildMatrices();
}

void ZelView3D::RebuildMatrices()
{
    if (indirectAxis) right = -right;
    eyeToModel.SetComponents(right, up, -sight, eye);
    eyeToModel.GetInvertedMatrix(modelToEye);
}

void ZelView3D::ComputeObliqueShift()
{
    // How far the projection direction leaves the sight until it reaches the near plane. Beyond a right angle it never
    // does.
    obliqueShift = {};
    const float along = sight * projectionDirection;
    if (!oblique || !IsPerspective() || !(along > 0)) return;
    const float distance = GetNearPlane();
    obliqueShift = modelToEye * (projectionDirection * (distance / along) - sight * distance);
}
