// The replay of recorded lists, and the colours that reach the driver.
#include "kernel/core/ZelColorMap.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverCapabilities.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DMirrorGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/render/DynamicPrimitives.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/supports/ZelClusterEngine.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelVizPrimitive.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"

#include <array>
#include <bit>
#include <cmath>
#include <utility>

using namespace zel;

using namespace ZelVizElementTypes;

// What the replay of one list keeps between its entries.
struct ZelDrawRender::Replay {
    int value = 0; // for the entry that follows
    int bufferedFace = -1;
    bool textured; // the lists of occluders have no textures
    ZelViewpoint* viewpoint = nullptr;
    ZelViewport* viewport = nullptr;
    ZelGraphicAttributeSet inherited;
    int order = 0, reference = 0;
};

// The layers of a drawing lie over one another, in whatever order their elements were recorded.
void ZelDrawRender::DrawDLL(const list<ZelPooledDisplayList>& displayLists, ZelVizElementType type)
{
    unsigned int layers = 0;
    for (int i = 0; i < displayLists.Count(); ++i) layers |= displayLists[i]->GetLayers(type);
    const auto draw = [&] {
        for (int i = 0; i < displayLists.Count(); ++i) DrawDL(*displayLists[i], type);
    };
    if (std::popcount(layers) < 2) return draw();
    for (m_layer = 0; layers >> m_layer; ++m_layer)
        if (layers >> m_layer & 1) draw();
    m_layer = AllLayers;
    m_isInOtherLayer = false;
}

// Nothing is left of what was drawn before.
void ZelDrawRender::BeginAttributes()
{
    m_currentAttribute = {};
    m_forced = {};
    m_furtive = 0;
    ApplyAttributes();
    ApplyLineAttributes(true);
}

namespace {
bool BeginsCut(DisplayListOpcode opcode)
{
    return opcode == DisplayListOpcode::BeginClippingPlanes || opcode == DisplayListOpcode::BeginClippingSections;
}
bool EndsCut(DisplayListOpcode opcode)
{
    return opcode == DisplayListOpcode::EndClippingPlanes || opcode == DisplayListOpcode::EndClippingSections;
}

// Where a cut ends that has nothing to draw; else -1.
int FindEndOfEmptyCut(const int* opcodes, int begin, int count)
{
    int depth = 0;
    for (int i = begin; i < count; ++i) {
        const auto opcode = DisplayListOpcode(opcodes[i]);
        if (opcode < DisplayListOpcode::Reserved47 || opcode == DisplayListOpcode::ClusterBlock) return -1;
        depth += BeginsCut(opcode) - EndsCut(opcode);
        if (depth == 0) return i;
    }
    return -1;
}
}

