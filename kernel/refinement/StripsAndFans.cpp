/*
 * Turns the triangles of one lodData into strips, fans and loose triangles over a common set of
 * vertices. MakeStripAndFan builds and cleans a MESH; an Exporter then numbers the vertices, grows
 * strips, tries fans with the facets left over and writes the rest singly. The steps share m_used,
 * so a facet taken by one is passed over by the later ones. The result is malloc memory that the
 * caller gives back through ClearStripAndFanStructure.
 */
#include "kernel/refinement/Mesh.h"
#include "kernel/refinement/lodData.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <new>

namespace {
constexpr int kMinFacets = 4, kMaxStripFacets = 1000;
// Around an edge or in a point where more than this meet, the search for a neighbour or an equal vertex gives up.
constexpr int kMaxSearch = 32, kMaxVertexSearch = 32;

template<class T> bool copyOut(const std::vector<T>& from, T*& to)
{
    // An empty array leaves the pointer as it is and counts as success, so false means that malloc
    // failed.
    if (from.empty()) return true;
    to = static_cast<T*>(std::malloc(from.size() * sizeof(T)));
    if (to) std::memcpy(to, from.data(), from.size() * sizeof(T));
    return to != nullptr;
}

class Exporter {
public:
    explicit Exporter(MESH& mesh) : m_mesh(mesh), m_used(mesh.facets.size()), m_vertexOf(3 * mesh.facets.size(), -1) {}

    lodData* Run()
    {
        makeVertices(MeshShading(m_mesh));
        // Inactive facets count as used from the start, which keeps the strips, the fans and the
        // loose triangles off them.
        for (size_t f = 0; f < m_used.size(); ++f) m_used[f] = !m_mesh.facets[f].active;
        for (size_t f = 0; f < m_used.size(); ++f)
            if (!m_used[f]) FacetStripBuilding(int(f));
        for (const POINT& point : m_mesh.points)
            if (point.active && point.facetCount >= kMinFacets) PointFanBuilding(point);
        // Indices are offsets into the float arrays, not vertex numbers: vertex 5 is written as
        // 15.
        for (size_t f = 0; f < m_used.size(); ++f)
            if (!m_used[f])
                for (int k = 0; k < 3; ++k) m_triangles.push_back(3 * m_vertexOf[3 * f + k]);
        return write();
    }

private:
    // Corners of one point with the same normal and texture coordinates become one vertex.
    void makeVertices(const CornerNormals& normals)
    {
        const auto close = [](const float* a, const float* b) {
            return std::abs(a[0] - b[0]) <= 0.001f && std::abs(a[1] - b[1]) <= 0.001f &&
                   std::abs(a[2] - b[2]) <= 0.001f;
        };
        for (const POINT& point : m_mesh.points) {
            const int first = int(m_pointOf.size());
            for (int c = point.firstCorner; c >= 0; c = m_mesh.NextInPoint(c)) {
                const float* normal = normals[c / 3][c % 3].Data();
                const float* texture = m_mesh.textures ? m_mesh.TextureOf(c) : nullptr;
                int v = int(m_pointOf.size()) - 1;
                // Only the latest vertices of this same point are compared. For its first corner v
                // is first - 1 and so below last: the loop ends at once and a vertex is added.
                const int last = std::max(first, v - kMaxVertexSearch);
                while (v >= last && !(close(&m_normals[3 * size_t(v)], normal) &&
                                      (!texture || close(&m_textures[3 * size_t(v)], texture))))
                    --v;
                m_vertexOf[c] = v >= last ? v : AddShadingPoint(point, normal, texture);
            }
        }
    }

    int AddShadingPoint(const POINT& point, const float* normal, const float* texture)
    {
        const ZelMathPoint& p = point.position;
        m_positions.insert(m_positions.end(), {float(p.x), float(p.y), float(p.z)});
        m_normals.insert(m_normals.end(), normal, normal + 3);
        if (texture) m_textures.insert(m_textures.end(), texture, texture + 3);
        m_pointOf.push_back(int(&point - m_mesh.points.data()));
        return int(m_pointOf.size()) - 1;
    }

    // The free facet that runs from one vertex to the other: its corner at the first one, or -1. Equal vertices mean
    // equal normals, so nothing found here crosses a crease.
    int AdjacentFacet(int from, int to) const
    {
        // Neighbours run through a shared side in opposite directions, so callers pass the side as
        // the other facet sees it.
        const POINT &a = m_mesh.points[m_pointOf[from]], &b = m_mesh.points[m_pointOf[to]];
        // The walk goes around the end with fewer facets. Around the second end, the corner before
        // c is the one that starts the side.
        const bool atFirst = a.facetCount <= b.facetCount;
        int left = kMaxSearch;
        for (int c = atFirst ? a.firstCorner : b.firstCorner; c >= 0 && left; c = m_mesh.NextInPoint(c), --left) {
            const int start = atFirst ? c : PreviousCorner(c);
            if (!m_used[c / 3] && m_vertexOf[start] == from && m_vertexOf[NextCorner(start)] == to) return start;
        }
        return -1;
    }

