#include "kernel/viewpoints/Zel3DViewport.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/Zel4x4Matrix.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

Zel3DViewport::Zel3DViewport(int count, const float* a, const float* b, const float* c, const float* d)
    : m_count(std::max(count, 0))
{
    for (int i = 0; i < GetPlaneCount(); ++i) SetPlane(i, {a[i], b[i], c[i]}, d[i]);
}

Zel3DViewport::Zel3DViewport(int count, const ZelMathPointf* points, const ZelMathDirectionf* normals)
    : m_count(std::max(count, 0))
{
    for (int i = 0; i < GetPlaneCount(); ++i) SetPlane(i, normals[i], -(normals[i] * points[i]));
}

void Zel3DViewport::SetPlane(int plane, const ZelMathVectorf& normal, float constant)
{
    m_a[plane] = normal.x;
    m_b[plane] = normal.y;
    m_c[plane] = normal.z;
    m_d[plane] = constant;
}

int Zel3DViewport::IsInside(const float* point) const { return IsInside(point, 0); }

int Zel3DViewport::IsInside(const float* center, float radius) const
{
    for (int i = GetPlaneCount(); --i >= 0;)
        if (!(DistanceTo(i, center) <= -radius)) return 0; // nor is what has no place
    return 1;
}

int Zel3DViewport::IsInside(const Zel3DBoundingSphere& sphere, float ratio) const
{
    if (sphere.GetState() != ZelBoundingElement::Finite) return 0;
    const float onScreen = sphere.pixelSize > 1e-6f ? sphere.pixelSize * ratio : 0;
    return IsInside(sphere.center.Data(), sphere.radius + onScreen);
}

bool Zel3DViewport::LeavesOut(const float* a, const float* b, const float* c) const
{
    const auto isBefore = [&](int i) { return DistanceTo(i, a) > 0 && DistanceTo(i, b) > 0 && DistanceTo(i, c) > 0; };
    const int count = std::min(GetPlaneCount(), 6);
    if (count < 6) {
        for (int i = 0; i < count; ++i)
            if (isBefore(i)) return true;
        return false;
    }
    // The four sides at once: picks ask this for every triangle.
    typedef float Four __attribute__((vector_size(4 * sizeof(float))));
    const auto load = [](const float* numbers) {
        Four four;
        std::memcpy(&four, numbers + 2, sizeof four);
        return four;
    };
    const Four x = load(m_a), y = load(m_b), z = load(m_c), d = load(m_d);
    const auto areBefore = [&](const float* p) { return x * p[0] + y * p[1] + z * p[2] + d > 0; };
    const auto before = areBefore(a) & areBefore(b) & areBefore(c);
    uint64_t lanes[2];
    std::memcpy(lanes, &before, sizeof lanes);
    return lanes[0] || lanes[1] || isBefore(0) || isBefore(1);
}

void Zel3DViewport::MoveInto(const Zel4x4Matrix& matrix)
{
    const ZelMathVectorf x(matrix.m[0][0], matrix.m[0][1], matrix.m[0][2]),
        y(matrix.m[1][0], matrix.m[1][1], matrix.m[1][2]), z(matrix.m[2][0], matrix.m[2][1], matrix.m[2][2]),
        t(matrix.m[3][0], matrix.m[3][1], matrix.m[3][2]);
    for (int i = 0; i < GetPlaneCount(); ++i) {
        const ZelMathVectorf normal = GetNormal(i), local(x * normal, y * normal, z * normal);
        const float length = local.Norm(); // distances below a scaling matrix count in its units
        if (length > 0) SetPlane(i, local / length, (m_d[i] + t * normal) / length);
    }
}

void Zel3DViewport::operator+=(const Zel3DViewport& other)
{
    for (int i = 0; i < other.GetPlaneCount() && m_count + i < Capacity; ++i)
        SetPlane(m_count + i, other.GetNormal(i), other.m_d[i]);
    m_count += other.m_count;
}

void Zel3DViewport::operator-=(const Zel3DViewport& other) { m_count = std::max(m_count - other.m_count, 0); }
