#include "kernel/hiddenlines/ZelVisHLRRender.h"

#include "kernel/hiddenlines/ZelConnectivityMatrix.h"
#include "kernel/hiddenlines/ZelVisHLR3DGPCountRender.h"
#include "kernel/hiddenlines/ZelVisHLRSortAndMergeRender.h"
#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/reps/ZelSurfacicRep.h"

#include <algorithm>
#include <unordered_set>

// Vertices have the numbers of the merged ones.
struct ZelVisHLRRender::Solid {
    Solid(ZelVisHLRBody& body, const ZelSupport& support) : body(body), vertices(support), edges(0) {}

    ZelVisHLRTesselEdge* MakeTesselEdge(int a, int b)
    {
        auto* const edge = new ZelVisHLRTesselEdge(GetPoint(a), GetPoint(b), ++edgeCount);
        GetPoint(a)->AddTesselEdge(edge);
        GetPoint(b)->AddTesselEdge(edge);
        body.AddTesselEdge(edge);
        return edge;
    }
    ZelVisHLRTesselEdge* GetTesselEdge(int a, int b) // one for each pair of vertices
    {
        ZelVisHLRTesselEdge* edge = edges.IsInMatrix(a, b);
        if (!edge) edges.AddCell(a, b, edge = MakeTesselEdge(a, b));
        return edge;
    }
    ZelVisHLRPoint* GetPoint(int vertex) const { return (*body.GetPoints())[vertex]; }

    ZelVisHLRBody& body;
    ZelVisHLRSortAndMergeRender vertices;
    ZelConnectivityMatrix edges;
    int edgeCount = 0;
};

namespace {
void Append(ZelVisHLREdge& edge, ZelVisHLRTesselEdge& piece)
{
    piece.SetBorderFlag(1);
    piece.SetEdge(&edge);
    edge.AddTesselEdge(&piece);
}

// Calls use(a, b) for each segment of a line.
template<class Use> void ForEachSegment(const std::vector<int>& vertices, int lineType, Use use)
{
    for (size_t i = 0; i + 1 < vertices.size(); i += lineType == ZelLineSegments ? 2 : 1)
        use(vertices[i], vertices[i + 1]);
    if (lineType == ZelLineClosed && vertices.size() > 2) use(vertices.back(), vertices.front());
}

// Tubes are one surface to draw, but several faces: the caps, and the side of a cylinder in two halves.
std::vector<int> GetFaceStarts(Zel3DBoundingGP& surface, int vertexCount)
{
    if (surface.IsAKindOf(Zel3DCylinderGP::MetaObject())) {
        const int ring = vertexCount / 4;
        return {0, ring, ring + ring / 2 * 2, 3 * ring};
    }
    if (surface.IsAKindOf(Zel3DCurvedPipeGP::MetaObject())) {
        const float *centerLine, *rings, *startNormal, *endNormal;
        int ringCount = 0, ring = 0;
        float inverseRadius;
        static_cast<Zel3DCurvedPipeGP&>(surface).Get(&centerLine, &ringCount, &rings, &ring, &startNormal, &endNormal,
                                                     &inverseRadius);
        return {0, ring, vertexCount - ring};
    }
    return {0};
}
}

ZelVisHLRRender::ZelVisHLRRender(const ZelSupport& support) : ZelVisHLRPrimitiveRender(support) {}
ZelVisHLRRender::~ZelVisHLRRender() = default;

// --- The walk ---

void ZelVisHLRRender::Draw(list<ZelRep>& reps)
{
    for (int i = 0; i < reps.Count(); ++i) {
        if (!reps[i] || !reps[i]->IsA3DRep()) continue;
        if (reps[i]->IsInvalid()) reps[i]->ComputeBoundingElement(1);
        reps[i]->Draw(*this, 1);
    }
}

ZelRender* ZelVisHLRRender::PushMatrix(Zel4x4Matrix& matrix)
{
    m_matrices.push_back(m_matrices.empty() ? matrix : matrix * m_matrices.back());
    return this;
}
void ZelVisHLRRender::PopMatrix(ZelRender*) { m_matrices.pop_back(); }

int ZelVisHLRRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    const int draws = ZelVisHLRPrimitiveRender::DrawRepresentation(rep, inside, cookie);
    if (draws && rep.IsA3DRep() && !rep.IsAKindOf(Zel3DBagRep::MetaObject())) {
        m_solid = BeginBody(static_cast<Zel3DRep&>(rep));
        if (m_solid && m_edgeMode == OwnEdges && rep.IsAKindOf(ZelSurfacicRep::MetaObject()))
            BuildEdges(static_cast<ZelSurfacicRep&>(rep));
    }
    return draws;
}

int ZelVisHLRRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    if (m_solid && m_edgeMode != FaceBorders) m_solid->body.MergeInternalEdges();
    m_solid.reset();
    return ZelVisHLRPrimitiveRender::EndDrawRepresentation(rep, cookie);
}

std::unique_ptr<ZelVisHLRRender::Solid> ZelVisHLRRender::BeginBody(Zel3DRep& rep)
{
    ZelVisHLR3DGPCountRender count(*m_support);
    count.PushToleranceScale(m_toleranceScale); // arcs make their points by it, which must be the same in all walks
    count.Draw(rep);
    if (count.GetNumberOfGP() == 0) return nullptr;

    auto* const body = new ZelVisHLRBody;
    m_bodies.Append(body);
    const Zel4x4Matrix place = m_matrices.empty() ? Zel4x4Matrix() : m_matrices.back();
    Zel3DBoundingSphere sphere = rep.GetBoundingElement();
    sphere *= place;
    body->SetBoundingSphere(sphere);

    auto solid = std::make_unique<Solid>(*body, *m_support);
    solid->vertices.PushToleranceScale(m_toleranceScale);
    solid->vertices.Draw(rep);
    const int vertexCount = solid->vertices.GetVerticesArraySize() / 3;
    for (int i = 0; i < vertexCount; ++i) {
        const float* const p = solid->vertices.GetVertices() + 3 * i;
        const ZelMathPointf point = place * ZelMathPointf(p[0], p[1], p[2]);
        body->AddPoint(new ZelVisHLRPoint(point.x, point.y, point.z, i + 1));
    }
    solid->edges = ZelConnectivityMatrix(vertexCount);
    return solid;
}

// --- Lines and edges ---

void ZelVisHLRRender::AddLine(const float* points, int count, int lineType)
{
    if (!m_solid || count < 2) return;
    std::vector<int> vertices;
    for (int i = 0; i < count; ++i) vertices.push_back(m_solid->vertices.LocateVertex(points + 3 * i));
    auto* const edge = new ZelVisHLREdge;
    m_solid->body.AddEdge(edge);
    ForEachSegment(vertices, lineType, [&](int a, int b) { Append(*edge, *m_solid->MakeTesselEdge(a, b)); });
}

void ZelVisHLRRender::BuildEdges(ZelSurfacicRep& rep)
{
    const auto process = [&](ZelGraphicPrimitive* primitive) {
        std::vector<int> vertices;
        int lineType = ZelLineOpen;
        if (primitive && primitive->IsAKindOf(Zel3DEdgeGP::MetaObject())) {
            Zel3DBoundingGP *first = nullptr, *second = nullptr;
            float* points = nullptr;
            int *offsets = nullptr, count = 0;
            static_cast<Zel3DEdgeGP*>(primitive)->Get(&first, &second, &points, &offsets, &count);
            for (int i = 0; points && offsets && i < count; ++i)
                vertices.push_back(m_solid->vertices.LocateVertex(points + offsets[i]));
        } else if (primitive && primitive->IsAKindOf(Zel3DLineGP::MetaObject())) {
            const auto& line = static_cast<Zel3DLineGP&>(*primitive);
            lineType = line.GetLineType();
            for (int i = 0; i < line.GetNumberOfPoints(); ++i)
                vertices.push_back(m_solid->vertices.LocateVertex(line.GetPoints() + 3 * i));
        }
        ProcessEdge(vertices, lineType);
    };
    for (int i = 0; i < rep.GeomNumberOfEdges(); ++i) process(rep.GeomEdge(i));
    for (const ZelGeomGPSet* set = rep.FindFirstGPSet(); set; set = set->GetNext())
        for (int i = 0; set->GetType() <= ZelGeomSmoothEdges && i < set->GetCount(); ++i) process(set->GetGP(i));
}

// An edge that leaves the surfaces is none of theirs.
void ZelVisHLRRender::ProcessEdge(const std::vector<int>& vertices, int lineType)
{
    if (vertices.size() < 2 || std::find(vertices.begin(), vertices.end(), -1) != vertices.end()) return;
    auto* const edge = new ZelVisHLREdge;
    edge->SetGeometryEdge();
    m_solid->body.AddEdge(edge);
    ForEachSegment(vertices, lineType, [&](int a, int b) {
        if (a != b) Append(*edge, *m_solid->GetTesselEdge(a, b));
    });
}

// --- Faces ---

