#include "kernel/drawing2d/Zel2DPerforatedPolygonRep.h"

#include "kernel/drawing2d/Points2D.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <utility>

namespace {
constexpr int ContoursSince = 1101860; // older streams have plain polygons
}

// --- The filled part ---

Zel2DPerforatedFillPolygonRep::Zel2DPerforatedFillPolygonRep(const int contourCount, const int* contourSizes,
                                                             const float* points)
{
    SetPrimitive(new Zel2DPerforatedPolygonGP(contourCount, contourSizes, points));
}

Zel2DPerforatedFillPolygonRep::~Zel2DPerforatedFillPolygonRep()
{
    Zel2DPerforatedFillPolygonRep::SetGraphicMaterial(nullptr);
}

void Zel2DPerforatedFillPolygonRep::SetGraphicMaterial(ZelGraphicMaterial* material)
{
    if (material == m_material) return;
    if (material) material->AddReference();
    ZelGraphicMaterial* old = std::exchange(m_material, material);
    if (!old) return;
    old->SubReference();
    old->Destroy();
}

// The rep around it has been tested already.
void Zel2DPerforatedFillPolygonRep::DrawShading(ZelRender& render, int /*inside*/)
{
    if (GetPrimitive() && IsInBox(render)) GetPrimitive()->Draw(render);
}

void Zel2DPerforatedFillPolygonRep::Stream(ZelStreamer& streamer)
{
    streamer.WriteBoolean(GetPrimitive() != nullptr);
    if (GetPrimitive()) GetPrimitive()->Stream(streamer, 0);
    streamer.WriteBoolean(m_material != nullptr);
    if (m_material) m_material->Stream(streamer, 0);
}

void Zel2DPerforatedFillPolygonRep::UnStream(ZelStreamer& streamer)
{
    if (streamer.ReadBoolean()) {
        SetPrimitive(streamer.GetVersion() >= ContoursSince ? new Zel2DPerforatedPolygonGP : new Zel2DPolygonGP);
        GetPrimitive()->UnStream(streamer);
    }
    if (streamer.ReadBoolean()) {
        SetGraphicMaterial(new ZelGraphicMaterial);
        m_material->UnStream(streamer);
    }
}

// --- The whole ---

Zel2DPerforatedPolygonRep::Zel2DPerforatedPolygonRep(const int contourCount, const int* contourSizes,
                                                     const float* points, const int mode)
{
    if (mode) SetFill(new Zel2DPerforatedFillPolygonRep(contourCount, contourSizes, points));
    if (!contourSizes || contourCount <= 0 || !points) return;
    if (mode != 1) {
        const float* first = points;
        for (int i = 0; i < contourCount; first += 2 * size_t(std::max(contourSizes[i++], 0)))
            m_outlines.emplace_back(contourSizes[i] > 0 ? new Zel2DPolygonGP(first, contourSizes[i], 0) : nullptr);
    }
    const Zel2DBoundingBox box = ZelGet2DBoxOf(points, contourSizes[0]); // the holes lie inside
    SetBoundingElement(box);
    if (m_fill) m_fill->SetBoundingElement(box);
}

Zel2DPerforatedPolygonRep::~Zel2DPerforatedPolygonRep() { SetFill(nullptr); }

void Zel2DPerforatedPolygonRep::SetFill(Zel2DPerforatedFillPolygonRep* fill)
{
    if (m_fill) {
        m_fill->RemoveParent(*this);
        m_fill->Destroy();
    }
    m_fill = fill;
    if (m_fill) m_fill->AddParent(*this);
}

void Zel2DPerforatedPolygonRep::SetGraphicMaterial(ZelGraphicMaterial* material)
{
    if (m_fill) m_fill->SetGraphicMaterial(material);
}

void Zel2DPerforatedPolygonRep::DrawOutlines(ZelRender& render)
{
    for (const auto& outline : m_outlines)
        if (outline) outline->Draw(render);
}

void Zel2DPerforatedPolygonRep::DrawShading(ZelRender& render, int inside)
{
    if (!IsDrawableIn(render)) return;
    if (m_fill) {
        render.PushReference();
        m_fill->Draw(render, inside);
        render.PopReference();
    }
    const auto isSeen = [&](const auto& outline) { return outline && outline->DetailCulling(&render); };
    if (!ZelRepRender::GetBoxRender(&render) || std::ranges::any_of(m_outlines, isSeen)) DrawOutlines(render);
}

void Zel2DPerforatedPolygonRep::DrawPath(ZelRender& render, int inside, ZelRepPath&)
{
    if (!IsVisitedBy(render) || !IsDrawableIn(render)) return;
    if (m_fill && m_outlines.empty())
        m_fill->DrawShading(render, inside);
    else
        DrawOutlines(render);
}

void Zel2DPerforatedPolygonRep::StreamPerforatedPolygon(ZelStreamer& streamer)
{
    streamer.WriteBoolean(m_fill != nullptr);
    if (m_fill) m_fill->Stream(streamer);
}

void Zel2DPerforatedPolygonRep::UnStreamPerforatedPolygon(ZelStreamer& streamer)
{
    if (!streamer.ReadBoolean()) return;
    SetFill(new Zel2DPerforatedFillPolygonRep);
    m_fill->UnStream(streamer);
}
