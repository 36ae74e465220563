#pragma once

#include "kernel/gpu/ZelShaderEffect.h"
#include "kernel/refinement/ZelRefinementEngine.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/vertexbuffers/IndexList.h"
#include "kernel/viewpoints/StereoEyes.h"
#include "plugins/opengl/OpenGLDrawing.h"
#include "plugins/opengl/OpenGLEffects.h"
#include "plugins/opengl/OpenGLPicture.h"
#include "plugins/opengl/OpenGLSections.h"

#include <array>
#include <functional>
#include <vector>

class ZelOpenGLContext;
class ZelOpenGLStateMachine;
class ZelTexturePixelImage;
class ZelVisuTexture;
struct ZelVisGPUStorage;
namespace zel {
struct Screen;
struct ScreenBox;
struct TextOnScreen;
}

// Draws frames with GL. It lives for one frame and keeps the support's context current all the time; what keeps memory
// belongs to the context (OpenGLDrawing).
class ZelOpenGLDrawRender final : public ZelDrawRender {
public:
    ZelOpenGLDrawRender(ZelSupport& support, ZelOpenGLContext& context); // the support's, and current
    ~ZelOpenGLDrawRender() override;

    // --- The picture as a whole ---
    void Draw(list<ZelViewpoint>& viewpoints, int mode, float value) override;
    void DrawFurtive(list<ZelViewpoint>& viewpoints, int mode, float value) override;
    void EndJitteringDraw(unsigned int sample) override;
    void EndDrawDL(ZelVizElementType type) override;

    // --- Shadows: the scene as always, but lights know what they don't reach ---
    int IsDualMapShadowingEnabled() override;
    int IsHardwareShadowingEnabled() override { return IsDualMapShadowingEnabled(); }
    void DrawDualMapShadowing(Zel3DViewpoint* viewpoint) override;
    void DrawHardwareShadowing(Zel3DViewpoint* viewpoint) override { DrawDualMapShadowing(viewpoint); }
    void BindShaderShadowTexture() override;
    void UnbindShaderShadowTexture() override;
    void BlendShadowOnScene() override;

    // --- The environment ---
    using ZelDrawRender::DrawInfinitePlane;
    void DrawInfiniteBackgrounds(const list<ZelVisInfiniteBackground>& backgrounds) override;
    void DrawInfinitePlane(ZelVisInfinitePlane& plane, float ratio) override;

    // --- Effects on the picture ---
    void DrawAdvancedHighlight(l_ZelVisAdvancedHighlight* highlight) override;
    void DrawGlowing(ZelVisGlowing* glowing) override;
    void DrawSSAO(ZelVisSSAO* occlusion) override;

    // --- Mirrors ---
    using ZelDrawRender::Draw3DMirror;
    void Draw3DMirror(Zel3DMirrorGP& mirror, unsigned int textureDimension) override;

