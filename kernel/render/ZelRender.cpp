#include "kernel/render/ZelRender.h"

#include "kernel/core/TessFlag.h"
#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DMarkerGP.h"
#include "kernel/drawing2d/Zel2DPolygonGP.h"
#include "kernel/drawing2d/Zel2DQuadStripGP.h"
#include "kernel/drawing2d/Zel2DRectangleGP.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/Zel3DMirrorGP.h"
#include "kernel/refinement/ZelRefinementEngine.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"

#include <algorithm>
#include <cmath>
#include <mutex>

using namespace zel;

// --- Life ---

RenderState::RenderState(const ZelSupport& support)
    : m_support(const_cast<ZelSupport*>(&support)), m_colorMap(support.GetColorMap()),
      m_characterFont(support.GetCharacterFont()),
      m_displayContext(ZelRef<ZelVizDisplayContext>::Share(support.GetDisplayContext())),
      m_cullingPixelSize(float(support.GetModelCullingSize())), m_sagPixelSize(support.GetModelSag()),
      m_cullingModelSize(m_cullingPixelSize), m_sagModelSize(m_sagPixelSize), m_width(support.GetWidth()),
      m_height(support.GetHeight()), m_pixelAspect(support.GetPixelAspect()),
      m_pixelsPerMillimeter(support.GetPixelDensity()), m_pixelScale(support.GetPixelScale()),
      m_viewMode(unsigned(support.GetViewMode())), m_stereoMode(support.GetStereoMode()),
      m_spritesActivated(support.GetSpritesActivation()), m_lineDisplay(support.GetLineDisplay()),
      m_backFaceCullingMode(ZelGetBackFaceCullingMode()), m_lightingDisabled(support.IsLightingDisabled()),
      m_clippingPlaneCount(support.GetClippingPlaneCount()), m_clippingMode(support.GetClippingMode()),
      m_clippingPoints(support.GetClippingPoints()), m_clippingNormals(support.GetClippingNormals())
{
}

ZelRender::ZelRender(const ZelSupport& support) : RenderState(support) { BuildClippingViewport(); }

ZelRender::ZelRender(const ZelRender& parent) : RenderState(parent)
{
    if (parent.m_viewpoint) {
        ZelViewpoint* copy = nullptr;
        m_viewpoint = ZelRef<ZelViewpoint>::Take(parent.m_viewpoint->Clone(&copy));
    }
    if (parent.m_viewport) m_viewport = ZelRef<ZelViewport>::Take(parent.m_viewport->Clone());
    SetCurrentViews();
    BuildClippingViewport();
}

ZelRender::~ZelRender() = default;

void ZelRender::BuildClippingViewport()
{
    m_clippingViewport = {};
    if (m_clippingPlaneCount <= 0) return;
    ZelMathPointf points[Zel3DViewport::Capacity];
    ZelMathDirectionf normals[Zel3DViewport::Capacity]; // a region's normals point outwards
    const int count = m_clippingPlaneCount < Zel3DViewport::Capacity ? m_clippingPlaneCount : Zel3DViewport::Capacity;
    for (int i = 0; i < count; ++i) {
        const float *p = m_clippingPoints + 3 * i, *n = m_clippingNormals + 3 * i;
        points[i] = {p[0], p[1], p[2]};
        normals[i] = ZelMathDirectionf(-n[0], -n[1], -n[2]);
    }
    m_clippingViewport = ZelRef<Zel3DViewport>::Take(new Zel3DViewport(count, points, normals));
}

void ZelRender::SetCurrentViews()
{
    const bool is3D = m_viewpoint && m_viewpoint->Is3D();
    m_3DViewpoint = is3D ? static_cast<Zel3DViewpoint*>(m_viewpoint.Get()) : nullptr;
    m_2DViewpoint = is3D ? nullptr : static_cast<Zel2DViewpoint*>(m_viewpoint.Get());
    m_3DViewport = is3D ? static_cast<Zel3DViewport*>(m_viewport.Get()) : nullptr;
    m_2DViewport = is3D ? nullptr : static_cast<Zel2DViewport*>(m_viewport.Get());
}

// --- The walk ---

void ZelRender::Draw(list<ZelViewpoint>&, int, float) {}
void ZelRender::DrawFurtive(list<ZelViewpoint>&, int, float) {}
void ZelRender::DrawDialog(list<ZelViewpoint>&, int, float) {}

