// Curved solids, as finely as the view needs them: what is refined lives for this frame.
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"

#include <algorithm>
#include <map>

using namespace zel;

// Calls refine(engine), which reports to this render. False: the primitive is good enough as it stands.
template<class Refine>
bool ZelOpenGLDrawRender::DrawRefined(Zel3DViewpoint* viewpoint, Zel3DViewport* viewport, Refine refine)
{
    using Engine = ZelRefinementEngine;
    if (!m_engine)
        m_engine = ZelRef<Engine>::Take(Engine::GetEngine(Engine::ZelBuiltInEngine, Engine::ZelPrivateEngine));
    if (!m_engine || !PrepareRefinement(*m_engine, viewpoint, viewport)) return false;
    m_engine->SetTextureDimension(m_drawing.WantsCoordinates() ? 2 : 0);
    m_engine->SetMeshCallback(TakeRefined, this);
    m_engine->SetBarsCallback(TakeRefined, this);
    m_engine->ActivateFrustumCulling(!m_drawing.IsDashed()); // what lies beside the view moves the dashes in it
    m_pieces.clear();
    const bool isRefined = refine(*m_engine) >= 0;
    DrawPieces();
    return isRefined;
}

void ZelOpenGLDrawRender::DrawZelVizUV3DFace(ZelVizUV3DFace* face, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport)
{
    if (!face || !m_vertexBuffer) return;
    const auto refine = [&](ZelRefinementEngine& engine) { return engine.Refine(*face, *m_vertexBuffer); };
    if (!DrawRefined(viewpoint, viewport, refine)) DrawZelViz3DFace(face);
}

void ZelOpenGLDrawRender::DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport)
{
    if (!edge || !m_vertexBuffer) return;
    const auto refine = [&](ZelRefinementEngine& engine) { return engine.Refine(*edge, *m_vertexBuffer); };
    m_drawing.SetOutward(edge->GetOutward());
    m_drawing.SetEdges(true);
    const bool isRefined = DrawRefined(viewpoint, viewport, refine);
    m_drawing.SetOutward({});
    if (!isRefined) DrawZelViz3DEdge(edge);
}

void ZelOpenGLDrawRender::DrawZelVizUV3DLine(ZelVizUV3DLine* line, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport)
{
    if (!line) return;
    const auto refine = [&](ZelRefinementEngine& engine) { return engine.Refine(*line); };
    m_drawing.SetEdges(false);
    if (!DrawRefined(viewpoint, viewport, refine)) DrawZelViz3DLine(line);
}

void ZelOpenGLDrawRender::AddRefined(const ZelRefinementEngine::MeshCBData& mesh)
{
    // Triangles that stay as they are come with all vertices of their rep.
    const size_t indexCount = 3 * size_t(mesh.triangleCount);
    uint32_t first = ~0u, last = 0;
    for (size_t i = 0; i < indexCount; ++i) {
        const uint32_t vertex = ZelLoadIndex(mesh.triangles, i, mesh.indexWidth);
        first = std::min(first, vertex);
        last = std::max(last, vertex);
    }
    if (first > last) return;

    const unsigned dimension = mesh.GetTextureDimension();
    const bool hasCoordinates = m_drawing.WantsCoordinates() && mesh.textures && dimension >= 2;
    const OpenGLDrawing::Room room = m_drawing.AddMesh(last - first + 1, unsigned(indexCount), hasCoordinates);
    for (size_t vertex = first; vertex <= last; ++vertex) {
        OpenGLVertex& to = room.vertices[vertex - first];
        to.Set(mesh.vertices + 3 * vertex, room.record);
        if (mesh.faceNormal || mesh.normals)
            to.SetNormal(mesh.faceNormal ? mesh.faceNormal : mesh.normals + 3 * vertex);
        if (hasCoordinates) std::copy_n(mesh.textures + dimension * vertex, 2, room.coordinates + 2 * (vertex - first));
    }
    for (size_t i = 0; i < indexCount; ++i)
        room.indices[i] = room.first + ZelLoadIndex(mesh.triangles, i, mesh.indexWidth) - first;
}

void ZelOpenGLDrawRender::AddRefined(const ZelRefinementEngine::BarsCBData& bars)
{
    if (m_drawing.IsDashed()) return KeepPieces(bars);
    if (bars.kind == 1) return m_drawing.AddLine(bars.points, bars.count, false);
    std::vector<float>& points = m_drawing.GetPoints();
    points.clear();
    for (size_t i = 0; i < bars.count; ++i) {
        const size_t point = bars.indices ? ZelLoadIndex(bars.indices, i, bars.indexWidth) : i;
        points.insert(points.end(), bars.points + 3 * point, bars.points + 3 * point + 3);
    }
    m_drawing.AddSegments(points.data(), bars.count);
}

// Dashes go on from one piece of a line to the next, in whatever order these come.
void ZelOpenGLDrawRender::KeepPieces(const ZelRefinementEngine::BarsCBData& bars)
{
    const auto getPoint = [&](size_t i) {
        const float* const point =
            bars.points + 3 * (bars.indices ? ZelLoadIndex(bars.indices, i, bars.indexWidth) : i);
        return Piece::value_type{point[0], point[1], point[2]};
    };
    const size_t size = bars.kind == 1 ? bars.count : 2;
    for (size_t first = 0; size >= 2 && first + size <= bars.count; first += size) {
        Piece& piece = m_pieces.emplace_back();
        for (size_t i = 0; i < size; ++i) piece.push_back(getPoint(first + i));
    }
}

void ZelOpenGLDrawRender::DrawPieces()
{
    std::map<Piece::value_type, size_t> byStart;
    for (size_t i = 0; i < m_pieces.size(); ++i) byStart.emplace(m_pieces[i].front(), i);
    std::vector<bool> isFirst(m_pieces.size(), true), isDrawn(m_pieces.size());
    for (const Piece& piece : m_pieces)
        if (const auto next = byStart.find(piece.back()); next != byStart.end()) isFirst[next->second] = false;
    const auto drawFrom = [&](size_t i) {
        Piece line{m_pieces[i].front()};
        while (!isDrawn[i]) {
            isDrawn[i] = true;
            line.insert(line.end(), m_pieces[i].begin() + 1, m_pieces[i].end());
            if (const auto next = byStart.find(line.back()); next != byStart.end()) i = next->second;
        }
        m_drawing.AddLine(line[0].data(), unsigned(line.size()), false);
    };
    for (size_t i = 0; i < m_pieces.size(); ++i)
        if (isFirst[i]) drawFrom(i);
    for (size_t i = 0; i < m_pieces.size(); ++i) // closed lines have no first piece
        if (!isDrawn[i]) drawFrom(i);
}