void ZelDrawRender::DrawDL(ZelDisplayList& displayList, ZelVizElementType type)
{
    if (!m_support) return;
    m_elementType = type;
    if (displayList.GetStamp(type) == 0) return;
    m_textTotal = displayList.GetTextTotal();
    // Each list is written as if it were the only one.
    BeginAttributes();
    m_vertexBuffer = nullptr;
    m_toleranceScale = 1;
    ActivateRefinement(0);
    SetQuality(0);
    SetBacks(SolidBacks::Hidden);
    m_isCut = m_isOnlyCounted = false;

    const bool interruptible = m_3DViewpoint && m_3DViewpoint->IsMainViewpoint() && m_support->IsInMotion();
    if (interruptible && type == LineicElements && m_support->ViewMode(ZelViewFaces) &&
        !m_support->ViewMode(ZelViewHiddenLineCulling))
        return; // while the view moves, lines on shaded parts are left out

    using Opcode = DisplayListOpcode;
    const int count = displayList.GetCount(type);
    const int* const opcodes = displayList.GetOpcodes(type);
    void** const values = const_cast<void**>(displayList.GetValues(type));
    const bool edgeRuns = GetDriverCapability(ZelDriverTakesEdgeRuns) > 0;
    const bool faceRuns = GetDriverCapability(ZelDriverTakesFaceRuns) > 0 && m_support->GetOcclusionMode() == 0;
    const auto isFace = [&](int i) {
        return opcodes[i] == int(Opcode::Draw3DFace) || opcodes[i] == int(Opcode::Draw3DPlanarFace);
    };
    const auto isEdge = [&](int i) { return opcodes[i] == int(Opcode::Draw3DEdge); };
    const auto endOfRun = [&](int i, auto belongs) {
        while (i < count && belongs(i)) ++i;
        return i;
    };

    Replay replay;
    replay.textured = type != OccluderClosedFaces && type != OccluderOpenFaces;
    // All lists hold every cut, and glass is sorted from one to the next.
    int endOfEmptyCut = -1;
    const auto isOfEmptyCut = [&](int i) {
        const bool begins = BeginsCut(Opcode(opcodes[i]));
        if (begins && i > endOfEmptyCut) endOfEmptyCut = FindEndOfEmptyCut(opcodes, i, count);
        return i <= endOfEmptyCut && (begins || EndsCut(Opcode(opcodes[i])));
    };
    for (int i = 0; i < count; ++i) {
        const auto opcode = Opcode(opcodes[i]);
        // Once the time is over nothing more is drawn, but every change of state is still taken back.
        const bool interrupted = interruptible && IsInterrupted();
        if (opcode < Opcode::Reserved47 &&
            (interrupted || m_isInOtherLayer || (m_drawsCuts ? !m_isCut : m_isOnlyCounted)))
            continue;
        if (opcode == Opcode::PushMatrix4x4 && !interrupted && m_layer == AllLayers && !m_drawsCuts && !m_isOnlyCounted)
            if (const int taken = FindPlacedFaces(opcodes + i, values + i, count - i, replay)) {
                DrawPlacedFaces(m_placedFaces);
                i += taken - 1;
                continue;
            }

        if (edgeRuns && isEdge(i) && i + 1 < count && isEdge(i + 1)) {
            const int end = endOfRun(i, isEdge);
            Draw3DEdges(reinterpret_cast<Zel3DEdgeGP**>(values + i), end - i, 0);
            i = end - 1;
        } else if (faceRuns && isFace(i) && i + 1 < count && isFace(i + 1)) {
            const int end = endOfRun(i, isFace);
            Draw3DFaces(reinterpret_cast<Zel3DFaceGP**>(values + i), end - i, const_cast<int*>(opcodes + i));
            i = end - 1;
        } else if (opcode == Opcode::DialogSection) {
            if (displayList.GetStamp(type) < 2) continue;
            if (m_dialogFilter && ZelDisplayList::ToInt(values[i])) return;
            if (!m_dialogFilter) SetAlphaTransparency(ZelDisplayList::ToInt(values[i]));
        } else if (isOfEmptyCut(i)) {
            continue;
        } else if (opcode == Opcode::BeginClippingPlanes) {
            m_clippingResume = IsClippingPlanesPass2Activated() ? i : -1;
            DrawClippingPlanes(static_cast<float*>(values[i]));
        } else if (opcode == Opcode::EndClippingPlanes) {
            if (m_clippingResume >= 0 && !interrupted) { // what the bracket holds is drawn once more
                DrawClippingPlanesPass2(static_cast<float*>(values[i]));
                i = m_clippingResume;
            } else {
                EndDrawClippingPlanes(static_cast<float*>(values[i]));
            }
            m_clippingResume = -1;
        } else {
            Apply(opcode, values[i], replay);
        }
    }
}

// Most of a large scene are faces, each under a matrix of its own. Answers how many entries those take that come first.
int ZelDrawRender::FindPlacedFaces(const int* opcodes, void* const* values, int count, Replay& replay)
{
    using Opcode = DisplayListOpcode;
    const auto is = [&](int i, Opcode opcode) { return opcodes[i] == int(opcode); };
    const auto word = [&](int i) { return uint32_t(ZelDisplayList::ToInt(values[i])); };
    constexpr size_t most = 256; // at once, and then it's asked again whether there is time left
    m_placedFaces.clear();
    int end = 0;
    ZelGraphicAttributeSet attributes = m_currentAttribute;
    while (end < count && is(end, Opcode::PushMatrix4x4) && m_placedFaces.size() < most) {
        // There are more entries until the matrix ends.
        const bool hasAttributes = is(end + 1, Opcode::AttributeValue) && is(end + 2, Opcode::SetCurrentAttribute);
        const int face = end + (hasAttributes ? 3 : 1);
        const bool isBuffered = is(face, Opcode::Draw3DBufferedFace),
                   isFollowed = is(face + 1, Opcode::BufferedFaceValue);
        if (!(isBuffered || is(face, Opcode::Draw3DFace)) || !is(face + 1 + isFollowed, Opcode::PopMatrix)) break;

        if (hasAttributes) attributes = {word(end + 2), 255};
        if (hasAttributes && attributes.GetColor() == ZelColorTrueColor) attributes.rgba = word(end + 1);
        m_placedFaces.push_back({static_cast<Zel4x4Matrix*>(values[end]), static_cast<Zel3DFaceGP*>(values[face]),
                                 attributes, isBuffered, replay.bufferedFace});
        if (isBuffered) replay.bufferedFace = -1;
        if (isFollowed) replay.bufferedFace = int(word(face + 1));
        end = face + 2 + isFollowed;
    }
    return end;
}

