// Faces, and the copies of vertices and indices that the graphics card keeps.
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/ZelVizVoxelIterator.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLGeometry.h"
#include "plugins/opengl/ZelOpenGLStorage.h"

#include <algorithm>
#include <utility>

using namespace zel;

namespace {
constexpr unsigned Streamed = ZelOpenGLGeometry::Streamed;

void CopyVertices(ZelVizVertexBuffer& buffer, unsigned first, unsigned count, uint32_t record, OpenGLVertex* to)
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

// Of the three coordinates that a vertex has, surfaces use two.
void CopyCoordinates(ZelVizVertexBuffer& buffer, unsigned first, unsigned count, float* to)
{
    const float* from = buffer.GetTextures() + 3 * size_t(first);
    for (unsigned i = 0; i < count; ++i, from += 3, to += 2) std::copy_n(from, 2, to);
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

// A line around each triangle. GL draws plain wires itself, but begins a pattern anew wherever it cuts one.
void AddDashedWires(const ZelViz3DFace& face, const float* points, unsigned count, OpenGLDrawing& drawing)
{
    face.ForEachTriangle(count, [&](unsigned a, unsigned b, unsigned c) {
        float corners[9];
        float* to = corners;
        for (const unsigned offset : {a, b, c}) to = std::copy_n(points + offset, 3, to);
        drawing.AddLine(corners, 3, true);
    });
}
}

unsigned ZelOpenGLDrawRender::FindVertices(ZelVizVertexBuffer& buffer)
{
    unsigned id = buffer.GetStorageId();
    const unsigned slice = FindSlice(id, ZelVertexBufferSpace, [&](uint32_t room, uint32_t& size) -> unsigned {
        const unsigned count = buffer.GetNumberOfVertices();
        if (size_t(count) * sizeof(OpenGLVertex) > room) return 0;
        size = uint32_t(count * sizeof(OpenGLVertex));
        std::vector<float> coordinates;
        if (buffer.GetTextures()) {
            coordinates.resize(2 * size_t(count));
            CopyCoordinates(buffer, 0, count, coordinates.data());
        }
        return ZelOpenGLGeometry::Get().Store(
            count, [&buffer, count](OpenGLVertex* to) { CopyVertices(buffer, 0, count, 0, to); }, coordinates);
    });
    buffer.SetStorageId(id);
    return slice;
}

void ZelOpenGLDrawRender::Draw3DFace(Zel3DFaceGP& face)
{
    if (GetRenderMode() == ZelRenderEffectOnTexture) return DrawEffect(face, m_currentMaterial);
    if (m_drawing.LeavesOutFaces()) return;
    if (m_drawing.HasDashedWires()) return DrawSurface(face);
    // What is stored needs none of its arrays: fetching them from memory would take longer than all else here.
    const ZelVisGPUStorage* const stored = FindWhole(face.GetStorageId(), ZelPrimitiveSpace);
    const ZelVisGPUStorage* const points = stored ? FindWhole(stored->driverWord, ZelVertexBufferSpace) : nullptr;
    if (points && points->renderData != Streamed && stored->renderData != Streamed)
        return m_drawing.AddStored(OpenGLShape::Mesh, points->renderData, stored->renderData);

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
        return ZelOpenGLGeometry::Get().Store(
            uint32_t(count),
            [vizFace, buffer](uint32_t* to) { CopyIndices(*vizFace, 0, buffer->GetNumberOfVertices(), 0, to); },
            vertices);
    });
    face.SetStorageId(id);
    if (triangles == Streamed) return DrawFace(*vizFace, *buffer);
    m_gpuStorageManager->GetStorage(id, ZelPrimitiveSpace)->driverWord = buffer->GetStorageId();
    m_drawing.AddStored(OpenGLShape::Mesh, vertices, triangles);
}

void ZelOpenGLDrawRender::DrawPlacedFaces(std::span<const PlacedFace> faces)
{
    if (m_drawing.LeavesOutFaces()) return SetCurrentAttribute(faces.back().attributes); // for what comes next
    const OpenGLMatrix outer = m_drawing.GetMatrix();
    const bool showsOwnColors = m_forced.IsEmpty() && m_elementType != ZelVizElementTypes::TransparentFaces;
    const uint32_t leastAlpha = IsMixed() ? 0 : 0xFF;
    for (size_t i = 0; i < faces.size(); ++i) {
        constexpr size_t ahead = 8; // the time to fetch them from memory
        if (i + ahead < faces.size()) {
            faces[i + ahead].face->Prefetch();
            __builtin_prefetch(faces[i + ahead].matrix);
        }

        // Most parts differ from the last one in their colour alone.
        const ZelGraphicAttributeSet& asked = faces[i].attributes;
        if (showsOwnColors && asked.attributes == m_currentAttribute.attributes &&
            asked.GetShownColor() == ZelColorTrueColor) {
            m_currentAttribute.rgba = asked.rgba;
            m_drawing.SetColor(__builtin_bswap32(asked.rgba | leastAlpha));
        } else {
            SetCurrentAttribute(asked);
        }
        m_drawing.ReplaceMatrix(outer * OpenGLMatrix::From(faces[i].matrix->Data()));
        Draw3DFace(*faces[i].face);
    }
    m_drawing.ReplaceMatrix(outer);
    ApplyAttributes(); // all hear of the last colour
}

