#pragma once

#include "kernel/viewpoints/ZelViewport.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel3DBoundingSphere;
class Zel4x4Matrix;

// A convex region of space: the points that lie behind or on every plane, whose normals point outwards. Without planes
// it is the whole space. The planes lie in flat arrays, since culling runs over them for every rep.
//
// The region that a 3D viewpoint makes has six: near, far, left, right, bottom, top.
class Zel3DViewport : public ZelViewport {
    ZEL_CLASS(Zel3DViewport, ZelViewport)
    static constexpr int Capacity = 12;

    Zel3DViewport() = default;
    Zel3DViewport(int count, const float* a, const float* b, const float* c, const float* d);
    Zel3DViewport(int count, const ZelMathPointf* points, const ZelMathDirectionf* normals);
    Zel3DViewport* Clone() const override { return new Zel3DViewport(*this); }
    using ZelViewport::Clone;

    int IsInside(const float* point) const;
    int IsInside(const float* center, float radius) const; // wholly
    // With the sphere's size on the screen times the ratio; only a finite sphere can be inside.
    int IsInside(const Zel3DBoundingSphere& sphere, float ratio) const;

    // Whether a triangle lies wholly before one of the first six planes.
    bool LeavesOut(const float* a, const float* b, const float* c) const;

    // Cuts this region by another one, and takes that back. Planes beyond the capacity don't cut.
    void operator+=(const Zel3DViewport& other);
    void operator-=(const Zel3DViewport& other);

    void MoveInto(const Zel4x4Matrix& matrix); // the local frame of what lies below the matrix

    int GetPlaneCount() const { return m_count < Capacity ? m_count : Capacity; }
    float DistanceTo(int plane, const float* point) const
    {
        return m_a[plane] * point[0] + m_b[plane] * point[1] + m_c[plane] * point[2] + m_d[plane];
    }
    ZelMathVectorf GetNormal(int plane) const { return {m_a[plane], m_b[plane], m_c[plane]}; }
    float GetConstant(int plane) const { return m_d[plane]; }
    void SetPlane(int plane, const ZelMathVectorf& normal, float constant);

private:
    int m_count = 0; // of the planes asked for, so that a removal finds the earlier state again
    float m_a[Capacity], m_b[Capacity], m_c[Capacity], m_d[Capacity];
};
