// Viewpoints, element lists and the state in which elements are drawn.
#include "plugins/opengl/ZelOpenGLDrawRender.h"

#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelColorMap.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/effects/ZelVisGlowing.h"
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/environment/ZelVisInfinitePlane.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/primitives/Zel3DLightSourceGP.h"
#include "kernel/render/ZelClippingPlaneRecord.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/settings/ZelLinetypes.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelShortMemory.h"
#include "plugins/opengl/OpenGLCanvas.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"
#include "plugins/opengl/ZelOpenGLSymbols.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <span>
#include <utility>

using namespace zel;

using namespace ZelVizElementTypes;

namespace {
uint32_t ToByte(float channel) { return uint32_t(std::clamp(channel, 0.f, 1.f) * 255 + 0.5f); }
uint32_t ToBytes(float r, float g, float b, float a)
{
    return ToByte(r) | ToByte(g) << 8 | ToByte(b) << 16 | ToByte(a) << 24;
}

template<class Number> void Transform(const OpenGLMatrix& matrix, const Number* from, double w, float* to)
{
    for (int r = 0; r < 3; ++r)
        to[r] =
            float(matrix.m[r] * from[0] + matrix.m[4 + r] * from[1] + matrix.m[8 + r] * from[2] + matrix.m[12 + r] * w);
}

void Normalize(float* vector)
{
    const float length = std::hypot(vector[0], vector[1], vector[2]);
    for (int i = 0; length > 0 && i < 3; ++i) vector[i] /= length;
}

void BeginLogicalOperation(int operation)
{
    if (operation < GL_CLEAR || operation > GL_SET) return;
    glLogicOp(GLenum(operation));
    glEnable(GL_COLOR_LOGIC_OP);
}

void EndLogicalOperation(ZelOpenGLStateMachine& states)
{
    if (!glIsEnabled(GL_COLOR_LOGIC_OP)) return;
    glDisable(GL_COLOR_LOGIC_OP);
    states.PushAttrib(ZelVisuStateMachine::AllGroups); // the picture stays opaque
    states.ColorMask(0, 0, 0, 1);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    states.PopAttrib();
}

// In a plane of the scene, what has a higher priority lies over the rest, and letters between it and what has the same
// one. Priorities that nothing has take no room, or the highest would shine through walls.
constexpr int usualPriority = ZelGraphicAttributeSet().GetPriority();
int FindLevel(int priority, unsigned priorities) // a bit for each that there is
{
    return 2 * std::popcount(priorities & ((2u << priority) - (2u << usualPriority)));
}

// The plane through a point of the matrix's frame, as the eye sees it. Normals take the cofactors.
void TransformPlane(const OpenGLMatrix& matrix, const float* point, const float* normal, float (&plane)[4])
{
    const double* const x = matrix.m;
    const double* const y = matrix.m + 4;
    const double* const z = matrix.m + 8;
    const auto cross = [](const double* a, const double* b, int i) {
        return a[(i + 1) % 3] * b[(i + 2) % 3] - a[(i + 2) % 3] * b[(i + 1) % 3];
    };
    for (int i = 0; i < 3; ++i)
        plane[i] = float((cross(y, z, i) * normal[0] + cross(z, x, i) * normal[1] + cross(x, y, i) * normal[2]) *
                         (matrix.GetDeterminant() < 0 ? -1 : 1));
    Normalize(plane);
    float place[3];
    Transform(matrix, point, 1, place);
    plane[3] = -(plane[0] * place[0] + plane[1] * place[1] + plane[2] * place[2]);
}
}

ZelOpenGLDrawRender::ZelOpenGLDrawRender(ZelSupport& support, ZelOpenGLContext& context)
    : ZelDrawRender(support), m_context(context), m_drawing(context.GetDrawing()), m_states(context.GetStates()),
      m_outerPushes(m_states.GetPushCount()), m_wasClamped(glIsEnabled(GL_DEPTH_CLAMP))
{
    m_states.UseFrameDepths(true);
    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    m_support->SetContext(); // for callers that draw without it
    m_gpuStorageManager = context.GetGPUStorageManager();
    m_frame = m_gpuStorageManager->GetFrame();
    m_texturesStorageManager = context.GetTexturesStorageManager();
}

ZelOpenGLDrawRender::~ZelOpenGLDrawRender()
{
    ZelFailWhenMemoryIsShort(false, [this] { return m_drawing.Flush(), true; }); // the pass hears of it
    ZelFailWhenMemoryIsShort(false, [this] { return LeaveContext(), true; });
    m_support->UnsetContext();
}

// As it was found, also when the drawing was broken off for want of memory.
void ZelOpenGLDrawRender::LeaveContext()
{
    for (const Scissor& scissor : m_scissors) m_states.ReleaseStencilMaskBit(scissor.bit);
    m_states.PopBackTo(m_outerPushes);
    m_states.AddPolygonOffset(0);
    if (m_picture) m_context.GetCanvas().Use(*m_picture);
    glDisable(GL_SCISSOR_TEST);
    if (!m_wasClamped) glDisable(GL_DEPTH_CLAMP);
    glDisable(GL_COLOR_LOGIC_OP);
    if (m_outerPushes == 0) m_states.UseFrameDepths(false);
}

