#include "kernel/reps/Zel3DCuboidRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/reps/RepDrawing.h"
#include "platform/threads/ZelMutex.h"

#include <algorithm>
#include <mutex>
#include <utility>

using namespace zel;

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
    const std::vector<Face> former = std::exchange(m_faces, {});
    m_edges.clear();
    m_outlineBuilder.reset();
    SetIsValidTC(0);
    if (!IsSolid() && GetGraphicAttributes().GetGeometryKind() == ZelKindVolume)
        EditAttributes().SetGeometryKind(ZelKindSkin);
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
    const bool looksOutwards = (v1 ^ v2) * v3 >= 0;
    for (int bit = 0; bit < 6; ++bit) {
        const auto& [corner, a, b] = faces[bit];
        if (m_mask >> bit & 1) AddFace(corner, looksOutwards ? a : b, looksOutwards ? b : a);
    }
    for (size_t i = 0; i < former.size(); ++i) { // without an operator nobody could make others
        float* coordinates = nullptr;
        former[i].gp->GetTextureCoordinates(&coordinates);
        if (coordinates) m_faces[i].gp->SetTextureCoordinates(coordinates, 3, ZelCopyTextures);
    }
    if (m_mask & 0x40) AddEdges(0, 2, 1);
    if (m_mask & 0x80) AddEdges(1, 0, 2);
    if (m_mask & 0x100) AddEdges(2, 1, 0);
    BuildWires();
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

// Of the faces at the ends of the three vectors
std::array<ZelMathVectorf, 3> Zel3DCuboidRep::FindNormals() const
{
    std::array<ZelMathVectorf, 3> normals;
    for (size_t i = 0; i < 3; ++i) {
        const ZelMathVectorf normal = m_vectors[(i + 1) % 3] ^ m_vectors[(i + 2) % 3];
        const float length = normal.Norm();
        if (length > 0) normals[i] = (normal * m_vectors[i] < 0 ? -1 / length : 1 / length) * normal;
    }
    return normals;
}

void Zel3DCuboidRep::AddEdges(int along, int aside, int beside)
{
    const std::array<ZelMathVectorf, 3> normals = FindNormals();
    for (const float i : {0.0f, 1.0f})
        for (const float j : {0.0f, 1.0f}) {
            const ZelMathPointf from = m_corner + m_vectors[aside] * i + m_vectors[beside] * j,
                                ends[] = {from, from + m_vectors[along]};
            m_edges.emplace_back(new Zel3DLineGP(ends[0].Data(), 2, 1, ZelLineSegments));
            if (!m_faces.empty()) m_edges.back()->SetEdge(); // else a frame, perhaps around another part
            if (IsSolid())
                m_edges.back()->SetOutward(
                    MakeOutward((2 * i - 1) * normals[size_t(aside)] + (2 * j - 1) * normals[size_t(beside)]));
        }
}

// The faces with a lower bit lie at the beginning of the vectors, the others at their ends.
void Zel3DCuboidRep::BuildWires()
{
    std::vector<ZelMathPointf> ends;
    std::vector<Outward> outwards;
    constexpr size_t most = 12;
    ends.reserve(2 * most);
    outwards.reserve(most);
    const std::array<ZelMathVectorf, 3> normals = FindNormals();
    for (int along = 0; along < 3; ++along) {
        if (m_mask >> (6 + along) & 1) continue;
        const int a = (along + 1) % 3, b = (along + 2) % 3;
        for (int i = 0; i < 2; ++i)
            for (int j = 0; j < 2; ++j) {
                if (!(m_mask >> (a + 3 * i) & 1) && !(m_mask >> (b + 3 * j) & 1)) continue;
                ends.push_back(m_corner + m_vectors[a] * float(i) + m_vectors[b] * float(j));
                ends.push_back(ends.back() + m_vectors[along]);
                outwards.push_back(
                    MakeOutward(float(2 * i - 1) * normals[size_t(a)] + float(2 * j - 1) * normals[size_t(b)]));
            }
    }
    constexpr int copied = 1;
    m_wires.reset(ends.empty() ? nullptr : new Zel3DLineGP(ends[0].Data(), int(ends.size()), copied, ZelLineSegments));
    if (m_wires) m_wires->SetEdge();
    if (m_wires && IsSolid()) m_wires->SetOutwards(std::move(outwards));
}

