#pragma once

#include "kernel/uv/ZelUVGeometry.h"

class ZelUVCone : public ZelUVGeometry {
public:
    ZelUVCone();
    ZelUVCone(const ZelMathPointf& apex, const ZelMathDirectionf& axis, float halfAngle)
        : m_apex(apex), m_axis(axis), m_halfAngle(halfAngle)
    {
    }
    const ZelMathPointf& GetApex() const { return m_apex; }
    const ZelMathDirectionf& GetAxis() const { return m_axis; }
    float GetHalfAngle() const { return m_halfAngle; } // radians

    int GetDimension() const override { return 2; }
    using ZelUVGeometry::ComputeNormal, ZelUVGeometry::GetAxisSystem;
    static HRESULT ComputeNormal(const ZelMathPoint& apex, const ZelMathDirection& axis, const double halfAngle,
                                 const ZelMathDirection& u, const ZelMathDirection& v, const float* point,
                                 float* normal); // of unit length
    HRESULT ComputeNormals(const float* points, unsigned int count, float* normals) const override;
    HRESULT GetAxisSystem(ZelMathPoint& origin, ZelMathDirection& u, ZelMathDirection& v,
                          ZelMathDirection& w) const override
    {
        return GetAxisSystemOf(m_apex, m_axis, origin, u, v, w);
    }
    ZelUVCone* GetCone() override
    {
        AddRef();
        return this;
    }

private:
    ZelMathPointf m_apex;
    ZelMathDirectionf m_axis;
    float m_halfAngle;
};
