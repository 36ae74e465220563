#include "kernel/render/Zel3DBoundingBoxRender.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/DeferredDestructions.h"
#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/primitives/Zel3DArrowGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/ZelVizVoxelIterator.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/mathematics/ZelMathTransformation.h"

#include <algorithm>
#include <cmath>
#include <limits>

using namespace zel;

namespace {
constexpr float infinite = std::numeric_limits<float>::infinity();

Zel4x4Matrix GetMatrixOf(const ZelMathTransformation& transformation)
{
    double c[12];
    transformation.GetCoef(c);
    const auto row = [&c](int i) { return ZelMathVectorf(float(c[i]), float(c[i + 1]), float(c[i + 2])); };
    return Zel4x4Matrix(row(0), row(3), row(6), row(9));
}
}

Zel3DBoundingBoxRender::Zel3DBoundingBoxRender(const ZelSupport& support, const ZelMathTransformation& frame)
    : ZelRender(support), m_min(infinite, infinite, infinite), m_max(-infinite, -infinite, -infinite),
      m_deferred(std::make_shared<DeferredDestructions>())
{
    m_contentLevel = -1;
    // A solid is as large whatever lines the support shows of it.
    if (m_viewMode & ZelViewHiddenLineRemoval) m_viewMode |= ZelViewEdges;
    m_viewMode = (m_viewMode & ~(ZelViewOutlines | ZelViewAnyHiddenLine)) | ZelViewFaces;
    SetMatrix(frame);
}

void Zel3DBoundingBoxRender::SetMatrix(const ZelMathTransformation& frame)
{
    Zel4x4Matrix toFrame;
    GetMatrixOf(frame).GetInvertedMatrix(toFrame);
    SetMatrix(toFrame);
}

void Zel3DBoundingBoxRender::SetMatrix(const Zel4x4Matrix& toFrame)
{
    m_matrix = toFrame;
    m_moves = !m_matrix.IsIdentity();
}

HRESULT Zel3DBoundingBoxRender::GetBoundingBox(ZelMathPointf& min, ZelMathPointf& max) const
{
    min = IsEmpty() ? ZelMathPointf() : m_min;
    max = IsEmpty() ? ZelMathPointf() : m_max;
    return IsEmpty() ? E_FAIL : S_OK;
}

HRESULT Zel3DBoundingBoxRender::GetBoundingBox(ZelMathPoint& min, ZelMathPoint& max) const
{
    ZelMathPointf smallest, largest;
    const HRESULT result = GetBoundingBox(smallest, largest);
    min = ZelMathPoint(smallest);
    max = ZelMathPoint(largest);
    return result;
}

// --- The walk ---

// What lies within the box adds nothing.
int Zel3DBoundingBoxRender::IsDrawable(const ZelGraphicAttributeSet&, const Zel3DBoundingSphere& sphere, const ZelRep&,
                                       ZelGraphicMaterial*)
{
    if (sphere.GetState() == ZelBoundingElement::Empty) return 0;
    return sphere.pixelSize > 0 || sphere.IsUnbounded() || !IsWithin(sphere);
}

bool Zel3DBoundingBoxRender::IsWithin(const Zel3DBoundingSphere& sphere) const
{
    Zel3DBoundingSphere placed = sphere;
    if (m_moves) placed *= m_matrix;
    const float *const center = placed.center.Data(), *const min = m_min.Data(), *const max = m_max.Data();
    for (int i = 0; i < 3; ++i)
        if (!(center[i] - placed.radius > min[i] && center[i] + placed.radius < max[i])) return false;
    return true;
}

ZelRender* Zel3DBoundingBoxRender::PushMatrix(Zel4x4Matrix& matrix)
{
    m_outer.push_back(m_matrix);
    SetMatrix(matrix * m_matrix);
    return this;
}

void Zel3DBoundingBoxRender::PopMatrix(ZelRender*)
{
    if (m_outer.empty()) return;
    SetMatrix(m_outer.back());
    m_outer.pop_back();
}

// --- What bags keep ---

Zel3DBoundingBoxRender::Key Zel3DBoundingBoxRender::GetKey() const
{
    Key key{{}, m_viewMode, 0, m_sagModelSize};
    std::copy_n(m_matrix.Data(), key.matrix.size(), key.matrix.begin());
    for (const bool on : {m_showSpace != 0, m_drawBoth != 0, DrawsFilteredReps() != 0, m_withDynamics, m_withMarkers,
                          m_withLines, m_contentLevel < 0})
        key.switches = key.switches << 1 | unsigned(on);
    return key;
}

