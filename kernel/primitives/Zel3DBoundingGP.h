#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"

class ZelVizVertexBuffer;

// A primitive with a surface: it knows its box and sphere, and hands out its mesh as arrays.
//
// Indices are float offsets, three times the vertex number; counts of vertices and normals are in floats. When
// allocated comes back nonzero, the arrays belong to the caller, who ends them with the Clear operation of the same
// form.
class Zel3DBoundingGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel3DBoundingGP, ZelGraphicPrimitive)
    ZEL_VIZ_KIND(Zel3DBoundingGP, ZelVizMetaBounding)
    void Draw(ZelRender& render) override;

    virtual void ComputeBox() {}
    virtual void Get(int* allocated, float** vertices, int* vertexFloats, float** normals, int* normalFloats,
                     int** triangles, int* triangleCount, int** strips, int* stripCount, int** stripSizes, int** fans,
                     int* fanCount, int** fanSizes);
    virtual void GetVertices(int* allocated, float** vertices, int* vertexFloats);
    virtual void GetUV(int* allocated, float** uv, int* uvFloats);
    virtual int HasVertices() { return 0; } // of its own
    virtual int HasNormals() { return 0; }
    virtual void GetTextureCoordinates(float** coordinates) { *coordinates = nullptr; }
    virtual void GetTextureCoordinates(float** coordinates, int* dimension);
    virtual void SetTextureCoordinates(float*, int /*dimension*/) {}
    virtual void SetVertexBuffer(ZelVizVertexBuffer*) {}
    virtual ZelVizVertexBuffer* GetVertexBuffer() { return nullptr; }

    void Clear(int* allocated, float** vertices, int* vertexFloats, float** normals, int* normalFloats, int** triangles,
               int* triangleCount, int** strips, int* stripCount, int** stripSizes, int** fans, int* fanCount,
               int** fanSizes);
    void ClearVertices(int* allocated, float** vertices, int* vertexFloats);
    void ClearUV(int* allocated, float** uv, int* uvFloats) { ClearVertices(allocated, uv, uvFloats); }

    const float* GetBoxCenter() const { return m_boxCenter; }
    const float* GetHalfExtents() const { return m_halfExtents; }
    const float* GetSphereCenter() const { return m_sphereCenter; }
    float GetSphereRadius() const { return m_sphereRadius; }

    void Stream(ZelStreamer& streamer, int tag) override; // subclasses have written the tag
    void UnStream(ZelStreamer& streamer) override;

protected:
    void SetBox(const float* points, int floats, float sphereScale); // around the points
    void SetSphere(const float* center, float radius);
    void CopyBox(const Zel3DBoundingGP& other);

private:
    float m_boxCenter[3] = {}, m_halfExtents[3] = {};
    float m_sphereCenter[3] = {}, m_sphereRadius = 0;
};
