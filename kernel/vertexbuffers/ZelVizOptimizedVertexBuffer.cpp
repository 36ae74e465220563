#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/vertexbuffers/ZelCopyArray.h"

#include <algorithm>

ZelVizOptimizedVertexBuffer::ZelVizOptimizedVertexBuffer(unsigned int vertexCount, unsigned int normalCount,
                                                         const float* vertices, const float* normals,
                                                         const float* textures, const int textureDimension,
                                                         const float* uv, const float* tangents)
{
    const bool hasTextures = textures && textureDimension >= 1 && textureDimension <= 3;
    if (Allocate(vertexCount, normalCount, hasTextures, 3, uv != nullptr, tangents != nullptr, 0) != S_OK) return;
    const auto copy = [](float* target, const float* source, size_t count) {
        if (target && source) std::copy_n(source, count, target);
    };
    copy(GetVertices(), vertices, 3 * size_t(vertexCount));
    copy(GetNormals(), normals, 3 * size_t(normalCount));
    copy(GetUV(), uv, 2 * size_t(vertexCount));
    copy(GetTangents(), tangents, 6 * size_t(vertexCount));
    if (hasTextures && GetTextures()) ZelWidenTextures(GetTextures(), textures, vertexCount, textureDimension);
}

HRESULT ZelVizOptimizedVertexBuffer::Allocate(unsigned int vertices, unsigned int normals, int hasTextures, int,
                                              int hasUV, int hasTangents, int zeroFill)
{
    Empty();
    m_hasTextures = hasTextures != 0;
    m_hasUV = hasUV != 0;
    m_hasTangents = hasTangents != 0;
    const size_t v = vertices;
    const size_t mainSize = 3 * (v + normals) + (hasUV ? 2 * v : 0);
    const size_t extraSize = (hasTangents ? 6 * v : 0) + (hasTextures ? 3 * v : 0);

    const auto make = [zeroFill](size_t size) {
        return Block(size == 0  ? nullptr
                     : zeroFill ? new (std::nothrow) float[size]()
                                : new (std::nothrow) float[size]);
    };
    Block main = make(mainSize);
    if (mainSize > 0 && !main) return E_OUTOFMEMORY;
    Block extra = make(extraSize);
    if (extraSize > 0 && !extra) return E_FAIL;
    m_main = std::move(main);
    m_extra = std::move(extra);
    m_vertexCount = vertices;
    m_normalCount = normals;
    return S_OK;
}

uint32_t ZelVizOptimizedVertexBuffer::Release()
{
    const uint32_t left = --m_references;
    if (left == 0 && !ZelVisualizationScheduler::DestroyVertexBuffer(this)) delete this;
    return left;
}

void ZelVizOptimizedVertexBuffer::Empty()
{
    m_main.reset();
    m_extra.reset();
    m_vertexCount = m_normalCount = 0;
    ResetStorage();
}