void ZelDrawRender::DrawPlacedFaces(std::span<const PlacedFace> faces)
{
    for (const PlacedFace& face : faces) {
        PushMatrix(*face.matrix);
        SetCurrentAttribute(face.attributes);
        if (face.isBuffered)
            Draw3DBufferedFace(*face.face, face.reload);
        else
            Draw3DFace(*face.face);
        PopMatrix(this);
    }
}

void ZelDrawRender::Apply(DisplayListOpcode opcode, void* value, Replay& replay)
{
    using Op = DisplayListOpcode;
    const auto number = [&] { return ZelDisplayList::ToInt(value); };
    const auto reload = [&] { return std::exchange(replay.bufferedFace, -1); };
    if (!replay.textured) {
        switch (opcode) {
#define ELEMENT(...)
#define FACE(operation, ...)                                                                                           \
    case Op::operation##1DTexture:                                                                                     \
    case Op::operation##2DTexture:                                                                                     \
        opcode = Op::operation;                                                                                        \
        break;
#define VIEWED ELEMENT
#define VIEWED_IN_3D ELEMENT
#include "kernel/render/ZelElementTable.inl"
        case Op::Draw3DBufferedFace1DTexture:
        case Op::Draw3DBufferedFace2DTexture: opcode = Op::Draw3DBufferedFace; break;
        case Op::Draw3DCylinder1DTexture:
        case Op::Draw3DCylinder2DTexture: opcode = Op::Draw3DCylinder; break;
        default: break;
        }
    }

    const auto updateLayer = [&] {
        m_isInOtherLayer = m_layer != AllLayers && ZelDisplayList::GetLayer(replay.order, replay.reference) != m_layer;
    };
    switch (opcode) {
#define ELEMENT(operation, argument, ...)                                                                              \
    case Op::operation:                                                                                                \
        operation(ZelDisplayList::ToElement<argument>(value));                                                         \
        break;
#define FACE(operation, argument)                                                                                      \
    ELEMENT(operation, argument)                                                                                       \
    ELEMENT(operation##1DTexture, argument)                                                                            \
    ELEMENT(operation##2DTexture, argument)
#define VIEWED(operation, argument, ...)                                                                               \
    case Op::operation:                                                                                                \
        operation(ZelDisplayList::ToElement<argument>(value), replay.viewpoint, replay.viewport);                      \
        break;
#define VIEWED_IN_3D(operation, argument, ...)                                                                         \
    case Op::operation:                                                                                                \
        operation(ZelDisplayList::ToElement<argument>(value), static_cast<Zel3DViewpoint*>(replay.viewpoint),          \
                  static_cast<Zel3DViewport*>(replay.viewport));                                                       \
        break;
#include "kernel/render/ZelElementTable.inl"

    case Op::Draw3DBufferedFace: Draw3DBufferedFace(ZelDisplayList::ToElement<Zel3DFaceGP&>(value), reload()); break;
    case Op::Draw3DBufferedFace1DTexture:
        Draw3DBufferedFace1DTexture(ZelDisplayList::ToElement<Zel3DFaceGP&>(value), reload());
        break;
    case Op::Draw3DBufferedFace2DTexture:
        Draw3DBufferedFace2DTexture(ZelDisplayList::ToElement<Zel3DFaceGP&>(value), reload());
        break;
    case Op::DrawSurface: DrawSurface(ZelDisplayList::ToElement<Zel3DBoundingGP&>(value)); break;
    case Op::Draw3DMirror:
    case Op::Draw3DMirror1DTexture:
    case Op::Draw3DMirror2DTexture:
        Draw3DMirror(ZelDisplayList::ToElement<Zel3DMirrorGP&>(value), unsigned(opcode) - unsigned(Op::Draw3DMirror));
        break;
    case Op::Draw3DCylinder: Draw3DCylinder(ZelDisplayList::ToElement<Zel3DCylinderGP&>(value), replay.value); break;
    case Op::Draw3DCylinder1DTexture:
        Draw3DCylinder1DTexture(ZelDisplayList::ToElement<Zel3DCylinderGP&>(value), replay.value);
        break;
    case Op::Draw3DCylinder2DTexture:
        Draw3DCylinder2DTexture(ZelDisplayList::ToElement<Zel3DCylinderGP&>(value), replay.value);
        break;
    case Op::DrawLightSource: DrawLightSource(ZelDisplayList::ToElement<Zel3DLightSourceGP&>(value)); break;
    case Op::Draw2DLine: Draw2DLine(ZelDisplayList::ToElement<Zel2DLineGP&>(value)); break;
    case Op::Draw2DArcCircle:
    case Op::Draw2DArcEllipse:
    case Op::Draw2DGeometricText:
        DrawDynamicGP(ZelDisplayList::ToElement<ZelDynamicGP&>(value), replay.viewpoint, replay.viewport);
        break;
    case Op::SetCurrentVertexBuffer: SetCurrentVertexBuffer(static_cast<ZelVizVertexBuffer*>(value)); break;

    case Op::PushMatrix4x4: PushMatrix(*static_cast<Zel4x4Matrix*>(value)); break;
    case Op::PushMatrix3x3: PushMatrix(*static_cast<Zel3x3Matrix*>(value)); break;
    case Op::PopMatrix: PopMatrix(this); break;
    case Op::Viewpoint: replay.viewpoint = static_cast<ZelViewpoint*>(value); break;
    case Op::Viewport: replay.viewport = static_cast<ZelViewport*>(value); break;

    case Op::AttributeValue: replay.value = number(); break;
    case Op::SetCurrentAttribute:
        if (m_drawsCuts) break;
        SetCurrentAttribute(number(), replay.value);
        replay.order = m_currentAttribute.GetPriority();
        updateLayer();
        break;
    case Op::Reference:
        replay.reference = number();
        updateLayer();
        break;
    case Op::InheritAttributeWord: replay.inherited.attributes = uint32_t(number()); break;
    case Op::InheritAttributes:
        replay.inherited.rgba = uint32_t(replay.value);
        InheritAttributes(&replay.inherited, number());
        break;
    case Op::SetCurrentMaterial:
        if (!m_materialLock) SetCurrentMaterial(static_cast<ZelGraphicMaterial*>(value));
        break;
    case Op::BufferedFaceValue: replay.bufferedFace = number(); break;
    case Op::ToleranceScale: m_toleranceScale = number() > 0 ? float(number()) : float(-number()) / 1e6f; break;

    case Op::ActivateRefinement: ActivateRefinement(unsigned(number())); break;
    case Op::SetQuality: SetQuality(ZelDisplayList::ToFloat(value)); break;
    case Op::SetPolygonMode: SetPolygonMode(number()); break;
    case Op::SetPolygonOffset: SetPolygonOffset(number()); break;
    case Op::SetClippingMode: SetClippingMode(number()); break;
    case Op::SetColorMask: SetColorMask(number()); break;
    case Op::SetAllElementInZMode: SetAllElementInZMode(number()); break;
    case Op::FurtiveMode:
        m_furtive = number();
        ApplyAttributes();
        break;
    case Op::SetBacks:
        SetBacks(SolidBacks(number()));
        m_isOnlyCounted = SolidBacks(number()) == SolidBacks::OnlyCounted;
        break;
    case Op::BeginSolid: {
        const auto* const solid = static_cast<const CutSolid*>(value);
        m_isCut = solid && BeginSolid(*solid);
        if (m_drawsCuts && m_isCut) SetCurrentAttribute(solid->look);
        break;
    }
    case Op::BeginClippingSections: DrawClippingSections(static_cast<l_ZelVisClippingSectionsFilter*>(value)); break;
    case Op::EndClippingSections: EndDrawClippingSections(static_cast<l_ZelVisClippingSectionsFilter*>(value)); break;
    case Op::DrawScissor: DrawScissor(static_cast<float*>(value), replay.inherited); break;
    case Op::EndDrawScissor: EndDrawScissor(); break;

    case Op::ClusterBlock:
    case Op::ClusterBoundingSphere:
    case Op::ClusterEndBoundingSphere:
        if (ZelClusterEngine* const cluster = ZelClusterEngine::GetClusterEngine()) {
            const auto* const sphere = static_cast<const float*>(value);
            if (opcode == Op::ClusterBoundingSphere)
                cluster->BeginBoundingSphereObject(sphere, sphere[3]);
            else if (opcode == Op::ClusterEndBoundingSphere)
                cluster->EndBoundingSphereObject();
            else
                number() ? cluster->EndBlock() : cluster->BeginBlock();
        }
        break;
    default: break;
    }
}

void ZelDrawRender::Draw3DFaces(Zel3DFaceGP** faces, int count, int* opcodes)
{
    for (int i = 0; i < count; ++i)
        if (opcodes[i] == int(DisplayListOpcode::Draw3DPlanarFace))
            Draw3DPlanarFace(static_cast<Zel3DPlanarFaceGP&>(*faces[i]));
        else
            Draw3DFace(*faces[i]);
}

// --- View-dependent primitives ---

std::unique_lock<ZelMutex> LockDynamicPrimitives()
{
    static constinit ZelMutex mutex;
    std::unique_lock lock(mutex, std::defer_lock);
    if (ZelVisualizationScheduler::GetInstance()->multiProcessingMode) lock.lock();
    return lock;
}

template<class Action> void ZelDrawRender::DrawByItself(Action draw)
{
    const auto lock = LockDynamicPrimitives();
    const ZelGraphicAttributeSet attributes = m_currentAttribute;
    draw();
    m_currentAttribute = attributes;
    ApplyAttributes();
    ApplyLineAttributes(true); // it may have set them directly
}

void ZelDrawRender::DrawDynamicGP(ZelDynamicGP& primitive)
{
    DrawByItself([&] { primitive.ImmediateDraw(*this, m_viewpoint.Get(), m_viewport.Get()); });
}

void ZelDrawRender::DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive)
{
    DrawByItself([&] { primitive.ImmediateDraw(*this, m_viewpoint.Get(), m_viewport.Get()); });
}

// Draws with the views of the place that a primitive was recorded at.
template<class Action> void ZelDrawRender::WithViews(ZelViewpoint* viewpoint, ZelViewport* viewport, Action draw)
{
    if (!viewpoint || !viewport) return;
    auto savedViewpoint = std::exchange(m_viewpoint, ZelRef<ZelViewpoint>::Share(viewpoint));
    auto savedViewport = std::exchange(m_viewport, ZelRef<ZelViewport>::Share(viewport));
    const float scaleFactor = m_scaleFactor, culling = m_cullingModelSize, sag = m_sagModelSize;
    SetCurrentViews();
    m_scaleFactor = viewpoint->GetScaleFactor(m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect);
    const float scale = m_scaleFactor * (m_2DViewpoint ? m_2DViewpoint->GetMatrix().scaling : 1);
    m_cullingModelSize = m_cullingPixelSize * scale;
    m_sagModelSize = m_sagPixelSize * scale;

    draw();

    m_viewpoint = std::move(savedViewpoint);
    m_viewport = std::move(savedViewport);
    m_scaleFactor = scaleFactor;
    m_cullingModelSize = culling;
    m_sagModelSize = sag;
    SetCurrentViews();
}

void ZelDrawRender::DrawDynamicGP(ZelDynamicGP& primitive, ZelViewpoint* viewpoint, ZelViewport* viewport)
{
    WithViews(viewpoint, viewport, [&] { DrawDynamicGP(primitive); });
}

void ZelDrawRender::DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive, ZelViewpoint* viewpoint,
                                               ZelViewport* viewport)
{
    WithViews(viewpoint, viewport, [&] { DrawZelVizDynamicPrimitive(primitive); });
}