void ZelRender::BeginDraw(ZelViewpoint& viewpoint)
{
    m_scaleFactor = viewpoint.GetScaleFactor(m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect);
    m_cullingModelSize = m_cullingPixelSize * m_scaleFactor;
    m_sagModelSize = m_sagPixelSize * m_scaleFactor;

    ZelViewpoint* copy = nullptr;
    m_viewpoint = ZelRef<ZelViewpoint>::Take(viewpoint.Clone(&copy));
    m_viewport =
        m_viewpoint->GetViewport() ? ZelRef<ZelViewport>::Share(m_viewpoint->GetViewport()) : ZelRef<ZelViewport>();
    SetCurrentViews();
    if (m_2DViewpoint) {
        const Screen window{m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect, {}};
        m_2DViewpoint->StayInPlace(window);
        // What is long on either axis isn't small, and those of diagrams have units of their own.
        m_cullingModelSize /= std::max(m_2DViewpoint->GetUnitRatio(window), 1.f);
    }
    if (m_clippingPlaneCount && m_clippingViewport && m_3DViewport && m_3DViewpoint->IsMainViewpoint())
        *m_3DViewport += *m_clippingViewport;

    m_renderingStyle = viewpoint.GetRenderingStyle();
    if (m_renderingStyle >= 0) {
        m_savedViewMode = m_viewMode & ZelViewRepBits;
        m_viewMode = (m_viewMode & ~unsigned(ZelViewRepBits)) | ZelViewFaces | ZelViewMaterials;
    }
}

void ZelRender::EndDraw(ZelViewpoint&)
{
    if (m_renderingStyle >= 0) {
        m_renderingStyle = -1;
        m_viewMode = (m_viewMode & ~unsigned(ZelViewRepBits)) | m_savedViewMode;
    }
    m_viewpoint = {};
    m_viewport = {};
    SetCurrentViews();
}

void ZelRender::FollowPath(ZelRepPath& path)
{
    struct Scope {
        Scope(ZelRepPath*& held, ZelRepPath& path) : followed(held), outer(std::exchange(held, &path)) {}
        ~Scope() { followed = outer; }
        ZelRepPath*& followed;
        ZelRepPath* const outer;
    };
    const Scope scope(m_followed, path);
    VisitOfPath(0, 0);
}

bool ZelRender::VisitNextOfPath(const ZelRep& bag, int inside)
{
    int place = m_followed->Size(); // from the end, so that a path that names a rep twice ends, too
    while (--place >= 0 && (*m_followed)[place] != &bag) {}
    if (place < 0 || place + 1 == m_followed->Size()) return false;
    VisitOfPath(place + 1, inside);
    return true;
}

void ZelRender::VisitOfPath(int place, int inside)
{
    ZelRepPath& path = *m_followed;
    ZelRep* const rep = path[place];
    if (!rep || rep->GetHoldCount() < 1) return;
    if (place == 0 && rep->IsInvalid()) rep->ComputeBoundingElement(m_showSpace);
    if (place + 1 < path.Size() || !path.HasSubElement()) return rep->Draw(*this, inside);

    // The elements that it names are drawn as they are. A pick notes first whose they are.
    if (m_picking && !IsDrawable(rep->GetGraphicAttributes(), *rep, nullptr)) return;
    path.InitToTopRep();
    while (path.GetCursorPosition() < place) path.NextElement();
    rep->DrawPath(*this, inside, path);
}

void ZelRender::WalkPath(ZelRepPath& path, int furtiveLevel, bool severalReps)
{
    if (path.GetFurtive()) SetFurtive(furtiveLevel + 1);
    if (m_picking) {
        FollowPath(path);
        if (path.GetFurtive()) SetFurtive(0);
        return;
    }
    const ZelCullingRender::ForcedListScope lists(*this);
    path.InitToTopRep();
    ZelRep* rep = path.NextChildRep();
    // Path elements stand beside each other; the others below one another.
    const bool elements = rep && severalReps &&
                          (rep->IsAKindOf("ZelVizBasePathElementRep") || rep->IsAKindOf("ZelVizBasePathElement2DRep"));
    if (rep) rep->DrawPath(*this, 0, path);
    while (elements && (rep = path.NextChildRep())) rep->DrawPath(*this, 0, path);
    if (path.GetFurtive()) SetFurtive(0);
}