// --- Viewpoints ---

void ZelOpenGLDrawRender::BeginDrawLeft(ZelViewpoint& viewpoint, int, float value)
{
    BeginDrawEye(viewpoint, LeftEye, value);
}

void ZelOpenGLDrawRender::BeginDrawRight(ZelViewpoint& viewpoint, int, float value)
{
    BeginDrawEye(viewpoint, RightEye, value);
}

void ZelOpenGLDrawRender::BeginDrawEye(ZelViewpoint& viewpoint, Eye eye, float distance)
{
    if (!viewpoint.Is3D()) return BeginDraw(viewpoint);
    struct Scope {
        Zel3DViewpoint& viewpoint;
        View3D middle = viewpoint.GetView();
        ~Scope() { viewpoint.PutBack(middle); }
    } scope{static_cast<Zel3DViewpoint&>(viewpoint)};
    const Screen window{m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect, {}};
    scope.viewpoint.PutBack(GetViewOfEye(scope.viewpoint, eye, distance, window));
    BeginDraw(viewpoint); // what is drawn sees the copy that this makes
}

void ZelOpenGLDrawRender::BeginDraw(ZelViewpoint& viewpoint)
{
    ZelDrawRender::BeginDraw(viewpoint);
    if (!m_viewpoint) return;

    m_layer = GetLayer(viewpoint);
    if (&viewpoint == m_firstMainViewpoint)
        m_mainView = 0;
    else if (m_3DViewpoint && m_3DViewpoint->IsMainViewpoint())
        ++m_mainView;
    RestoreSprites(viewpoint);
    BeginReflection();
    SetPolygonMode(0);
    OpenGLFrame& frame = m_drawing.ChangeFrame();
    const Screen own = SetViewport(frame);
    if (m_viewpoint->Is3D())
        SetView(frame);
    else
        SetView2D(frame, own);

    // The drawing before this one may have been broken off.
    m_drawing.SetSections(nullptr);
    m_drawing.SetMirror(false);
    m_drawing.SetPart(OpenGLSender::Part::All);
    m_drawing.SetDepthCopy(0);
    m_surfaces = m_leftLines = 0;
    frame.content = OpenGLFrame::Everything;
    std::ranges::fill(frame.shadowColor, 0.f);

    frame.lightCount = frame.planeCount = 0;
    if (m_support->IsDrawingRepPath() && IsInScene()) m_drawing.UseSceneLights(viewpoint.GetStretchRectangle());
    m_filterPlanes.clear();
    m_outerPlanes.clear();
    const float* const ambient = m_support->GetGlobalAmbientLight();
    for (int i = 0; i < 3; ++i) frame.globalAmbient[i] = m_support->GetAmbientActivation() ? ambient[i] : 0;

    ChooseDepths(viewpoint);
    m_hidesOnly = false;
    SetMaterialProperties(*m_defaultMaterial);
    m_drawing.SetTexture({});
    BeginAttributes();
    if (GetContent().isPicture) BeginLogicalOperation(m_support->GetLogicalOperation());
}

void ZelOpenGLDrawRender::EndDraw(ZelViewpoint& viewpoint)
{
    const bool isWhole = !m_isOverPicture && !m_support->IsDrawingRepPath();
    if (m_drawsScene && IsInScene() && isWhole && !m_context.GetCanvas().IsPixelBufferUsed())
        m_drawing.KeepScene(viewpoint.GetStretchRectangle(), m_depths);
    m_drawing.Flush();
    EndLogicalOperation(m_states);
    glDisable(GL_SCISSOR_TEST);
    KeepSprites(viewpoint);
    EndReflection();
    ZelDrawRender::EndDraw(viewpoint);
}

// Paths that are drawn over the picture meet no lights on their way: they take those of the picture.
bool ZelOpenGLDrawRender::IsInScene() const
{
    return GetContent().isPicture && m_3DViewpoint && m_3DViewpoint->IsMainViewpoint();
}

// What is drawn over a picture may reach beyond its depths, and change those of the viewpoint.
void ZelOpenGLDrawRender::ChooseDepths(const ZelViewpoint& viewpoint)
{
    const OpenGLDrawing::Depths kept = m_drawing.GetSceneDepths(viewpoint.GetStretchRectangle());
    m_isOverPicture = IsInScene() && (m_support->IsDrawingRepPath() || m_showsKeptPicture) && kept.scale != 0;
    float(&projection)[16] = m_drawing.ChangeFrame().projection;
    if (m_isOverPicture) {
        m_depths = kept;
        projection[10] = kept.scale;
        projection[14] = kept.offset;
        glEnable(GL_DEPTH_CLAMP);
    } else {
        m_depths = {projection[10], projection[14]};
        if (!m_wasClamped) glDisable(GL_DEPTH_CLAMP);
    }
    RankFaces(m_rank = 0);
    const list<ZelPooledDisplayList>& lists = viewpoint.GetFilledDisplayList();
    for (int i = 0; i < lists.Count(); ++i) m_depths.priorities |= lists[i]->GetPriorities();
    m_depths.drawings.highestLevel = float(FindLevel(15, m_depths.priorities) + 1);
    m_drawing.SetDrawings(m_depths.drawings);
}

