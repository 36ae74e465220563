/*
 * Keeps each vertex attribute in an array of its own and settles who frees it. Whether the buffer
 * owns its arrays is fixed at construction; the destructor, Empty and the setters follow that. The
 * setters prepare the new array before they free the old one, then call ResetStorage.
 * ComputeTextures has a mapping operator fill the coordinates and passes a new array on to
 * SetTextures.
 */
#include "kernel/vertexbuffers/ZelViz3DFaceVertexBuffer.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/vertexbuffers/ZelCopyArray.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace {
// Null means failure only when count isn't 0, so callers must look at both.
float* NewArray(size_t count)
{
    auto* const array = count ? static_cast<float*>(::operator new(count * sizeof(float), std::nothrow)) : nullptr;
    if (count && !array) ZelTellShortMemory();
    return array;
}
}

ZelViz3DFaceVertexBuffer::ZelViz3DFaceVertexBuffer(unsigned int vertexCount, unsigned int normalCount, float* vertices,
                                                   float* normals, float* textures, int textureDimension, float* uv,
                                                   float* tangents, unsigned int mode)
    : m_vertexCount(vertexCount), m_normalCount(normalCount), m_ownsArrays(mode != 0),
      m_vertices(mode & ZelCopyVertices ? ZelCopyArray(vertices, 3 * size_t(vertexCount)) : vertices),
      m_normals(mode & ZelCopyNormals ? ZelCopyArray(normals, 3 * size_t(normalCount)) : normals), m_tangents(tangents)
{
    // Both setters read the vertex count and the ownership, which the initialisers have set by
    // now; their own arrays are still null, so nothing is freed here.
    if (uv) SetUV(uv, int(mode));
    if (textures) SetTextures(textures, textureDimension, int(mode));
}

ZelViz3DFaceVertexBuffer::~ZelViz3DFaceVertexBuffer()
{
    if (m_ownsArrays) FreeArrays();
}

void ZelViz3DFaceVertexBuffer::FreeArrays()
{
    // Doesn't ask who owns the arrays: callers check that first. The pointers become null so that
    // a second call, such as the destructor's after Empty, does no harm.
    for (float** array : {&m_vertices, &m_normals, &m_textures, &m_uv, &m_tangents}) {
        ::operator delete(*array);
        *array = nullptr;
    }
}

void ZelViz3DFaceVertexBuffer::Empty()
{
    if (m_ownsArrays) FreeArrays();
    // Borrowed arrays are only forgotten, since their owner still has them.
    m_vertices = m_normals = m_textures = m_uv = m_tangents = nullptr;
    m_vertexCount = m_normalCount = 0;
    ResetStorage();
}

uint32_t ZelViz3DFaceVertexBuffer::Release()
{
    const uint32_t left = --m_references;
    // The last reference offers the buffer to the scheduler, and it is deleted here only if that
    // answers 0. The count is in a local because the buffer may be gone by the return.
    if (left == 0 && !ZelVisualizationScheduler::DestroyVertexBuffer(this)) delete this;
    return left;
}

int ZelVisualizationScheduler::DestroyVertexBuffer(ZelVizVertexBuffer* buffer)
{
    // The deleter casts back to the type that was handed in; the virtual destructor then reaches
    // the derived class.
    return Defer(ZelCacheOfDestroyedElements::VertexBuffers, buffer,
                 [](void* object) { delete static_cast<ZelVizVertexBuffer*>(object); });
}

// Call this on a buffer without arrays, because the pointers are overwritten. Texture coordinates
// take three floats a vertex whatever their dimension. Tangents and binormals share six: for 4
// vertices that is 24 floats, with the binormals from 12 on.
HRESULT ZelViz3DFaceVertexBuffer::Allocate(unsigned int vertices, unsigned int normals, int hasTextures,
                                           int textureDimension, int hasUV, int hasTangents, int)
{
    const size_t v = vertices;
    struct {
        float** array;
        size_t count;
    } const wanted[] = {{&m_vertices, 3 * v},
                        {&m_normals, 3 * size_t(normals)},
                        {&m_textures, hasTextures && textureDimension ? 3 * v : 0},
                        {&m_uv, hasUV ? 2 * v : 0},
                        {&m_tangents, hasTangents ? 6 * v : 0}};
    for (const auto& [array, count] : wanted) {
        *array = NewArray(count);
        if (count > 0 && !*array) {
            // One failure gives back all that was allocated before it, and the counts keep their
            // old values.
            FreeArrays();
            return E_FAIL;
        }
    }
    m_vertexCount = vertices;
    m_normalCount = normals;
    return S_OK;
}

