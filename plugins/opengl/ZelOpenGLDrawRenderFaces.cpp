// Faces, and the copies of vertices and indices that the graphics card keeps.
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLGeometry.h"

#include <algorithm>
#include <mutex>

namespace {
constexpr unsigned Streamed = ZelOpenGLGeometry::Streamed;

void CopyVertices(ZelVizVertexBuffer& buffer, unsigned first, unsigned count, uint32_t record, ZelOpenGLVertex* to)
{
    const float* const points = buffer.GetVertices();
    const float* const normals = buffer.GetNormals();
    const unsigned normalCount = normals ? buffer.GetNumberOfNormals() : 0;
    for (unsigned i = 0; i < count; ++i) {
        const size_t offset = 3 * (size_t(first) + i);
        to[i].Set(points + offset, record);
        if (first + i < normalCount) to[i].SetNormal(normals + offset);
    }
}

// The vertex numbers of a face's triangles, less the first one; those of missing vertices become 0.
void CopyIndices(const ZelViz3DFace& face, unsigned first, unsigned vertexCount, uint32_t added, uint32_t* to)
{
    const auto index = [&](unsigned offset) {
        const unsigned vertex = offset / 3 - first;
        return (vertex < vertexCount ? vertex : 0) + added;
    };
    face.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
        *to++ = index(a);
        *to++ = index(b);
        *to++ = index(c);
    });
}
}

// Finds an element's copy by its storage id, which is given out here, and has it loaded when it is missing or out of
// date. Streamed: there is none, and the element is drawn from its arrays.
template<class Load> unsigned ZelOpenGLDrawRender::FindSlice(unsigned& id, unsigned space, Load load)
{
    if (m_transient || !m_gpuStorageManager) return Streamed;
    const std::scoped_lock lock(ZelVisGPUStorageManager::sGetMutex());
    if (!StorageIDisValid(id)) id = m_gpuStorageManager->CreateStorage(0, space);
    ZelVisGPUStorage* storage = m_gpuStorageManager->GetStorage(id, space);
    if (!storage && m_gpuStorageManager->CreateStorage(id, space) == id) // the id is that of another context
        storage = m_gpuStorageManager->GetStorage(id, space);
    if (!storage) return Streamed;

    if (!storage->frame || !storage->renderData) {
        m_gpuStorageManager->DestroyStorage(storage);
        uint32_t size = 0;
        storage->renderData = load(m_gpuStorageManager->GetFreeMemory(), size);
        if (storage->renderData) {
            storage->size = size;
            m_gpuStorageManager->SetFreeMemory(m_gpuStorageManager->GetFreeMemory() - size);
        } else {
            storage->renderData = Streamed; // an empty one would make reps build the element anew at every frame
        }
    }
    storage->frame = m_gpuStorageManager->GetFrame();
    return storage->renderData;
}

unsigned ZelOpenGLDrawRender::FindVertices(ZelVizVertexBuffer& buffer)
{
    unsigned id = buffer.GetStorageId();
    const unsigned slice = FindSlice(id, ZelVertexBufferSpace, [&](uint32_t room, uint32_t& size) -> unsigned {
        const unsigned count = buffer.GetNumberOfVertices();
        if (size_t(count) * sizeof(ZelOpenGLVertex) > room) return 0;
        size = uint32_t(count * sizeof(ZelOpenGLVertex));
        std::vector<ZelOpenGLVertex> vertices(count);
        CopyVertices(buffer, 0, count, 0, vertices.data());
        return ZelOpenGLGeometry::Get().Store(vertices);
    });
    buffer.SetStorageId(id);
    return slice;
}

void ZelOpenGLDrawRender::Draw3DFace(Zel3DFaceGP& face)
{
    ZelVizVertexBuffer* const buffer = face.GetVertexBuffer();
    const ZelViz3DFace* const vizFace = face.GetVizFace();
    if (!buffer || !buffer->GetVertices() || !vizFace || vizFace->IsEmpty()) return;

    const unsigned vertices = FindVertices(*buffer);
    if (vertices == Streamed) return DrawFace(*vizFace, *buffer);
    unsigned id = face.GetStorageId();
    const unsigned triangles = FindSlice(id, ZelPrimitiveSpace, [&](uint32_t room, uint32_t& size) -> unsigned {
        const size_t count = 3 * vizFace->CountTriangles();
        if (4 * count > room) return 0;
        size = uint32_t(4 * count);
        std::vector<uint32_t> indices(count);
        CopyIndices(*vizFace, 0, buffer->GetNumberOfVertices(), 0, indices.data());
        return ZelOpenGLGeometry::Get().Store(indices);
    });
    face.SetStorageId(id);
    if (triangles == Streamed)
        DrawFace(*vizFace, *buffer);
    else
        m_drawing.AddStored(ZelOpenGLShape::Mesh, vertices, triangles);
}

void ZelOpenGLDrawRender::Draw3DPlanarFace(Zel3DPlanarFaceGP& face) { Draw3DFace(face); }

void ZelOpenGLDrawRender::DrawZelViz3DFace(ZelViz3DFace* face)
{
    if (face && !face->IsEmpty() && m_vertexBuffer && m_vertexBuffer->GetVertices()) DrawFace(*face, *m_vertexBuffer);
}

// The indices go along with the frame; the vertices too, when the graphics card has no copy.
void ZelOpenGLDrawRender::DrawFace(const ZelViz3DFace& face, ZelVizVertexBuffer& buffer)
{
    const unsigned count = buffer.GetNumberOfVertices(), indexCount = unsigned(3 * face.CountTriangles());
    if (!count || !indexCount) return;
    const unsigned slice = FindVertices(buffer);
    if (slice != Streamed) {
        CopyIndices(face, 0, count, 0, m_drawing.AddStoredIndices(ZelOpenGLShape::Mesh, slice, indexCount));
        return;
    }
    unsigned first = 0, last = 0;
    face.GetIndicesRange(first, last);
    if (first >= count) return;
    const unsigned used = std::min(last, count - 1) - first + 1;
    const ZelOpenGLDrawing::Room room = m_drawing.AddMesh(used, indexCount);
    CopyVertices(buffer, first, used, room.record, room.vertices);
    CopyIndices(face, first, used, room.first, room.indices);
}

void ZelOpenGLDrawRender::ImmediateDrawTriangle(float* a, float* b, float* c)
{
    const ZelOpenGLDrawing::Room room = m_drawing.AddMesh(3, 3);
    const float* const corners[] = {a, b, c};
    for (unsigned i = 0; i < 3; ++i) {
        room.vertices[i].Set(corners[i], room.record);
        room.indices[i] = room.first + i;
    }
}
