#include "kernel/primitives/TubeGP.h"

#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/IndexList.h"
#include "kernel/vertexbuffers/ZelCopyArray.h"

#include <algorithm>

using namespace zel;

namespace {
int* HandOut(const std::vector<int>& values) { return ZelCopyArray(values.data(), values.size()); }

std::vector<int> OffsetsOf(std::vector<int> vertexNumbers)
{
    for (int& number : vertexNumbers) number *= 3;
    return vertexNumbers;
}
}

void TubeGP::Get(int* allocated, float** vertices, int* vertexFloats, float** normals, int* normalFloats,
                 int** triangles, int* triangleCount, int** strips, int* stripCount, int** stripSizes, int** fans,
                 int* fanCount, int** fanSizes)
{
    Zel3DBoundingGP::Get(allocated, vertices, vertexFloats, normals, normalFloats, triangles, triangleCount, strips,
                         stripCount, stripSizes, fans, fanCount, fanSizes);
    const Mesh mesh = MakeMesh();
    if (mesh.vertices.empty()) return;
    *allocated = 1;
    *vertexFloats = *normalFloats = int(3 * mesh.vertices.size());
    *vertices = ZelCopyArray(mesh.vertices[0].Data(), 3 * mesh.vertices.size());
    *normals = ZelCopyArray(mesh.normals[0].Data(), 3 * mesh.normals.size());
    *strips = HandOut(OffsetsOf(mesh.strips));
    *stripSizes = HandOut(mesh.stripSizes);
    *stripCount = int(mesh.stripSizes.size());
    *fans = HandOut(OffsetsOf(mesh.caps));
    *fanSizes = HandOut(mesh.capSizes);
    *fanCount = int(mesh.capSizes.size());

    const bool isWhole = *vertices && *normals && (*stripCount == 0 || (*strips && *stripSizes)) &&
                         (*fanCount == 0 || (*fans && *fanSizes));
    if (isWhole) return;
    Clear(allocated, vertices, vertexFloats, normals, normalFloats, triangles, triangleCount, strips, stripCount,
          stripSizes, fans, fanCount, fanSizes);
    Zel3DBoundingGP::Get(allocated, vertices, vertexFloats, normals, normalFloats, triangles, triangleCount, strips,
                         stripCount, stripSizes, fans, fanCount, fanSizes); // nothing: there is no memory for it
}

void TubeGP::GetVertices(int* allocated, float** vertices, int* vertexFloats)
{
    Zel3DBoundingGP::GetVertices(allocated, vertices, vertexFloats);
    const Mesh mesh = MakeMesh();
    if (mesh.vertices.empty()) return;
    *allocated = 1;
    *vertexFloats = int(3 * mesh.vertices.size());
    *vertices = ZelCopyArray(mesh.vertices[0].Data(), 3 * mesh.vertices.size());
    if (!*vertices) *allocated = *vertexFloats = 0;
}

int TubeGP::DetailCulling(ZelRender* render)
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    if (!box) return render != nullptr;
    const Mesh mesh = MakeMesh();
    if (mesh.vertices.empty()) return 0;
    const float* vertices = mesh.vertices[0].Data();
    if (box->IsAnyDrawable(vertices, int(mesh.vertices.size()))) return 1;

    const std::vector<int> strips = OffsetsOf(mesh.strips), caps = OffsetsOf(mesh.caps);
    const int *strip = strips.data(), *cap = caps.data();
    Zel4x4Matrix* const way = box->GetWayIntoBox();
    for (const int size : mesh.stripSizes) {
        if (box->CheckTriangleStripVersusBox(vertices, size, strip, ZelIntIndices, way, 0)) return 1;
        strip += size;
    }
    for (const int size : mesh.capSizes) {
        if (box->CheckTriangleFanVersusBox(vertices, size, cap, ZelIntIndices, way, 0)) return 1;
        cap += size;
    }
    return 0;
}

// --- Texture coordinates ---

void TubeGP::GetTextureCoordinates(float** coordinates)
{
    *coordinates = m_textures.empty() ? nullptr : m_textures.data();
}

void TubeGP::GetTextureCoordinates(float** coordinates, int* dimension)
{
    GetTextureCoordinates(coordinates);
    *dimension = 3;
}

void TubeGP::SetTextureCoordinates(float* coordinates, int dimension)
{
    if (dimension < 0 || dimension > 3 || !coordinates) return;
    m_textures.assign(3 * GetMeshSize(), 0);
    for (size_t i = 0; i < m_textures.size(); i += 3, coordinates += dimension)
        std::copy_n(coordinates, dimension, &m_textures[i]);
}

void TubeGP::WriteTextures(ZelStreamer& streamer) const
{
    if (!m_textures.empty()) streamer.WriteFloat(m_textures.data(), int(m_textures.size()));
}

void TubeGP::ReadTextures(ZelStreamer& streamer, int storedCount)
{
    m_textures.assign(3 * size_t(streamer.CheckCount(storedCount, 3 * sizeof(float))), 0);
    if (!m_textures.empty()) streamer.ReadFloat(m_textures.data(), int(m_textures.size()));
    if (m_textures.size() != 3 * GetMeshSize()) m_textures.clear();
}