// --- How elements look: always worked out anew from what they ask for and what is forced on them ---

ZelDrawRender::Color ZelDrawRender::GetColorOf(int colorIndex) const
{
    Color color{0, 0, 0};
    if (m_colorMap) m_colorMap->GetColor(colorIndex, &color.r, &color.g, &color.b);
    return color;
}

inline ZelDrawRender::Color ZelDrawRender::GetColorOf(const ZelGraphicAttributeSet& set, int shownColor) const
{
    if (shownColor != ZelColorTrueColor) return GetColorOf(shownColor);
    static constexpr auto shares = [] { // divisions take longer than all else here, and each part asks
        std::array<float, 256> table;
        for (int i = 0; i < 256; ++i) table[size_t(i)] = float(i) / 255;
        return table;
    }();
    return {shares[size_t(set.GetRed())], shares[size_t(set.GetGreen())], shares[size_t(set.GetBlue())],
            shares[size_t(set.GetAlpha())]};
}

ZelDrawRender::Color ZelDrawRender::ChooseForcedColor(const ZelGraphicAttributeSet& forced) const
{
    const ZelGraphicAttributeSet& asked = m_currentAttribute;
    Color color = GetColorOf(forced, forced.GetShownColor());
    if (m_forced.GetColorKind() == ZelInheritSeparateColor &&
        (m_elementType == LineicElements || m_elementType == Default)) {
        // Lines on shaded faces are black, whatever colour is forced on the faces.
        const bool onFaces =
            (m_viewMode & ZelViewDefault) == ZelViewDefault && !(m_viewMode & ZelViewHiddenLineCulling);
        return onFaces ? Color{0, 0, 0} : color;
    }
    if (asked.GetColor() == ZelColorEdgeHighlight) return GetColorOf(ZelColorEdgeHighlight); // stands out from it
    if (asked.GetColor() == ZelColorTrueColor) color.a = float(asked.GetAlpha()) / 255;
    return color;
}