// Below the usual priority, elements would sink into what the drawing lies on. Maps of shadows are exact.
int ZelOpenGLDrawRender::GetLevel(bool areLetters)
{
    const int priority = m_currentAttribute.GetPriority();
    if (!m_3DViewpoint || GetRenderMode() == ZelRenderDepth || priority < usualPriority) return 0;
    if (!m_states.GetDepthTest()) return 0; // nothing hides it
    const int level = FindLevel(priority, m_depths.priorities);
    if (level > 0 && !areLetters) AddDrawing(); // hundreds of names may face the viewer, and nothing lies on them
    return level + areLetters;
}

// In its plane, lines come before the surfaces. Elsewhere they would shine through walls.
void ZelOpenGLDrawRender::AddDrawing()
{
    OpenGLFrame::Drawings& drawings = m_depths.drawings;
    const auto count = size_t(drawings.count);
    if (count == drawings.Most) return;
    constexpr float origin[] = {0, 0, 0}, normal[] = {0, 0, 1};
    const OpenGLMatrix& matrix = m_drawing.GetMatrix();
    float plane[4];
    TransformPlane(matrix, origin, normal, plane);
    const int towardsEye = m_drawing.GetFrame().projection[11] != 0 ? 3 : 2;
    if (plane[towardsEye] < 0)
        for (float& part : plane) part = -part;
    const double distance = std::hypot(matrix.m[12], matrix.m[13], matrix.m[14]);
    const auto isSame = [&](const float(&known)[4]) {
        const float turn = std::hypot(known[0] - plane[0], known[1] - plane[1], known[2] - plane[2]);
        return turn < 1e-6f && std::abs(known[3] - plane[3]) <= 1e-6 * distance;
    };
    if (std::ranges::any_of(std::span(drawings.planes).first(count), isSame)) return;
    std::ranges::copy(plane, drawings.planes[count]);
    ++drawings.count;
    m_drawing.SetDrawings(drawings);
}

// Of faces in one place those of a higher rank are seen. They are apart by what rounding may change: as their corners
// lie on 256ths of a pixel, a small part of what lies between two, and in the programs some steps of the depth buffer.
// More would let steep parts sink into what they stand on.
void ZelOpenGLDrawRender::RankFaces(int rank)
{
    if (!m_3DViewpoint) rank = 0; // drawings have an order
    m_drawing.ChangeFrame().rank = float(rank);
    m_states.AddPolygonOffset(-0.02f * float(rank));
}

// The part of the window that the view is stretched to is a window of its own.
Screen ZelOpenGLDrawRender::SetViewport(OpenGLFrame& frame)
{
    const Screen own = m_viewpoint->GetScreen({m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect, {}});
    const int x = int(own.corner.x), y = int(m_height - own.corner.y - own.height);
    glViewport(x, y, int(own.width), int(own.height));
    frame.viewport[0] = own.width / m_pixelScale;
    frame.viewport[1] = own.height / m_pixelScale;
    frame.symbolScale = std::min(m_pixelScale, ZelOpenGLSymbols::LargestScale);
    if (own.isPart) {
        glScissor(x, y, int(own.width), int(own.height));
        glEnable(GL_SCISSOR_TEST);
    } else {
        glDisable(GL_SCISSOR_TEST);
    }
    // It lies over those before it, unless the picture has its depths already, as those of mirrors do.
    const bool hasSomeBelow = own.isPart || (m_layer <= 0 && !m_layers.empty() && m_layers.front().rank < 0);
    const bool hasDepths = m_showsKeptPicture || m_support->IsDrawingRepPath() || DrawsReflection();
    if (hasSomeBelow && m_drawsScene && m_viewpoint->Is3D() && !hasDepths) {
        m_states.DepthMask(true);
        glClear(GL_DEPTH_BUFFER_BIT);
    }
    return own;
}

void ZelOpenGLDrawRender::SetPixelScale(float scale)
{
    OpenGLFrame& frame = m_drawing.ChangeFrame();
    for (float& size : std::span(frame.viewport, 2)) size *= m_pixelScale / scale;
    frame.symbolScale = std::min(scale, ZelOpenGLSymbols::LargestScale);
    ZelDrawRender::SetPixelScale(scale);
}

void ZelOpenGLDrawRender::MoveToSample(OpenGLFrame& frame) const
{
    const double shift[] = {(1 - 2 * GetPixelOffsetX()) / m_pixelScale / frame.viewport[0],
                            (1 - 2 * GetPixelOffsetY()) / m_pixelScale / frame.viewport[1]};
    for (int r = 0; r < 2; ++r) {
        frame.shift[r] = float(shift[r]);
        for (int c = 0; c < 16; c += 4) frame.projection[c + r] += float(shift[r] * frame.projection[c + 3]);
    }
}