void ZelRender::DrawPath(ZelRepPath& path, ZelViewpoint& viewpoint, int furtiveLevel)
{
    m_showSpace = viewpoint.IsShowSpace();
    BeginDraw(viewpoint);
    WalkPath(path, furtiveLevel, path.Size() > 1);
    EndDraw(viewpoint);
}

void ZelRender::DrawPathes(list<ZelRepPath>& paths, ZelViewpoint& viewpoint, int furtiveLevel)
{
    m_showSpace = viewpoint.IsShowSpace();
    BeginDraw(viewpoint);
    for (int i = 0; i < paths.Count(); ++i) WalkPath(*paths[i], furtiveLevel, true);
    EndDraw(viewpoint);
}

int ZelRender::DrawRepresentation(ZelRep&) { return 1; }
int ZelRender::DrawRepresentation(ZelRep& rep, int, void*&)
{
    DrawRepresentation(rep);
    return 1;
}
int ZelRender::EndDrawRepresentation(ZelRep&, void*&) { return 1; }
int ZelRender::FilterRepresentation(ZelRep&) { return 0; } // nonzero leaves the rep out
int ZelRender::EndFilterRepresentation(ZelRep&) { return 1; }
void ZelRender::PushFilter(ZelVisFilter*) {}
void ZelRender::PopFilter(ZelVisFilter*) {}
void ZelRender::AddInstance(ZelRep*) {}

// --- Matrices ---

ZelRender* ZelRender::PushMatrix(Zel4x4Matrix& matrix)
{
    auto* child = new ZelRender(*this);
    *child *= matrix;
    return child;
}

ZelRender* ZelRender::PushMatrix(Zel3x3Matrix& matrix)
{
    if (!m_2DViewpoint) { // a drawing in space: subclasses without drawings only know the other operation
        ZelMathVector2Df u, v;
        ZelMathPoint2Df origin;
        matrix.GetComponents(u, v, origin);
        Zel4x4Matrix inSpace({u.x, u.y, 0}, {v.x, v.y, 0}, {0, 0, std::hypot(u.x, u.y)}, {origin.x, origin.y, 0});
        return PushMatrix(inSpace);
    }
    auto* child = new ZelRender(*this);
    *child *= matrix;
    return child;
}

void ZelRender::PopMatrix(ZelRender* child) { delete child; }

void ZelRender::operator*=(const Zel4x4Matrix& matrix)
{
    matrix.GetInvertedMatrix(m_inverseMatrix);
    if (m_3DViewport) m_3DViewport->MoveInto(matrix);
    if (m_3DViewpoint) *m_3DViewpoint *= m_inverseMatrix;
}

void ZelRender::operator*=(const Zel3x3Matrix& matrix)
{
    const Zel3x3Matrix inverse = matrix.GetInvertedMatrix();
    if (m_2DViewport) *m_2DViewport *= inverse;
    if (m_2DViewpoint) *m_2DViewpoint *= inverse;
}

void ZelRender::PushReference() {}
void ZelRender::PopReference() {}
int ZelRender::GetCurrentMatrix(Zel4x4Matrix&) { return 0; }

// --- Classic primitives: most are for subclasses ---

