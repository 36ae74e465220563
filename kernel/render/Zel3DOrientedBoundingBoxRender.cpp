#include "kernel/render/Zel3DOrientedBoundingBoxRender.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/render/ZelBoundingBoxes.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/mathematics/ZelMathTransformation.h"

#include <algorithm>

Zel3DOrientedBoundingBoxRender::Zel3DOrientedBoundingBoxRender(const ZelSupport& support)
    : Zel3DBoundingBoxRender(support, ZelMathTransformation())
{
}

int Zel3DOrientedBoundingBoxRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    m_hasDrawn = true;
    return Zel3DBoundingBoxRender::DrawRepresentation(rep, inside, cookie);
}

int Zel3DOrientedBoundingBoxRender::IsDrawable(const ZelGraphicAttributeSet&, const Zel3DBoundingSphere& sphere,
                                               const ZelRep&, ZelGraphicMaterial*)
{
    return sphere.GetState() != ZelBoundingElement::Empty;
}

// Each vertex counts once: triangles would weigh some corners of a box more than others and turn its axes.
void Zel3DOrientedBoundingBoxRender::AddVertices(const ZelViz3DFace& face, ZelVizVertexBuffer& buffer)
{
    const float* const vertices = buffer.GetVertices();
    const unsigned int count = buffer.GetNumberOfVertices();
    if (!vertices || face.IsEmpty()) return;
    std::vector<unsigned int> used; // few of a buffer that many faces share
    face.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        for (const unsigned int offset : {a, b, c})
            if (offset / 3 < count) used.push_back(offset / 3);
    });
    std::sort(used.begin(), used.end());
    used.erase(std::unique(used.begin(), used.end()), used.end());
    for (const unsigned int vertex : used) EvaluateAsNewExtremityPoint(vertices, int(3 * vertex));
}

void Zel3DOrientedBoundingBoxRender::Draw3DFace(Zel3DFaceGP& face)
{
    ZelVizVertexBuffer* const buffer = face.GetVertexBuffer();
    if (buffer && face.GetVizFace()) AddVertices(*face.GetVizFace(), *buffer);
}

void Zel3DOrientedBoundingBoxRender::DrawZelViz3DFace(ZelViz3DFace* face)
{
    if (face && m_vertexBuffer) AddVertices(*face, *m_vertexBuffer);
}

void Zel3DOrientedBoundingBoxRender::EvaluateAsNewExtremityPoint(const float* points, const int index)
{
    ZelMathPointf point(points[index], points[index + 1], points[index + 2]);
    if (m_moves) point = m_matrix * point;
    m_points.insert(m_points.end(), point.Data(), point.Data() + 3);
}

HRESULT Zel3DOrientedBoundingBoxRender::GetOrientedBoundingBox(ZelMathPointf& min, ZelMathPointf& max,
                                                               Zel4x4Matrix& frame)
{
    if (!m_hasDrawn) return S_FALSE;
    Zel4x4Matrix axes;
    double* values = nullptr;
    int count = 0;
    if (ComputeEigen3DCoordinateSystem(m_points.data(), int(m_points.size() / 3), axes, values, count) != S_OK)
        return E_FAIL;
    ::operator delete(values);
    const auto axis = [&axes](int i) { return ZelMathVectorf(axes.m[i][0], axes.m[i][1], axes.m[i][2]); };
    frame = Zel4x4Matrix(axis(0), axis(1), axis(0) ^ axis(1), ZelMathVectorf());

    Zel4x4Matrix toFrame;
    frame.GetInvertedMatrix(toFrame);
    for (size_t i = 0; i < m_points.size(); i += 3) {
        const ZelMathPointf point = toFrame * ZelMathPointf(m_points[i], m_points[i + 1], m_points[i + 2]);
        for (int k = 0; k < 3; ++k) {
            min.Data()[k] = i ? std::min(min.Data()[k], point.Data()[k]) : point.Data()[k];
            max.Data()[k] = i ? std::max(max.Data()[k], point.Data()[k]) : point.Data()[k];
        }
    }
    return S_OK;
}

HRESULT Zel3DOrientedBoundingBoxRender::GetOrientedBoundingBox(ZelMathPoint& min, ZelMathPoint& max,
                                                               Zel4x4Matrix& frame)
{
    ZelMathPointf smallest, largest;
    const HRESULT result = GetOrientedBoundingBox(smallest, largest, frame);
    if (result != S_OK) return result;
    min = ZelMathPoint(smallest);
    max = ZelMathPoint(largest);
    return result;
}
