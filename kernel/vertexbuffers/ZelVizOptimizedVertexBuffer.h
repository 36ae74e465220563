#pragma once

#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <atomic>
#include <memory>

// All attributes in two blocks: vertices, normals and UV in the first, tangents, binormals and texture coordinates in
// the second. It computes nothing itself.
class ZelVizOptimizedVertexBuffer final : public ZelVizVertexBuffer {
public:
    ZelVizOptimizedVertexBuffer() = default;
    // Copies the arrays; the binormals follow the tangents. The buffer is empty when memory is short.
    ZelVizOptimizedVertexBuffer(unsigned int vertexCount, unsigned int normalCount, const float* vertices,
                                const float* normals, const float* textures, const int textureDimension,
                                const float* uv, const float* tangents);

    HRESULT Allocate(unsigned int vertices, unsigned int normals, int hasTextures, int textureDimension, int hasUV,
                     int hasTangents, int zeroFill) override; // what it held before is gone
    uint32_t AddRef() override { return ++m_references; }
    uint32_t Release() override;
    uint32_t GetRefCount() override { return m_references; }

    unsigned int GetNumberOfVertices() override { return m_vertexCount; }
    unsigned int GetNumberOfNormals() override { return m_normalCount; }
    unsigned int GetNumberOfTextures() override { return m_hasTextures ? m_vertexCount : 0; }
    unsigned int GetNumberOfTextureCoordinates() override { return m_hasTextures && m_vertexCount ? 3 : 0; }
    unsigned int GetNumberOfUV() override { return m_hasUV ? m_vertexCount : 0; }
    unsigned int GetNumberOfTangents() override { return m_hasTangents ? m_vertexCount : 0; }
    unsigned int GetNumberOfBinormals() override { return m_hasTangents ? m_vertexCount : 0; }
    float* GetVertices() override { return At(m_main, 0, m_vertexCount); }
    float* GetNormals() override { return At(m_main, 3 * size_t(m_vertexCount), m_normalCount); }
    float* GetUV() override { return At(m_main, 3 * (size_t(m_vertexCount) + m_normalCount), m_hasUV); }
    float* GetTangents() override { return At(m_extra, 0, m_hasTangents); }
    float* GetBinormals() override { return At(m_extra, 3 * size_t(m_vertexCount), m_hasTangents); }
    float* GetTextures() override { return At(m_extra, m_hasTangents ? 6 * size_t(m_vertexCount) : 0, m_hasTextures); }
    // An emptied buffer still tells what it had.
    int HasVertices() override { return m_vertexCount != 0; }
    int HasNormals() override { return m_normalCount != 0; }
    int HasTextures() override { return m_hasTextures; }
    int HasUV() override { return m_hasUV; }
    int HasTangents() override { return m_hasTangents; }
    int HasBinormals() override { return m_hasTangents; }

    HRESULT SetTextures(const float*, int, int) override { return E_FAIL; }
    HRESULT ComputeTextures(const ZelMappingOperator&, const ZelBaseUnknown*, const float*) override { return E_FAIL; }
    HRESULT SetUV(const float*, int) override { return E_FAIL; }
    void Empty() override;
    void EmptyVBO(unsigned int& dropped) override { dropped = 0; }

private:
    using Block = std::unique_ptr<float[]>;
    static float* At(const Block& block, size_t offset, bool present)
    {
        return block && present ? block.get() + offset : nullptr;
    }

    Block m_main, m_extra;
    unsigned int m_vertexCount = 0, m_normalCount = 0;
    std::atomic<uint32_t> m_references{1};
    bool m_hasTextures = false, m_hasUV = false, m_hasTangents = false;
};
