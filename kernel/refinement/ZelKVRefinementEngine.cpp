/*
 * Subdivides the triangles of faces and the segments of edges and lines as finely as their
 * curvature and the view demand. Refine wraps a primitive as Triangles or Segments, and one loop
 * for both fetches each piece, gets its depths from a View, measures its deviation, and then
 * drops, subdivides or keeps it. Subdivided pieces go to the callback one by one, the kept ones
 * together at the end. GetDeviation uses the same measure without a view. All of them work in the
 * arrays of one Room, so an engine can't handle two primitives at the same time.
 */
#include "kernel/refinement/ZelKVRefinementEngine.h"

#include "kernel/refinement/ZelPNTBarSubdivisionEvaluator.h"
#include "kernel/refinement/ZelPNTTriangleSubdivisionEvaluator.h"
#include "kernel/refinement/ZelSubdivisionPattern.h"
#include "kernel/refinement/ZelVizUVQuality.h"
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/framework/ZelEnvironment.h"

#include <algorithm>
#include <vector>

using namespace zel;

namespace {
using Vector = ZelMathVectorf;

Vector ToVector(const float* v) { return {v[0], v[1], v[2]}; }
}

// Working memory that outlasts a call, so that its arrays needn't be allocated anew for each
// primitive. Between calls they may hold leftovers, except for firstBorders, which has to be all
// zeros when a Borders is made.
struct ZelKVRefinementEngine::Room {
    struct Border {
        unsigned int to;
        const float* tangent; // where it leaves towards that vertex; null: it stays straight
        unsigned int next;    // of the same vertex, from 1 on
    };
    // firstBorders has a place for each vertex: the number of its first border, counted from 1, or
    // 0 if it has none.
    std::vector<unsigned int> triangles, kept, firstBorders;
    // Those with an entry in firstBorders, each listed once, so that they can be reset without a
    // pass over the whole array.
    std::vector<unsigned int> bordered; // vertices
    std::vector<Border> borders;
    std::vector<float> tangents, points, normals, textures;
    ZelPNTTriangleSubdivisionEvaluator triangleEvaluator;
    ZelPNTBarSubdivisionEvaluator barEvaluator;
};

ZelKVRefinementEngine::ZelKVRefinementEngine() : m_room(std::make_unique<Room>()) {}
ZelKVRefinementEngine::~ZelKVRefinementEngine() = default;

// --- The view ---

class ZelKVRefinementEngine::View {
public:
    // The engine's viewpoint must be set and its scale above 0; the Refine methods check both
    // before they come here. Without culling the viewport is null and IsOutside answers no.
    explicit View(const ZelKVRefinementEngine& engine)
        : m_viewpoint(*engine.m_viewpoint), m_viewport(engine.m_culls ? engine.m_viewport : nullptr)
    {
        // An animated view halves the factor: a ratio of 2.6 becomes 1.3, and the level falls from
        // 2 to 1.
        const float leniency = m_viewpoint.IsAnimated() ? 2 : 1;
        m_factor = 1 / (leniency * ZelVizGetUVQuality() * engine.m_scale);
        // For deviations up to m_quality, a depth beyond this limit means a ratio below 1 and so
        // level 0. Such pieces needn't be measured.
        m_nearLimit = engine.m_quality * m_factor;
        m_parallelDepth = m_viewpoint.GetFocus() * m_viewpoint.GetEyeToModelMatrix().scaling;
    }

    // In perspective the depth runs along the sight direction and is negative behind the eye. In a
    // parallel view it is the same for all points, since distance doesn't change their size there.
    float GetDepth(const float* point) const
    {
        if (!m_viewpoint.IsPerspective()) return m_parallelDepth;
        return (ZelMathPointf(point[0], point[1], point[2]) - m_viewpoint.GetOrigin()) *
               m_viewpoint.GetSightDirection();
    }
    bool IsFar(float depth) const { return depth > m_nearLimit; }