void ZelOpenGLDrawRender::SetView(OpenGLFrame& frame)
{
    const auto& viewpoint = static_cast<Zel3DViewpoint&>(*m_viewpoint);
    Zel4x4Matrix projection;
    projection.m[2][2] = 0; // stays where both clipping planes meet: there everything is too far to be seen
    viewpoint.ComputeProjectionMatrix(m_width, m_height, m_pixelAspect, projection);
    std::copy_n(projection.Data(), 16, frame.projection);
    // Depths run from 1 at the near plane to 0 at the far one.
    const bool isEmpty = projection.m[2][2] == 0;
    const double nearPlane = viewpoint.GetNearPlane(), farPlane = viewpoint.GetFarPlane();
    const double scale = (viewpoint.IsPerspective() ? nearPlane : 1) / (farPlane - nearPlane);
    frame.projection[10] = isEmpty ? 0 : float(scale);
    frame.projection[14] = isEmpty ? -1 : float(scale * farPlane);
    MoveToSample(frame);

    m_view = OpenGLMatrix::FromView(viewpoint.GetModelToEyeMatrix().Data(), viewpoint.GetOrigin().Data());
    m_drawing.SetMatrix(m_view);
    std::copy_n(viewpoint.GetEyeToModelMatrix().Data(), 16, frame.toScene);
    frame.viewport[2] = 0;
    if (GetRenderMode() == ZelRenderDepth) return glDepthRange(0, 1); // effects read the depths as they are
    constexpr double farthest = OpenGLPicture::Farthest, nearest = OpenGLPicture::Nearest;
    if (m_layer < 0) return glDepthRange(0, 0.01 * farthest);
    if (m_layer == 0) return glDepthRange(farthest, nearest);
    // Each view over the scene takes half of what is left.
    const double room = std::ldexp(1 - nearest, 1 - m_layer);
    glDepthRange(1 - room, 1 - room / 2);
}

// Where 3D views share the whole window, later ones cover those before them. The scene's, which elements are drawn into
// between frames, has most of the depths.
void ZelOpenGLDrawRender::FindLayers(const list<ZelViewpoint>& viewpoints)
{
    m_layers.clear();
    int scene = -1;
    for (int i = 0; i < viewpoints.Count(); ++i) {
        if (!viewpoints[i] || !viewpoints[i]->Is3D()) continue;
        const bool isMain = static_cast<const Zel3DViewpoint*>(viewpoints[i])->IsMainViewpoint();
        if (scene < 0 || isMain) scene = i;
        if (isMain) break;
    }
    int above = 0;
    for (int i = 0; i < viewpoints.Count(); ++i)
        if (i != scene && viewpoints[i] && viewpoints[i]->Is3D() && !viewpoints[i]->GetStretchRectangle().IsSet())
            m_layers.push_back({viewpoints[i], i < scene ? -1 : ++above});
}

int ZelOpenGLDrawRender::GetLayer(const ZelViewpoint& viewpoint) const
{
    const auto found = std::ranges::find(m_layers, &viewpoint, &Layer::viewpoint);
    return found == m_layers.end() ? 0 : found->rank;
}

// The eye's frame counts pixels from the lower left corner. The way back from them is what picking uses.
void ZelOpenGLDrawRender::SetView2D(OpenGLFrame& frame, const Screen& own)
{
    const auto& viewpoint = static_cast<Zel2DViewpoint&>(*m_viewpoint);
    const auto at = [&](float px, float py, double(&point)[2]) {
        float x = 0, y = 0;
        viewpoint.ComputeModelFromPixel(px, py, x, y, m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect);
        point[0] = x, point[1] = y;
    };
    double corner[2], right[2], up[2];
    at(own.corner.x, own.corner.y + own.height, corner);
    at(own.corner.x + own.width, own.corner.y + own.height, right);
    at(own.corner.x, own.corner.y, up);
    const double ux = (right[0] - corner[0]) / own.width, uy = (right[1] - corner[1]) / own.width;
    const double vx = (up[0] - corner[0]) / own.height, vy = (up[1] - corner[1]) / own.height;
    const double determinant = ux * vy - uy * vx;

    OpenGLMatrix toPixels;
    if (determinant != 0) {
        toPixels.m[0] = vy / determinant;
        toPixels.m[1] = -uy / determinant;
        toPixels.m[4] = -vx / determinant;
        toPixels.m[5] = ux / determinant;
        for (int r = 0; r < 2; ++r) toPixels.m[12 + r] = -(toPixels.m[r] * corner[0] + toPixels.m[4 + r] * corner[1]);
    }
    m_drawing.SetMatrix(m_view = toPixels);
    std::fill_n(frame.projection, 16, 0.f);
    frame.projection[0] = 2 / own.width;
    frame.projection[5] = 2 / own.height;
    frame.projection[10] = 5e-4f;
    frame.projection[14] = 0.5f;
    frame.projection[12] = frame.projection[13] = -1;
    frame.projection[15] = 1;
    MoveToSample(frame);
    // On the border of pixels, where drawings often have them, lines lose their corners.
    frame.viewport[2] = 0.26f / m_pixelScale;
}

// --- Element lists ---

struct ZelOpenGLDrawRender::ListState {
    unsigned depthFunction; // 0: no test
    bool writesDepth, writesColor, lit, blended;
    OpenGLDrawing::Order order;
};

