#include "kernel/reps/Zel3DCuboidRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/reps/RepDrawing.h"

#include <algorithm>

// --- Life ---

Zel3DCuboidRep::Zel3DCuboidRep(const int mask) : m_mask(mask) { EditAttributes().SetGeometryKind(ZelKindVolume); }

Zel3DCuboidRep::Zel3DCuboidRep(const ZelMathPointf& corner, const ZelMathVectorf& vector1,
                               const ZelMathVectorf& vector2, const ZelMathVectorf& vector3, const int color)
    : Zel3DCuboidRep(0x3F)
{
    EditAttributes().SetColor(unsigned(color));
    Modify(corner, vector1, vector2, vector3);
}

// --- Building ---

void Zel3DCuboidRep::Modify(const ZelMathPointf& corner)
{
    m_corner = corner;
    BuildFaces();
}

void Zel3DCuboidRep::Modify(const ZelMathPointf& corner, const ZelMathVectorf& vector1, const ZelMathVectorf& vector2,
                            const ZelMathVectorf& vector3)
{
    m_vectors[0] = vector1;
    m_vectors[1] = vector2;
    m_vectors[2] = vector3;
    Modify(corner);
}

void Zel3DCuboidRep::BuildFaces()
{
    m_faces.clear();
    m_edges.clear();
    const auto& [v1, v2, v3] = m_vectors;
    const ZelMathVectorf diagonal = v1 + v2 + v3;
    const ZelMathPointf opposite = m_corner + diagonal;
    // Of a slanted box the four diagonals differ.
    const float longest =
        std::max({diagonal.Norm(), (diagonal - 2 * v1).Norm(), (diagonal - 2 * v2).Norm(), (diagonal - 2 * v3).Norm()});
    SetBoundingElement(Zel3DBoundingSphere(m_corner + diagonal * 0.5f, longest * 0.5f, 0));

    const struct {
        const ZelMathPointf& corner;
        ZelMathVectorf a, b;
    } faces[] = {{m_corner, v3, v2},   {m_corner, v1, v3},   {m_corner, v2, v1},
                 {opposite, -v2, -v3}, {opposite, -v3, -v1}, {opposite, -v1, -v2}};
    for (int bit = 0; bit < 6; ++bit)
        if (m_mask >> bit & 1) AddFace(faces[bit].corner, faces[bit].a, faces[bit].b);
    if (m_mask & 0x40) AddEdges(v1, v3, v2);
    if (m_mask & 0x80) AddEdges(v2, v1, v3);
    if (m_mask & 0x100) AddEdges(v3, v2, v1);
}

void Zel3DCuboidRep::AddFace(const ZelMathPointf& corner, const ZelMathVectorf& a, const ZelMathVectorf& b)
{
    const ZelMathPointf vertices[] = {corner, corner + a, corner + b, corner + a + b};
    const ZelMathDirectionf normal(a ^ b);
    const int strip[] = {0, 3, 6, 9}, size = 4;
    constexpr char copiesAll = ZelCopyVertices | ZelCopyNormals | ZelCopyTextures;
    ZelPrimitivePtr<Zel3DPlanarFaceGP> face(new Zel3DPlanarFaceGP(vertices[0].Data(), 12, normal.Data(), nullptr, 0,
                                                                  strip, 1, &size, nullptr, 0, nullptr, nullptr, 3,
                                                                  copiesAll));
    m_faces.push_back({std::move(face), std::min(a.Norm(), b.Norm())});
}

void Zel3DCuboidRep::AddEdges(const ZelMathVectorf& along, const ZelMathVectorf& aside, const ZelMathVectorf& beside)
{
    for (const float i : {0.0f, 1.0f})
        for (const float j : {0.0f, 1.0f}) {
            const ZelMathPointf from = m_corner + aside * i + beside * j, ends[] = {from, from + along};
            m_edges.emplace_back(new Zel3DLineGP(ends[0].Data(), 2, 1, ZelLineSegments));
        }
}

void Zel3DCuboidRep::UpdateTextureCoordinates(ZelMappingOperator* mapping)
{
    if (!mapping) return;
    for (const Face& face : m_faces) face.gp->ComputeTextureCoordinates(*mapping);
}

// --- Drawing ---

void Zel3DCuboidRep::DrawShading(ZelRender& render, int)
{
    if (!render.IsDrawable(GetGraphicAttributes(), GetBoundingElement(), *this, GetGraphicMaterial())) return;
    float scale = 1;
    render.GetToleranceScale(scale);
    const auto flat = float(ZelGetDefaultTolerance().small * scale * 0.01);
    const auto drawFaces = [&] {
        for (const Face& face : m_faces)
            if (face.shorterSide > flat) face.gp->Draw(render);
    };
    RepDrawing drawing(render);
    {
        const ZelViewModeScope scope(render);
        render.SetViewModeWord(render.GetViewModeWord() & ~unsigned(ZelViewOutlines));
        if (drawing.Shows(ZelViewEdges) && !drawing.Shows(ZelViewFaces))
            drawing.DrawAsLines(drawFaces);
        else
            drawFaces();
    }
    ZelGraphicAttributeSet look = GetGraphicAttributes();
    look.SetGeometryKind(ZelKindEdge);
    if (!m_edges.empty() && render.IsDrawable(look))
        for (const auto& edge : m_edges) edge->Draw(render);
}