    // How often a side is halved near its end. Only what belongs to the side counts.
    unsigned int GetLevel(float deviation, float depth) const
    {
        constexpr unsigned int finest = 3;
        // Written as a negation so that a deviation that is not a number gives 0 too.
        if (!(deviation > 0) || IsFar(depth)) return 0;
        const float ratio = deviation * m_factor / depth;
        // At the eye or behind it the ratio has no meaning, so the finest level is taken.
        // Elsewhere the ratio is cut to a whole number: 0.9 gives 0, 2.7 gives 2, and 3 or more
        // gives 3.
        return depth <= 0 || ratio >= finest ? finest : static_cast<unsigned int>(ratio);
    }

    // The margin is for the curved surface, which leaves its coarse triangles. The near and the far plane don't count.
    template<int Corners>
    bool IsOutside(const float* const (&corners)[Corners], const float* depths, float margin) const
    {
        if (!m_viewport) return false;
        const auto isBehind = [&](float depth) { return depth < -margin; };
        if (m_viewpoint.IsPerspective() && std::all_of(depths, depths + Corners, isBehind)) return true;
        for (int plane = 2; plane < m_viewport->GetPlaneCount(); ++plane) {
            const auto isOutside = [&](const float* corner) { return m_viewport->DistanceTo(plane, corner) >= margin; };
            // All corners have to be beyond the same plane. A piece with corners outside different
            // planes may still cross the picture, so it stays.
            if (std::all_of(corners, corners + Corners, isOutside)) return true;
        }
        return false;
    }

private:
    const Zel3DViewpoint& m_viewpoint;
    const Zel3DViewport* const m_viewport;
    float m_factor, m_nearLimit, m_parallelDepth;
};

// --- Triangles and segments alike ---

template<class Pieces> HRESULT ZelKVRefinementEngine::Refine(Pieces& pieces)
{
    constexpr int Corners = Pieces::Corners, Ends = Pieces::Ends;
    const View view(*this);
    std::vector<unsigned int>& kept = m_room->kept;
    kept.clear();
    for (size_t piece = 0; piece < pieces.GetCount(); ++piece) {
        unsigned int vertices[Corners];
        const float* corners[Corners];
        float depths[Corners], deviations[Ends];
        if (!pieces.Get(piece, vertices, corners)) continue; // damaged
        std::transform(corners, corners + Corners, depths, [&](const float* corner) { return view.GetDepth(corner); });

        unsigned int levels[Ends] = {};
        // With all corners far away the levels stay 0, and the piece is kept without being
        // measured or tested against the viewport.
        if (!std::all_of(depths, depths + Corners, [&](float depth) { return view.IsFar(depth); })) {
            // Has to run before Refine, which for triangles uses the tangents that this call
            // leaves behind. Levels above 0 arise only on this path, so that order holds.
            pieces.Measure(piece, vertices, corners, deviations);
            if (view.IsOutside(corners, depths, *std::max_element(deviations, deviations + Ends))) continue;
            for (int end = 0; end < Ends; ++end)
                levels[end] = view.GetLevel(deviations[end], depths[Pieces::CornerOf[end]]);
        }
        if (std::any_of(levels, levels + Ends, [](unsigned int level) { return level > 0; }))
            pieces.Refine(piece, vertices, corners, levels);
        else
            kept.insert(kept.end(), vertices, vertices + Corners);
    }
    // Nothing is left to report: the pieces were refined or skipped, or there were none.
    if (kept.empty()) return S_OK;
    // If every piece was kept, no callback has run, and the failure tells the caller so. Of 10
    // triangles, 30 kept indices mean failure; 27 are handed over, because one triangle was
    // refined, culled or damaged.
    if (kept.size() == Corners * pieces.GetCount()) return E_FAIL;
    pieces.HandOver(kept);
    return S_OK;
}