void ZelOpenGLDrawRender::BeginDrawDL(ZelVizElementType type)
{
    using Order = OpenGLDrawing::Order;
    static constexpr ListState occluders{GL_LESS, true, false, false, false, Order::Any},
        faces{GL_LESS, true, true, true, false, Order::Any}, glass{GL_LESS, false, true, true, true, Order::FarFirst},
        lines{GL_LEQUAL, true, true, false, false, Order::AsGiven},
        hidden{GL_GREATER, false, true, false, false, Order::AsGiven},
        furtiveLines{GL_LEQUAL, false, true, false, true, Order::AsGiven},
        above{0, false, true, false, true, Order::AsGiven}, inDepth{GL_LEQUAL, true, true, false, true, Order::AsGiven};

    m_elementType = type;
    const ListState& state = [&]() -> const ListState& {
        switch (type) {
        case OccluderClosedFaces:
        case OccluderOpenFaces: return occluders;
        case LightSources:
        case ClosedFaces:
        case OpenFaces: return faces;
        case TransparentFaces: return glass;
        case LineicElements: return lines;
        case RepEdges: return hidden;
        case FurtiveLineic: return furtiveLines;
        default: return m_allElementsInZ ? inDepth : above;
        }
    }();
    m_hidesOnly = state.lit && ViewMode(ZelViewHiddenLineCulling);
    const bool isLit = state.lit && !m_hidesOnly && !m_lightingDisabled && GetRenderMode() != ZelRenderGroundShadow;
    const bool writesColor = state.writesColor && !m_hidesOnly;
    m_drawing.SetOrder(state.order);
    using Lines = OpenGLDrawing::Lines;
    const bool areInOrder = (type == LineicElements || type == RepEdges) && !m_isOverPicture;
    m_drawing.BeginLines(areInOrder ? Lines::InOrder : Lines::Above);
    m_states.SetDepthTest(state.depthFunction != 0);
    // What is drawn over its own picture lies at the depths that are there.
    const bool isThere = state.depthFunction == GL_LESS && m_support->IsDrawingRepPath();
    if (state.depthFunction) m_states.SetDepthFunc(isThere ? GL_LEQUAL : state.depthFunction);
    m_states.DepthMask(state.writesDepth);
    m_states.ColorMask(writesColor, writesColor, writesColor, writesColor);
    m_states.SetLighting(isLit);
    m_states.SetBlend(state.blended && !m_lightingDisabled); // unlit colours come out as they are
    if (state.blended) m_states.BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    m_states.SetPolygonOffsetFill(0);
    // Solids lie behind surfaces, and glass before both. Maps of shadows have room of their own.
    m_rank = type == ClosedFaces || type == OccluderClosedFaces ? -1 : type == TransparentFaces ? 1 : 0;
    if (GetRenderMode() == ZelRenderDepth) m_rank = 0;
    RankFaces(m_rank);
    UpdateClippingPlanes();
    ApplyColor();
}

// Of solids. Their faces are left out under the same conditions when they are recorded; but who has set the nearest
// depth by hand wants to look into them.
bool ZelOpenGLDrawRender::ShowsBacks() const
{
    const bool isOpened = m_3DViewpoint && m_3DViewpoint->GetClippingMode() % 2 != 0;
    return isOpened || m_support->GetTransparencyMode() || m_support->GetSeeThruMode() || m_lineDisplay ||
           m_backFaceCullingMode >= 2;
}

void ZelOpenGLDrawRender::DrawDLL(const list<ZelPooledDisplayList>& displayLists, ZelVizElementType type)
{
    UpdateClippingPlanes(); // for lists that are drawn without BeginDrawDL
    m_drawing.SetLit(m_states.GetCurrent(ZelStateLighting) != 0);
    m_hidesBacks = type == ClosedFaces && !m_drawsCuts && !ShowsBacks();
    m_drawing.SetOfSolids(type == ClosedFaces || type == OccluderClosedFaces);
    bool comparesLines = CompareLines(displayLists, type);
    const bool areFaces = (type == ClosedFaces || type == OpenFaces) && GetContent().isPicture && !m_drawsCuts;
    if (areFaces) m_drawing.SetPart(OpenGLSender::Part::Faces);
    ZelDrawRender::DrawDLL(displayLists, type);
    m_drawing.Flush();
    if (areFaces && m_drawing.HasLeftLines() && !m_hidesOnly) m_leftLines |= 1u << type; // lines don't hide others
    if (type == OpenFaces && m_leftLines) {
        DrawLinesAmongFaces(displayLists);
        comparesLines = true;
    }
    m_drawing.SetPart(OpenGLSender::Part::All);
    m_drawing.SetOfSolids(false);
    if (comparesLines) m_drawing.ChangeFrame().content = OpenGLFrame::Everything;
    m_drawing.SetLit(false);
    m_hidesBacks = false;
    SetBacks(SolidBacks::Hidden);
    if (!m_drawsCuts && !m_cuts.empty()) DrawCuts(displayLists);
}