    // --- Viewpoints and lists ---
    void BeginDraw(ZelViewpoint& viewpoint) override;
    void BeginDrawLeft(ZelViewpoint& viewpoint, int stereo, float value) override;
    void BeginDrawRight(ZelViewpoint& viewpoint, int stereo, float value) override;
    void SetPixelScale(float scale) override;
    void EndDraw(ZelViewpoint& viewpoint) override;
    void BeginDrawDL(ZelVizElementType type) override;
    void DrawDynamicGP(ZelDynamicGP& primitive) override;
    void DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive) override;
    using ZelDrawRender::DrawDynamicGP, ZelDrawRender::DrawZelVizDynamicPrimitive;
    void DrawDLL(const list<ZelPooledDisplayList>& displayLists, ZelVizElementType type) override;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override;
    ZelRender* PushMatrix(Zel3x3Matrix& matrix) override;
    void PopMatrix(ZelRender* render) override;

    // --- State ---
    void SetColor(float r, float g, float b, float a) override;
    void SetMaterialProperties(ZelGraphicMaterial& material) override;
    void SetTexture(int on, ZelGraphicMaterial& material) override;
    void SetLineAttributes(const int& thickness, const int& lineType) override;
    void SetPolygonMode(int mode) override;
    void SetPolygonOffset(int units) override;
    void SetColorMask(int mask) override;
    void SetAlphaTransparency(int on) override;
    void SetAllElementInZMode(int on) override;
    void SetClippingMode(int on) override;
    void DrawClippingPlanes(float* planes) override;
    int IsClippingPlanesPass2Activated() override { return 0; }
    void EndDrawClippingPlanes(float* planes) override;
    void SetBacks(zel::SolidBacks backs) override;
    bool BeginSolid(const zel::CutSolid& solid) override;
    void DrawClippingSections(l_ZelVisClippingSectionsFilter* filter) override;
    void EndDrawClippingSections(l_ZelVisClippingSectionsFilter* filter) override;
    void DrawScissor(float* polygon, ZelGraphicAttributeSet& set) override;
    void EndDrawScissor() override;
    void DrawLightSource(Zel3DLightSourceGP& light) override;

    // --- Faces ---
    void Draw3DFace(Zel3DFaceGP& face) override;
    void DrawPlacedFaces(std::span<const PlacedFace> faces) override;
    void DrawSurface(Zel3DBoundingGP& surface) override;
    void Draw3DCylinder(Zel3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCylinder1DTexture(Zel3DCylinderGP& cylinder, int) override { Draw3DCylinder(cylinder, 0); }
    void Draw3DCylinder2DTexture(Zel3DCylinderGP& cylinder, int) override { Draw3DCylinder(cylinder, 0); }
    void Draw3DCurvedPipe(Zel3DCurvedPipeGP& pipe) override;
    void Draw3DCurvedPipe1DTexture(Zel3DCurvedPipeGP& pipe) override { Draw3DCurvedPipe(pipe); }
    void Draw3DCurvedPipe2DTexture(Zel3DCurvedPipeGP& pipe) override { Draw3DCurvedPipe(pipe); }
    void DrawZelViz3DFace(ZelViz3DFace* face) override;
    void DrawZelViz3DFace1DTexture(ZelViz3DFace* face) override { DrawZelViz3DFace(face); }
    void DrawZelViz3DFace2DTexture(ZelViz3DFace* face) override { DrawZelViz3DFace(face); }

    // --- What is refined for the view ---
    using ZelDrawRender::DrawZelVizUV3DFace, ZelDrawRender::DrawZelVizUV3DEdge, ZelDrawRender::DrawZelVizUV3DLine;
    void DrawZelVizUV3DFace(ZelVizUV3DFace* face, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport) override;
    void DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport) override;
    void DrawZelVizUV3DLine(ZelVizUV3DLine* line, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport) override;

    // --- Lines and markers ---
    void Draw3DEdge(Zel3DEdgeGP& edge) override;
    void Draw3DEdges(Zel3DEdgeGP** edges, int count, int first) override;
    void Draw3DIndexedLine(Zel3DIndexedLineGP& line) override;
    void Draw3DBufferedIndexedLine(Zel3DIndexedLineGPVBO& line) override;
    void DrawZelViz3DEdge(ZelViz3DEdge* edge) override;
    void DrawZelViz3DLine(ZelViz3DLine* line) override;
    void DrawZelViz3DMarker(ZelViz3DMarker* marker) override;
    void DrawZelVizIndexed3DMarker(ZelVizIndexed3DMarker* marker) override;
    void Draw3DLine(Zel3DLineGP& line) override;
    void ImmediateDraw3DLine(const float* xyz, int count, int type, TessFlag flag) override;
    void ImmediateDraw3DMarker(const float* xyz, int count, ZelSymbolType symbol) override;

    // --- 2D ---
    void ImmediateDraw2DLine(const float* xy, int count, int type, TessFlag flag) override;
    void ImmediateDraw2DMarker(const float* xy, int count, ZelSymbolType symbol) override;
    void ImmediateDraw2DPolygon(const float* xy, int count, int fill, int primitives, const int* types,
                                const int* sizes, const int* indices, TessFlag flag) override;
    void ImmediateDraw2DQuadStrip(const float* xy, int count, const float* rgb, const unsigned char& flag) override;
    void ImmediateDrawVoxelTree(ZelVizVoxelGP* voxels, int stopLevel, int mode, float value) override;
    void ImmediateDrawOcclusionBox(float xMin, float xMax, float yMin, float yMax, float zMin, float zMax) override;
    void ImmediateDrawTriangle(float* a, float* b, float* c) override;

    // --- Texts and images ---
    void ImmediateDraw2DAnnotationText(const float* xy, const ZelUnicodeString& text, ZelAnchorPoint anchor,
                                       float height, int option, const ZelGraphicAttributeSet* first,
                                       const ZelGraphicAttributeSet* second) override;
    void ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString& text, ZelAnchorPoint anchor,
                                       float size, int option) override;
    void ImmediateDraw2DImagePixel(const float* xy, const ZelPixelImage* image, int alphaMode, int dx, int dy) override;
    void ImmediateDraw3DImagePixel(const float* xyz, const ZelPixelImage* image, int dx, int dy,
                                   int alphaMode) override;
    void ReadFrontBuffer(const int* rectangle, ZelPixelImage* image) override; // left, bottom, width, height

protected:
    void ApplyAttributes() override;