// The largest deviation at any end of the pieces that Get accepts, or 0 if there are none. It
// doesn't depend on the view.
template<class Pieces> float ZelKVRefinementEngine::GetDeviation(Pieces& pieces)
{
    float largest = 0;
    for (size_t piece = 0; piece < pieces.GetCount(); ++piece) {
        unsigned int vertices[Pieces::Corners];
        const float* corners[Pieces::Corners];
        float deviations[Pieces::Ends];
        if (!pieces.Get(piece, vertices, corners)) continue;
        pieces.Measure(piece, vertices, corners, deviations);
        largest = std::max(largest, *std::max_element(deviations, deviations + Pieces::Ends));
    }
    return largest;
}

// --- Faces ---

// The tangents of the edges around a face, found by the vertices of their segments.
class ZelKVRefinementEngine::Borders {
public:
    Borders(Room& room, ZelVizUV3DFace& face, ZelVizVertexBuffer& buffer);
    // Resets only the places that were set, as the array can be as long as the largest buffer so
    // far. The next Borders relies on finding zeros.
    ~Borders()
    {
        for (const unsigned int vertex : m_room.bordered) m_room.firstBorders[vertex] = 0;
        m_room.bordered.clear();
        m_room.borders.clear();
    }
    // Follows the chain of borders that start at the first vertex. Numbers count from 1, so place
    // - 1 is the index and 0 ends the chain. The vertex must lie within the buffer, which
    // Triangles::Get has checked.
    const Room::Border* Find(unsigned int from, unsigned int to) const
    {
        unsigned int place = m_room.firstBorders[from];
        while (place && m_room.borders[place - 1].to != to) place = m_room.borders[place - 1].next;
        return place ? &m_room.borders[place - 1] : nullptr;
    }

private:
    void Add(const IndexList& list, const float* tangents);
    void Add(unsigned int from, unsigned int to, const float* tangent);
    bool IsSmooth(const ZelVizUV3DEdge& edge) const;

    Room& m_room;
    ZelVizVertexBuffer& m_buffer;
};

ZelKVRefinementEngine::Borders::Borders(Room& room, ZelVizUV3DFace& face, ZelVizVertexBuffer& buffer)
    : m_room(room), m_buffer(buffer)
{
    // Added places are 0, which means no border. The array grows but doesn't shrink.
    if (room.firstBorders.size() < buffer.GetNumberOfVertices()) room.firstBorders.resize(buffer.GetNumberOfVertices());
    unsigned int edgeCount = 0;
    ZelViz3DEdge** edges = nullptr;
    face.GetBorderEdges(edgeCount, edges);
    // Room for the tangents of all edges is made before the first is computed: the borders keep
    // pointers into this array, and a later resize could leave them dangling.
    size_t pointCount = 0;
    for (unsigned int i = 0; i < edgeCount; ++i) pointCount += edges[i] ? edges[i]->GetIndices().count : 0;
    if (room.tangents.size() < 3 * pointCount) room.tangents.resize(3 * pointCount);

    float* place = room.tangents.data();
    for (unsigned int i = 0; i < edgeCount; ++i) {
        auto* const edge = dynamic_cast<ZelVizUV3DEdge*>(edges[i]);
        if (!edge) continue;
        float* tangents = place;
        unsigned int count = 0, allocated = 0;
        const bool isKnown = edge->ComputeTangents(tangents, count, allocated, &buffer, 0) == S_OK && tangents &&
                             count == edge->GetIndices().count;
        // Where the normals of both faces agree they do as well as tangents. Else each face would bend the border in
        // its own way.
        if (!isKnown && IsSmooth(*edge)) continue;
        // Only known tangents take up space. After a failure the next edge writes to the same
        // place.
        if (isKnown) place += 3 * size_t(count);
        // Borders with null tangents are those where the normals of the two faces disagree. A face
        // can lie on both sides of an edge, as at a seam, and then both lists are added.
        if (edge->GetFace1() == &face) Add(edge->GetIndicesOnSide(0), isKnown ? tangents : nullptr);
        if (edge->GetFace2() == &face) Add(edge->GetIndicesOnSide(1), isKnown ? tangents : nullptr);
    }
}