void ZelRender::Draw3DMarker(Zel3DMarkerGP& marker)
{
    ImmediateDraw3DMarker(marker.GetPoints(), marker.GetNumberOfPoints(), marker.GetSymbolType());
}
void ZelRender::Draw3DLine(Zel3DLineGP& line)
{
    ImmediateDraw3DLine(line.GetPoints(), line.GetNumberOfPoints(), line.GetLineType(),
                        line.GetTessStatus(m_toleranceScale));
}
void ZelRender::Draw3DIndexedLine(Zel3DIndexedLineGP&) {}
void ZelRender::Draw3DBufferedIndexedLine(Zel3DIndexedLineGPVBO&) {}
void ZelRender::Draw3DEdge(Zel3DEdgeGP&) {}
void ZelRender::Draw3DBufferedEdge(Zel3DEdgeGP& edge) { Draw3DEdge(edge); }
void ZelRender::Draw3DEdges(Zel3DEdgeGP** edges, int count, int first)
{
    for (int i = 0; i < count; ++i)
        if (edges[i] && IsDrawable(first + i)) Draw3DEdge(*edges[i]);
}
void ZelRender::DrawLightSource(Zel3DLightSourceGP&) {}
void ZelRender::Draw3DFace(Zel3DFaceGP& face) { DrawSurface(face); }
void ZelRender::Draw3DFace1DTexture(Zel3DFaceGP& face) { Draw3DFace(face); }
void ZelRender::Draw3DFace2DTexture(Zel3DFaceGP& face) { Draw3DFace(face); }
void ZelRender::Draw3DFaces(Zel3DFaceGP** faces, int count, int*)
{
    for (int i = 0; i < count; ++i)
        if (faces[i]) Draw3DFace(*faces[i]);
}
void ZelRender::Draw3DFaces1DTexture(Zel3DFaceGP** faces, int count, int* opcodes)
{
    Draw3DFaces(faces, count, opcodes);
}
void ZelRender::Draw3DFaces2DTexture(Zel3DFaceGP** faces, int count, int* opcodes)
{
    Draw3DFaces(faces, count, opcodes);
}
void ZelRender::Draw3DBufferedFace(Zel3DFaceGP& face, int) { Draw3DFace(face); }
void ZelRender::Draw3DBufferedFace1DTexture(Zel3DFaceGP& face, int) { Draw3DFace(face); }
void ZelRender::Draw3DBufferedFace2DTexture(Zel3DFaceGP& face, int) { Draw3DFace(face); }
void ZelRender::Draw3DBufferedFaces(Zel3DFaceGP&) {}
void ZelRender::Draw3DPlanarFace(Zel3DPlanarFaceGP& face) { Draw3DFace(face); }
void ZelRender::Draw3DPlanarFace1DTexture(Zel3DPlanarFaceGP& face) { Draw3DPlanarFace(face); }
void ZelRender::Draw3DPlanarFace2DTexture(Zel3DPlanarFaceGP& face) { Draw3DPlanarFace(face); }
void ZelRender::Draw3DMirror(Zel3DMirrorGP& mirror) { Draw3DPlanarFace(mirror); }
void ZelRender::Draw3DCylinder(Zel3DCylinderGP& cylinder, int) { DrawSurface(cylinder); }
void ZelRender::Draw3DCylinder1DTexture(Zel3DCylinderGP& cylinder, int orientation)
{
    Draw3DCylinder(cylinder, orientation);
}
void ZelRender::Draw3DCylinder2DTexture(Zel3DCylinderGP& cylinder, int orientation)
{
    Draw3DCylinder(cylinder, orientation);
}
void ZelRender::Draw3DCurvedPipe(Zel3DCurvedPipeGP& pipe) { DrawSurface(pipe); }
void ZelRender::Draw3DCurvedPipe1DTexture(Zel3DCurvedPipeGP& pipe) { Draw3DCurvedPipe(pipe); }
void ZelRender::Draw3DCurvedPipe2DTexture(Zel3DCurvedPipeGP& pipe) { Draw3DCurvedPipe(pipe); }
void ZelRender::DrawDynamicGP(ZelDynamicGP&) {}
void ZelRender::DrawScissor(float*, ZelGraphicAttributeSet&) {}
void ZelRender::EndDrawScissor() {}

// --- Primitives over the current vertex buffer ---

ZelVizVertexBuffer* ZelRender::SetCurrentVertexBuffer(ZelVizVertexBuffer* buffer)
{
    return std::exchange(m_vertexBuffer, buffer);
}
void ZelRender::DrawZelViz3DFace(ZelViz3DFace*) {}
void ZelRender::DrawZelViz3DFace1DTexture(ZelViz3DFace*) {}
void ZelRender::DrawZelViz3DFace2DTexture(ZelViz3DFace*) {}
void ZelRender::DrawZelViz3DEdge(ZelViz3DEdge*) {}
void ZelRender::DrawZelViz3DLine(ZelViz3DLine*) {}
void ZelRender::DrawZelViz3DMarker(ZelViz3DMarker*) {}
void ZelRender::DrawZelVizIndexed3DMarker(ZelVizIndexed3DMarker*) {}
void ZelRender::DrawZelVizUV3DFace(ZelVizUV3DFace* face) { DrawZelViz3DFace(face); }
void ZelRender::DrawZelVizUV3DFace(ZelVizUV3DFace* face, Zel3DViewpoint*, Zel3DViewport*) { DrawZelVizUV3DFace(face); }
void ZelRender::DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge) { DrawZelViz3DEdge(edge); }
void ZelRender::DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge, Zel3DViewpoint*, Zel3DViewport*) { DrawZelVizUV3DEdge(edge); }
void ZelRender::DrawZelVizUV3DLine(ZelVizUV3DLine* line) { DrawZelViz3DLine(line); }
void ZelRender::DrawZelVizUV3DLine(ZelVizUV3DLine* line, Zel3DViewpoint*, Zel3DViewport*) { DrawZelVizUV3DLine(line); }
void ZelRender::DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive&) {}