ZelDrawRender::Color ZelDrawRender::ChooseColor() const
{
    const ZelGraphicAttributeSet& asked = m_currentAttribute;
    if (const ZelGraphicAttributeSet* const own = m_forced.Find(ZelInheritOwnColor))
        return GetColorOf(*own, own->GetShownColor());
    const ZelGraphicAttributeSet* const forced = m_forced.FindColor();
    if (!m_forced.Has(ZelInheritHighlight))
        return forced ? ChooseForcedColor(*forced) : GetColorOf(asked, asked.GetShownColor());
    if (!m_furtive)
        return GetColorOf(asked.GetColor() == ZelColorEdgeHighlight ? ZelColorEdgeHighlight : ZelColorHighlight);

    // Furtive elements stand out from whatever they lie on.
    const ZelGraphicAttributeSet& below = forced ? *forced : asked;
    const Color color = GetColorOf(below, below.GetColor()), highlight = GetColorOf(ZelColorHighlight);
    const auto mix = [](float a, float b) {
        const auto byte = [](float channel) { return unsigned(std::fmin(std::fmax(channel, 0.f), 1.f) * 255 + 0.5f); };
        return float(byte(a) ^ byte(b)) / 255;
    };
    return {mix(color.r, highlight.r), mix(color.g, highlight.g), mix(color.b, highlight.b)};
}