private:
    // --- The picture as a whole ---
    bool HasSprites(const ZelViewpoint& viewpoint) const;
    void RestoreSprites(const ZelViewpoint& viewpoint);
    void KeepSprites(const ZelViewpoint& viewpoint);

    // --- Shadows and mirrors ---
    int UseShadow(const Zel3DLightSourceGP& light); // its number, from 1 on; 0: the light casts none
    void MakeTransparent();
    void BeginReflection(); // within the current mirror's surface
    void EndReflection();

    // --- Effects. They show what they make of the pass's texture ---
    void DrawEffect(Zel3DFaceGP& face, const ZelGraphicMaterial* material, float level = 1);
    void DrawOverWindow(ZelVisuTexture& picture, const ZelGraphicMaterial& material,
                        const std::function<void(const ZelShaderEffect::Setter&)>& giveParameters);
    void PushFlatDrawing(unsigned factorBelow); // until PopAttrib: blended over the picture, whatever its depths
    void CoverWindow(ZelVisuTexture& picture, unsigned factorBelow); // by the program in use
    void CoverWindow();                                              // the same, with GL as it is set

    // --- The environment ---
    void DrawBackground(const ZelVisInfiniteBackground& background, const float* toClip);
    float GetOpacity(const ZelVisInfinitePlane& ground) const;
    void DrawDisc(const ZelVisInfinitePlane& plane, const float* toClip); // by the program in use
    void DrawGround(ZelVisInfinitePlane& plane, const zel::OpenGLMatrix& toScene, const float* toClip);
    void DrawShadowOnGround(const ZelVisInfinitePlane& plane, const zel::OpenGLMatrix& toEye, const float* toClip);
    void WriteGroundDepths(const ZelVisInfinitePlane& plane, const float* toClip);
    void DrawGrids(const ZelVisInfinitePlane& plane, const float* toClip);
    void DrawDashes(const zel::OpenGLEffects::Shape& lines, const float* toClip, int width, int period);
    bool BindEffectTexture(const char* parameter, const ZelGraphicMaterial& material);

    // --- Viewpoints and state ---
    struct ListState;
    void LeaveContext();
    void FindLayers(const list<ZelViewpoint>& viewpoints);
    int GetLayer(const ZelViewpoint& viewpoint) const;
    void BeginDrawEye(ZelViewpoint& viewpoint, zel::Eye eye, float distance);
    bool IsInScene() const; // the viewpoint being drawn
    void ChooseDepths(const ZelViewpoint& viewpoint);
    void RankFaces(int rank);
    void MoveToSample(zel::OpenGLFrame& frame) const;
    void SetView(zel::OpenGLFrame& frame);
    void SetView2D(zel::OpenGLFrame& frame, const zel::Screen& own);
    zel::Screen SetViewport(zel::OpenGLFrame& frame); // answers what the view is drawn on
    void ApplyColor();
    bool CompareLines(const list<ZelPooledDisplayList>& displayLists, ZelVizElementType type);
    void CompareWithSurfaces(ZelVizElementType type);
    void DrawLinesAmongFaces(const list<ZelPooledDisplayList>& displayLists);
    void CompareLinesWithin(unsigned value, unsigned mask); // of the stencil
    zel::OpenGLPicture::Part FindPartAroundScissor() const;
    void UseSurfaces(unsigned depths);
    bool IsMixed() const; // with what is there, so that alpha counts
    bool ShowsBacks() const;
    struct Scissor {
        const float* polygon;
        zel::OpenGLMatrix matrix;
        unsigned bit; // of the stencil; 0: the first one's stands for this one, too
    };
    void OpenScissor(Scissor scissor);
    void UniteScissors();
    unsigned GetScissorBits() const;
    void ApplyScissors();
    void DrawIntoStencil(unsigned bit, const zel::OpenGLMatrix& matrix, const std::function<void()>& draw);
    void DrawWhole(const std::function<void()>& draw);
    void UpdateClippingPlanes();
    void AddFilterPlanes();
    uint32_t GetIndexedColor(int index) const;

    // --- The surfaces where sections cut solids ---
    struct Area { // of the window, in GL's clip space
        float left = -1, bottom = -1, right = 1, top = 1;
        void operator+=(const Area& other);
        bool Meets(const Area& other) const;
    };
    struct Cuts { // by the same sections at the same place
        zel::OpenGLSections::Texels texels;
        Area area; // where their solids are seen
    };
    Area FindArea(const zel::CutSolid& solid) const;
    void UseSections(const zel::OpenGLSections::Texels& texels);
    void UseCuts(const Cuts& cuts);
    void LimitTo(const Area& area);
    void LimitToCuts();
    void DrawCuts(const list<ZelPooledDisplayList>& displayLists);
    bool FindSurfaces(bool areNext);
    zel::OpenGLPicture& DrawCutsAside(const list<ZelPooledDisplayList>& displayLists);
    bool ShowCuts(const zel::OpenGLPicture& surfaces);

    // --- Elements ---
    GLuint FindTexture(ZelTexturePixelImage& image);
    const ZelVisGPUStorage* FindWhole(unsigned id, unsigned space) const;
    template<class Load> unsigned FindSlice(unsigned& id, unsigned space, Load load);
    unsigned FindVertices(ZelVizVertexBuffer& buffer);
    void DrawFace(const ZelViz3DFace& face, ZelVizVertexBuffer& buffer);
    void DrawIndexed(const zel::IndexList& indices, ZelVizVertexBuffer& buffer, int type);
    void DrawIndexed(const zel::IndexList& indices, const float* points, unsigned pointCount, int type,
                     const zel::Outward* outwards = nullptr); // one for each point; dashes look at them
    template<class Refine> bool DrawRefined(Zel3DViewpoint* viewpoint, Zel3DViewport* viewport, Refine refine);
    template<class Data> static void TakeRefined(void* render, Data& data)
    {
        static_cast<ZelOpenGLDrawRender*>(render)->AddRefined(data);
    }
    void AddRefined(const ZelRefinementEngine::MeshCBData& mesh);
    void AddRefined(const ZelRefinementEngine::BarsCBData& bars);
    void KeepPieces(const ZelRefinementEngine::BarsCBData& bars);
    void DrawPieces();
    int GetLevel(bool areLetters);
    void AddDrawing();
    void DrawFan(const float* xy, int count);
    void DrawPrimitives(const float* xy, int primitives, const int* types, const int* sizes, const int* indices);
    void DrawText(const float* point, const ZelUnicodeString& text, const zel::TextOnScreen& placed);
    void DrawImage(const float* point, const ZelPixelImage& image, const zel::ScreenBox& box, int alphaMode);
    void DrawLine(const float* xyz, int count, int type, TessFlag flag);
    const float* WithDepth(const float* xy, int count); // three floats a point, valid until the next call

    ZelOpenGLContext& m_context;
    zel::OpenGLDrawing& m_drawing;
    ZelOpenGLStateMachine& m_states;
    const size_t m_outerPushes; // of states; 0: this render isn't used within another one
    const bool m_wasClamped;    // depths, before
    ZelRef<ZelRefinementEngine> m_engine;
    using Piece = std::vector<std::array<float, 3>>;
    std::vector<Piece> m_pieces; // of a refined line with a pattern
    const ZelViewpoint* m_firstMainViewpoint = nullptr;
    int m_mainView = 0;              // how many main 3D ones came before the present one
    bool m_drawsScene = false;       // not what is drawn over it
    bool m_showsKeptPicture = false; // with the environment
    bool m_isOverPicture = false;    // that one, or one from before
    zel::OpenGLDrawing::Depths m_depths;
    int m_rank = 0;              // of the faces in the list being drawn, see RankFaces
    bool m_keepsPicture = false; // for later frames
    struct Layer {
        const ZelViewpoint* viewpoint;
        int rank; // 1 for the first one over the scene, -1 below it
    };
    std::vector<Layer> m_layers;     // 3D views of the whole window beside the scene's
    int m_layer = 0;                 // of the present viewpoint; 0: the scene's, or a part of the window
    int m_shadowCount = -1;          // in use; -1: drawn without
    zel::OpenGLMatrix m_view;        // the scene to the eye
    uint16_t m_frame = 1;            // of the storage manager
    bool m_transient = false;        // what is drawn lives for this frame only, and isn't stored
    std::vector<Scissor> m_scissors; // those open
    zel::OpenGLSections m_sections;
    std::vector<Cuts> m_cuts;                // through solids of the present list
    std::vector<Cuts> m_currentCuts;         // whose surfaces are drawn
    int m_window[4] = {};                    // that they may be drawn into: its corners
    zel::OpenGLPicture* m_picture = nullptr; // that they belong to, meanwhile
    bool m_clippingOn = true;
    bool m_hidesBacks = false;                         // of solids, but for hollow ones that one sees into
    zel::SolidBacks m_backs = zel::SolidBacks::Hidden; // of what is drawn
    bool m_seesInside = false;                         // the planes in force cut the eye away
    int m_ownPlanes = 0;                               // of those in force, without what filters add
    std::vector<std::array<float, 4>> m_filterPlanes;  // as the eye sees them
    std::vector<size_t> m_outerPlanes;                 // how many there were outside each open bracket
    std::vector<GLuint> m_refusedTextures;             // the next frame tries them again
    float m_ownColor[4] = {0, 0, 0, 1};
    bool m_glass = false;     // the current material has a transparency of its own
    bool m_texels = false;    // or its texture has
    bool m_replaces = false;  // which stands in place of the colour
    GLuint m_surfaces = 0;    // their depths, for lines; 0: not known yet
    unsigned m_leftLines = 0; // a bit for each list of faces whose lines are still to be drawn
    bool m_hidesOnly = false; // faces leave what is behind them, and hide lines
};
