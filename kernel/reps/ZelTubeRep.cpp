#include "kernel/reps/ZelTubeRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/TubeGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/RepDrawing.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/vertexbuffers/ZelOutlineBuilder.h"
#include "kernel/vertexbuffers/ZelVolatileGP.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/threads/ZelMutex.h"

#include <algorithm>

using namespace zel;

// --- Levels ---

ZelTubeRep::ZelTubeRep() { EditAttributes().SetGeometryKind(ZelKindVolume); }

ZelTubeRep::ZelTubeRep(ZelModelIdentificator& id, void* controller) : Zel3DRep(id, controller)
{
    EditAttributes().SetGeometryKind(ZelKindVolume);
}

void ZelTubeRep::SetLevel(int level, ZelGraphicPrimitive* gp)
{
    if (GetLevel(level) != gp) m_levels[size_t(level)].reset(gp);
    m_outlineBuilder.reset();
    SetIsValidTC(0);
}

TubeGP* ZelTubeRep::GetTube(int level) const
{
    return dynamic_cast<TubeGP*>(GetLevel(level)); // pipes take levels from outside
}

bool ZelTubeRep::HasAllLevels() const
{
    return !m_levels.empty() && std::find(m_levels.begin(), m_levels.end(), nullptr) == m_levels.end();
}

void ZelTubeRep::ComputeSag(float radius)
{
    constexpr double facetAngle = ZelPI / 8; // of the finest level
    ComputeSag(float(radius * (1 - std::cos(facetAngle / 2))), radius);
}

void ZelTubeRep::ComputeSag(float sag, float radius)
{
    m_levels.clear();
    m_sags.clear();
    m_outlineBuilder.reset();
    if (!(radius > 0)) return;
    // A facet as wide as half the circle makes a flat sheet, not a tube; rounding may put its sag just below the
    // radius.
    const float widest = radius * 0.9999f;
    if (sag >= widest) sag = radius / 10;
    if (!(sag > 0)) sag = radius / 100;

    // The chord of a facet is that high above the circle when the facet spans twice the angle.
    constexpr int mostTubes = 4;
    const auto angle = float(std::acos(1 - sag / radius));
    while (sag < widest && int(m_sags.size()) < mostTubes) {
        m_sags.push_back(sag);
        sag = radius * float(1 - std::cos(double(angle) * (1 << m_sags.size())));
    }
    m_sags.push_back(radius);
    m_levels.resize(m_sags.size());
}

void ZelTubeRep::UpdateTextureCoordinates(ZelMappingOperator* mapping)
{
    if (!mapping) return;
    for (int level = 0; level < GetLevelCount() - 1; ++level)
        if (TubeGP* tube = GetTube(level)) tube->ComputeTextureCoordinates(*mapping);
}

const ZelOutlineBuilder* ZelTubeRep::GetOutlineBuilder()
{
    const std::scoped_lock lock(RepDrawing::GetLock(*this));
    if (!m_outlineBuilder) {
        std::vector<Zel3DBoundingGP*> surfaces;
        std::vector<std::vector<float>> rings;
        if (auto* finest = m_levels.empty() ? nullptr : dynamic_cast<Zel3DBoundingGP*>(GetLevel(0))) {
            surfaces.push_back(finest);
            const std::vector<float> points = GetEndRings(0).points;
            const auto middle = points.begin() + ptrdiff_t(points.size() / 2);
            rings = {{points.begin(), middle}, {middle, points.end()}};
        }
        m_outlineBuilder = std::make_unique<ZelOutlineBuilder>(surfaces, std::vector<Zel3DEdgeGP*>(), rings);
    }
    return m_outlineBuilder.get();
}

// --- Drawing ---

class ZelTubeRep::Drawing : RepDrawing {
public:
    Drawing(ZelTubeRep& rep, ZelRender& render) : RepDrawing(render), m_rep(rep) {}
    void DrawWhole();
    void DrawAlong(const ZelRepPath& path);
    int ChooseLevel() const;

private:
    bool IsLine(int level) const { return level == m_rep.GetLevelCount() - 1; }

