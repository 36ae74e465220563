/*
 * Declares a reference-counted vertex buffer with separate arrays for its attributes, and a
 * variant that can drop them while keeping its counts. The getters hand out the arrays themselves,
 * so a pointer from them is good only until a setter replaces its array or the buffer is emptied.
 * Optional attributes have no counts of their own: their getters answer from the vertex count, or
 * 0 when the array is null.
 */
#pragma once

#include "kernel/vertexbuffers/ZelAllocationMode.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <atomic>

// One array for each attribute, from operator new. A buffer made over borrowed arrays frees none.
class ZelViz3DFaceVertexBuffer : public ZelVizVertexBuffer {
public:
    // Starts empty and owning, ready for Allocate.
    ZelViz3DFaceVertexBuffer() = default;
    // Tangents, then binormals, in one array, which an owning buffer adopts in every mode.
    ZelViz3DFaceVertexBuffer(unsigned int vertexCount, unsigned int normalCount, float* vertices, float* normals,
                             float* textures, int textureDimension, float* uv, float* tangents, unsigned int mode);
    ~ZelViz3DFaceVertexBuffer() override;

    HRESULT Allocate(unsigned int vertices, unsigned int normals, int hasTextures, int textureDimension, int hasUV,
                     int hasTangents, int zeroFill) override;
    uint32_t AddRef() override { return ++m_references; }
    uint32_t Release() override;
    uint32_t GetRefCount() override { return m_references; }

    unsigned int GetNumberOfVertices() override { return m_vertexCount; }
    unsigned int GetNumberOfNormals() override { return m_normalCount; }
    unsigned int GetNumberOfTextures() override { return m_textures ? m_vertexCount : 0; }
    // SetTextures widens copies to three floats and takes other arrays only with three, so no
    // dimension is kept.
    unsigned int GetNumberOfTextureCoordinates() override { return m_textures ? 3 : 0; }
    unsigned int GetNumberOfUV() override { return m_uv ? m_vertexCount : 0; }
    unsigned int GetNumberOfTangents() override { return m_tangents ? m_vertexCount : 0; }
    unsigned int GetNumberOfBinormals() override { return m_tangents ? m_vertexCount : 0; }
    float* GetVertices() override { return m_vertices; }
    float* GetNormals() override { return m_normals; }
    float* GetTextures() override { return m_textures; }
    float* GetUV() override { return m_uv; }
    float* GetTangents() override { return m_tangents; }
    // The second half of the tangent array: with 100 vertices, binormals start at float 300.
    float* GetBinormals() override { return m_tangents ? m_tangents + 3 * size_t(m_vertexCount) : nullptr; }

    HRESULT SetTextures(const float* textures, int dimension, int mode) override;
    HRESULT ComputeTextures(const ZelMappingOperator& mapping, const ZelBaseUnknown* object,
                            const float* faceNormal) override;
    // Computes nothing and still answers S_OK, so success doesn't mean that there are tangents.
    HRESULT ComputeTangentBinormal(ZelViz3DFace*) override { return S_OK; }
    HRESULT SetUV(const float* uv, int mode) override;
    void Empty() override;
    // Answers 0 because the arrays stay here.
    void EmptyVBO(unsigned int& dropped) override { dropped = 0; }

protected:
    bool OwnsArrays() const { return m_ownsArrays; }
    void FreeArrays();

private:
    unsigned int m_vertexCount = 0, m_normalCount = 0;
    // The creator holds the first reference, so one Release without any AddRef ends the buffer.
    std::atomic<uint32_t> m_references{1};
    // Decides for all arrays together; the constructor over given arrays sets it from the mode,
    // and nothing changes it later.
    bool m_ownsArrays = true;
    float *m_vertices = nullptr, *m_normals = nullptr, *m_textures = nullptr, *m_uv = nullptr, *m_tangents = nullptr;
};

// Lets go of its arrays once the GPU holds them.
class ZelVizVertexBufferForBufferedFace : public ZelViz3DFaceVertexBuffer {
public:
    void EmptyVBO(unsigned int& dropped) override;
};