BoxPyramid::Box Zel3DBoundingBoxRender::GetBox(const Zel3DBoundingSphere& sphere) const
{
    if (sphere.GetState() == ZelBoundingElement::Empty) return {};
    if (sphere.pixelSize > 0 || sphere.IsUnbounded()) return BoxPyramid::Everywhere();
    Zel3DBoundingSphere placed = sphere;
    if (m_moves) placed *= m_matrix;
    BoxPyramid::Box box;
    box.Add(placed.center.Data(), placed.radius);
    return box;
}

BoxPyramid::Box Zel3DBoundingBoxRender::Measure(ZelRep& rep, int inside)
{
    const ZelMathPointf min = m_min, max = m_max;
    m_min = {infinite, infinite, infinite};
    m_max = {-infinite, -infinite, -infinite};
    rep.Draw(*this, inside);
    BoxPyramid::Box box;
    if (!IsEmpty()) box.Add(m_min.Data()), box.Add(m_max.Data());
    m_min = min;
    m_max = max;
    return box;
}

void Zel3DBoundingBoxRender::Add(const BoxPyramid::Box& box)
{
    for (int i = 0; i < 3; ++i) {
        m_min.Data()[i] = std::min(m_min.Data()[i], box.low[i]);
        m_max.Data()[i] = std::max(m_max.Data()[i], box.high[i]);
    }
}

bool Zel3DBoundingBoxRender::Contains(const BoxPyramid::Box& box) const
{
    for (int i = 0; i < 3; ++i)
        if (!(box.low[i] > m_min.Data()[i] && box.high[i] < m_max.Data()[i])) return false;
    return true;
}

// --- Points ---

void Zel3DBoundingBoxRender::EvaluateAsNewExtremityPoint(const float* points, const int index)
{
    ZelMathPointf point(points[index], points[index + 1], points[index + 2]);
    if (m_moves) point = m_matrix * point;
    for (int i = 0; i < 3; ++i) {
        m_min.Data()[i] = std::min(m_min.Data()[i], point.Data()[i]);
        m_max.Data()[i] = std::max(m_max.Data()[i], point.Data()[i]);
    }
}

void Zel3DBoundingBoxRender::Add(const float* points, size_t count)
{
    for (size_t i = 0; points && i < count; ++i) EvaluateAsNewExtremityPoint(points + 3 * i, 0);
}

void Zel3DBoundingBoxRender::Add(const ZelViz3DFace& face, ZelVizVertexBuffer& buffer)
{
    const float* const vertices = buffer.GetVertices();
    const unsigned int floats = 3 * buffer.GetNumberOfVertices();
    if (!vertices || face.IsEmpty()) return;
    face.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        for (const unsigned int offset : {a, b, c})
            if (offset + 2 < floats) EvaluateAsNewExtremityPoint(vertices + offset, 0); // damaged files
    });
}

// Faces may share a buffer: only the vertices that this one uses count.
void Zel3DBoundingBoxRender::Draw3DFace(Zel3DFaceGP& face)
{
    ZelVizVertexBuffer* const buffer = face.GetVertexBuffer();
    if (buffer && face.GetVizFace()) Add(*face.GetVizFace(), *buffer);
}

void Zel3DBoundingBoxRender::DrawZelViz3DFace(ZelViz3DFace* face)
{
    if (face && m_vertexBuffer) Add(*face, *m_vertexBuffer);
}

void Zel3DBoundingBoxRender::DrawSurface(Zel3DBoundingGP& surface)
{
    const zel::Mesh mesh(surface);
    Add(mesh.GetVertices(), mesh.GetVertexCount());
}

void Zel3DBoundingBoxRender::Draw3DLine(Zel3DLineGP& line)
{
    if (m_withLines && line.GetTessStatus(1) != ZelTessEndless) Add(line.GetPoints(), size_t(line.GetNumberOfPoints()));
}

void Zel3DBoundingBoxRender::Draw3DIndexedLine(Zel3DIndexedLineGP& line)
{
    float* vertices = nullptr;
    unsigned int count = 0;
    line.GetVertices(vertices, count);
    const IndexList indices = line.GetIndices();
    for (size_t i = 0; vertices && m_withLines && i < indices.count; ++i)
        if (const size_t vertex = indices.Vertex(i); vertex < count) Add(vertices + 3 * vertex, 1);
}

