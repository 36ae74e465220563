#include "kernel/hiddenlines/ZelHardHLRCullingRender.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/hiddenlines/ZelOutlineCullingRender.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/Zel3DMirrorGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/vertexbuffers/ZelVolatileGP.h"
#include "kernel/viewpoints/ZelViewpoint.h"

#include <algorithm>
#include <utility>

using namespace zel;

ZelHardHLRCullingRender::ZelHardHLRCullingRender(const ZelSupport& support, Callback callback, VizCallback vizCallback,
                                                 void* data, int record, const ZelGraphicAttributeSet* attributes,
                                                 unsigned int options)
    : ZelCullingRender(support), m_callback(std::move(callback)), m_vizCallback(std::move(vizCallback)), m_data(data),
      m_records(record != 0), m_lineLook(attributes ? *attributes : ZelGraphicAttributeSet()), m_options(options)
{
}

// --- The walk ---

void ZelHardHLRCullingRender::Draw(list<ZelViewpoint>& viewpoints, int, float)
{
    for (int i = 0; i < viewpoints.Count(); ++i) {
        m_showSpace = viewpoints[i]->IsShowSpace();
        BeginDraw(*viewpoints[i], 0);
        const list<ZelRep>* const reps = viewpoints[i]->GetRepList();
        for (int j = 0; reps && j < reps->Count(); ++j) {
            m_root = (*reps)[j];
            if (!m_root) continue;
            if (m_root->IsInvalid()) m_root->ComputeBoundingElement(m_showSpace);
            m_root->Draw(*this, 0);
        }
        EndDraw(*viewpoints[i]);
    }
}

// View modes that reps impose don't count here.
int ZelHardHLRCullingRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    m_rep = &rep;
    m_dominant =
        rep.IsAKindOf(ZelSurfacicRep::MetaObject()) ? static_cast<ZelSurfacicRep&>(rep).DominantAttribute() : nullptr;
    return ZelRepRender::DrawRepresentation(rep, inside, cookie);
}

int ZelHardHLRCullingRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    m_dominant = nullptr;
    return ZelRepRender::EndDrawRepresentation(rep, cookie);
}

void ZelHardHLRCullingRender::AddInstance(ZelRep* rep)
{
    if (rep != m_rep || !m_displayList || !ViewMode(ZelViewOutlines)) return;
    if (const std::shared_ptr<Zel3DLineGP> outline = ZelOutlineCullingRender::GetOutline(*rep, *this, true)) {
        m_displayList->Share(outline);
        Draw3DLine(*outline);
    }
}

// --- Colours ---

template<class Primitive> unsigned int ZelHardHLRCullingRender::GetColor(const IdentifyingCallback<Primitive>& callback,
                                                                         Primitive& primitive,
                                                                         ZelGraphicAttributeSet* attributes)
{
    Zel4x4Matrix matrix;
    GetCurrentMatrix(matrix);
    const bool isPlaced = !std::equal(matrix.Data(), matrix.Data() + 16, Zel4x4Matrix().Data());
    return callback(m_rep, &primitive, isPlaced ? &matrix : nullptr, m_data, attributes, &sVolatilGP, m_root);
}

template<class Action>
void ZelHardHLRCullingRender::InColor(unsigned int color, ZelGraphicAttributeSet look, Action record)
{
    if (!m_records || !m_displayList || color == NotRecorded) return;
    look.SetTrueColor(color);
    const ZelGraphicAttributeSet given = m_currentAttribute;
    SetCurrentAttribute(look);
    record();
    SetCurrentAttribute(given);
}

template<class Action> void ZelHardHLRCullingRender::DrawFace(ZelGraphicPrimitive& face, Action record)
{
    if (!ViewMode(ZelViewFaces)) return;
    ZelGraphicAttributeSet given = m_currentAttribute;
    InColor(GetColor(m_callback, face, &given), GetFaceLook(), record);
}

ZelGraphicAttributeSet ZelHardHLRCullingRender::GetFaceLook() const
{
    ZelGraphicAttributeSet look;
    look.SetGeometryKind(m_currentAttribute.GetGeometryKind());
    look.SetTransparentMode(m_currentAttribute.IsTransparent() && m_transparencyMode == 1);
    return look;
}

