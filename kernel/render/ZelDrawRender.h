#pragma once

#include "kernel/core/UseRef.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/render/ZelRender.h"
#include "kernel/render/ZelRenderMode.h"

#include <span>
#include <vector>

class ZelDataShadowMapping;
class l_Zel3DMirroring;
class l_ZelVisAdvancedHighlight;
class l_ZelVisClippingSectionsFilter;
class l_ZelVisInfiniteEnvironment;
class ZelMathPlane;
class ZelVisGlowing;
class ZelVisInfiniteBackground;
class ZelVisInfinitePlane;
class ZelVisSSAO;
class ZelVisuStateMachine;

// The render that turns recorded display lists into drawing. It decides what is drawn when, and in which colour; the
// graphics driver's subclass does the drawing, which is empty here.
//
// State is linear: there are no child renders. What a list changes holds until the next change.
class ZelDrawRender : public ZelRender {
    ZEL_CLASS(ZelDrawRender, ZelRender)
    explicit ZelDrawRender(const ZelSupport& support);
    ~ZelDrawRender() override;

    // --- A frame: the viewpoints' filled display lists. mode: the stereo mode, 0 for none ---
    void Draw(list<ZelViewpoint>& viewpoints, int mode, float value) override;
    void DrawFurtive(list<ZelViewpoint>& viewpoints, int mode, float value) override; // over the last picture
    void BeginDraw(ZelViewpoint& viewpoint) override;
    virtual void BeginDrawLeft(ZelViewpoint& viewpoint, int stereo, float value);
    virtual void BeginDrawRight(ZelViewpoint& viewpoint, int stereo, float value);
    virtual void EndJitteringDraw(unsigned int /*sample*/) {} // adds one sample of the anti-aliasing
    void DrawStandard3DViewpoint(Zel3DViewpoint* viewpoint);
    void DrawSeeThru(Zel3DViewpoint* viewpoint);       // cut by the support's plane; lines show through
    void DrawZ(Zel3DViewpoint* viewpoint);             // depths only
    void DrawShadowInScene(Zel3DViewpoint* viewpoint); // of the working light, without the scene

    // --- Replay ---
    virtual void BeginDrawDL(ZelVizElementType) {} // also around lists that are left out
    virtual void DrawDLL(const list<ZelPooledDisplayList>& displayLists, ZelVizElementType type);
    virtual void DrawDL(ZelDisplayList& displayList, ZelVizElementType type);
    virtual void EndDrawDL(ZelVizElementType) {}

    // --- For the drawing subclass ---
    ZelRender* PushMatrix(Zel4x4Matrix&) override { return this; }
    ZelRender* PushMatrix(Zel3x3Matrix&) override { return this; }
    void PopMatrix(ZelRender*) override {}
    virtual void SetColor(float /*r*/, float /*g*/, float /*b*/, float /*a*/) {}
    virtual void DrawClippingPlanes(float*) {}                 // a ZelClippingPlaneRecord, as the next two
    virtual int IsClippingPlanesPass2Activated() { return 1; } // what they cut is drawn twice
    virtual void DrawClippingPlanesPass2(float*) {}
    virtual void EndDrawClippingPlanes(float*) {}
    virtual void SetBacks(zel::SolidBacks) {}                      // of the solid whose faces come next
    virtual bool BeginSolid(const zel::CutSolid&) { return true; } // false: its cuts aren't drawn now
    virtual void DrawClippingSections(l_ZelVisClippingSectionsFilter* filter) { m_sections = filter; }
    virtual void EndDrawClippingSections(l_ZelVisClippingSectionsFilter*) { m_sections = nullptr; }
    // The surfaces of what the sections in force leave; see ZelVisProfileSectionManager::ComputeFullZoneSurfaces.
    HRESULT GetClippingVolumeDomains(float*& positions, float*& normals, int& floatCount, int*& indices,
                                     int*& trianglesPerZone, int& zoneCount);
    using ZelRender::Draw3DMirror;
    virtual void Draw3DMirror(Zel3DMirrorGP&, unsigned int /*textureDimension*/) {}
    virtual void SetAlphaTransparency(int) {}                   // on for the length of a dialog
    double GetPixelOffsetX() const { return m_pixelOffset[0]; } // of the sample being drawn, in pixels from the corner
    double GetPixelOffsetY() const { return m_pixelOffset[1]; }
    const float* GetColor() const { return m_color; } // red, green, blue, alpha as set last
    int IsLowlightWithoutTexture() const { return m_lowlightWithoutTexture; }
    int GetTextTotal() const { return m_textTotal; } // characters of geometric texts in the display list