void Zel3DBoundingBoxRender::Draw3DEdges(Zel3DEdgeGP** edges, int count, int first)
{
    if (m_withLines) ZelRender::Draw3DEdges(edges, count, first); // for subclasses that measure edges
}

void Zel3DBoundingBoxRender::DrawZelViz3DLine(ZelViz3DLine* line)
{
    if (line && m_withLines) Add(line->GetPoints(), line->GetNumberOfPoints());
}

void Zel3DBoundingBoxRender::ImmediateDraw3DMarker(const float* xyz, int count, ZelSymbolType)
{
    if (m_withMarkers) Add(xyz, size_t(std::max(count, 0)));
}

void Zel3DBoundingBoxRender::DrawZelViz3DMarker(ZelViz3DMarker* marker)
{
    if (marker) ImmediateDraw3DMarker(marker->GetPoints(), marker->GetNumberOfPoints(), marker->GetSymbolType());
}

void Zel3DBoundingBoxRender::DrawZelVizIndexed3DMarker(ZelVizIndexed3DMarker* marker)
{
    if (marker && m_vertexBuffer && marker->GetVertex() < m_vertexBuffer->GetNumberOfVertices())
        ImmediateDraw3DMarker(m_vertexBuffer->GetVertices() + 3 * size_t(marker->GetVertex()), 1,
                              marker->GetSymbolType());
}

// --- What is made anew for each view, where it has a size in the model ---

void Zel3DBoundingBoxRender::DrawDynamicGP(ZelDynamicGP& primitive)
{
    if (!m_withDynamics) return;
    if (primitive.IsAKindOf(ZelVizVoxelGP::MetaObject())) {
        const auto& voxels = static_cast<const ZelVizVoxelGP&>(primitive);
        if (!voxels.GetLevels().empty()) Add(ZelVizVoxelIterator(voxels));
    } else if (m_withLines && primitive.IsAKindOf(Zel3DArcEllipseGP::MetaObject())) {
        Add(static_cast<Zel3DArcEllipseGP&>(primitive));
    } else if (m_withLines && primitive.IsAKindOf(Zel3DArrowGP::MetaObject())) {
        for (const ZelMathPointf& point : static_cast<const Zel3DArrowGP&>(primitive).GetExtent()) Add(point.Data(), 1);
    }
}

void Zel3DBoundingBoxRender::Add(const ZelVizVoxelIterator& cube)
{
    const ZelMathPointf& c = cube.GetCenter();
    const float size = cube.GetSize();
    if (IsWithin({c, size * std::sqrt(3.0f), 0})) return;
    if (!cube.IsAtBottom()) {
        cube.FindChild([this](const ZelVizVoxelIterator& child) { return Add(child), false; });
        return;
    }
    for (int corner = 0; corner < 8; ++corner) {
        const ZelMathVectorf half(corner & 1 ? size : -size, corner & 2 ? size : -size, corner & 4 ? size : -size);
        Add((c + half).Data(), 1);
    }
}

void Zel3DBoundingBoxRender::Add(Zel3DArcEllipseGP& arc)
{
    if (arc.IsFixed()) return;
    arc.ImmediateDraw(*this, nullptr, nullptr);

    // The outermost points along each axis of the frame lie between those that are drawn.
    const auto place = [&](double angle) { return m_matrix * arc.GetPoint(angle); };
    const ZelMathPointf zero = place(0), quarter = place(ZelPIBY2), half = place(ZelPI);
    for (int axis = 0; axis < 3; ++axis) {
        const double cosine = (double(zero.Data()[axis]) - half.Data()[axis]) / 2,
                     sine = quarter.Data()[axis] - (double(zero.Data()[axis]) + half.Data()[axis]) / 2;
        // One on either side, however many turns a damaged arc makes.
        const double any = std::atan2(sine, cosine),
                     first = any + std::ceil((arc.GetStartAngle() - any) / ZelPI) * ZelPI;
        for (const double angle : {first, first + ZelPI})
            if (angle <= arc.GetEndAngle()) Add(arc.GetPoint(angle).Data(), 1);
    }
}

void Zel3DBoundingBoxRender::ImmediateDraw3DPolyline(const float* xyz, int count, TessFlag)
{
    Add(xyz, size_t(std::max(count, 0)));
}
