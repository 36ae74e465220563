#pragma once

#include "kernel/uv/ZelUVGeometry.h"

// Runs counter-clockwise about its axis.
class ZelUVCircle : public ZelUVGeometry {
public:
    ZelUVCircle() : ZelUVCircle({}, {0, 0, 1}, 1) {}
    ZelUVCircle(const ZelMathPointf& center, const ZelMathDirectionf& axis, float radius)
        : m_center(center), m_axis(axis), m_radius(radius)
    {
    }
    const ZelMathPointf& GetCenter() const { return m_center; }
    const ZelMathDirectionf& GetAxis() const { return m_axis; }
    float GetRadius() const { return m_radius; }

    int GetDimension() const override { return 1; }
    using ZelUVGeometry::ComputeTangent, ZelUVGeometry::GetAxisSystem;
    static HRESULT ComputeTangent(const ZelMathPoint& center, const ZelMathDirection& axis, const double radius,
                                  const ZelMathDirection& u, const ZelMathDirection& v, const float* point,
                                  float* tangent); // of unit length on the circle
    HRESULT ComputeTangents(const float* points, unsigned int count, float* tangents) const override;
    HRESULT ComputeTangents(unsigned int indexWidth, unsigned char indicesAreVertexNumbers, void* indices,
                            const float* points, unsigned int count, float* tangents) const override;
    HRESULT GetAxisSystem(ZelMathPoint& origin, ZelMathDirection& u, ZelMathDirection& v,
                          ZelMathDirection& w) const override
    {
        return GetAxisSystemOf(m_center, m_axis, origin, u, v, w);
    }
    ZelUVCircle* GetCircle() override
    {
        AddRef();
        return this;
    }

private:
    ZelMathPointf m_center;
    ZelMathDirectionf m_axis;
    float m_radius;
};