// Some lines have the kind of faces, such as routes and frames of signs, and may lie on steep ones. They come after all
// faces, and edges are compared with the same surfaces: one that found such a line among them would take it for a
// narrow face, and cover it. What writes depths between both does so in the copy, too.
void ZelOpenGLDrawRender::DrawLinesAmongFaces(const list<ZelPooledDisplayList>& displayLists)
{
    m_drawing.SetPart(OpenGLSender::Part::Lines);
    if (!m_isOverPicture) m_drawing.BeginLines(OpenGLDrawing::Lines::AmongFaces);
    CompareWithSurfaces(OpenFaces);
    m_states.SetDepthFunc(GL_LEQUAL); // on steep faces they are drawn at the very depth that is there
    for (const ZelVizElementType faces : {ClosedFaces, OpenFaces})
        if (m_leftLines >> faces & 1) ZelDrawRender::DrawDLL(displayLists, faces);
    m_drawing.Flush();
    m_leftLines = 0;
    m_cuts.clear(); // of solids, whose surfaces are there
    m_drawing.SetDepthCopy(m_context.GetCanvas().GetDepthCopy().GetFrameBuffer());
}

// Whether a line or symbol is seen is decided at its middle: its sides may hang over or into what it lies on, and
// silhouettes run where surfaces are steepest. The surfaces are those from before any line of the scene; what is drawn
// over its picture finds these among them. False: GL's own test does.
bool ZelOpenGLDrawRender::CompareLines(const list<ZelPooledDisplayList>& displayLists, ZelVizElementType type)
{
    const bool isHidden = type == RepEdges;
    if (type != LineicElements && type != FurtiveLineic && !isHidden) return false;
    const auto hasAny = [&](int list) {
        for (int i = 0; i < displayLists.Count(); ++i)
            if (displayLists[i]->GetStamp(list)) return true;
        return false;
    };
    if (!hasAny(type) && !(type == LineicElements && hasAny(RepEdges))) return false;
    CompareWithSurfaces(type);
    return true;
}

void ZelOpenGLDrawRender::CompareWithSurfaces(ZelVizElementType type)
{
    const bool isHidden = type == RepEdges;
    if (!m_surfaces) m_surfaces = m_context.GetCanvas().CopyDepths();
    OpenGLFrame& frame = m_drawing.ChangeFrame();
    if (ViewMode(ZelViewOutlines | ZelViewHiddenLineRemoval))
        frame.content = isHidden ? OpenGLFrame::HiddenOutlines : OpenGLFrame::SeenOutlines;
    else
        frame.content = isHidden ? OpenGLFrame::HiddenLines : OpenGLFrame::SeenLines;
    frame.shift[2] = type == FurtiveLineic || m_isOverPicture ? 0 : 1;
    glGetFloatv(GL_VIEWPORT, frame.view);
    UseSurfaces(m_surfaces);
}

void ZelOpenGLDrawRender::UseSurfaces(GLuint depths)
{
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::SurfaceUnit);
    glBindTexture(GL_TEXTURE_RECTANGLE, depths);
    glBindSampler(OpenGLPrograms::SurfaceUnit, 0);
    glActiveTexture(GL_TEXTURE0);
}

void ZelOpenGLDrawRender::SetAllElementInZMode(int on)
{
    ZelDrawRender::SetAllElementInZMode(on);
    if (m_elementType == NoList || m_elementType <= RepEdges) return;
    m_states.SetDepthTest(on != 0);
    m_states.SetDepthFunc(GL_LEQUAL);
    m_states.DepthMask(on != 0);
}

// Those of the support are read again at each list: seeing through a plane changes them.
void ZelOpenGLDrawRender::UpdateClippingPlanes()
{
    OpenGLFrame& frame = m_drawing.ChangeFrame();
    frame.planeCount = 0;
    const auto add = [&](const float* point, const float* normal) {
        if (frame.planeCount < OpenGLFrame::MaxPlanes)
            TransformPlane(m_view, point, normal, frame.planes[frame.planeCount++]);
    };
    if (m_3DViewpoint && m_3DViewpoint->IsMainViewpoint() && m_clippingOn)
        for (int i = 0; i < m_clippingPlaneCount; ++i) add(m_clippingPoints + 3 * i, m_clippingNormals + 3 * i);

    double equations[ZelVisuStateMachine::ClippingPlaneCount][4];
    const int count = m_states.GetClippingPlanes(equations);
    for (int i = 0; i < count; ++i) {
        const double* const e = equations[i];
        const double square = e[0] * e[0] + e[1] * e[1] + e[2] * e[2];
        if (!(square > 0)) continue;
        float point[3], normal[3];
        for (int k = 0; k < 3; ++k) normal[k] = float(e[k]), point[k] = float(-e[3] * e[k] / square);
        add(point, normal);
    }
    // A reflected eye looks from behind the mirror: what stands there isn't seen.
    if (DrawsReflection()) {
        ZelMathPointf point;
        ZelMathVectorf normal;
        GetMirroring()->GetCurrentClippingPlane(point, normal);
        add(point.Data(), normal.Data());
        float(&plane)[4] = frame.planes[frame.planeCount - 1];
        if (plane[3] > 0)
            for (float& value : plane) value = -value;
    }
    m_ownPlanes = frame.planeCount;
    AddFilterPlanes();
}