void ZelRender::DrawPrimitiveSet(ZelVizPrimitiveSet* set)
{
    for (unsigned int i = 0; i < set->GetCount(); ++i)
        if (ZelVizPrimitive* primitive = set->GetPrimitive(i)) primitive->Draw(*this);
}
void ZelRender::DrawPrimitiveSet(ZelVizPrimitiveSet* set, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport)
{
    for (unsigned int i = 0; i < set->GetCount(); ++i)
        if (ZelVizPrimitive* primitive = set->GetPrimitive(i)) primitive->Draw(*this, viewpoint, viewport);
}

// --- Immediate operations, for drawing subclasses ---

void ZelRender::ImmediateDraw3DMarker(const float*, int, ZelSymbolType) {}
void ZelRender::ImmediateDraw3DPolyline(const float* xyz, int count, TessFlag flag)
{
    ImmediateDraw3DLine(xyz, count, 1, flag);
}
void ZelRender::ImmediateDraw3DLine(const float*, int, int, TessFlag) {}
void ZelRender::ImmediateDraw3DAnnotationText(const float*, const ZelUnicodeString&, ZelAnchorPoint, float, int) {}
void ZelRender::ImmediateDraw3DImagePixel(const float*, const ZelPixelImage*, int, int, int) {}
void ZelRender::Draw2DMarker(Zel2DMarkerGP& marker)
{
    ImmediateDraw2DMarker(marker.GetPoints(), marker.GetNumberOfPoints(), marker.GetSymbolType());
}
void ZelRender::Draw2DLine(Zel2DLineGP& line)
{
    ImmediateDraw2DLine(line.GetPoints(), line.GetNumberOfPoints(), line.GetLineMode(),
                        line.GetTessStatus(m_toleranceScale));
}
void ZelRender::Draw2DRectangle(Zel2DRectangleGP& rectangle)
{
    float corners[8];
    rectangle.GetCorners(corners);
    ImmediateDraw2DPolygon(corners, 4, rectangle.IsFilled(), 0, nullptr, nullptr, nullptr, ZelTessPlain);
}
void ZelRender::Draw2DQuadStrip(Zel2DQuadStripGP& strip)
{
    ImmediateDraw2DQuadStrip(strip.GetVertices(), strip.GetNumberOfVertices(), strip.GetColours(), 0);
}
void ZelRender::Draw2DPolygon(Zel2DPolygonGP& polygon)
{
    const Triangles2D& triangles = polygon.GetTriangles();
    ImmediateDraw2DPolygon(triangles.vertices.data(), polygon.GetNumberOfPoints(), polygon.GetFill(),
                           triangles.GetPrimitiveCount(), triangles.kinds.data(), triangles.sizes.data(),
                           triangles.indices.data(), ZelTessPlain);
}
void ZelRender::Draw2DArcCircle(Zel2DArcCircleGP& arc) { DrawDynamicGP(arc); }
void ZelRender::Draw2DArcEllipse(Zel2DArcEllipseGP& arc) { DrawDynamicGP(arc); }
void ZelRender::Draw2DGeometricText(Zel2DGeometricTextGP& text) { DrawDynamicGP(text); }