void ZelKVRefinementEngine::Borders::Add(const IndexList& list, const float* tangents)
{
    const auto at = [tangents](size_t i) { return tangents ? tangents + 3 * i : nullptr; };
    for (unsigned int i = 1; i < list.count; ++i) {
        const unsigned int a = list.Vertex(i - 1), b = list.Vertex(i);
        // firstBorders is only sure to reach as far as the buffer's vertices, so a segment with an
        // index beyond them is left out.
        if (std::max(a, b) >= m_buffer.GetNumberOfVertices()) continue;
        // Each segment is entered from both ends, with the tangent at the end where it starts.
        // Tangent i serves point i on either side, so both lists have to follow the edge in the
        // same order.
        Add(a, b, at(i - 1));
        Add(b, a, at(i));
    }
}

void ZelKVRefinementEngine::Borders::Add(unsigned int from, unsigned int to, const float* tangent)
{
    // The new border goes to the front of its vertex's chain. Adding a to b, b to a and a to c to
    // empty arrays makes borders 1, 2 and 3: the place of a goes from 0 to 1 to 3, and border 3
    // has 1 as its next.
    unsigned int& first = m_room.firstBorders[from];
    if (first == 0) m_room.bordered.push_back(from);
    m_room.borders.push_back({to, tangent, first});
    first = static_cast<unsigned int>(m_room.borders.size());
}

// Compares the normals of the two faces point by point, without a tolerance. With a face on one
// side only, no other face could bend the border differently, so the answer is yes.
bool ZelKVRefinementEngine::Borders::IsSmooth(const ZelVizUV3DEdge& edge) const
{
    const ZelVizUV3DFace* const faces[] = {edge.GetFace1(), edge.GetFace2()};
    if (!faces[0] || !faces[1]) return true;
    const IndexList lists[] = {edge.GetIndicesOnSide(0), edge.GetIndicesOnSide(1)};
    for (unsigned int i = 0; i < lists[0].count; ++i) {
        Vector normals[2];
        for (const int side : {0, 1}) {
            const float* normal = faces[side]->GetParts().normal;
            const unsigned int vertex = lists[side].Vertex(i);
            // A normal of the whole face goes first; the buffer is asked only where there is none.
            if (!normal && vertex < m_buffer.GetNumberOfNormals()) normal = m_buffer.GetNormals() + 3 * size_t(vertex);
            if (normal) normals[side] = ToVector(normal);
        }
        if (normals[0] != normals[1]) return false;
    }
    return true;
}

class ZelKVRefinementEngine::Triangles {
public:
    // Six ends, two for each side, because a side can need different levels at its two corners.
    static constexpr int Corners = 3, Ends = 6;
    static constexpr int CornerOf[] = {1, 2, 0, 2, 0, 1}; // of the ends, in the order that patterns have them

    // A normal of the whole face displaces those of the buffer. Refined points get as many texture
    // coordinates as the engine wants, but no more than the buffer has and no more than 3: wanting
    // 2 from a buffer with 4 gives 2.
    Triangles(ZelKVRefinementEngine& engine, ZelVizUV3DFace& face, ZelVizVertexBuffer& buffer)
        : m_engine(engine), m_room(*engine.m_room), m_vertexCount(buffer.GetNumberOfVertices()),
          m_points(buffer.GetVertices()), m_faceNormal(face.GetNormal()),
          m_normals(m_faceNormal ? nullptr : buffer.GetNormals()),
          m_textures(engine.m_textureDimension ? buffer.GetTextures() : nullptr),
          m_textureStride(buffer.GetNumberOfTextureCoordinates()),
          m_textureDimension(m_textures ? std::min({engine.m_textureDimension, m_textureStride, 3u}) : 0),
          m_borders(m_room, face, buffer)
    {
        // Read once, when the first face comes; later changes of the environment have no effect.
        // Without the variable m_geometry stays null and the evaluator makes the normals.
        static const bool usesGeometry = ZelGetEnv("UVCanonicalNormalRefinement") != nullptr;
        if (usesGeometry) m_geometry = ZelRef<ZelUVGeometry>::Take(face.GetGeometry());
        m_room.triangles.clear();
        // The face reports offsets into the coordinates, so each is divided by 3: offset 12 is
        // vertex 4.
        face.ForEachTriangle([this](unsigned int a, unsigned int b, unsigned int c) {
            m_room.triangles.insert(m_room.triangles.end(), {a / 3, b / 3, c / 3});
        });
    }