void ZelOpenGLDrawRender::AddFilterPlanes()
{
    OpenGLFrame& frame = m_drawing.ChangeFrame();
    frame.planeCount = m_ownPlanes;
    for (const auto& plane : m_filterPlanes)
        if (frame.planeCount < OpenGLFrame::MaxPlanes) std::copy_n(plane.data(), 4, frame.planes[frame.planeCount++]);
    // Solids are open only to an eye that is cut away, too.
    const int towardsEye = frame.projection[11] != 0 ? 3 : 2;
    m_seesInside = std::any_of(frame.planes, frame.planes + frame.planeCount,
                               [=](const float(&plane)[4]) { return plane[towardsEye] < 0; });
    SetBacks(m_backs);
}

void ZelOpenGLDrawRender::SetBacks(SolidBacks backs)
{
    m_backs = backs;
    const bool isOpen = backs == SolidBacks::Shown || (backs == SolidBacks::BehindCuts && m_seesInside);
    m_drawing.SetClosed(m_hidesBacks && !isOpen);
}

void ZelOpenGLDrawRender::SetClippingMode(int on)
{
    m_clippingOn = on != 0;
    if (m_clippingPlaneCount > 0) UpdateClippingPlanes(); // glass isn't sorted across this
}

void ZelOpenGLDrawRender::DrawClippingPlanes(float* planes)
{
    const auto& record = *reinterpret_cast<const ZelClippingPlaneRecord*>(planes);
    m_outerPlanes.push_back(m_filterPlanes.size());
    for (int i = 0; i < std::clamp(int(record.count), 0, ZelClippingPlaneRecord::Capacity); ++i) {
        float plane[4];
        TransformPlane(m_drawing.GetMatrix(), record.points[i], record.normals[i], plane);
        m_filterPlanes.push_back(std::to_array(plane));
    }
    AddFilterPlanes();
}

void ZelOpenGLDrawRender::EndDrawClippingPlanes(float*)
{
    if (m_outerPlanes.empty()) return;
    m_filterPlanes.resize(m_outerPlanes.back());
    m_outerPlanes.pop_back();
    AddFilterPlanes();
}

// View-dependent primitives make what they draw anew each time.
void ZelOpenGLDrawRender::DrawDynamicGP(ZelDynamicGP& primitive)
{
    const bool outer = std::exchange(m_transient, true);
    ZelDrawRender::DrawDynamicGP(primitive);
    m_transient = outer;
}

void ZelOpenGLDrawRender::DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive)
{
    const bool outer = std::exchange(m_transient, true);
    ZelDrawRender::DrawZelVizDynamicPrimitive(primitive);
    m_transient = outer;
}

// --- Matrices ---

ZelRender* ZelOpenGLDrawRender::PushMatrix(Zel4x4Matrix& matrix)
{
    m_drawing.PushMatrix(OpenGLMatrix::From(matrix.Data()));
    return this;
}

ZelRender* ZelOpenGLDrawRender::PushMatrix(Zel3x3Matrix& matrix)
{
    m_drawing.PushMatrix(OpenGLMatrix::From(matrix.Data()));
    return this;
}

void ZelOpenGLDrawRender::PopMatrix(ZelRender*) { m_drawing.PopMatrix(); }

// --- State ---

uint32_t ZelOpenGLDrawRender::GetIndexedColor(int index) const
{
    float r = 0, g = 0, b = 0;
    if (m_colorMap) m_colorMap->GetColor(index, &r, &g, &b);
    return ToBytes(r, g, b, 1);
}

// The glass of solids and that of sheets stand in one list. Of solids, a cut asks for the side that a face lies on.
void ZelOpenGLDrawRender::ApplyAttributes()
{
    if (m_elementType == TransparentFaces) m_drawing.SetOfSolids(m_currentAttribute.GetGeometryKind() == ZelKindVolume);
    ZelDrawRender::ApplyAttributes();
}

void ZelOpenGLDrawRender::SetColor(float r, float g, float b, float a)
{
    m_ownColor[0] = r, m_ownColor[1] = g, m_ownColor[2] = b, m_ownColor[3] = a;
    ApplyColor();
}

bool ZelOpenGLDrawRender::IsMixed() const { return m_lightingDisabled || m_states.GetCurrent(ZelStateBlend); }

void ZelOpenGLDrawRender::ApplyColor()
{
    const float* const color = m_ownColor;
    m_drawing.ShowTexture(!IsLowlightWithoutTexture());
    // What stands among the transparent faces without being so itself, or by its texture, was made so from above.
    const bool opaque = m_elementType == TransparentFaces && color[3] >= 1 && !m_glass && !m_texels;
    // Alphas are kept where nobody asks for glass any more. A picture with holes in place of the colour hides them.
    const ZelGraphicAttributeSet* const forced = m_forced.Find(ZelInheritTransparency);
    const bool isHidden = m_replaces && !(forced ? *forced : m_currentAttribute).IsTransparent();
    m_drawing.SetColor(ToBytes(color[0], color[1], color[2], opaque ? 0.5f : IsMixed() && !isHidden ? color[3] : 1));
}