void ZelRender::ImmediateDraw2DMarker(const float*, int, ZelSymbolType) {}
void ZelRender::ImmediateDraw2DPolyline(const float* xy, int count, TessFlag flag)
{
    ImmediateDraw2DLine(xy, count, 1, flag);
}
void ZelRender::ImmediateDraw2DLine(const float*, int, int, TessFlag) {}
void ZelRender::ImmediateDraw2DAnnotationText(const float*, const ZelUnicodeString&, ZelAnchorPoint, float, int,
                                              const ZelGraphicAttributeSet*, const ZelGraphicAttributeSet*)
{
}
void ZelRender::ImmediateDraw2DImagePixel(const float*, const ZelPixelImage*, int, int, int) {}
void ZelRender::ImmediateDraw2DNurbsOrPolyBezier(int, const float*, int, const float*, int, float, float, const float*,
                                                 const float*, int)
{
}
void ZelRender::ImmediateDraw2DPolygon(const float*, int, int, int, const int*, const int*, const int*, TessFlag) {}
void ZelRender::ImmediateDraw2DQuadStrip(const float*, int, const float*, const unsigned char&) {}
void ZelRender::ImmediateDraw2DGeomText(ZelFont*, const ZelUnicodeString&, Zel2DGeomTextAttributeSet&, float, int) {}
void ZelRender::ImmediateDrawVoxelTree(ZelVizVoxelGP*, int, int, float) {}
void ZelRender::ImmediateDrawOcclusionBox(float, float, float, float, float, float) {}
void ZelRender::ImmediateDrawTriangle(float*, float*, float*) {}
void ZelRender::ReadFrontBuffer(const int*, ZelPixelImage*) {}

// --- State of the walk ---

void ZelRender::SetPolygonOffset(int) {}
void ZelRender::SetColorMask(int) {}
void ZelRender::SetPolygonMode(int) {}
void ZelRender::SetClippingMode(int) {}
void ZelRender::SetFurtive(int) {}
int ZelRender::IsFurtive() { return m_furtive; }
void ZelRender::SetAllElementInZMode(int on) { m_allElementsInZ = on; }
unsigned int ZelRender::ViewMode(int mask) { return m_viewMode & unsigned(mask); }
ZelViewpoint* ZelRender::Get3DViewpoint()
{
    UpdateViews();
    return m_3DViewpoint;
}
int ZelRender::IsMultiThreadMode() { return m_multiThreadMode; }
void ZelRender::SetMultiThreadMode(int) {}
void ZelRender::SetGPUStorageManager(ZelVisGPUStorageManager* manager) { m_gpuStorageManager = manager; }
void ZelRender::SetTexturesStorageManager(ZelVisTexturesStorageManager* manager) { m_texturesStorageManager = manager; }
void ZelRender::PushToleranceScale(float scale) { m_toleranceScale = scale; }
void ZelRender::PopToleranceScale(float scale) { m_toleranceScale = scale; }
void ZelRender::GetToleranceScale(float& scale) { scale = m_toleranceScale; }
void ZelRender::ActivateRefinement(unsigned int on) { m_refinement = on; }
void ZelRender::SetQuality(float quality) { m_quality = quality; }

bool ZelRender::PrepareRefinement(ZelRefinementEngine& engine, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport) const
{
    if (!m_refinement || !viewpoint || !viewport) return false;
    engine.SetQuality(m_quality);
    engine.SetScale(m_scaleFactor / 2);
    engine.SetViewpoint(viewpoint);
    engine.SetViewport(viewport);
    return true;
}

void ZelRender::SetClippingPlanes(int count, float* points, float* normals, int mode)
{
    m_clippingPlaneCount = count;
    m_clippingPoints = points;
    m_clippingNormals = normals;
    m_clippingMode = mode;
    if (count && !m_clippingViewport) BuildClippingViewport();
}

void ZelRender::UpdateFrameCounterOnGPUStorage(unsigned int storageId, unsigned int memorySpace)
{
    if (!m_gpuStorageManager) return;
    const std::scoped_lock lock(ZelVisGPUStorageManager::sGetMutex()); // other frames are being drawn meanwhile
    ZelVisGPUStorage* storage = m_gpuStorageManager->GetStorage(storageId, memorySpace);
    if (storage && storage->frame != 0) storage->frame = m_gpuStorageManager->GetFrame();
}

void ZelRender::Unlock2DMode()
{
    if (--m_twoDModeLocks == 0) m_twoDModeState = 0;
}

void ZelRender::Set2DModeState(int state)
{
    if (state == 1 || state == -1) m_twoDModeState = state;
    ++m_twoDModeLocks;
}

float ZelRender::GetMillimetersOnScreen(ZelViewpoint& viewpoint, const ZelMathPointf& from,
                                        const ZelMathPointf& to) const
{
    ZelMathPoint2Df a, b;
    viewpoint.ComputePixelFromModel(from, a, m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect);
    viewpoint.ComputePixelFromModel(to, b, m_width, m_height, m_pixelsPerMillimeter, m_pixelAspect);
    return std::hypot(b.x - a.x, b.y - a.y) / m_pixelsPerMillimeter;
}
