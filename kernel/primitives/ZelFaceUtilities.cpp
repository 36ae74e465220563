/*
 * Turns plain triangles into a face of strips and fans, and counts how far two faces differ. The
 * first function passes the caller's arrays to MakeStripAndFan, copies the result into a new face
 * and frees the grouping. The comparison walks the triangles, strips and fans of both meshes side
 * by side and compares the positions of corners, not their indices.
 */
#include "kernel/primitives/ZelFaceUtilities.h"

#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/refinement/lodData.h"

#include <algorithm>
#include <numeric>

namespace {
// Triangles, strips or fans: how many corners lie elsewhere. What only one of them has is counted once, by the caller.
int CountDifferences(const zel::Mesh& a, const void* indicesA, const zel::Mesh& b, const void* indicesB, size_t count)
{
    const ZelViz3DFace::Parts partsA = a.GetParts(), partsB = b.GetParts();
    int differences = 0;
    for (size_t i = 0; i < count; ++i)
        differences += a.Point(partsA.Offset(indicesA, i)) != b.Point(partsB.Offset(indicesB, i));
    return differences;
}

size_t CountSharedIndices(const unsigned int* sizesA, unsigned int countA, const unsigned int* sizesB,
                          unsigned int countB)
{
    // Adds up the sizes because the indices of all strips or fans are read as one run. The smaller
    // total keeps the walk inside both arrays: sizes 3 and 4 against a single 5 give 5. Starting
    // from size_t(0) makes the sum run in size_t.
    return std::min(std::accumulate(sizesA, sizesA + countA, size_t(0)),
                    std::accumulate(sizesB, sizesB + countB, size_t(0)));
}
}

Zel3DFaceGP* ZelVizCreate3DFaceGPWithStripsAndFansGeneration(float* vertices, int vertexFloats, float* normals,
                                                             int normalFloats, int* triangles, int triangleCount,
                                                             int planar)
{
    if (vertexFloats <= 0 || triangleCount <= 0) return nullptr;
    lodData mesh, *grouped = nullptr;
    // The arrays are only lent to the mesh; the regrouped ones come back in grouped.
    mesh.positions = vertices;
    mesh.positionCount = vertexFloats;
    mesh.normals = normals;
    mesh.normalCount = normalFloats;
    mesh.triangles = triangles;
    mesh.triangleCount = triangleCount;
    if (MakeStripAndFan(&mesh, &grouped) != 1 || !grouped) return nullptr;

    const lodData& g = *grouped;
    // The face must copy everything, since the grouped arrays are freed before it is returned.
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
    const zel::Mesh a(*first), b(*second);
    const ZelViz3DFace::Parts p = a.GetParts(), q = b.GetParts();
    // Adds at most 1, however many of the three counts differ. With 10 triangles against 12, and
    // the first 30 corners equal, the result is 1.
    const int differentCounts =
        p.triangleCount != q.triangleCount || p.stripCount != q.stripCount || p.fanCount != q.fanCount;
    return differentCounts +
           CountDifferences(a, p.triangles, b, q.triangles, 3 * size_t(std::min(p.triangleCount, q.triangleCount))) +
           CountDifferences(a, p.strips, b, q.strips,
                            CountSharedIndices(p.stripSizes, p.stripCount, q.stripSizes, q.stripCount)) +
           CountDifferences(a, p.fans, b, q.fans, CountSharedIndices(p.fanSizes, p.fanCount, q.fanSizes, q.fanCount));
}