    void Draw3DFaces(Zel3DFaceGP** faces, int count, int* opcodes) override; // a run of recorded faces, some planar
    // Recorded faces that each have a matrix to themselves. Behind them holds what the last one asked for.
    struct PlacedFace {
        Zel4x4Matrix* matrix;
        Zel3DFaceGP* face;
        ZelGraphicAttributeSet attributes;
        bool isBuffered;
        int reload; // the argument of Draw3DBufferedFace
    };
    virtual void DrawPlacedFaces(std::span<const PlacedFace> faces);
    // What a primitive asks for by itself, as if it stood in its attributes.
    void SetForeground(const int& colorIndex) override;
    void SetForegroundRGBA(int rgba) override;

    // View-dependent primitives are drawn one at a time, whatever the number of drawing threads. Behind them all is as
    // it was before.
    void DrawDynamicGP(ZelDynamicGP& primitive) override;
    void DrawDynamicGP(ZelDynamicGP& primitive, ZelViewpoint* viewpoint, ZelViewport* viewport);
    void DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive) override;
    void DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive, ZelViewpoint* viewpoint, ZelViewport* viewport);

    // --- Settings of a frame ---
    void LockMaterialChg(unsigned int on) { m_materialLock = int(on); } // 1: recorded materials don't count
    void UnlockMaterialChg() { m_materialLock = 0; }
    void FilterDialog(int on) { m_dialogFilter = on != 0; } // leaves dialogs out
    void SetVisuStateMachine(ZelVisuStateMachine* machine) { m_stateMachine = machine; }
    ZelVisuStateMachine* GetVisuStateMachine() const { return m_stateMachine; }
    void SetRenderMode(ZelRenderMode mode) { m_renderMode = mode; }
    ZelRenderMode GetRenderMode() const { return m_renderMode; }
    zel::RenderContent GetContent() const { return ZelGetRenderContent(m_renderMode); }
    void SetNbJitteringSamples(int samples) { m_samples = samples > 0 ? samples : 1; }
    int GetNbJitteringSamples() const { return m_samples; }
    void SetWidthAndHeight(const float& width, const float& height)
    {
        m_width = width, m_height = height, m_pixelScale = 1;
    }

    void SetMirroring(l_Zel3DMirroring* mirroring);
    l_Zel3DMirroring* GetMirroring() const { return m_mirroring.Get(); }
    bool DrawsReflection() const { return m_renderMode == ZelRenderReflection && m_mirroring; }

    // --- Outlines around what is highlighted, over the scene of each viewer ---
    void SetAdvancedHighlight(l_ZelVisAdvancedHighlight* highlight);
    int IsAdvancedHighlightActivated() const; // in this frame
    virtual void DrawAdvancedHighlight(l_ZelVisAdvancedHighlight*) {}

    // --- The environment, around the scene of each viewer ---
    bool DrawsGlow() const { return m_renderMode == ZelRenderSceneGlow || m_renderMode == ZelRenderBackgroundGlow; }
    virtual void DrawGlowing(ZelVisGlowing*) {} // over the scene
    virtual void DrawSSAO(ZelVisSSAO*) {}       // over its opaque faces
    void SetInfiniteEnvironment(l_ZelVisInfiniteEnvironment* environment);
    l_ZelVisInfiniteEnvironment* GetInfiniteEnvironment() const { return m_environment.Get(); }
    void DrawInfiniteEnvironment(); // before the scene
    void EndDrawInfiniteEnvironment();
    // plane: 0 the ground, 1 the plane of a grid. stage 1: with the scene, if it hides parts of it
    void DrawInfinitePlane(unsigned int plane, unsigned int stage);
    virtual void DrawInfiniteBackgrounds(const list<ZelVisInfiniteBackground>&) {}
    virtual void DrawInfinitePlane(ZelVisInfinitePlane&, float /*ratio*/) {} // see ComputeDrawRatio

    // --- Shadows: the maps of the lights that cast them, drawn while the stage isn't 0. The driver answers whether it
    //     can, and draws the viewpoint itself ---
    void SetShadowMappingDataList(const list<ZelDataShadowMapping>& data) { m_shadowData = data; } // not owned
    ZelDataShadowMapping* GetShadowMappingData(int i) const
    {
        return i >= 0 && i < m_shadowData.Count() ? m_shadowData[i] : nullptr;
    }
    void SetRenderShadowStage(int stage) { m_shadowStage = stage; }
    int GetRenderShadowStage() const { return m_shadowStage; }
    virtual int IsDualMapShadowingEnabled() { return 0; } // shadow versions 1 to 3
    virtual void DrawDualMapShadowing(Zel3DViewpoint*) {}
    virtual int IsHardwareShadowingEnabled() { return 0; } // version 4
    virtual void DrawHardwareShadowing(Zel3DViewpoint*) {}

    // --- Version 5: each light's shadow is a picture of its own, blended over the opaque scene ---
    void SetWorkingShadowLightNumber(unsigned int light) { m_workingShadowLight = light; } // whose picture is drawn
    unsigned int GetWorkingShadowLightNumber() const { return m_workingShadowLight; }
    bool DrawsOneShadow() const { return m_renderMode == ZelRenderBlendShadow; } // that picture
    virtual void BindShaderShadowTexture() {} // from now on surfaces show that shadow alone
    virtual void UnbindShaderShadowTexture() {}
    virtual void BlendShadowOnScene() {}

