#include "kernel/viewers/ZelTestTrianglesPerfo.h"

#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace {
constexpr float height = 3, distance = 4;

// Triangles, or runs of them that share vertices.
struct Mesh {
    std::vector<float> vertices, normals;
    std::vector<int> triangles, runs, sizes; // offsets of floats

    void AddVertex(const float* origin, float x, float y, float z, float nx, float ny, float nz)
    {
        vertices.insert(vertices.end(), {origin[0] + x, origin[1] + y, origin[2] + z});
        normals.insert(normals.end(), {nx, ny, nz});
    }
    void AddTriangle(int a, int b, int c) { triangles.insert(triangles.end(), {3 * a, 3 * b, 3 * c}); }
    void AddToRun(int vertex)
    {
        runs.push_back(3 * vertex);
        ++sizes.back();
    }
    Zel3DFaceGP* MakeFace(bool fans) const
    {
        const int* const noRuns = nullptr;
        const int runCount = int(sizes.size());
        return new Zel3DFaceGP(vertices.data(), int(vertices.size()), normals.data(), int(normals.size()),
                               triangles.data(), int(triangles.size() / 3), fans ? noRuns : runs.data(),
                               fans ? 0 : runCount, fans ? noRuns : sizes.data(), fans ? runs.data() : noRuns,
                               fans ? runCount : 0, fans ? sizes.data() : noRuns, nullptr, 0,
                               ZelCopyVertices | ZelCopyNormals, nullptr);
    }
};

template<class Add> void ForCircle(int count, Add add)
{
    for (int i = 0; i < count; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / float(count);
        add(std::cos(angle), std::sin(angle));
    }
}
}

Zel3DFaceGP* TesselateDisk(const float* origin, int vertices, int fanLength, int flip, int mode)
{
    const int count = std::max(vertices, 3);
    Mesh mesh;
    ForCircle(count, [&](float y, float z) { mesh.AddVertex(origin, 0, y, z, flip ? -1.f : 1.f, 0, 0); });
    const auto border = [&](int i) { return flip ? count - i : i; }; // from 1 on
    if (mode == 0 || fanLength < 1) {
        for (int i = 1; i < count - 1; ++i) mesh.AddTriangle(0, border(i), border(i + 1));
    } else {
        const int length = std::min(fanLength, count);
        for (int first = 1; first < count - 1; first += length) {
            mesh.sizes.push_back(0);
            mesh.AddToRun(0);
            for (int i = first; i <= std::min(first + length, count - 1); ++i) mesh.AddToRun(border(i));
        }
    }
    return mesh.MakeFace(true);
}

Zel3DFaceGP* TesselateBody(const float* origin, int vertices, int stripLength, int mode)
{
    const int count = std::max(vertices, 3);
    Mesh mesh;
    ForCircle(count, [&](float y, float z) {
        for (const float x : {0.f, height}) mesh.AddVertex(origin, x, y, z, 0, y, z);
    });
    if (mode == 0 || stripLength < 2) {
        for (int i = 0; i < count; ++i) {
            const int a = 2 * i, next = 2 * ((i + 1) % count);
            mesh.AddTriangle(a, next, a + 1);
            mesh.AddTriangle(next, next + 1, a + 1);
        }
    } else {
        const int length = std::min(stripLength / 2, count);
        for (int first = 0; first < count; first += length) {
            mesh.sizes.push_back(0);
            for (int i = first; i <= std::min(first + length, count); ++i)
                for (const int end : {1, 0}) mesh.AddToRun(2 * (i % count) + end);
        }
    }
    return mesh.MakeFace(false);
}

Zel3DFaceGP* CloneAndMoveFace(const float* offset, Zel3DFaceGP* face)
{
    ZelVizVertexBuffer* const buffer = face ? face->GetVertexBuffer() : nullptr;
    const ZelViz3DFace* const mesh = face ? face->GetVizFace() : nullptr;
    if (!offset || !mesh || !buffer || !buffer->GetVertices()) return nullptr;

    std::vector<float> vertices(buffer->GetVertices(), buffer->GetVertices() + 3 * buffer->GetNumberOfVertices());
    for (size_t i = 0; i < vertices.size(); ++i) vertices[i] += offset[i % 3];
    const ZelViz3DFace::Parts parts = mesh->GetPlainParts();
    const auto indices = [](const void* array) { return static_cast<const int*>(array); };
    return new Zel3DFaceGP(vertices.data(), int(vertices.size()), parts.normal ? parts.normal : buffer->GetNormals(),
                           parts.normal ? 3 : int(3 * buffer->GetNumberOfNormals()), indices(parts.triangles),
                           int(parts.triangleCount), indices(parts.strips), int(parts.stripCount),
                           indices(parts.stripSizes), indices(parts.fans), int(parts.fanCount), indices(parts.fanSizes),
                           nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
}

ZelSurfacicRep* TesselateCylinder(const float* origin, int diskVertices, int diskFanLength, int bodyVertices,
                                  int bodyStripLength, int parts, int mode)
{
    enum Part { Body = 2, Disks = 4 };
    auto* const rep = new ZelSurfacicRep;
    const auto add = [&](Zel3DFaceGP* face) {
        constexpr unsigned int color = 245;
        auto* const attributes = new ZelGraphicAttributeSet;
        attributes->SetColor(color);
        attributes->SetGeometryKind(ZelKindSkin);
        rep->AddGeomFace(face, attributes);
    };
    const float top[] = {origin[0] + height, origin[1], origin[2]};
    if (parts & Disks) {
        add(TesselateDisk(origin, diskVertices, diskFanLength, 1, mode));
        add(TesselateDisk(top, diskVertices, diskFanLength, 0, mode));
    }
    if (parts & Body) add(TesselateBody(origin, bodyVertices, bodyStripLength, mode));
    const ZelMathPointf center(origin[0] + height / 2, origin[1], origin[2]);
    rep->SetBoundingElement(Zel3DBoundingSphere(center, std::hypot(height / 2, 1.f), 0));
    return rep;
}

HRESULT ZelTestTrianglesPerfo(Zel3DBagRep* bag, int diskVertices, int diskFanLength, int bodyVertices,
                              int bodyStripLength, int gridSize, int parts, int mode)
{
    if (!bag) return E_FAIL;
    while (bag->GetChildren()->Count() > 0) {
        ZelRep* const child = (*bag->GetChildren())[0];
        bag->RemoveChild(*child);
        child->Destroy();
    }
    const int size = std::max(gridSize, 1);
    for (int i = 0; i < size; ++i)
        for (int j = 0; j < size; ++j)
            for (int k = 0; k < size; ++k) {
                const float origin[] = {distance * float(i), distance * float(j), distance * float(k)};
                bag->AddChild(*TesselateCylinder(origin, diskVertices, diskFanLength, bodyVertices, bodyStripLength,
                                                 parts, mode));
            }
    return S_OK;
}
