#pragma once

#include "kernel/uv/ZelUVGeometry.h"

// A sphere without a radius leaves normals as the caller set them. Its direction is only kept.
class ZelUVSphere : public ZelUVGeometry {
public:
    ZelUVSphere() = default;
    ZelUVSphere(const ZelMathPointf& center, const ZelMathDirectionf& direction, float radius)
        : m_center(center), m_direction(direction), m_radius(radius)
    {
    }
    const ZelMathPointf& GetCenter() const { return m_center; }
    const ZelMathDirectionf& GetDirection() const { return m_direction; }
    float GetRadius() const { return m_radius; }

    int GetDimension() const override { return 3; }
    using ZelUVGeometry::ComputeNormal, ZelUVGeometry::GetAxisSystem;
    static HRESULT ComputeNormal(const ZelMathPointf& center, const float radius, const float* point, float* normal);
    HRESULT ComputeNormals(const float* points, unsigned int count, float* normals) const override;
    HRESULT GetAxisSystem(ZelMathPoint& origin, ZelMathDirection& u, ZelMathDirection& v,
                          ZelMathDirection& w) const override;
    ZelUVSphere* GetSphere() override
    {
        AddRef();
        return this;
    }

private:
    ZelMathPointf m_center;
    ZelMathDirectionf m_direction;
    float m_radius = 0;
};