    size_t GetCount() const { return m_room.triangles.size() / 3; }
    bool Get(size_t piece, unsigned int* vertices, const float** corners) const
    {
        for (int i = 0; i < Corners; ++i) {
            vertices[i] = m_room.triangles[3 * piece + size_t(i)];
            // Turned down here, before a pointer past the end of the buffer is formed.
            if (vertices[i] >= m_vertexCount) return false;
            corners[i] = m_points + 3 * size_t(vertices[i]);
        }
        return true;
    }
    void Measure(size_t piece, const unsigned int* vertices, const float* const* corners, float* deviations);
    void Refine(size_t piece, const unsigned int* vertices, const float* const* corners, const unsigned int* levels);
    void HandOver(const std::vector<unsigned int>& kept);

private:
    // Without a normal of the whole face this relies on HasNormals, which asks for at least as
    // many normals as vertices.
    float* GetNormal(unsigned int vertex) const { return m_faceNormal ? m_faceNormal : m_normals + 3 * size_t(vertex); }

    ZelKVRefinementEngine& m_engine;
    Room& m_room;
    const unsigned int m_vertexCount;
    float *const m_points, *const m_faceNormal, *const m_normals, *const m_textures;
    const unsigned int m_textureStride, m_textureDimension;
    const Borders m_borders;
    ZelRef<ZelUVGeometry> m_geometry;

    float* m_tangents[3][3]; // of the triangle measured last: at a corner, towards another one
    // Members rather than locals, because m_tangents still points to them when Refine runs.
    Vector m_chords[3];      // stand in for those of straight sides
};

void ZelKVRefinementEngine::Triangles::Measure(size_t, const unsigned int* vertices, const float* const* corners,
                                               float* deviations)
{
    // Has to match CornerOf: side 0 fills deviations 0 and 1 at corners 1 and 2, side 1 fills 2
    // and 3 at corners 0 and 2, side 2 fills 4 and 5 at corners 0 and 1.
    static constexpr int ends[3][2] = {{1, 2}, {0, 2}, {0, 1}}; // of each side
    for (int side = 0; side < 3; ++side) {
        const auto [a, b] = ends[side];
        const Room::Border* const border = m_borders.Find(vertices[a], vertices[b]);
        const Room::Border* const back = m_borders.Find(vertices[b], vertices[a]);
        const Vector chord = ToVector(corners[b]) - ToVector(corners[a]);
        float &atA = deviations[2 * side], &atB = deviations[2 * side + 1];
        m_tangents[a][b] = m_tangents[b][a] = nullptr;
        atA = atB = 0;
        // Inside the face, or at a smooth edge without tangents, the deviation is how far the
        // chord leaves the tangent plane at each end. Normal (0, 0, 1) and chord (3, 0, 1) give 1.
        // Thanks to abs, two triangles that share both vertices get the same value whichever way
        // the chord runs.
        if (!border || !back) {
            if (m_faceNormal) continue;
            atA = std::abs(chord * ToVector(GetNormal(vertices[a])));
            atB = std::abs(chord * ToVector(GetNormal(vertices[b])));
        } else if (!border->tangent || !back->tangent) {
            // The chord's own direction serves as tangent at both ends and the deviations stay 0,
            // so this side asks for no subdivision.
            m_chords[side] = ZelMathDirectionf(chord);
            m_tangents[a][b] = m_tangents[b][a] = m_chords[side].Data();
        } else {
            m_tangents[a][b] = const_cast<float*>(border->tangent);
            m_tangents[b][a] = const_cast<float*>(back->tangent);
            // For a tangent of length 1, this is the distance of the far end from the tangent
            // line: tangent (1, 0, 0) and chord (3, 4, 0) give 4.
            atA = (ToVector(border->tangent) ^ chord).Norm();
            atB = (ToVector(back->tangent) ^ chord).Norm();
        }
    }
}