void ZelOpenGLDrawRender::DrawZelViz3DFace(ZelViz3DFace* face)
{
    if (face && !face->IsEmpty() && m_vertexBuffer && m_vertexBuffer->GetVertices()) DrawFace(*face, *m_vertexBuffer);
}

// The indices go along with the frame; the vertices too, when the graphics card has no copy.
void ZelOpenGLDrawRender::DrawFace(const ZelViz3DFace& face, ZelVizVertexBuffer& buffer)
{
    const unsigned count = buffer.GetNumberOfVertices(), indexCount = unsigned(3 * face.CountTriangles());
    if (!count || !indexCount) return;
    if (m_drawing.HasDashedWires()) return AddDashedWires(face, buffer.GetVertices(), count, m_drawing);
    // A face with a normal of its own may share its vertices with others, who have theirs there.
    m_drawing.SetPlanar(face.GetParts().normal && buffer.GetNumberOfNormals());
    struct Whole {
        OpenGLDrawing& drawing;
        ~Whole() { drawing.SetPlanar(false); }
    };
    const Whole whole{m_drawing};
    const unsigned slice = FindVertices(buffer);
    if (slice != Streamed) {
        const OpenGLDrawing::Room room = m_drawing.AddStoredIndices(OpenGLShape::Mesh, slice, indexCount);
        CopyIndices(face, 0, count, room.first, room.indices);
        return;
    }
    unsigned first = 0, last = 0;
    face.GetIndicesRange(first, last);
    if (first >= count) return;
    const unsigned used = std::min(last, count - 1) - first + 1;
    const bool hasCoordinates = m_drawing.WantsCoordinates() && buffer.GetTextures();
    const OpenGLDrawing::Room room = m_drawing.AddMesh(used, indexCount, hasCoordinates);
    CopyVertices(buffer, first, used, room.record, room.vertices);
    if (hasCoordinates) CopyCoordinates(buffer, first, used, room.coordinates);
    CopyIndices(face, first, used, room.first, room.indices);
}

// --- Other surfaces ---

namespace {
// Strips and fans as plain triangles.
struct SurfaceMesh {
    std::vector<OpenGLVertex> vertices;
    std::vector<uint32_t> indices;

    explicit SurfaceMesh(Zel3DBoundingGP& surface)
    {
        const zel::Mesh mesh(surface);
        vertices.resize(mesh.GetVertexCount());
        for (unsigned i = 0; i < vertices.size(); ++i) {
            vertices[i].Set(mesh.GetVertices() + 3 * i, 0);
            if (const float* normal = mesh.GetNormal(3 * i)) vertices[i].SetNormal(normal);
        }
        mesh.ForEachTriangle([this](unsigned a, unsigned b, unsigned c) {
            indices.insert(indices.end(), {a / 3, b / 3, c / 3});
        });
    }
};
}

// All cylinders with the same number of sides are one, under a matrix of their own. Planes of a material count in the
// frame of the rep.
void ZelOpenGLDrawRender::Draw3DCylinder(Zel3DCylinderGP& cylinder, int)
{
    const int sides = cylinder.GetNumberOfSides();
    if (sides < 3) return;
    float* coordinates = nullptr;
    if (m_drawing.WantsCoordinates()) cylinder.GetTextureCoordinates(&coordinates);
    if (coordinates || m_drawing.HasDashedWires() || m_drawing.MapsByPlanes()) return DrawSurface(cylinder);
    const unsigned mesh = ZelOpenGLGeometry::Get().GetCylinder(unsigned(sides), cylinder.TurnsAboutAxis());
    if (!mesh) return DrawSurface(cylinder); // the card has no room
    const float* ring;
    const float* normals;
    int count;
    float axis[3], unitAxis[3];
    cylinder.Get(&ring, &count, &normals, axis, unitAxis);
    OpenGLMatrix matrix;
    double centre[3] = {};
    for (int i = 0; i < 3 * sides; ++i) centre[i % 3] += ring[i] / double(sides);
    for (int i = 0; i < 3; ++i) {
        matrix.m[i] = ring[i] - centre[i];
        matrix.m[8 + i] = axis[i];
        matrix.m[12 + i] = centre[i];
    }
    for (int i = 0; i < 3; ++i) {
        const int j = (i + 1) % 3, k = (i + 2) % 3;
        matrix.m[4 + i] = unitAxis[j] * matrix.m[k] - unitAxis[k] * matrix.m[j];
    }
    m_drawing.PushMatrix(matrix);
    m_drawing.AddStored(OpenGLShape::Mesh, mesh, ZelOpenGLGeometry::Get().Find(mesh).indices);
    m_drawing.PopMatrix();
}

