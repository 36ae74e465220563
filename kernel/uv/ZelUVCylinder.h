#pragma once

#include "kernel/uv/ZelUVCircle.h"

// Known by any circle on it.
class ZelUVCylinder : public ZelUVCircle {
public:
    using ZelUVCircle::ZelUVCircle;

    int GetDimension() const override { return 2; }
    using ZelUVGeometry::ComputeNormal;
    HRESULT ComputeNormal(const ZelMathDirection& u, const ZelMathDirection& v, const float* point,
                          float* normal) const; // of unit length on the surface
    HRESULT ComputeNormals(const float* points, unsigned int count, float* normals) const override;
    using ZelUVCircle::ComputeTangents; // at chosen points: those of the circles
    HRESULT ComputeTangents(const float*, unsigned int, float*) const override { return E_NOTIMPL; }
    ZelUVCircle* GetCircle() override { return nullptr; }
    ZelUVCylinder* GetCylinder() override
    {
        AddRef();
        return this;
    }
};
