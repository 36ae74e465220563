#include "kernel/primitives/Zel3DBoundingGP.h"

#include "kernel/core/ZelBoundingSphereOfPoints.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <cmath>
#include <new>

void Zel3DBoundingGP::Draw(ZelRender& render) { render.DrawSurface(*this); }

void Zel3DBoundingGP::Get(int* allocated, float** vertices, int* vertexFloats, float** normals, int* normalFloats,
                          int** triangles, int* triangleCount, int** strips, int* stripCount, int** stripSizes,
                          int** fans, int* fanCount, int** fanSizes)
{
    for (int* count : {allocated, vertexFloats, normalFloats, triangleCount, stripCount, fanCount}) *count = 0;
    *vertices = *normals = nullptr;
    *triangles = *strips = *stripSizes = *fans = *fanSizes = nullptr;
}

void Zel3DBoundingGP::GetVertices(int* allocated, float** vertices, int* vertexFloats)
{
    *allocated = *vertexFloats = 0;
    *vertices = nullptr;
}

void Zel3DBoundingGP::GetUV(int* allocated, float** uv, int* uvFloats)
{
    *allocated = *uvFloats = 0;
    *uv = nullptr;
}

void Zel3DBoundingGP::GetTextureCoordinates(float** coordinates, int* dimension)
{
    *coordinates = nullptr;
    *dimension = 0;
}

void Zel3DBoundingGP::Clear(int* allocated, float** vertices, int* vertexFloats, float** normals, int* normalFloats,
                            int** triangles, int* triangleCount, int** strips, int* stripCount, int** stripSizes,
                            int** fans, int* fanCount, int** fanSizes)
{
    if (!*allocated) return;
    if (*vertexFloats) ::operator delete(*vertices);
    if (*normalFloats) ::operator delete(*normals);
    if (*triangleCount) ::operator delete(*triangles);
    if (*stripCount) ::operator delete(*strips), ::operator delete(*stripSizes);
    if (*fanCount) ::operator delete(*fans), ::operator delete(*fanSizes);
}

void Zel3DBoundingGP::ClearVertices(int* allocated, float** vertices, int* vertexFloats)
{
    if (*allocated && *vertexFloats) ::operator delete(*vertices);
}

void Zel3DBoundingGP::SetBox(const float* points, int floats, float sphereScale)
{
    CreateBoundingSphere(m_sphereCenter, &m_sphereRadius, points, floats, sphereScale);
    for (int axis = 0; axis < 3; ++axis) {
        float low = floats > 0 ? points[axis] : 0, high = low;
        for (int i = axis; i < floats; i += 3) {
            low = std::min(low, points[i]);
            high = std::max(high, points[i]);
        }
        m_boxCenter[axis] = (low + high) * 0.5f;
        m_halfExtents[axis] = (high - low) * 0.5f;
    }
}

void Zel3DBoundingGP::SetSphere(const float* center, float radius)
{
    std::copy_n(center, 3, m_sphereCenter);
    m_sphereRadius = radius;
}

void Zel3DBoundingGP::CopyBox(const Zel3DBoundingGP& other)
{
    std::copy_n(other.m_boxCenter, 3, m_boxCenter);
    std::copy_n(other.m_halfExtents, 3, m_halfExtents);
    std::copy_n(other.m_sphereCenter, 3, m_sphereCenter);
    m_sphereRadius = other.m_sphereRadius;
}

void Zel3DBoundingGP::Stream(ZelStreamer& streamer, int)
{
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteFloat(m_boxCenter, 3);
    streamer.WriteFloat(m_halfExtents, 3);
    streamer.WriteFloat(m_sphereCenter, 3);
    streamer.WriteFloat(m_sphereRadius);
}

void Zel3DBoundingGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    streamer.ReadFloat(m_boxCenter, 3);
    streamer.ReadFloat(m_halfExtents, 3);
    streamer.ReadFloat(m_sphereCenter, 3);
    streamer.ReadFloat(m_sphereRadius);
    if (m_sphereRadius > 0) return;
    // Former versions gave small surfaces none.
    const float halfDiagonal = std::hypot(m_halfExtents[0], m_halfExtents[1], m_halfExtents[2]);
    if (halfDiagonal > 0) SetSphere(m_boxCenter, halfDiagonal);
}