void ZelOpenGLDrawRender::Draw3DCurvedPipe(Zel3DCurvedPipeGP& pipe)
{
    float* coordinates = nullptr;
    if (m_drawing.WantsCoordinates()) pipe.GetTextureCoordinates(&coordinates);
    if (coordinates || m_drawing.HasDashedWires()) return DrawSurface(pipe);

    unsigned id = pipe.GetStorageId();
    const unsigned slice = FindSlice(id, ZelPrimitiveSpace, [&](uint32_t room, uint32_t& size) -> unsigned {
        SurfaceMesh mesh(pipe);
        const size_t bytes = mesh.vertices.size() * sizeof(OpenGLVertex) + 4 * mesh.indices.size();
        if (bytes > room) return 0;
        size = uint32_t(bytes);
        return ZelOpenGLGeometry::Get().Store(std::move(mesh.vertices), std::move(mesh.indices));
    });
    pipe.SetStorageId(id);
    if (slice != Streamed)
        return m_drawing.AddStored(OpenGLShape::Mesh, slice, ZelOpenGLGeometry::Get().Find(slice).indices);

    DrawSurface(pipe);
}

// From its arrays, with the texture coordinates that it may have.
void ZelOpenGLDrawRender::DrawSurface(Zel3DBoundingGP& surface)
{
    if (m_drawing.HasDashedWires()) {
        const zel::Mesh mesh(surface);
        if (mesh.GetFace()) AddDashedWires(*mesh.GetFace(), mesh.GetVertices(), mesh.GetVertexCount(), m_drawing);
        return;
    }
    const SurfaceMesh mesh(surface);
    if (mesh.indices.empty()) return;
    float* coordinates = nullptr;
    if (m_drawing.WantsCoordinates()) surface.GetTextureCoordinates(&coordinates);
    const auto* const tube = dynamic_cast<const TubeGP*>(&surface);
    const OpenGLDrawing::Room room =
        m_drawing.AddMesh(unsigned(mesh.vertices.size()), unsigned(mesh.indices.size()), coordinates != nullptr);
    for (size_t i = 0; i < mesh.vertices.size(); ++i) {
        room.vertices[i] = mesh.vertices[i];
        room.vertices[i].record = room.record;
        const size_t place = tube ? tube->GetPlaceOfTexture(i) : i;
        if (coordinates) std::copy_n(coordinates + 3 * place, 2, room.coordinates + 2 * i);
    }
    for (size_t i = 0; i < mesh.indices.size(); ++i) room.indices[i] = room.first + mesh.indices[i];
}

// --- Boxes and triangles ---

void ZelOpenGLDrawRender::ImmediateDrawOcclusionBox(float xMin, float xMax, float yMin, float yMax, float zMin,
                                                    float zMax)
{
    static constexpr uint8_t sides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                            {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
    const OpenGLDrawing::Room room = m_drawing.AddMesh(8, 36);
    for (unsigned corner = 0; corner < 8; ++corner) {
        const float point[] = {corner & 1 ? xMax : xMin, corner & 2 ? yMax : yMin, corner & 4 ? zMax : zMin};
        room.vertices[corner].Set(point, room.record);
    }
    uint32_t* index = room.indices;
    for (const auto& side : sides)
        for (const int corner : {0, 1, 2, 0, 2, 3}) *index++ = room.first + side[corner];
}

void ZelOpenGLDrawRender::ImmediateDrawVoxelTree(ZelVizVoxelGP* voxels, int stopLevel, int, float value)
{
    if (!voxels) return;
    const auto everywhere = [](const ZelMathPointf&, float) { return true; };
    ZelForEachDrawnCube(*voxels, stopLevel, value, *this, everywhere, [&](const ZelMathPointf& c, float size) {
        ImmediateDrawOcclusionBox(c.x - size, c.x + size, c.y - size, c.y + size, c.z - size, c.z + size);
    });
}

void ZelOpenGLDrawRender::ImmediateDrawTriangle(float* a, float* b, float* c)
{
    const OpenGLDrawing::Room room = m_drawing.AddMesh(3, 3);
    const float* const corners[] = {a, b, c};
    for (unsigned i = 0; i < 3; ++i) {
        room.vertices[i].Set(corners[i], room.record);
        room.indices[i] = room.first + i;
    }
}