ZelGraphicAttributeSet ZelHardHLRCullingRender::GetLineLook(bool inDepth) const
{
    ZelGraphicAttributeSet look = m_lineLook;
    look.SetGeometryKind(inDepth ? ZelKindEdge : m_currentAttribute.GetGeometryKind());
    return look;
}

template<class Action>
void ZelHardHLRCullingRender::DrawLine(ZelGraphicPrimitive& line, unsigned int inDepth, Action record)
{
    ZelGraphicAttributeSet told = m_dominant ? *m_dominant : m_currentAttribute;
    InColor(GetColor(m_callback, line, &told), GetLineLook(m_options & inDepth), record);
}

template<class Action>
void ZelHardHLRCullingRender::DrawViz(ZelVizPrimitive* primitive, const ZelGraphicAttributeSet& look, Action record)
{
    if (!primitive) return;
    ZelGraphicAttributeSet told = m_dominant ? *m_dominant : m_currentAttribute;
    InColor(m_vizCallback ? GetColor(m_vizCallback, *primitive, &told) : Unidentified, look, record);
}

// --- Primitives ---

void ZelHardHLRCullingRender::Draw3DMirror(Zel3DMirrorGP& mirror) { Draw3DPlanarFace(mirror); }

void ZelHardHLRCullingRender::Draw3DMarker(Zel3DMarkerGP& marker)
{
    if (!(m_options & (MarkersInDepth | MarkersAbove))) return;
    ZelGraphicAttributeSet told = m_dominant ? *m_dominant : m_currentAttribute, look = m_lineLook;
    look.SetGeometryKind(m_options & MarkersAbove ? ZelKindNone : ZelKindEdge);
    InColor(GetColor<ZelGraphicPrimitive>(m_callback, marker, &told), look,
            [&] { ZelCullingRender::Draw3DMarker(marker); });
}
void ZelHardHLRCullingRender::Draw3DLine(Zel3DLineGP& line)
{
    DrawLine(line, LinesInDepth, [&] { ZelCullingRender::Draw3DLine(line); });
}
void ZelHardHLRCullingRender::Draw3DIndexedLine(Zel3DIndexedLineGP& line)
{
    DrawLine(line, LinesInDepth, [&] { ZelCullingRender::Draw3DIndexedLine(line); });
}
void ZelHardHLRCullingRender::Draw3DEdge(Zel3DEdgeGP& edge)
{
    DrawLine(edge, 0, [&] { ZelCullingRender::Draw3DEdge(edge); });
}
void ZelHardHLRCullingRender::RecordSurface(Zel3DBoundingGP& surface, const void* element, DisplayListOpcode opcode)
{
    DrawFace(surface, [&] { ZelCullingRender::RecordSurface(surface, element, opcode); });
}
void ZelHardHLRCullingRender::DrawZelViz3DFace(ZelViz3DFace* face)
{
    DrawViz(face, GetFaceLook(), [&] { ZelCullingRender::DrawZelViz3DFace(face); });
}
void ZelHardHLRCullingRender::DrawZelViz3DEdge(ZelViz3DEdge* edge)
{
    DrawViz(edge, GetLineLook(false), [&] { ZelCullingRender::DrawZelViz3DEdge(edge); });
}
void ZelHardHLRCullingRender::DrawZelViz3DLine(ZelViz3DLine* line)
{
    DrawViz(line, GetLineLook(false), [&] { ZelCullingRender::DrawZelViz3DLine(line); });
}

void ZelHardHLRCullingRender::DrawZelVizUV3DFace(ZelVizUV3DFace* face)
{
    DrawViz(face, GetFaceLook(), [&] { ZelCullingRender::DrawZelVizUV3DFace(face); });
}
void ZelHardHLRCullingRender::DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge)
{
    DrawViz(edge, GetLineLook(false), [&] { ZelCullingRender::DrawZelVizUV3DEdge(edge); });
}
void ZelHardHLRCullingRender::DrawZelVizUV3DLine(ZelVizUV3DLine* line)
{
    DrawViz(line, GetLineLook(false), [&] { ZelCullingRender::DrawZelVizUV3DLine(line); });
}

// One by one, so that each gets a colour.
void ZelHardHLRCullingRender::DrawPrimitiveSet(ZelVizPrimitiveSet* set)
{
    for (unsigned int i = 0; set && i < set->GetCount(); ++i)
        if (ZelVizPrimitive* const primitive = set->GetPrimitive(i)) primitive->Draw(*this);
}