void ZelKVRefinementEngine::Triangles::Refine(size_t, const unsigned int* vertices, const float* const* corners,
                                              const unsigned int* levels)
{
    // The pattern holds the weights of the new points and the triangles between them, and depends
    // on the six levels alone. The evaluator turns the weights into positions, normals and texture
    // coordinates.
    const ZelKVSubdivisionPattern& pattern =
        ZelKVSubdivisionPattern::Get(levels[0], levels[1], levels[2], levels[3], levels[4], levels[5]);
    const unsigned int count = pattern.GetNbVertices();
    const float* const weights = pattern.GetInputVertices();
    // Three floats for each point are also enough for texture coordinates of a lower dimension.
    // The arrays only grow, so most triangles find them large enough.
    const auto makeRoom = [count](std::vector<float>& array) {
        if (array.size() < 3 * size_t(count)) array.resize(3 * size_t(count));
        return array.data();
    };
    const auto corner = [corners](int i) { return const_cast<float*>(corners[i]); };
    const auto& t = m_tangents;
    ZelPNTTriangleSubdivisionEvaluator& evaluator = m_room.triangleEvaluator;
    // t[i][j] belongs to corner i, towards corner j. It is null where Measure found no border and
    // only the normals describe the curve.
    evaluator.SetParams(corner(0), corner(1), corner(2), GetNormal(vertices[0]), GetNormal(vertices[1]),
                        GetNormal(vertices[2]), t[0][1], t[0][2], t[1][0], t[1][2], t[2][0], t[2][1]);

    MeshCBData mesh;
    mesh.triangleCount = pattern.GetNbTriangles();
    mesh.triangles = pattern.GetTriangles();
    mesh.indexWidth = ZelIntIndices;
    mesh.faceNormal = m_faceNormal;
    mesh.SetTextureDimension(m_textureDimension);
    mesh.vertices = makeRoom(m_room.points);
    // Positions come first, since ComputeNormals works from them.
    evaluator.Evaluate(count, weights, mesh.vertices);
    if (!m_faceNormal) {
        mesh.normals = makeRoom(m_room.normals);
        // The evaluator's normals step in when there is no geometry or when it fails.
        if (!m_geometry || m_geometry->ComputeNormals(mesh.vertices, count, mesh.normals) != S_OK)
            evaluator.EvaluateNormals(count, weights, mesh.normals);
    }
    if (m_textureDimension) {
        const auto coordinates = [&](int i) { return m_textures + m_textureStride * size_t(vertices[i]); };
        mesh.textures = makeRoom(m_room.textures);
        evaluator.SetTextureCoordinates(m_textureDimension, coordinates(0), coordinates(1), coordinates(2));
        evaluator.EvaluateTextureCoordinates(count, weights, m_textureDimension, mesh.textures);
    }
    // The mesh points into arrays that the next refined triangle overwrites, so the callback has
    // to use or copy them before it returns.
    m_engine.m_meshCallback(m_engine.m_meshData, mesh);
}

void ZelKVRefinementEngine::Triangles::HandOver(const std::vector<unsigned int>& kept)
{
    // Kept triangles refer to the buffer's own arrays by vertex number. So the texture dimension
    // is the buffer's full stride here, not the reduced one of refined triangles.
    MeshCBData mesh;
    mesh.triangleCount = static_cast<unsigned int>(kept.size() / 3);
    mesh.triangles = kept.data();
    mesh.indexWidth = ZelIntIndices;
    mesh.vertices = m_points;
    mesh.normals = m_normals;
    mesh.textures = m_textures;
    mesh.faceNormal = m_faceNormal;
    mesh.SetTextureDimension(m_textures ? m_textureStride : 0);
    m_engine.m_meshCallback(m_engine.m_meshData, mesh);
}