protected:
    bool IsInterrupted() const; // the frame's time is over; a view that begins later is drawn whole, not left empty
    void BeginAttributes();
    void ApplyAttributes() override;

    bool m_drawsCuts = false; // only solids that sections go through, each in the look of its cuts

private:
    struct Replay;

    void DrawViewpoint(ZelViewpoint& viewpoint);
    void DrawScene(Zel3DViewpoint& viewpoint);
    bool DrawWithShadows(Zel3DViewpoint& viewpoint);
    void OpenGround();
    ZelVisInfinitePlane* GetInfinitePlane(unsigned int plane) const;
    bool LiesOnClippingPlane(const ZelVisInfinitePlane& plane, float ratio) const;
    void DrawList(ZelViewpoint& viewpoint, int type, bool leaveOut);
    void Apply(zel::DisplayListOpcode opcode, void* value, Replay& replay);
    int FindPlacedFaces(const int* opcodes, void* const* values, int count, Replay& replay);
    void SetSampleOfPicture(); // over which paths are drawn
    void SetSample(int samples, int sample);
    template<class Action> void WithViews(ZelViewpoint* viewpoint, ZelViewport* viewport, Action draw);

    struct Color {
        float r, g, b, a = 1;
    };
    Color GetColorOf(int colorIndex) const;
    Color GetColorOf(const ZelGraphicAttributeSet& set, int shownColor) const;
    Color ChooseColor() const;
    Color ChooseForcedColor(const ZelGraphicAttributeSet& forced) const;
    template<class Action> void DrawByItself(Action draw);

    const zel::UseRef<ZelGraphicMaterial> m_ownMaterial; // the default one
    ZelVisuStateMachine* m_stateMachine = nullptr;
    ZelRenderMode m_renderMode = ZelRenderNormal;
    int m_samples = 1;
    double m_pixelOffset[2] = {0.5, 0.5};
    int m_materialLock = 0;
    int m_dialogFilter = 0;
    ZelRef<l_Zel3DMirroring> m_mirroring;
    ZelRef<l_ZelVisInfiniteEnvironment> m_environment;
    ZelRef<l_ZelVisAdvancedHighlight> m_highlight;
    float m_planeRatios[2] = {}; // of the planes that are still to be drawn for this viewpoint
    int m_groundClippingId = -1;
    l_ZelVisClippingSectionsFilter* m_sections = nullptr;
    list<ZelDataShadowMapping> m_shadowData;
    int m_shadowStage = 0;
    unsigned int m_workingShadowLight = 0;
    int m_textTotal = 0;
    static constexpr int AllLayers = -1;
    int m_layer = AllLayers; // of a drawing, that is drawn now
    bool m_isInOtherLayer = false;
    bool m_beginsLate = false;             // this view: the frame's time was over before
    bool m_isCut = false;                  // the solid whose faces come next
    bool m_isOnlyCounted = false;          // the faces that come next, where cuts are filled
    std::vector<PlacedFace> m_placedFaces; // found last
    int m_clippingResume = -1;             // where the open bracket of clipping planes began, until its second pass
    float m_seeThruOrigin[3], m_seeThruNormal[3];

    float m_color[4] = {0, 0, 0, 1};
    int m_lowlightWithoutTexture = 0;
};