HRESULT ZelViz3DFaceVertexBuffer::SetTextures(const float* textures, int dimension, int mode)
{
    // An owning buffer takes only a mode other than 0, a borrowing one only 0; otherwise it would
    // free a foreign array or lose its own.
    if (m_ownsArrays != (mode != 0)) return E_FAIL;
    float* next = const_cast<float*>(textures);
    if (textures && mode & ZelCopyTextures) {
        if (dimension < 0 || dimension > 3) return E_FAIL;
        next = NewArray(3 * size_t(m_vertexCount));
        if (!next) return E_FAIL;
        ZelWidenTextures(next, textures, m_vertexCount, dimension);
    } else if (textures && dimension != 3) {
        // Without a copy nothing can be widened, so the array must already have three floats a
        // vertex, as the getters promise.
        return E_FAIL;
    }
    // Passing in the array that the buffer already has must not free it.
    if (m_ownsArrays && next != m_textures) ::operator delete(m_textures);
    m_textures = next;
    ResetStorage();
    return S_OK;
}

HRESULT ZelViz3DFaceVertexBuffer::ComputeTextures(const ZelMappingOperator& mapping, const ZelBaseUnknown* object,
                                                  const float* faceNormal)
{
    if (!m_textures && !m_ownsArrays) return E_FAIL;
    float* coordinates = m_textures;
    if (!coordinates) {
        const size_t size = 3 * size_t(m_vertexCount) * sizeof(float);
        coordinates = static_cast<float*>(::operator new(size, std::nothrow));
        if (!coordinates) return E_FAIL;
        // Coordinates that the mapping leaves alone then read as 0.
        std::memset(coordinates, 0, size);
    }

    const int vertexCount = int(m_vertexCount), uvCount = m_uv ? vertexCount : 0;
    const float* const normals = faceNormal ? faceNormal : m_normals;
    // A face normal stands for all vertices and counts as one; it takes precedence over the
    // buffer's normals.
    const int normalCount = faceNormal ? 1 : int(m_normalCount);
    if (object)
        mapping.ComputeTextureCoordinates(m_vertices, vertexCount, normals, normalCount, m_uv, uvCount, coordinates,
                                          object);
    else
        mapping.ComputeTextureCoordinates(m_vertices, vertexCount, normals, normalCount, m_uv, uvCount, coordinates);

    // A new array goes through SetTextures, which takes it over; an existing one was filled in
    // place and only needs the reset.
    if (coordinates != m_textures) return SetTextures(coordinates, 3, ZelAdoptTextures);
    ResetStorage();
    return S_OK;
}

HRESULT ZelViz3DFaceVertexBuffer::SetUV(const float* uv, int mode)
{
    if (m_ownsArrays && mode == 0) return E_FAIL;
    float* next = mode & ZelCopyVertices ? ZelCopyArray(uv, 2 * size_t(m_vertexCount)) : const_cast<float*>(uv);
    // A null copy is a failure only if there were vertices to copy; the old array then stays.
    if (uv && !next && m_vertexCount > 0) return E_FAIL;
    if (m_ownsArrays && next != m_uv) ::operator delete(m_uv);
    m_uv = next;
    ResetStorage();
    return S_OK;
}

void ZelVizVertexBufferForBufferedFace::EmptyVBO(unsigned int& dropped)
{
    dropped = 1;
    // The vertex and normal counts stay, unlike in Empty, so they still answer after the arrays
    // are gone.
    if (OwnsArrays()) FreeArrays();
}