    ZelGraphicAttributeSet OwnLook(ZelGeometryKind kind) const;
    void DrawLines(const std::vector<float>& points, int first, int count, int lineType,
                   const ZelMathVectorf& outward = {});
    void DrawEndRings(bool hiddenToo);
    void DrawOutline();
    void DrawFinest(); // without faces: its triangles

    ZelTubeRep& m_rep;
    ZelGraphicAttributeSet m_look; // of edges
};

ZelGraphicAttributeSet ZelTubeRep::Drawing::OwnLook(ZelGeometryKind kind) const
{
    ZelGraphicAttributeSet look = m_rep.GetGraphicAttributes();
    look.SetGeometryKind(kind);
    return look;
}

int ZelTubeRep::Drawing::ChooseLevel() const
{
    const int count = m_rep.GetLevelCount();
    return std::clamp(m_render.Get3DLODNumber(m_rep.GetBoundingElement(), count, m_rep.GetSags()), 0, count - 1);
}

void ZelTubeRep::Drawing::DrawLines(const std::vector<float>& points, int first, int count, int lineType,
                                    const ZelMathVectorf& outward)
{
    ZelPrimitivePtr<Zel3DLineGP> line(new Zel3DLineGP(points.data() + 3 * first, count, 1, lineType));
    line->SetOutward(MakeOutward(outward));
    line->Draw(m_render);
    ZelCullingRender::Dispose(m_render, line.release());
}

void ZelTubeRep::Drawing::DrawEndRings(bool hiddenToo)
{
    const int level = ChooseLevel();
    const EndRings rings = IsLine(level) ? EndRings() : m_rep.GetEndRings(level);
    const int size = int(rings.points.size() / 6);
    if (size == 0 || !m_render.IsDrawable(m_look)) return;
    const auto draw = [&] {
        for (const int end : {0, 1}) DrawLines(rings.points, end * size, size, ZelLineClosed, rings.outwards[end]);
    };
    draw();
    if (!hiddenToo) return;
    DrawAsHidden([&] {
        m_render.SetCurrentAttribute(GetDotted(m_look));
        draw();
    });
}

void ZelTubeRep::Drawing::DrawFinest()
{
    const ViewModeScope scope(m_render);
    m_render.SetViewModeWord(m_render.GetViewModeWord() & ~unsigned(ZelViewFaces));
    m_rep.GetLevel(0)->Draw(m_render);
}

void ZelTubeRep::Drawing::DrawWhole()
{
    // Edges in black, or in the rep's own colour where there are no faces to tell them from.
    if (Shows(ZelViewEdges | ZelViewOutlines)) {
        m_look.SetColor(ZelColorBlack);
        m_look.SetThickness(2);
        m_look.SetGeometryKind(ZelKindEdge);
    }
    if (Shows(ZelViewAnyHiddenLine) || !Shows(ZelViewFaces)) m_look = OwnLook(ZelKindEdge);

    const bool hiddenToo = Shows(ZelViewHiddenEdges);
    if (Shows(ZelViewEdges)) DrawEndRings(hiddenToo);
    if (Shows(ZelViewOutlines) && m_render.IsDrawable(m_look)) DrawFinest();
    if (Shows(ZelViewHiddenLineRemoval | ZelViewOutlines) && m_render.IsDrawable(m_look)) m_render.AddInstance(&m_rep);
    if (Shows(ZelViewOutlines) && hiddenToo)
        DrawAsHidden([&] {
            m_render.SetCurrentAttribute(GetDotted(m_look));
            m_render.AddInstance(&m_rep);
        });

    if (!Shows(ZelViewFaces)) return;
    const ViewModeScope scope(m_render);
    m_render.SetViewModeWord(m_render.GetViewModeWord() & ~unsigned(ZelViewOutlines));
    const int level = ChooseLevel();
    if (m_render.IsDrawable(OwnLook(IsLine(level) ? ZelKindEdge : ZelKindVolume)))
        m_rep.GetLevel(level)->Draw(m_render);
}

