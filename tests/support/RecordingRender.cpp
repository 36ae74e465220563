#include "tests/support/RecordingRender.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DLightSourceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"

#include <cstdio>
#include <utility>

namespace {
std::string Describe(const ZelGraphicAttributeSet& set)
{
    char text[64];
    const int color = set.GetColor();
    const int length = color == 255 ? std::snprintf(text, sizeof text, "[#%08x", set.rgba)
                                    : std::snprintf(text, sizeof text, "[%d", color);
    std::snprintf(text + length, sizeof text - size_t(length), " %d %d %d]", set.GetLineType(), set.GetThickness(),
                  set.GetGeometryKind());
    return text;
}

std::string Hexadecimal(int value)
{
    char text[16];
    std::snprintf(text, sizeof text, "0x%x", unsigned(value));
    return text;
}
}

RecordingRender::RecordingRender(const ZelSupport& support, unsigned int topics, unsigned int viewMode)
    : ZelRender(support), m_shared(std::make_shared<Shared>()), m_topics(topics)
{
    m_viewMode = viewMode;
    m_shared->shownAttributes = {0, 0};
}

RecordingRender::RecordingRender(const RecordingRender& parent) = default;

// --- The record ---

std::string RecordingRender::Take()
{
    m_shared->shownAttributes = {0, 0};
    return std::exchange(m_shared->record, {});
}

void RecordingRender::Note(const std::string& word)
{
    std::string& record = m_shared->record;
    if (!record.empty()) record += ' ';
    record += word;
}

std::string RecordingRender::GetName(const void* object, const char* className) const
{
    const auto found = m_shared->names.find(object);
    return found != m_shared->names.end() ? found->second : className;
}

void RecordingRender::NotePrimitive(const ZelGraphicPrimitive& primitive, const char* how)
{
    NoteWithAttributes(how + GetName(&primitive, primitive.IsA()));
}

void RecordingRender::NoteWithAttributes(const std::string& word)
{
    std::string attributes;
    if (Has(Attributes) && m_shared->shownAttributes != m_currentAttribute) {
        m_shared->shownAttributes = m_currentAttribute;
        attributes = Describe(m_currentAttribute);
    }
    Note(attributes + word);
}

// --- The walk ---

ZelRender* RecordingRender::Descend()
{
    if (Has(Matrices)) Note("matrix(");
    return m_shared->answers.hasMatrices ? new RecordingRender(*this) : nullptr;
}
ZelRender* RecordingRender::PushMatrix(Zel4x4Matrix&) { return Descend(); }
ZelRender* RecordingRender::PushMatrix(Zel3x3Matrix&) { return Descend(); }
void RecordingRender::PopMatrix(ZelRender* child)
{
    if (Has(Matrices)) Note(")");
    delete child;
}

int RecordingRender::DrawRepresentation(ZelRep& rep, int, void*&)
{
    const auto& accepts = m_shared->answers.acceptsRep;
    const bool accepted = !accepts || accepts(rep);
    if (Has(Reps)) Note(GetName(&rep, rep.IsA()) + (accepted ? "{" : "!{"));
    return accepted;
}
int RecordingRender::EndDrawRepresentation(ZelRep&, void*&)
{
    if (Has(Reps)) Note("}");
    return 1;
}
void RecordingRender::AddInstance(ZelRep*)
{
    if (Has(Lists)) Note("instance");
}

// --- Culling questions ---

bool RecordingRender::Accept(const ZelGraphicAttributeSet& set, bool visible)
{
    const auto& accepts = m_shared->answers.acceptsAttributes;
    if (!visible || (accepts && !accepts(set))) return false;
    SetCurrentAttribute(set);
    return true;
}

int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox&, const ZelRep&)
{
    return Accept(set);
}
int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox&, int) { return Accept(set); }
int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element)
{
    const auto& sees = m_shared->answers.seesSphere;
    const Zel3DBoundingSphere sphere(ZelMathPointf(center[0], center[1], center[2]), radius, 0);
    return Accept(set, IsDrawable(element) && (!sees || sees(sphere)));
}
int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep&,
                                ZelGraphicMaterial*)
{
    const auto& sees = m_shared->answers.seesSphere;
    return Accept(set, !sees || sees(sphere));
}
int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set, int element, int)
{
    return Accept(set, IsDrawable(element));
}
int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set, const list<int>&, int) { return Accept(set); }
int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set, int element)
{
    return Accept(set, IsDrawable(element));
}
int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set, const list<int>&) { return Accept(set); }
int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep&, ZelGraphicMaterial*)
{
    return Accept(set);
}
int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set, ZelGraphicMaterial*) { return Accept(set); }
int RecordingRender::IsDrawable(const ZelGraphicAttributeSet& set) { return Accept(set); }
int RecordingRender::IsDrawable(int element)
{
    const auto& accepts = m_shared->answers.acceptsElement;
    return !accepts || accepts(element);
}
int RecordingRender::IsDrawable(const list<int>&) { return 1; }

// --- State of the walk ---

void RecordingRender::InheritAttributes(ZelGraphicAttributeSet* set, int mode)
{
    if (Has(Brackets) && mode) Note("inherit:" + Hexadecimal(mode));
    ZelRender::InheritAttributes(set, mode);
}
void RecordingRender::InheritElementType(int type, int mode)
{
    if (Has(Lists)) Note((mode ? "list" : "-list") + std::to_string(type));
}
void RecordingRender::SetPolygonMode(int mode)
{
    if (Has(Lists)) Note("polygons" + std::to_string(mode));
}
void RecordingRender::SetInside(int inside)
{
    if (Has(Inside)) Note("inside" + std::to_string(inside));
}

// --- Primitives ---

void RecordingRender::Draw3DMarker(Zel3DMarkerGP& marker) { NotePrimitive(marker); }
void RecordingRender::Draw3DLine(Zel3DLineGP& line) { NotePrimitive(line); }
void RecordingRender::Draw3DIndexedLine(Zel3DIndexedLineGP& line) { NotePrimitive(line); }
void RecordingRender::Draw3DBufferedIndexedLine(Zel3DIndexedLineGPVBO& line) { NotePrimitive(line, "buffered:"); }
void RecordingRender::Draw3DEdge(Zel3DEdgeGP& edge) { NotePrimitive(edge); }
void RecordingRender::DrawLightSource(Zel3DLightSourceGP& light) { NotePrimitive(light); }
void RecordingRender::DrawSurface(Zel3DBoundingGP& surface) { NotePrimitive(surface); }
void RecordingRender::Draw3DBufferedFace(Zel3DFaceGP& face, int reload)
{
    NotePrimitive(face, reload ? "reloaded:" : "buffered:");
}
void RecordingRender::DrawDynamicGP(ZelDynamicGP& primitive) { NotePrimitive(primitive); }

void RecordingRender::DrawZelViz3DFace(ZelViz3DFace* face) { NoteWithAttributes(GetName(face, face->VizIsA())); }
void RecordingRender::DrawZelViz3DEdge(ZelViz3DEdge* edge) { NoteWithAttributes(GetName(edge, edge->VizIsA())); }
void RecordingRender::DrawZelViz3DMarker(ZelViz3DMarker* marker)
{
    NoteWithAttributes(GetName(marker, marker->VizIsA()));
}
void RecordingRender::DrawPrimitiveSet(ZelVizPrimitiveSet* set)
{
    NoteWithAttributes("set(");
    ZelRender::DrawPrimitiveSet(set);
    Note(")");
}
