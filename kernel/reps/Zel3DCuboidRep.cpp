#include "kernel/reps/Zel3DCuboidRep.h"

#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/render/ZelRender.h"
#include "platform/mathematics/ZelMathTolerance.h"

namespace {
constexpr int faceCount = 6, allFaces = (1 << faceCount) - 1;

// The two edges that span each face, in the order that turns its normal outwards.
constexpr int spans[faceCount][2] = {{2, 1}, {0, 2}, {1, 0}, {1, 2}, {2, 0}, {0, 1}};
constexpr bool IsAtCorner(int face) { return face < 3; } // else at the opposite one
}

Zel3DCuboidRep::Zel3DCuboidRep(const int mask)
    : m_vectors{ZelMathVectorf(1, 0, 0), ZelMathVectorf(1, 0, 0), ZelMathVectorf(1, 0, 0)}, m_mask(mask)
{
    m_attributes.SetGeometryKind(ZelKindVolume);
}

Zel3DCuboidRep::Zel3DCuboidRep(const ZelMathPointf& corner, const ZelMathVectorf& edge1, const ZelMathVectorf& edge2,
                               const ZelMathVectorf& edge3, const int color)
    : m_corner(corner), m_vectors{edge1, edge2, edge3}, m_mask(allFaces)
{
    m_attributes.SetGeometryKind(ZelKindVolume);
    m_attributes.SetColor(unsigned(color));
    BuildFaces();
}

Zel3DCuboidRep::~Zel3DCuboidRep() = default;

void Zel3DCuboidRep::Modify(const ZelMathPointf& corner)
{
    m_corner = corner;
    BuildFaces();
}

void Zel3DCuboidRep::Modify(const ZelMathPointf& corner, const ZelMathVectorf& edge1, const ZelMathVectorf& edge2,
                            const ZelMathVectorf& edge3)
{
    m_vectors[0] = edge1;
    m_vectors[1] = edge2;
    m_vectors[2] = edge3;
    Modify(corner);
}

void Zel3DCuboidRep::BuildFaces()
{
    const ZelMathVectorf diagonal = m_vectors[0] + m_vectors[1] + m_vectors[2];
    m_centre = m_corner + diagonal * 0.5f;
    SetBoundingElement(Zel3DBoundingSphere(m_centre, diagonal.Norm() * 0.5f, 0));

    m_faces.clear();
    for (int f = 0; f < faceCount; ++f) {
        if (!(m_mask & 1 << f)) continue;
        const float sign = IsAtCorner(f) ? 1.f : -1.f;
        const ZelMathVectorf a = m_vectors[spans[f][0]] * sign, b = m_vectors[spans[f][1]] * sign;
        const ZelMathPointf first = IsAtCorner(f) ? m_corner : m_corner + diagonal;
        const ZelMathPointf corners[] = {first, first + a, first + b, first + a + b};
        ZelMathVectorf normal = a ^ b;
        normal.Normalize();
        const int strip[] = {0, 3, 6, 9}, size = 4;
        m_faces.push_back(ZelRef<Zel3DPlanarFaceGP>::Take(
            new Zel3DPlanarFaceGP(corners[0].Data(), 12, normal.Data(), nullptr, 0, strip, 1, &size, nullptr, 0,
                                  nullptr, nullptr, 3, ZelCopyVertices | ZelCopyNormals | ZelCopyTextures)));
    }

    m_edges.clear();
    for (int e = 0; e < 3; ++e) {
        if (!(m_mask & 1 << (faceCount + e))) continue;
        const ZelMathVectorf &outer = m_vectors[(e + 2) % 3], &inner = m_vectors[(e + 1) % 3];
        for (const float i : {0.f, 1.f})
            for (const float j : {0.f, 1.f}) {
                const ZelMathPointf start = m_corner + outer * i + inner * j, ends[] = {start, start + m_vectors[e]};
                m_edges.push_back(ZelRef<Zel3DLineGP>::Take(new Zel3DLineGP(ends[0].Data(), 2, 1, ZelLineSegments)));
            }
    }
}

void Zel3DCuboidRep::UpdateTextureCoordinates(ZelMappingOperator* mapping)
{
    if (!mapping) return;
    for (const auto& face : m_faces) face->ComputeTextureCoordinates(*mapping);
}

void Zel3DCuboidRep::DrawShading(ZelRender& render, int)
{
    if (!render.IsDrawable(m_attributes, GetBoundingElement(), *this, GetGraphicMaterial())) return;
    float scale = 1;
    render.GetToleranceScale(scale);
    const auto flat = float(ZelGetDefaultTolerance().small * scale * 0.01);
    size_t next = 0;
    for (int f = 0; f < faceCount; ++f) {
        if (!(m_mask & 1 << f) || next == m_faces.size()) continue;
        const auto& face = m_faces[next++];
        if (m_vectors[spans[f][0]].Norm() > flat && m_vectors[spans[f][1]].Norm() > flat) face->Draw(render);
    }
    for (const auto& edge : m_edges) edge->Draw(render);
}
