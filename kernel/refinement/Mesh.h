// A connected triangle mesh, made from a lodData to be regrouped or decimated. Everything lies in flat arrays and is
// named by index. A corner is 3 * facet + k; the corners that meet in a point form a list through the mesh, so moving
// a facet from one point to another costs the same however many facets meet there.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

#include <array>
#include <vector>

struct lodData;

struct POINT {
    ZelMathPoint position;
    ZelMathVector normal;
    int firstCorner = -1, facetCount = 0;
    int firstShade = -1, shadeCount = 0; // the different normals that the input has here
    bool active = true;
    bool collapsed = false; // has taken over the facets of another point
    bool changed = false;   // and since then nobody has looked whether its normals still do
};

// The first half, one cache line, is what the decimation walks over.
struct alignas(64) FACET {
    struct Link {
        int next, previous;
    };
    std::array<int, 3> points{};
    std::array<Link, 3> links{}; // each corner in the list of its point
    ZelMathVector normal;        // unit; null as long as the facet never had an area
    bool active = true;

    std::array<ZelMathVectorf, 3> initialNormals{};
    std::array<int, 3> textures{}; // float offsets into the input's texture coordinates
    double area = 0, sag = 0;
};

struct MESH {
    struct Shade {
        ZelMathVectorf normal;
        int next;
    };
    std::vector<POINT> points;
    std::vector<FACET> facets;
    std::vector<Shade> shades;
    const float* textures = nullptr; // the input's own, or null
    int facetCount = 0;              // active ones
    double tolerance = 0;            // points closer than this are one point

    FACET::Link& LinkOf(int corner) { return facets[corner / 3].links[corner % 3]; }
    int NextInPoint(int corner) const { return facets[corner / 3].links[corner % 3].next; }
    int PointOf(int corner) const { return facets[corner / 3].points[corner % 3]; }
    const float* TextureOf(int corner) const { return textures + facets[corner / 3].textures[corner % 3]; }
};
using CornerNormals = std::vector<std::array<ZelMathVectorf, 3>>; // for each facet

inline int NextCorner(int corner) { return corner % 3 == 2 ? corner - 2 : corner + 1; }
inline int PreviousCorner(int corner) { return corner % 3 ? corner - 1 : corner + 2; }

// Triangles, strips and fans together; strips and fans of fewer than three vertices have none.
long long CountTriangles(const lodData& data);

// Welds equal positions and leaves out triangles without three different points, with a vertex that the data doesn't
// have, or with one that isn't finite.
void BuildMesh(MESH& mesh, const lodData& data);
// Facet and point normals.
void MeshCleanup(MESH& mesh);

// Area and normal; a facet with hardly any area keeps the normal that it had, and the answer is 0.
int FacetGeometry(const MESH& mesh, FACET& facet);
void FacetRemove(MESH& mesh, int facet);
void PointAddFacetReference(MESH& mesh, int point, int corner);
void PointRemoveFacetReference(MESH& mesh, int corner);

// The normal that each corner is to be shaded with.
CornerNormals MeshShading(MESH& mesh);

// The mesh as strips, fans and left-over triangles, for ClearStripAndFanStructure; null when memory runs out.
lodData* Export(MESH& mesh);