bool ZelKVRefinementEngine::HasNormals(ZelVizUV3DFace& face, ZelVizVertexBuffer& buffer)
{
    if (!buffer.GetVertices()) return false;
    return face.GetNormal() || (buffer.GetNormals() && buffer.GetNumberOfNormals() >= buffer.GetNumberOfVertices());
}

HRESULT ZelKVRefinementEngine::Refine(ZelVizUV3DFace& face, ZelVizVertexBuffer& buffer)
{
    // The viewport is required even when nothing is culled. The negated test also refuses a scale
    // that is not a number, by which View would divide.
    if (!m_viewpoint || !m_viewport || !m_meshCallback || !(m_scale > 0) || !HasNormals(face, buffer)) return E_FAIL;
    Triangles triangles(*this, face, buffer);
    return Refine(triangles);
}

// Needs no viewpoint, viewport or callback. The borders are still collected, as their tangents
// enter into the deviation.
float ZelKVRefinementEngine::GetDeviation(ZelVizUV3DFace& face, ZelVizVertexBuffer& buffer)
{
    if (!HasNormals(face, buffer)) return 0;
    Triangles triangles(*this, face, buffer);
    return GetDeviation(triangles);
}

// --- Edges and lines ---

class ZelKVRefinementEngine::Segments {
public:
    static constexpr int Corners = 2, Ends = 2;
    static constexpr int CornerOf[] = {0, 1};

    // Of an edge through chosen points, or of a line through all of them.
    Segments(ZelKVRefinementEngine& engine, const float* points, unsigned int pointCount, const IndexList* indices,
             const float* tangents)
        : m_engine(engine), m_points(points), m_pointCount(pointCount), m_indices(indices), m_tangents(tangents)
    {
    }

    // The max keeps the unsigned subtraction from wrapping: 0 points or 1 point give no segment, 5
    // points give 4.
    size_t GetCount() const { return std::max(m_indices ? m_indices->count : m_pointCount, 1u) - 1; }
    bool Get(size_t piece, unsigned int* vertices, const float** corners) const
    {
        for (size_t i = 0; i < Corners; ++i) {
            vertices[i] = m_indices ? m_indices->Vertex(piece + i) : static_cast<unsigned int>(piece + i);
            if (vertices[i] >= m_pointCount) return false;
            corners[i] = m_points + 3 * size_t(vertices[i]);
        }
        return true;
    }
    void Measure(size_t piece, const unsigned int*, const float* const* corners, float* deviations) const
    {
        const Vector chord = ToVector(corners[1]) - ToVector(corners[0]);
        // Tangents are stored by place along the way, not by vertex number, so they are found
        // through piece even where indices choose the points.
        for (size_t i = 0; i < Ends; ++i) deviations[i] = (ToVector(m_tangents + 3 * (piece + i)) ^ chord).Norm();
    }
    void Refine(size_t piece, const unsigned int*, const float* const* corners, const unsigned int* levels)
    {
        const ZelKVBarSubdivisionPattern& pattern = ZelKVBarSubdivisionPattern::Get(levels[0], levels[1]);
        Room& room = *m_engine.m_room;
        if (room.points.size() < 3 * size_t(pattern.GetNbVertices())) room.points.resize(3 * pattern.GetNbVertices());
        float* const tangents = const_cast<float*>(m_tangents) + 3 * piece;
        room.barEvaluator.SetParams(const_cast<float*>(corners[0]), const_cast<float*>(corners[1]), tangents,
                                    tangents + 3);
        room.barEvaluator.Evaluate(pattern.GetNbVertices(), pattern.GetInputVertices(), room.points.data());
        // The new points form one run in their own order and need no indices. They lie in the
        // room, where the next refined segment overwrites them.
        Report(pattern.GetNbVertices(), nullptr, room.points.data(), 1);
    }
    void HandOver(const std::vector<unsigned int>& kept)
    {
        // The indices come in pairs, one for each segment. If the middle one of the segments 0-1,
        // 1-2, 2-3 was refined, 0, 1, 2, 3 remain, and 1 and 2 must not be joined.
        Report(static_cast<unsigned int>(kept.size()), kept.data(), const_cast<float*>(m_points), 0);
    }

private:
    void Report(unsigned int count, const void* indices, float* points, int kind)
    {
        BarsCBData bars;
        bars.count = count;
        bars.indices = indices;
        bars.indexWidth = ZelIntIndices;
        bars.points = points;
        bars.kind = kind;
        m_engine.m_barsCallback(m_engine.m_barsData, bars);
    }

