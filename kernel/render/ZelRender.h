#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/render/RenderState.h"
#include "platform/framework/ZelBaseUnknown.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel2DArcCircleGP;
class Zel2DArcEllipseGP;
class Zel2DGeometricTextGP;
class Zel2DBoundingBox;
class Zel2DGeomTextAttributeSet;
class Zel2DLineGP;
class Zel2DMarkerGP;
class Zel2DPolygonGP;
class Zel2DQuadStripGP;
class Zel2DRectangleGP;
class Zel2DViewpoint;
class Zel2DViewport;
class Zel3DBoundingGP;
class Zel3DBoundingSphere;
class Zel3DCurvedPipeGP;
class Zel3DCylinderGP;
class Zel3DEdgeGP;
class Zel3DFaceGP;
class Zel3DIndexedLineGP;
class Zel3DIndexedLineGPVBO;
class Zel3DLightSourceGP;
class Zel3DLineGP;
class Zel3DMarkerGP;
class Zel3DMirrorGP;
class Zel3DPlanarFaceGP;
class Zel3DViewpoint;
class Zel3DViewport;
class Zel3x3Matrix;
class ZelDynamicGP;
class ZelFont;
class ZelPixelImage;
class ZelRefinementEngine;
class ZelRep;
class ZelRepPath;
class ZelUnicodeString;
class ZelViewpoint;
class ZelViewport;
class ZelVisFilter;
class ZelViz3DEdge;
class ZelViz3DFace;
class ZelViz3DLine;
class ZelViz3DMarker;
class ZelVizDynamicPrimitive;
class ZelVizIndexed3DMarker;
class ZelVizPrimitiveSet;
class ZelVizUV3DEdge;
class ZelVizUV3DFace;
class ZelVizUV3DLine;
class ZelVizVoxelGP;
enum TessFlag : int;
enum ZelAnchorPoint : int;
enum ZelSymbolType : int;
namespace zel {
struct WalkVolume;
}

// A visitor of the scene graph. Reps never draw themselves: a render walks them, and its class decides what a visit
// means (record, replay, pick, measure). Most operations are empty here; the others take a primitive apart into the
// immediate ones, so that a subclass with only those and PushMatrix still draws everything.
//
// A render lives for one walk. It works on copies of the viewpoint and viewport, which it owns between BeginDraw and
// EndDraw.
class ZelRender : protected zel::RenderState {
    ZEL_ROOT_CLASS(ZelRender)

    explicit ZelRender(const ZelSupport& support);
    ZelRender(const ZelRender& parent); // a child render, for what lies below a matrix
    ZelRender& operator=(const ZelRender&) = delete;
    virtual ~ZelRender();

    // --- The walk ---
    virtual void Draw(list<ZelViewpoint>& viewpoints, int mode, float value);
    virtual void DrawFurtive(list<ZelViewpoint>& viewpoints, int mode, float value);
    virtual void DrawDialog(list<ZelViewpoint>& viewpoints, int mode, float value);
    virtual void DrawPath(ZelRepPath& path, ZelViewpoint& viewpoint, int furtiveLevel);
    virtual void DrawPathes(list<ZelRepPath>& paths, ZelViewpoint& viewpoint, int furtiveLevel);
    virtual void BeginDraw(ZelViewpoint& viewpoint);
    virtual void EndDraw(ZelViewpoint& viewpoint);

    // Walks down a path as through the whole scene, but past all that lies beside it. DrawPath of reps draws
    // highlights.
    void FollowPath(ZelRepPath& path);
    bool FollowsPath() const { return m_followed != nullptr; }
    bool VisitNextOfPath(const ZelRep& bag, int inside); // false: all children are meant

    // The rep draw protocol: a rep calls the first, then its own DrawShading only if that answered true, and always
    // the second with the same cookie.
    virtual int DrawRepresentation(ZelRep& rep);
    virtual int DrawRepresentation(ZelRep& rep, int inside, void*& cookie);
    virtual int EndDrawRepresentation(ZelRep& rep, void*& cookie);
    virtual int FilterRepresentation(ZelRep& rep);
    virtual int EndFilterRepresentation(ZelRep& rep);
    virtual void PushFilter(ZelVisFilter* filter);
    virtual void PopFilter(ZelVisFilter* filter);
    virtual void AddInstance(ZelRep* rep);

