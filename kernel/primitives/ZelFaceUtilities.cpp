#include "kernel/primitives/ZelFaceUtilities.h"

#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/refinement/lodData.h"

#include <algorithm>
#include <numeric>

namespace {
// The mesh of a face, given back at the end.
struct FaceMesh {
    explicit FaceMesh(Zel3DBoundingGP& face) : face(face)
    {
        face.Get(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                 &stripCount, &stripSizes, &fans, &fanCount, &fanSizes);
    }
    ~FaceMesh()
    {
        face.Clear(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                   &stripCount, &stripSizes, &fans, &fanCount, &fanSizes);
    }
    FaceMesh(const FaceMesh&) = delete;
    FaceMesh& operator=(const FaceMesh&) = delete;

    Zel3DBoundingGP& face;
    int allocated = 0, vertexFloats = 0, normalFloats = 0, triangleCount = 0, stripCount = 0, fanCount = 0;
    float *vertices = nullptr, *normals = nullptr;
    int *triangles = nullptr, *strips = nullptr, *stripSizes = nullptr, *fans = nullptr, *fanSizes = nullptr;
};

int Differs(const FaceMesh& a, int i, const FaceMesh& b, int k)
{
    return !std::equal(a.vertices + i, a.vertices + i + 3, b.vertices + k);
}

// Strips or fans.
int CountDifferences(const FaceMesh& a, const int* indicesA, const int* sizesA, int countA, const FaceMesh& b,
                     const int* indicesB, const int* sizesB, int countB)
{
    const int total = std::min(std::accumulate(sizesA, sizesA + std::max(countA, 0), 0),
                               std::accumulate(sizesB, sizesB + std::max(countB, 0), 0));
    int differences = 0;
    for (int i = 0; i < total; ++i) differences += Differs(a, indicesA[i], b, indicesB[i]);
    return differences;
}
}

Zel3DFaceGP* ZelVizCreate3DFaceGPWithStripsAndFansGeneration(float* vertices, int vertexFloats, float* normals,
                                                             int normalFloats, int* triangles, int triangleCount,
                                                             int planar)
{
    if (vertexFloats <= 0 || triangleCount <= 0) return nullptr;
    lodData mesh, *grouped = nullptr;
    mesh.positions = vertices;
    mesh.positionCount = vertexFloats;
    mesh.normals = normals;
    mesh.normalCount = normalFloats;
    mesh.triangles = triangles;
    mesh.triangleCount = triangleCount;
    if (MakeStripAndFan(&mesh, &grouped) != 1 || !grouped) return nullptr;

    const lodData& g = *grouped;
    constexpr int mode = ZelCopyVertices | ZelCopyNormals | ZelCopyTextures;
    Zel3DFaceGP* face;
    if (planar)
        face = new Zel3DPlanarFaceGP(g.positions, g.positionCount, g.normals, g.triangles, g.triangleCount, g.strips,
                                     g.stripCount, g.stripLengths, g.fans, g.fanCount, g.fanLengths, nullptr, 3, mode);
    else
        face = new Zel3DFaceGP(g.positions, g.positionCount, g.normals, g.normalCount, g.triangles, g.triangleCount,
                               g.strips, g.stripCount, g.stripLengths, g.fans, g.fanCount, g.fanLengths, nullptr, 3,
                               mode, nullptr);
    ClearStripAndFanStructure(&grouped);
    return face;
}

int Compare2Faces(Zel3DBoundingGP* first, Zel3DBoundingGP* second)
{
    if (!first || !second) return -1;
    const FaceMesh a(*first), b(*second);
    int differences = a.triangleCount != b.triangleCount || a.stripCount != b.stripCount || a.fanCount != b.fanCount;
    for (int i = std::min(a.triangleCount, b.triangleCount) - 1; i >= 0; i -= 3)
        differences += Differs(a, a.triangles[3 * i], b, b.triangles[3 * i]);
    differences += CountDifferences(a, a.strips, a.stripSizes, a.stripCount, b, b.strips, b.stripSizes, b.stripCount);
    return differences + CountDifferences(a, a.fans, a.fanSizes, a.fanCount, b, b.fans, b.fanSizes, b.fanCount);
}