    ZelKVRefinementEngine& m_engine;
    const float* const m_points;
    const unsigned int m_pointCount;
    const IndexList* const m_indices;
    const float* const m_tangents; // one for each point on the way
};

// Calls visit(segments), unless the primitive doesn't know its tangents.
template<class Visit>
auto ZelKVRefinementEngine::WithSegments(ZelVizUV3DEdge& edge, ZelVizVertexBuffer& buffer, Visit visit)
{
    // The segments point to this local list and to the room's tangents, so visit must not hold on
    // to them after it returns.
    const IndexList indices = edge.GetIndices();
    m_room->tangents.resize(3 * size_t(indices.count));
    float* tangents = m_room->tangents.data();
    unsigned int count = 0, allocated = 0;
    const bool isKnown = buffer.GetVertices() && edge.ComputeTangents(tangents, count, allocated, &buffer, 0) == S_OK &&
                         count == indices.count;
    Segments segments(*this, buffer.GetVertices(), buffer.GetNumberOfVertices(), &indices, tangents);
    return visit(isKnown ? &segments : nullptr);
}

template<class Visit> auto ZelKVRefinementEngine::WithSegments(ZelVizUV3DLine& line, Visit visit)
{
    const unsigned int pointCount = line.GetNumberOfPoints();
    m_room->tangents.resize(3 * size_t(pointCount));
    float* tangents = m_room->tangents.data();
    unsigned int count = 0, allocated = 0;
    // Lines of any other type count as unknown, and so do those without exactly one tangent for
    // each point.
    const bool isKnown = line.GetLineType() == ZelLineOpen &&
                         line.ComputeTangents(tangents, count, allocated, 0) == S_OK && count == pointCount;
    Segments segments(*this, line.GetPoints(), pointCount, nullptr, tangents);
    return visit(isKnown ? &segments : nullptr);
}

HRESULT ZelKVRefinementEngine::Refine(ZelVizUV3DEdge& edge, ZelVizVertexBuffer& buffer)
{
    if (!m_viewpoint || !m_viewport || !m_barsCallback || !(m_scale > 0)) return E_FAIL;
    // Unknown tangents are reported as a failure, with no callback made.
    return WithSegments(edge, buffer, [this](Segments* segments) { return segments ? Refine(*segments) : E_FAIL; });
}

HRESULT ZelKVRefinementEngine::Refine(ZelVizUV3DLine& line)
{
    if (!m_viewpoint || !m_viewport || !m_barsCallback || !(m_scale > 0)) return E_FAIL;
    return WithSegments(line, [this](Segments* segments) { return segments ? Refine(*segments) : E_FAIL; });
}

float ZelKVRefinementEngine::GetDeviation(ZelVizUV3DEdge& edge, ZelVizVertexBuffer& buffer)
{
    // Here unknown tangents give 0, the same as a straight edge.
    return WithSegments(edge, buffer, [this](Segments* segments) { return segments ? GetDeviation(*segments) : 0; });
}

float ZelKVRefinementEngine::GetDeviation(ZelVizUV3DLine& line)
{
    return WithSegments(line, [this](Segments* segments) { return segments ? GetDeviation(*segments) : 0; });
}