    // --- Matrices: what lies below is drawn with the render that PushMatrix answers, which goes back to PopMatrix ---
    virtual ZelRender* PushMatrix(Zel4x4Matrix& matrix); // subclasses override both: here it is a plain render
    virtual ZelRender* PushMatrix(Zel3x3Matrix& matrix);
    virtual void PopMatrix(ZelRender* child);
    virtual void operator*=(const Zel4x4Matrix& matrix);
    virtual void operator*=(const Zel3x3Matrix& matrix);
    virtual void PushReference();
    virtual void PopReference();
    virtual int GetCurrentMatrix(Zel4x4Matrix& matrix);

    // --- Culling questions. One that is given an attribute set and answers true has made it the current one. `element`
    //     is the number of a sub-element of the rep being drawn, which picks report ---
    virtual int IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, const ZelRep& rep);
    virtual int IsDrawable(const ZelGraphicAttributeSet& set, const Zel2DBoundingBox& box, int element);
    virtual int IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element);
    virtual int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep& rep,
                           ZelGraphicMaterial* material);
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, int element);
    virtual int IsDrawable(const ZelGraphicAttributeSet& set, int element);
    virtual int IsDrawable(const ZelGraphicAttributeSet& set, const list<int>& elements);
    virtual int IsDrawable(const ZelGraphicAttributeSet& set, int element, int unused); // the same as without it
    virtual int IsDrawable(const ZelGraphicAttributeSet& set, const list<int>& elements, int unused);
    virtual int IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep& rep, ZelGraphicMaterial* material);
    virtual int IsDrawable(const ZelGraphicAttributeSet& set, ZelGraphicMaterial* material);
    virtual int IsDrawable(const ZelGraphicAttributeSet& set);
    virtual int IsDrawable(int element);
    virtual int IsDrawable(const list<int>& elements);

    virtual int IsSeen(const float* point, const float* normal); // 0: a closed face that looks away
    virtual int IsToSmall(const Zel3DBoundingSphere& sphere);
    virtual int IsToSmall(const Zel2DBoundingBox& box);
    virtual int IsInside(const Zel3DBoundingSphere& sphere);
    virtual int IsInside(const Zel2DBoundingBox& box);
    virtual float Get2DModelCulling();
    virtual float Get3DModelCulling(const Zel3DBoundingSphere& sphere); // smallest radius worth drawing there
    virtual int Get3DLODNumber(const Zel3DBoundingSphere& sphere, int count, const float* sags); // sags ascending
    virtual float Get3DModelSag(const Zel3DBoundingSphere& sphere);
    virtual float Get2DModelSag();

    float GetPixelFromModelRatio(const ZelMathPointf& point) const; // size of a pixel there, in model units
    float GetMMFromModelRatio(const ZelMathPointf& point) const;
    float GetPixelFromModelRatio() const; // the same in the 2D viewpoint
    float GetMMFromModelRatio() const;
    // What the walk sees in the frame of the reps that it comes to now; false when it has to visit all of them.
    virtual bool GetWalkVolume(zel::WalkVolume&) { return false; }
    int IntersectionFrustum(ZelMathPointf p, ZelMathPointf a, ZelMathPointf b, ZelMathPointf c);

    // --- Attributes and materials ---
    // Opens (begin bits) or closes (end bits) the brackets in which a rep forces its attributes on what lies below.
    virtual void InheritAttributes(ZelGraphicAttributeSet* set, int mode);
    // For what reps above must not touch: release some of it, and give back the whole behind that.
    const zel::ForcedAttributes& GetForcedAttributes() const { return m_forced; }
    void SetForcedAttributes(const zel::ForcedAttributes& forced);
    virtual void InheritElementType(int type, int mode);
    virtual void SetCurrentAttribute(const ZelGraphicAttributeSet& set);
    void SetCurrentAttribute(int word, int rgba);
    virtual void SetCurrentMaterial(ZelGraphicMaterial* material); // null: the default material
    void SetCurrentMaterial(ZelGraphicMaterial& material) { SetCurrentMaterial(&material); }
    virtual void SetMaterialProperties(ZelGraphicMaterial& material);
    virtual void SetTexture(int on, ZelGraphicMaterial& material);
    virtual void SetForeground(const int& colorIndex);
    virtual void SetForegroundRGBA(int rgba);
    virtual void SetLineAttributes(const int& thickness, const int& lineType);
    virtual ZelGraphicAttributeSet* GetInheritedColorAttribute();
    virtual ZelGraphicAttributeSet* GetInheritedColorAttribute2();
    virtual ZelGraphicAttributeSet* GetDefaultAttribute();

    // --- Classic primitives ---
    // Surfaces that a render has no operation of its own for, whatever their class.
    virtual void DrawSurface(Zel3DBoundingGP&) {}
    virtual void Draw3DMarker(Zel3DMarkerGP& marker);
    virtual void Draw3DLine(Zel3DLineGP& line);
    virtual void Draw3DIndexedLine(Zel3DIndexedLineGP& line);
    virtual void Draw3DBufferedIndexedLine(Zel3DIndexedLineGPVBO& line);
    virtual void Draw3DEdge(Zel3DEdgeGP& edge);
    virtual void Draw3DBufferedEdge(Zel3DEdgeGP& edge);
    virtual void Draw3DEdges(Zel3DEdgeGP** edges, int count, int first);
    virtual void DrawLightSource(Zel3DLightSourceGP& light);
    virtual void Draw3DFace(Zel3DFaceGP& face);
    virtual void Draw3DFace1DTexture(Zel3DFaceGP& face);
    virtual void Draw3DFace2DTexture(Zel3DFaceGP& face);
    virtual void Draw3DFaces(Zel3DFaceGP** faces, int count, int* opcodes);
    virtual void Draw3DFaces1DTexture(Zel3DFaceGP** faces, int count, int* opcodes);
    virtual void Draw3DFaces2DTexture(Zel3DFaceGP** faces, int count, int* opcodes);
    // Faces that the driver keeps. reload: a rep found its copy out of date. Drivers may look for themselves.
    virtual void Draw3DBufferedFace(Zel3DFaceGP& face, int reload);
    virtual void Draw3DBufferedFace1DTexture(Zel3DFaceGP& face, int reload);
    virtual void Draw3DBufferedFace2DTexture(Zel3DFaceGP& face, int reload);
    virtual void Draw3DBufferedFaces(Zel3DFaceGP& face);
    virtual void Draw3DPlanarFace(Zel3DPlanarFaceGP& face);
    virtual void Draw3DPlanarFace1DTexture(Zel3DPlanarFaceGP& face);
    virtual void Draw3DPlanarFace2DTexture(Zel3DPlanarFaceGP& face);
    virtual void Draw3DMirror(Zel3DMirrorGP& mirror);
    virtual void Draw3DCylinder(Zel3DCylinderGP& cylinder, int orientation);
    virtual void Draw3DCylinder1DTexture(Zel3DCylinderGP& cylinder, int orientation);
    virtual void Draw3DCylinder2DTexture(Zel3DCylinderGP& cylinder, int orientation);
    virtual void Draw3DCurvedPipe(Zel3DCurvedPipeGP& pipe);
    virtual void Draw3DCurvedPipe1DTexture(Zel3DCurvedPipeGP& pipe);
    virtual void Draw3DCurvedPipe2DTexture(Zel3DCurvedPipeGP& pipe);
    virtual void DrawDynamicGP(ZelDynamicGP& primitive);
    virtual void DrawScissor(float* polygon, ZelGraphicAttributeSet& set);
    virtual void EndDrawScissor();

    // --- Primitives over the current vertex buffer ---
    virtual ZelVizVertexBuffer* SetCurrentVertexBuffer(ZelVizVertexBuffer* buffer); // answers the previous one
    ZelVizVertexBuffer* GetCurrentVertexBuffer() const { return m_vertexBuffer; }
    virtual void DrawZelViz3DFace(ZelViz3DFace* face);
    virtual void DrawZelViz3DFace1DTexture(ZelViz3DFace* face);
    virtual void DrawZelViz3DFace2DTexture(ZelViz3DFace* face);
    virtual void DrawZelViz3DEdge(ZelViz3DEdge* edge);
    virtual void DrawZelViz3DLine(ZelViz3DLine* line);
    virtual void DrawZelViz3DMarker(ZelViz3DMarker* marker);
    virtual void DrawZelVizIndexed3DMarker(ZelVizIndexed3DMarker* marker);
    // What a render may refine for its view; it is drawn as it stands here.
    virtual void DrawZelVizUV3DFace(ZelVizUV3DFace* face);
    virtual void DrawZelVizUV3DFace(ZelVizUV3DFace* face, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport);
    virtual void DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge);
    virtual void DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport);
    virtual void DrawZelVizUV3DLine(ZelVizUV3DLine* line);
    virtual void DrawZelVizUV3DLine(ZelVizUV3DLine* line, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport);
    virtual void DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive);
    virtual void DrawPrimitiveSet(ZelVizPrimitiveSet* set);
    virtual void DrawPrimitiveSet(ZelVizPrimitiveSet* set, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport);

    virtual void Draw2DMarker(Zel2DMarkerGP& marker);
    virtual void Draw2DLine(Zel2DLineGP& line);
    virtual void Draw2DRectangle(Zel2DRectangleGP& rectangle);
    virtual void Draw2DQuadStrip(Zel2DQuadStripGP& strip);
    virtual void Draw2DPolygon(Zel2DPolygonGP& polygon);
    virtual void Draw2DArcCircle(Zel2DArcCircleGP& arc);
    virtual void Draw2DArcEllipse(Zel2DArcEllipseGP& arc);
    virtual void Draw2DGeometricText(Zel2DGeometricTextGP& text);

    // --- Immediate operations: arrays and images are valid only during the call. Line types: 0 segments, 1 open,
    //     2 and 3 closed ---
    virtual void ImmediateDraw3DMarker(const float* xyz, int count, ZelSymbolType symbol);
    virtual void ImmediateDraw3DPolyline(const float* xyz, int count, TessFlag flag);
    virtual void ImmediateDraw3DLine(const float* xyz, int count, int type, TessFlag flag);
    virtual void ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString& text, ZelAnchorPoint anchor,
                                               float size, int option);
    virtual void ImmediateDraw3DImagePixel(const float* xyz, const ZelPixelImage* image, int dx, int dy, int alphaMode);
    virtual void ImmediateDraw2DMarker(const float* xy, int count, ZelSymbolType symbol);
    virtual void ImmediateDraw2DPolyline(const float* xy, int count, TessFlag flag);
    virtual void ImmediateDraw2DLine(const float* xy, int count, int type, TessFlag flag);
    virtual void ImmediateDraw2DAnnotationText(const float* xy, const ZelUnicodeString& text, ZelAnchorPoint anchor,
                                               float height, int option, const ZelGraphicAttributeSet* first,
                                               const ZelGraphicAttributeSet* second);
    virtual void ImmediateDraw2DImagePixel(const float* xy, const ZelPixelImage* image, int alphaMode, int dx, int dy);
    virtual void ImmediateDraw2DNurbsOrPolyBezier(int order, const float* points, int count, const float* knots,
                                                  int knotCount, float start, float end, const float* weights,
                                                  const float* bezierKnots, int bezierKnotCount);
    virtual void ImmediateDraw2DPolygon(const float* xy, int count, int fill, int primitives, const int* types,
                                        const int* sizes, const int* indices, TessFlag flag);
    virtual void ImmediateDraw2DQuadStrip(const float* xy, int count, const float* rgb, const unsigned char& flag);
    virtual void ImmediateDraw2DGeomText(ZelFont* font, const ZelUnicodeString& text, Zel2DGeomTextAttributeSet& set,
                                         float height, int option);
    virtual void ImmediateDrawVoxelTree(ZelVizVoxelGP* voxels, int stopLevel, int mode, float value);
    virtual void ImmediateDrawOcclusionBox(float xMin, float xMax, float yMin, float yMax, float zMin, float zMax);
    virtual void ImmediateDrawTriangle(float* a, float* b, float* c);
    virtual void ReadFrontBuffer(const int* rectangle, ZelPixelImage* image);

    // --- State of the walk ---
    virtual void SetInside(int /*inside*/) {} // what is drawn from here on lies wholly in the view
    virtual void SetPolygonOffset(int units);
    virtual void SetColorMask(int mask);
    virtual void SetPolygonMode(int mode);
    virtual void SetClippingMode(int on);
    virtual void SetClippingPlanes(int count, float* points, float* normals, int mode);
    virtual void SetFurtive(int furtive);
    virtual int IsFurtive(); // 0, 1 or 2
    virtual void SetAllElementInZMode(int on);
    virtual unsigned int ViewMode(int mask);
    virtual ZelViewpoint* Get3DViewpoint();
    virtual int IsMultiThreadMode();
    virtual void SetMultiThreadMode(int on);
    virtual void SetGPUStorageManager(ZelVisGPUStorageManager* manager);
    virtual void SetTexturesStorageManager(ZelVisTexturesStorageManager* manager);
    virtual void PushToleranceScale(float scale); // both store the scale: the caller keeps the stack
    virtual void PopToleranceScale(float scale);
    virtual void GetToleranceScale(float& scale);
    virtual void ActivateRefinement(unsigned int on);
    virtual void SetQuality(float quality);
    void ShowEveryDetail() { m_cullingPixelSize = m_sagPixelSize = 0; } // however small; before the walk
    // Tells an engine what this view needs, so that nothing is off by more than half a pixel. False: it is good enough.
    bool PrepareRefinement(ZelRefinementEngine& engine, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport) const;

    int IsShowSpace() const { return m_showSpace; } // else the render draws the no-show space
    void SetShowSpace(int on) { m_showSpace = on; }
    int DrawsBothSpaces() const { return m_drawBoth; } // shown reps too in a walk of the no-show space
    void SetDrawBothSpaces(int on) { m_drawBoth = on; }
    int DrawsFilteredReps() const { return m_forced.Has(ZelInheritFilteredReps); }
    int IsDrawingLeft() const { return m_drawingLeft; }
    int IsColorForced() const { return m_forced.Has(ZelInheritColor); } // by a rep above
    int IsHighlightForced() const { return m_forced.Has(ZelInheritHighlight); }
    int IsPicking() const { return m_picking; }
    bool IsPrinting() const { return IsAKindOf("ZelPrintRender"); } // a class of applications
    int AreSpritesActivated() const { return m_spritesActivated; }
    void ActivateSprites(int on) { m_spritesActivated = on; }
    void DisableLighting(int on) { m_lightingDisabled = on; }
    int IsDrawingRender() const { return m_drawingRender; }
    void SetContentLevel(int level) { m_contentLevel = level; }
    int GetContentLevel() const { return m_contentLevel; } // what file-backed reps show: below 0 only the outside
    void Set2DIn3D(int on) { m_twoDIn3D = on; }            // while a drawing placed in 3D is walked
    ZelSupport* GetSupport() const { return m_support; }
    const ZelGraphicAttributeSet& GetCurrentAttribute() const { return m_currentAttribute; }
    ZelGraphicMaterial* GetCurrentMaterial() const { return m_currentMaterial; }
    ZelVisGPUStorageManager* GetGPUStorageManager() const { return m_gpuStorageManager; }
    float GetWidth() const { return m_width; } // of what it draws into, in pixels
    float GetHeight() const { return m_height; }
    float GetPixelAspect() const { return m_pixelAspect; }
    // How many of its pixels stand for one of those that lines, texts and images count: more than one in pictures that
    // are larger than what they show.
    float GetPixelScale() const { return m_pixelScale; }
    virtual void SetPixelScale(float scale) { m_pixelScale = scale; }
    float GetPixelsPerMillimeter() const { return m_pixelsPerMillimeter; }
    float GetMillimetersOnScreen(ZelViewpoint& viewpoint, const ZelMathPointf& from, const ZelMathPointf& to) const;
    Zel3DViewport* GetCurrent3DViewport() // null in a 2D viewpoint
    {
        UpdateViews();
        return m_3DViewport;
    }

    zel::SharedWalk& GetSharedWalk() { return m_sharedWalk; } // while IsMultiThreadMode answers true

    // View-mode bits for the length of a block; reps change some of them around what lies below.
    unsigned int GetViewModeWord() const { return m_viewMode; }
    void SetViewModeWord(unsigned int word) { m_viewMode = word; }
    void SetAlongPath(bool on) { m_isAlongPath = on; }

    void Lock2DMode() { ++m_twoDModeLocks; }
    void Unlock2DMode();
    void Set2DModeState(int state); // 1 or -1 is stored; a lock is added in every case
    int Get2DModeState() const { return m_twoDModeState; }
    void Set2DMode(ZelVis2DModeType type) { m_twoDMode = type; }
    ZelVis2DModeType Get2DMode() const { return m_twoDMode; }

    // Keeps a GPU storage for this frame.
    void UpdateFrameCounterOnGPUStorage(unsigned int storageId, unsigned int memorySpace);