    // The strip leaves the facet over one of its three edges: the first that reaches enough facets is taken.
    void FacetStripBuilding(int facet)
    {
        for (int s = 0; s < 3; ++s) {
            const int start = 3 * facet + s;
            // The side between the last two vertices is the one to cross. For s = 0 the strip
            // begins with corners 1, 2, 0 and goes on over the side between 2 and 0.
            m_strip = {m_vertexOf[NextCorner(start)], m_vertexOf[PreviousCorner(start)], m_vertexOf[start]};
            m_taken = {facet};
            m_used[facet] = true;
            while (int(m_taken.size()) < kMaxStripFacets) {
                const int a = m_strip[m_strip.size() - 2], b = m_strip.back();
                // Every other triangle in a strip is wound the other way round, so the side is
                // looked up from b to a after 1, 3, 5 facets and from a to b after 2, 4, 6.
                const int corner = m_taken.size() % 2 ? AdjacentFacet(b, a) : AdjacentFacet(a, b);
                if (corner < 0) break;
                take(corner / 3);
                m_strip.push_back(m_vertexOf[PreviousCorner(corner)]);
            }
            // If the strip was too short, keep has freed its facets again and the next side is
            // tried.
            if (keep(m_stripLengths, m_strips)) return;
        }
    }

    void PointFanBuilding(const POINT& point)
    {
        for (int c = point.firstCorner; c >= 0; c = m_mesh.NextInPoint(c)) {
            if (m_used[c / 3]) continue;
            // The centre is a vertex, not the point, so facets beyond a crease have another centre
            // and get a fan of their own.
            const int centre = m_vertexOf[c];

            // Back to where the fan begins, which may be all the way round, then on from the first facet.
            std::vector<int>& ring = m_strip;
            ring = {m_vertexOf[NextCorner(c)]};
            m_taken.clear();
            take(c / 3);
            for (int k; (k = AdjacentFacet(ring.back(), centre)) >= 0; ring.push_back(m_vertexOf[PreviousCorner(k)]))
                take(k / 3);
            // With A, B, C, D around the centre and A, B in the first facet, the way back finds D,
            // C, B. Reversed this is centre, B, C, D, A, and the B added next closes the fan: 4
            // facets, 6 indices.
            ring.push_back(centre);
            std::reverse(ring.begin(), ring.end());
            ring.push_back(m_vertexOf[PreviousCorner(c)]);
            for (int k; (k = AdjacentFacet(centre, ring.back())) >= 0; ring.push_back(m_vertexOf[PreviousCorner(k)]))
                take(k / 3);
            keep(m_fanLengths, m_fans);
        }
    }

    void take(int facet)
    {
        m_used[facet] = true;
        m_taken.push_back(facet);
    }

    bool keep(std::vector<int>& lengths, std::vector<int>& indices)
    {
        // Freed facets are open to the next side, to a later fan or to the loose triangles.
        if (int(m_taken.size()) < kMinFacets) {
            for (int facet : m_taken) m_used[facet] = false;
            return false;
        }
        lengths.push_back(int(m_strip.size()));
        for (int vertex : m_strip) indices.push_back(3 * vertex);
        return true;
    }

    lodData* write() const
    {
        if (m_positions.size() > INT_MAX) return nullptr;
        auto* out = static_cast<lodData*>(std::malloc(sizeof(lodData)));
        if (!out) return nullptr;
        *out = {};
        // Positions and normals are counted in floats, three for each vertex. The counts are set
        // before the copying because ClearStripAndFanStructure frees by them; after a failed copy
        // it also sets out to null, which is then returned.
        out->positionCount = out->normalCount = int(m_positions.size());
        out->triangleCount = int(m_triangles.size() / 3);
        out->stripCount = int(m_stripLengths.size());
        out->fanCount = int(m_fanLengths.size());
        if (!copyOut(m_positions, out->positions) || !copyOut(m_normals, out->normals) ||
            !copyOut(m_textures, out->textures) || !copyOut(m_triangles, out->triangles) ||
            !copyOut(m_stripLengths, out->stripLengths) || !copyOut(m_strips, out->strips) ||
            !copyOut(m_fanLengths, out->fanLengths) || !copyOut(m_fans, out->fans))
            ClearStripAndFanStructure(&out);
        return out;
    }

    MESH& m_mesh;
    std::vector<char> m_used;          // facets
    std::vector<int> m_vertexOf;       // for each corner
    std::vector<int> m_pointOf;        // for each vertex
    std::vector<int> m_strip, m_taken; // vertices and facets of the strip or fan being made
    std::vector<float> m_positions, m_normals, m_textures;
    std::vector<int> m_triangles, m_stripLengths, m_strips, m_fanLengths, m_fans;
};
}

lodData* Export(MESH& mesh) { return Exporter(mesh).Run(); }

int MakeStripAndFan(lodData* in, lodData** out)
{
    if (!out) return 0;
    *out = nullptr;
    if (!in || !in->positions || in->positionCount < 1 || CountTriangles(*in) < 1) return 0;
    // If memory runs out while the mesh or the strips are made, *out is still null and the result
    // is 0.
    try {
        MESH mesh;
        BuildMesh(mesh, *in);
        if (!mesh.facetCount) return 0;
        MeshCleanup(mesh);
        *out = Export(mesh);
    } catch (const std::bad_alloc&) {
    }
    return *out != nullptr;
}

// Sets the caller's pointer to null, so a second call with it does nothing.
void ClearStripAndFanStructure(lodData** structure)
{
    if (!structure || !*structure) return;
    const lodData& data = **structure;
    if (data.positionCount) std::free(data.positions);
    if (data.normalCount) std::free(data.normals);
    std::free(data.textures);
    if (data.triangleCount) std::free(data.triangles);
    if (data.stripCount) std::free(data.stripLengths), std::free(data.strips);
    if (data.fanCount) std::free(data.fanLengths), std::free(data.fans);
    std::free(*structure);
    *structure = nullptr;
}