const ZelOutlineBuilder* Zel3DCuboidRep::GetOutlineBuilder()
{
    const std::scoped_lock lock(RepDrawing::GetLock(*this));
    if (!m_outlineBuilder) {
        std::vector<Zel3DBoundingGP*> surfaces;
        for (const Face& face : m_faces) surfaces.push_back(face.gp.get());
        m_outlineBuilder = std::make_unique<ZelOutlineBuilder>(surfaces);
    }
    return m_outlineBuilder.get();
}

void Zel3DCuboidRep::UpdateTextureCoordinates(ZelMappingOperator* mapping)
{
    if (!mapping) return;
    for (const Face& face : m_faces) face.gp->ComputeTextureCoordinates(*mapping);
}

// --- Drawing ---

void Zel3DCuboidRep::DrawPath(ZelRender& render, int inside, ZelRepPath&)
{
    RepDrawing drawing(render);
    if (!drawing.LightsUp(*this)) return Draw(render, inside);
    if (!IsVisitedBy(render)) return;
    void* cookie = nullptr;
    if (render.DrawRepresentation(*this, inside, cookie)) { // which imposes a view mode of its own
        const ViewModeScope scope(render);
        if (!drawing.FillsHighlights())
            render.SetViewModeWord((render.GetViewModeWord() & ~unsigned(ZelViewFaces)) | ZelViewEdges);
        else if (drawing.Shows(ZelViewFaces) && !drawing.Shows(ZelViewAnyHiddenLine))
            drawing.Enter(ZelVizElementType::OpenFaces); // hidden by what stands before them
        DrawShading(render, inside);
        drawing.Enter(ZelVizElementType::NoList);
    }
    render.EndDrawRepresentation(*this, cookie);
}

void Zel3DCuboidRep::DrawShading(ZelRender& render, int)
{
    RepDrawing drawing(render);
    const ZelGraphicAttributeSet ofFaces = drawing.GetFaceLook(GetGraphicAttributes());
    if (!render.IsDrawable(ofFaces, GetBoundingElement(), *this, GetGraphicMaterial())) return;
    float scale = 1;
    render.GetToleranceScale(scale);
    const auto flat = float(ZelGetDefaultTolerance().small * scale * 0.01);
    ZelGraphicAttributeSet look = GetGraphicAttributes();
    look.SetGeometryKind(ZelKindEdge);
    if (drawing.IsForEngine()) {
        if (render.IsDrawable(look)) render.AddInstance(this);
        return;
    }
    const bool showsFaces = drawing.Shows(ZelViewFaces), isWire = drawing.Shows(ZelViewEdges) && !showsFaces;
    if (showsFaces) {
        const ViewModeScope scope(render);
        render.SetViewModeWord(render.GetViewModeWord() & ~unsigned(ZelViewOutlines));
        for (const Face& face : m_faces)
            if (face.shorterSide > flat) face.gp->Draw(render);
    }

    const bool hidesLines = drawing.Shows(ZelViewAnyHiddenLine);
    const auto drawEdges = [&] {
        for (const auto& edge : m_edges) edge->Draw(render);
        if (m_wires && (isWire || hidesLines)) m_wires->Draw(render);
    };
    if ((!m_edges.empty() || isWire || hidesLines) && render.IsDrawable(look)) drawEdges();
    if (drawing.Shows(ZelViewHiddenEdges))
        drawing.DrawAsHidden([&] {
            if (render.IsDrawable(RepDrawing::GetDotted(look))) drawEdges();
        });
    if (!drawing.Shows(ZelViewOutlines) || isWire || hidesLines) return;
    if (showsFaces) { // like the edges of other solids
        look.SetColor(ZelColorBlack);
        look.SetThickness(2);
    }
    if (render.IsDrawable(look)) render.AddInstance(this);
}