void ZelTubeRep::DrawShading(ZelRender& render, int inside)
{
    float scale = 1;
    render.GetToleranceScale(scale);
    if (!HasAllLevels() || !IsDrawnAtAll(scale) || !OkToDraw(render, inside)) return;

    Drawing drawing(*this, render);
    if (ZelRepRender::GetBoxRender(&render) && !inside && !GetLevel(drawing.ChooseLevel())->DetailCulling(&render))
        return;
    const VolatileGPScope scope;
    drawing.DrawWhole();
}

// --- Drawing along a path ---

void ZelTubeRep::Drawing::DrawOutline()
{
    auto* viewpoint = static_cast<Zel3DViewpoint*>(m_render.Get3DViewpoint());
    if (!viewpoint) return;
    constexpr bool alsoRings = false; // they come on their own
    const auto outline = m_rep.GetOutlineBuilder()->ComputeOutlines(ZelOutlineBuilder::Eye(*viewpoint), alsoRings);
    if (outline.GetCount() > 0 && m_render.IsDrawable(m_look))
        DrawLines(outline.points, 0, 2 * outline.GetCount(), ZelLineSegments);
}

void ZelTubeRep::Drawing::DrawAlong(const ZelRepPath& path)
{
    const bool furtive = path.GetFurtive() != 0, isFilled = FillsHighlights();
    const ZelVizElementType lines = furtive ? ZelVizElementType::FurtiveLineic : ZelVizElementType::LineicElements;
    m_look = OwnLook(ZelKindEdge);
    if (Shows(ZelViewEdges | ZelViewOutlines)) {
        m_look.SetColor(ZelColorBlack);
        m_look.SetThickness(2);
    }
    if (Shows(ZelViewAnyHiddenLine) || !Shows(ZelViewFaces)) m_look = m_rep.GetGraphicAttributes();
    const bool hiddenToo = Shows(ZelViewHiddenEdges) && !furtive;

    Enter(lines);
    if (Shows(ZelViewEdges) || furtive || !isFilled) {
        if (!Shows(ZelViewOutlines)) DrawOutline();
        DrawEndRings(hiddenToo);
    }
    Enter(lines);
    if (Shows(ZelViewOutlines) && m_render.IsDrawable(m_look)) {
        DrawFinest();
        m_render.AddInstance(&m_rep);
    }
    if (Shows(ZelViewOutlines) && hiddenToo) {
        Enter(ZelVizElementType::RepEdges);
        const bool isDrawable = m_render.IsDrawable(GetDotted(m_look));
        Leave(ZelVizElementType::RepEdges);
        if (isDrawable) m_render.AddInstance(&m_rep);
    }

    if (isFilled && !Shows(ZelViewHiddenLineRemoval) && !furtive) {
        const ViewModeScope scope(m_render);
        m_render.SetViewModeWord((m_render.GetViewModeWord() & ~unsigned(ZelViewOutlines)) | ZelViewFaces);
        const int level = ChooseLevel();
        if (!IsLine(level)) Enter(ZelVizElementType::OpenFaces); // before the rep itself
        if (IsLine(level) ? m_render.IsDrawable(OwnLook(ZelKindEdge))
                          : m_render.IsDrawable(m_rep.GetGraphicAttributes(), m_rep.GetGraphicMaterial()))
            m_rep.GetLevel(level)->Draw(m_render);
    }
    Enter(ZelVizElementType::NoList);
}

void ZelTubeRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    float scale = 1;
    render.GetToleranceScale(scale);
    if (!HasAllLevels() || !IsDrawnAtAll(scale) || !IsVisitedBy(render)) return;
    if (render.IsPicking()) return Draw(render, inside); // it has no elements
    void* cookie = nullptr;
    if (render.DrawRepresentation(*this, inside, cookie)) Drawing(*this, render).DrawAlong(path);
    render.EndDrawRepresentation(*this, cookie);
}