void ZelDrawRender::ApplyAttributes()
{
    Color color;
    m_lowlightWithoutTexture = 0;
    if (m_forced.IsEmpty()) { // as for most
        color = GetColorOf(m_currentAttribute, m_currentAttribute.GetShownColor());
    } else {
        // Materials and textures don't show while lowlight is forced.
        const ZelGraphicAttributeSet* const forced = m_forced.FindColor();
        m_lowlightWithoutTexture = ViewMode(ZelViewMaterials) && forced && forced->GetShownColor() == ZelColorLowlight;
        color = ChooseColor();
        if (const ZelGraphicAttributeSet* const transparency = m_forced.Find(ZelInheritTransparency))
            color.a = float(transparency->GetAlpha()) / 255;
    }
    m_color[0] = color.r, m_color[1] = color.g, m_color[2] = color.b, m_color[3] = color.a;
    SetColor(color.r, color.g, color.b, color.a);
    ApplyLineAttributes();
}

void ZelDrawRender::SetForeground(const int& colorIndex)
{
    ZelGraphicAttributeSet asked = m_currentAttribute;
    asked.SetColor(unsigned(colorIndex));
    SetCurrentAttribute(asked);
}

void ZelDrawRender::SetForegroundRGBA(int rgba)
{
    ZelGraphicAttributeSet asked = m_currentAttribute;
    asked.SetTrueColor(uint32_t(rgba));
    SetCurrentAttribute(asked);
}