protected:
    // Called when the current attributes or the forced ones have changed. Here it tells the graphics state.
    virtual void ApplyAttributes();
    void ApplyLineAttributes(bool always = false); // else when they have changed
    void SetCurrentViews();                        // after a change of the two copies
    // Called before the views are used in the frame of the current matrix, for renders that move them there late. Tests
    // of spheres don't need it: such a render gives them spheres in the frame that the views have.
    virtual void UpdateViews() {}
    virtual bool IsCut() { return m_clippingPlaneCount > 0; } // the part being drawn, which shows its inside then
    bool HidesBacks() const; // of solids, where they aren't cut: in this view, with the look in force
    bool IsOutside(const float* center, float radius) const; // of the view's own six planes
    static bool TestsFaces();                                // else the driver does

    // The copies that this walk works on.
    ZelRef<ZelViewpoint> m_viewpoint;
    ZelRef<ZelViewport> m_viewport;
    ZelRef<Zel3DViewport> m_clippingViewport; // from the support's clipping planes
    Zel2DViewpoint* m_2DViewpoint = nullptr;  // m_viewpoint and m_viewport by their classes,
    Zel3DViewpoint* m_3DViewpoint = nullptr;  // null for the other dimension
    Zel2DViewport* m_2DViewport = nullptr;
    Zel3DViewport* m_3DViewport = nullptr;

    ZelGraphicAttributeSet m_defaultAttribute;
    ZelGraphicMaterial* m_defaultMaterial = nullptr; // not owned
    Zel4x4Matrix m_inverseMatrix;
    int m_furtive = 0;
    int m_picking = 0; // set by picking renders, also in the child renders that they make
    int m_drawingRender = 0;

private:
    void BuildClippingViewport();
    void WalkPath(ZelRepPath& path, int furtiveLevel, bool severalReps);
    void VisitOfPath(int place, int inside);

    float GetPixelSizeAt(const ZelMathPointf& point) const;
    float GetScreenPart(const Zel3DBoundingSphere& sphere) const;
    float GetCullingSizeAt(const Zel3DBoundingSphere& sphere) const;
};

namespace zel {
// Changes view-mode bits of a render and puts them back at the end of the block.
class ViewModeScope {
public:
    explicit ViewModeScope(ZelRender& render) : m_render(render), m_saved(render.GetViewModeWord()) {}
    ~ViewModeScope() { m_render.SetViewModeWord(m_saved); }
    ViewModeScope(const ViewModeScope&) = delete;
    ViewModeScope& operator=(const ViewModeScope&) = delete;

private:
    ZelRender& m_render;
    unsigned int m_saved;
};
}