void ZelOpenGLDrawRender::SetMaterialProperties(ZelGraphicMaterial& material)
{
    const bool own = material.GetMaterialPropertiesActivation() != 0;
    const ZelGraphicMaterial& coefficients = own ? material : *m_defaultMaterial;
    OpenGLMaterial result{};
    const auto set = [&](float(&color)[3], ZelColorType type, ZelCoefficientType factor) {
        if (own)
            material.GetColor(type, color[0], color[1], color[2]);
        else
            std::fill_n(color, 3, 1.f);
        for (float& channel : color) channel *= coefficients.GetCoefficient(factor);
    };
    set(result.ambient, ZelColorAmbient, ZelCoefficientAmbient);
    set(result.diffuse, ZelColorDiffuse, ZelCoefficientDiffuse);
    set(result.specular, ZelColorSpecular, ZelCoefficientSpecular);
    if (DrawsGlow()) { // highlights, or what stands before the background
        const bool shines = GetRenderMode() == ZelRenderSceneGlow && GetInfiniteEnvironment()->GetGlowing();
        const float factor = shines ? GetInfiniteEnvironment()->GetGlowing()->GetData()._basicSpecularCoef : 0;
        std::fill_n(result.ambient, 3, 0.f);
        std::fill_n(result.diffuse, 3, 0.f);
        for (float& channel : result.specular) channel *= factor;
    }
    result.shininess = 128 * coefficients.GetCoefficient(ZelCoefficientShininess);
    result.alpha = 1 - material.GetCoefficient(ZelCoefficientTransparency);
    m_drawing.SetMaterial(result, own);
    m_glass = own && result.alpha < 1;
    ApplyColor();
}

void ZelOpenGLDrawRender::SetLineAttributes(const int& thickness, const int& lineType)
{
    constexpr unsigned short patternKind = 1; // others are symbols of a font, solid here
    unsigned short pattern = 0xFFFF, ratio = 1, kind = patternKind;
    ZelGetLinetype(lineType, &pattern, &ratio, &kind, m_displayContext.Get());
    const int pixels =
        m_displayContext ? m_displayContext->GetThicknessInPixel(thickness) : ZelGetPixelThickness(thickness, 0);
    m_drawing.SetLineStyle(int(float(pixels) * m_pixelScale + 0.5f), kind == patternKind ? pattern : uint16_t(0xFFFF),
                           ratio);
}

void ZelOpenGLDrawRender::SetPolygonMode(int mode) { m_drawing.SetWires(mode != 0 || m_support->DrawsWires()); }
void ZelOpenGLDrawRender::SetPolygonOffset(int units)
{
    RankFaces(units ? m_rank : 0); // who asks for none wants exact depths
}
void ZelOpenGLDrawRender::SetColorMask(int mask)
{
    const unsigned on = mask != 0 && !m_hidesOnly;
    m_states.ColorMask(on, on, on, on);
}
void ZelOpenGLDrawRender::SetAlphaTransparency(int on)
{
    m_states.SetBlend(on && !m_lightingDisabled);
    ApplyColor();
}

void ZelOpenGLDrawRender::DrawLightSource(Zel3DLightSourceGP& source)
{
    if (GetInfiniteEnvironment() && GetInfiniteEnvironment()->IsOverloadedLight(source)) return;
    OpenGLFrame& frame = m_drawing.ChangeFrame();
    if (frame.lightCount >= OpenGLFrame::MaxLights) return;
    const Zel3DLightSourceGP::Light& from = source.GetLight();
    OpenGLFrame::Light& light = frame.lights[frame.lightCount++];
    const OpenGLMatrix matrix = from.mode == ZelLightAtEye ? OpenGLMatrix() : m_drawing.GetMatrix();

    Transform(matrix, &from.direction.x, 0, light.direction);
    Normalize(light.direction);
    light.position[3] = from.type != ZelDirectionalLight;
    if (from.type == ZelDirectionalLight)
        std::copy_n(light.direction, 3, light.position); // points to the light
    else
        Transform(matrix, &from.position.x, 1, light.position);
    std::copy_n(from.ambient, 4, light.ambient);
    std::copy_n(from.diffuse, 4, light.diffuse);
    std::copy_n(from.specular, 4, light.specular);

    const auto cosine = [](float degrees) { return float(std::cos(degrees * std::numbers::pi / 180)); };
    const bool cone = from.type == ZelSpotLight && from.cutOff <= 90;
    light.cone[1] = cone ? cosine(from.cutOff) : -1;
    light.cone[0] = cone ? cosine(std::min(from.innerAngle, from.cutOff)) : -1;
    // In mirrors a light at the eye goes along to the reflected one, but its shadows are those of the real eye.
    light.cone[2] = from.mode == ZelLightAtEye && DrawsReflection() ? 0 : float(UseShadow(source));
    if (DrawsOneShadow() && light.cone[2] == 0) --frame.lightCount; // the others don't count
    std::copy_n(from.attenuation, 3, light.attenuation);
}
