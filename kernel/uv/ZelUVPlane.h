#pragma once

#include "kernel/uv/ZelUVGeometry.h"

// The points with a x + b y + c z + d = 0. Its normal is (a, b, c) as given.
class ZelUVPlane : public ZelUVGeometry {
public:
    ZelUVPlane() = default;
    explicit ZelUVPlane(const float plane[4]) : m_plane{plane[0], plane[1], plane[2], plane[3]} {}
    const float* GetPlaneEquation() const { return m_plane; }

    int GetDimension() const override { return 2; }
    using ZelUVGeometry::ComputeNormal, ZelUVGeometry::GetAxisSystem;
    static HRESULT ComputeNormal(const float* plane, const float* point, float* normal);
    HRESULT ComputeNormals(const float* points, unsigned int count, float* normals) const override;
    HRESULT GetAxisSystem(ZelMathPoint& origin, ZelMathDirection& u, ZelMathDirection& v,
                          ZelMathDirection& w) const override;
    ZelUVPlane* GetPlane() override
    {
        AddRef();
        return this;
    }

private:
    float m_plane[4] = {0, 0, 1, 0};
};