void ZelVisHLRRender::AddSurface(Zel3DBoundingGP& surface)
{
    if (!m_solid) return;
    const zel::Mesh mesh(surface);
    const std::vector<int> starts = GetFaceStarts(surface, int(mesh.GetVertexCount()));
    std::vector<std::vector<Triangle>> faces(starts.size());
    mesh.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        const auto locate = [&](unsigned int offset) {
            return m_solid->vertices.LocateVertex(mesh.GetVertices() + offset);
        };
        const Triangle triangle{locate(a), locate(b), locate(c)};
        // One with two equal corners joins parts of a strip; its neighbours meet without it.
        if (triangle[0] == triangle[1] || triangle[1] == triangle[2] || triangle[2] == triangle[0]) return;

        // The side of a tube closes: what joins its last vertices to its first ones belongs to the last.
        const auto getFace = [&](unsigned int offset) {
            return size_t(std::upper_bound(starts.begin(), starts.end(), int(offset / 3)) - starts.begin()) - 1;
        };
        const auto [low, high] = std::minmax({a, b, c});
        constexpr unsigned int bandWidth = 3 * 4; // two pairs of vertices
        faces[getFace(high - low < bandWidth ? low : high)].push_back(triangle);
    });
    if (faces.size() > 1)
        std::rotate(faces.begin() + 1, faces.end() - 1, faces.end()); // both caps of a tube come first
    for (const std::vector<Triangle>& triangles : faces) AddFace(triangles);
}

void ZelVisHLRRender::AddFace(const std::vector<Triangle>& triangles)
{
    auto* const face = new ZelVisHLRFace;
    m_solid->body.AddFace(face);
    for (const Triangle& corners : triangles) {
        ZelVisHLRTesselEdge* edges[3];
        for (int i = 0; i < 3; ++i) {
            edges[i] = m_solid->GetTesselEdge(corners[size_t(i)], corners[size_t(i + 1) % 3]);
            edges[i]->IncRef();
            if (edges[i]->GetNumberOfRef() == 1) face->AddTesselEdge(edges[i]);
        }
        const ZelMathPointf &a = *m_solid->GetPoint(corners[0]), &b = *m_solid->GetPoint(corners[1]),
                            &c = *m_solid->GetPoint(corners[2]);
        ZelMathVectorf normal = (b - a) ^ (c - a);
        if (const float length = normal.Norm(); length > 0) normal = normal / length;
        auto* const triangle = new ZelVisHLRTriangle(edges[0], edges[1], edges[2], normal);
        face->GetTriangles()->Append(triangle);
        for (ZelVisHLRTesselEdge* edge : edges) edge->AddTriangle(triangle);
    }
    CloseFace(*face);
}

void ZelVisHLRRender::CloseFace(ZelVisHLRFace& face)
{
    list<ZelVisHLRTesselEdge>& edges = *face.GetTesselEdges();
    list<ZelVisHLRTesselEdge> kept, split;
    std::unordered_set<const ZelVisHLREdge*> borders; // each once
    for (int i = 0; i < edges.Count(); ++i) {
        ZelVisHLRTesselEdge& edge = *edges[i];
        const int own = edge.GetNumberOfRef(), all = edge.GetTriangles()->Count();
        if (own == 1) { // a border
            if (!edge.GetBorderFlag()) {
                auto* const border = new ZelVisHLREdge;
                m_solid->body.AddEdge(border);
                Append(*border, edge);
            }
            ZelVisHLREdge* const border = edge.GetEdge();
            if (border && borders.insert(border).second) face.GetEdges()->Append(border);
        }
        if (all <= 2 || all - own < 2) kept.Append(&edge); // else it is of others
        if (all > 2) Split(edge, split);
        edge.SetRef(0); // the next face counts anew
    }
    for (int i = 0; i < split.Count(); ++i) kept.Append(split[i]);
    edges = std::move(kept);
}

// Where more than two triangles meet, each further pair gets a tessel edge of its own.
void ZelVisHLRRender::Split(ZelVisHLRTesselEdge& edge, list<ZelVisHLRTesselEdge>& halves)
{
    list<ZelVisHLRTriangle>& triangles = *edge.GetTriangles();
    ZelVisHLRTesselEdge* further = nullptr;
    for (int i = 2; i < triangles.Count(); ++i) {
        if (i % 2 == 0) {
            further = new ZelVisHLRTesselEdge(edge.GetPoint1(), edge.GetPoint2(), ++m_solid->edgeCount);
            edge.GetPoint1()->AddTesselEdge(further);
            edge.GetPoint2()->AddTesselEdge(further);
            m_solid->body.AddTesselEdge(further);
            halves.Append(further);
        }
        ZelVisHLRTriangle& triangle = *triangles[i];
        const ZelVisHLRTesselEdge* const sides[] = {triangle.GetTesselEdge1(), triangle.GetTesselEdge2(),
                                                    triangle.GetTesselEdge3()};
        triangle.ReplaceTesselEdge(unsigned(std::find(sides, sides + 3, &edge) - sides) + 1, further);
        further->AddTriangle(&triangle);
        further->IncRef();
    }
    while (triangles.Count() > 2) triangles.RemoveAt(triangles.Count() - 1);
}
