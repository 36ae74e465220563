#pragma once

#include "kernel/uv/ZelUVGeometry.h"

// A torus: a tube whose middle runs on a circle.
class ZelUVTore : public ZelUVGeometry {
public:
    ZelUVTore() : ZelUVTore({}, {0, 0, 1}, 1, 2) {}
    ZelUVTore(const ZelMathPointf& center, const ZelMathDirectionf& axis, float tubeRadius, float circleRadius)
        : m_center(center), m_axis(axis), m_tubeRadius(tubeRadius), m_circleRadius(circleRadius)
    {
    }
    const ZelMathPointf& GetCenter() const { return m_center; }
    const ZelMathDirectionf& GetAxis() const { return m_axis; }
    float GetTubeRadius() const { return m_tubeRadius; }
    float GetCircleRadius() const { return m_circleRadius; }

    int GetDimension() const override { return 2; }
    using ZelUVGeometry::ComputeNormal, ZelUVGeometry::GetAxisSystem;
    static HRESULT ComputeNormal(const ZelMathPoint& center, const ZelMathDirection& axis, const double tubeRadius,
                                 const double circleRadius, const ZelMathDirection& u, const ZelMathDirection& v,
                                 const float* point, float* normal); // of unit length on the surface
    HRESULT ComputeNormals(const float* points, unsigned int count, float* normals) const override;
    HRESULT GetAxisSystem(ZelMathPoint& origin, ZelMathDirection& u, ZelMathDirection& v,
                          ZelMathDirection& w) const override
    {
        return GetAxisSystemOf(m_center, m_axis, origin, u, v, w);
    }
    ZelUVTore* GetTore() override
    {
        AddRef();
        return this;
    }

private:
    ZelMathPointf m_center;
    ZelMathDirectionf m_axis;
    float m_tubeRadius, m_circleRadius;
};
