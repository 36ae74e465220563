#pragma once

#include "kernel/core/Screen.h"
#include "kernel/core/UseRef.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/core/ZelVisShadowVersion.h"
#include "platform/framework/ZelCallbackManager.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelString.h"
#include "platform/mathematics/ZelMathVector.h"

#include <memory>
#include <mutex>
#include <optional>
#include <vector>

class Zel3DBagRepWithBox;
class Zel3DLightSourceRep;
class Zel3DMirroring;
class Zel3DViewpoint;
class Zel4x4Matrix;
class ZelCharacterFont;
class ZelColorMap;
class ZelCullingRender;
class ZelDataShadowMapping;
class ZelDrawRender;
class ZelFPSThread;
class ZelFrameData;
class ZelGraphicMaterial;
class ZelMathPlane;
class ZelPassContainerGeneral;
class ZelPixelImage;
class ZelPooledThread;
class ZelRender;
class ZelRepPath;
class ZelRepRender;
class ZelSupportAlgoFactory;
class ZelSwapEvent;
class ZelUpdateEvent;
class ZelViewpoint;
class ZelVis2DModeFilter;
class ZelVisAdvancedHighlightData;
class ZelVisContextFilter;
class ZelVisDynamicRenderingQualityData;
class ZelVisInfiniteEnvironment;
class ZelVisInfiniteEnvironmentOverload;
class ZelVisInfiniteEnvironmentStack;
class ZelVisuContext;
class ZelVisuTexture;
class ZelVizDisplayContext;
class ZelWaitingPoint;
class l_ZelSupport;
enum ZelVis2DModeType : int;
namespace zel {
class SupportEffects;

// Where a support draws.
struct SupportSurface {
    void* m_display = nullptr;
    float m_width = 0, m_height = 0;
    float m_pixelDensity = 3.6f, m_pixelAspect = 1;
    float m_pixelScale = 1;
    int m_pBufferActivated = 0;
    int m_drawingRepPath = 0;
    unsigned int m_drawingMask = ~0u;
};

// How it draws.
struct SupportSettings {
    static constexpr int LineTypeCount = 7, LineTypeLengthCount = 16;
    struct Planes {
        int count = 0;
        float points[6][3] = {}, normals[6][3] = {};
    };
    struct LineTypes {
        int counts[LineTypeCount];
        float lengths[LineTypeCount][LineTypeLengthCount]; // drawn, left out, drawn, ...
    };

    unsigned int m_viewMode = 3;
    bool m_drawsWires = false;
    unsigned int m_seeThru = 0;
    std::shared_ptr<ZelMathPlane> m_seeThruPlane;
    unsigned int m_levelOfDetail = 0x7C200000;
    ZelVis2DModeType m_2DMode{};
    Planes m_clippingPlanes;
    int m_clippingMode = 0;
    int m_boxPlaneCount = 0;
    ZelMathPointf m_boxPoints[6];
    ZelMathDirectionf m_boxNormals[6];

    float m_ambientLight[3] = {0.5f, 0.5f, 0.5f};
    bool m_isDim = false, m_isInFog = false;
    unsigned int m_ambientActivation = 1;
    float m_defaultCoefficients[3] = {1, 1, 0.58593798f};
    static const LineTypes defaultLineTypes;
    LineTypes m_lineTypes = defaultLineTypes;

    int m_jitteringSamples = 0;
    int m_logicalOperation = 0;
    int m_transparencyMode = 0, m_antiAliasingMode = 0, m_fogMode = 0;
    int m_lightViewerMode = 0;
    int m_attributeResetMode = 0;
    int m_lightingDisabled = 0;
    int m_blankingPolygonMode = 1;
    int m_advancedDrawing = 1;
    int m_multiThreadCullingMode = 0;

    float m_modelSag = 0.5f;
    int m_modelCullingSize = 2;

    UseRef<ZelGraphicMaterial> m_material;
    ZelRef<ZelVizDisplayContext> m_displayContext;
    std::shared_ptr<ZelMathPlane> m_2DModePlane;
    ZelRef<ZelVis2DModeFilter> m_2DModeFilter; // walks keep the one that they have started with
    ZelRef<ZelVisContextFilter> m_contextualFilter;

    // Of an environment, in place of what was asked for.
    std::optional<ZelVisColorf> m_imposedLight;
    std::optional<ZelVisColorf> m_ownBackground; // while the colour map has the imposed one
    bool m_hidesMaterial = false;
};
}

// The surface that viewpoints are drawn into, with the settings that every render copies when it is built for it. The
// windows of viewers and the off-screen targets of the graphics driver derive from it; what only a driver can do is
// empty here. A plain support draws nothing, but boxes can be measured and scenes walked with it.
class ZelSupport : public ZelCallbackManager, private zel::SupportSurface, private zel::SupportSettings {
public:
    ZelSupport(const int width, const int height, const void* display); // display -1: none
    ZelSupport(const ZelSupport& source);                               // the same viewpoints and most settings
    ZelSupport& operator=(const ZelSupport&) = delete;
    ~ZelSupport() override;
    static const ZelSupport& GetPlain();   // for walks that only measure: 100 x 100 pixels without a display
    void ShowAs(const ZelSupport& master); // for the windows of a wall: all settings, on a surface of their own

    l_ZelSupport* GetLetter() const { return m_letter.get(); }

    // --- Viewpoints, drawn in ascending order of priority ---
    // Takes over one reference. placement 0: before those of equal priority, else after them.
    virtual void AddViewpoint(ZelViewpoint* viewpoint, int placement);
    virtual void RemoveViewpoint(ZelViewpoint* viewpoint); // hands the reference back
    void InitViewpoints();                                 // frames those that never were
    list<ZelViewpoint>& GetViewpoints() { return m_viewpoints; }
    const list<ZelViewpoint>& GetViewpoints() const { return m_viewpoints; }
    Zel3DViewpoint* GetMain3DViewpoint() const; // the first that is its viewer's main one, or null

    // --- Size. Width, height, density and aspect are the four window values that viewpoints take ---
    float GetWidth() const { return m_width; } // pixels
    float GetHeight() const { return m_height; }
    void SetSize(float width, float height);
    void ScaleTo(float width, float height); // shows the same as before, larger or smaller
    // How many pixels stand for one of those that lines, symbols and texts count. Only larger pictures have more.
    float GetPixelScale() const { return m_pixelScale; }
    zel::Screen GetScreen() const { return {m_width, m_height, m_pixelDensity, m_pixelAspect, {}}; } // all four
    float GetPixelDensity() const { return m_pixelDensity; } // pixels per millimetre
    float GetPixelAspect() const { return m_pixelAspect; }   // a pixel's width divided by its height
    virtual void ComputeVideoSize(void* display);            // measures the last two; null: the support's own display
    void* GetDisplay() const { return m_display; }
    void SetDisplay(void* display) { m_display = display; }

    // --- Frames ---
    virtual ZelCullingRender* CreateCullingRender(); // both for the caller to delete; null: none
    virtual ZelDrawRender* CreateDrawingRender();
    // The main scene, then furtive elements, then dialogs.
    virtual void DrawWithRender(ZelRender& render, list<ZelViewpoint>& viewpoints);
    // Walks each viewpoint once, but for empty ones, and answers those. ResetDL gives back the display lists that they
    // have now.
    virtual list<ZelViewpoint> Culling(list<ZelViewpoint>& viewpoints);
    virtual void Drawing(list<ZelViewpoint>& viewpoints); // draws nothing any more
    void ResetDL(list<ZelViewpoint>& viewpoints);
    // One whole frame on the calling thread, past the frame manager; nothing without a tree of passes. A viewpoint is
    // shown in place of those of the support.
    void DoDrawJob() { DrawSceneDirectly(nullptr, 0); }
    virtual void Draw() { DoDrawJob(); }
    void DrawSceneDirectly(ZelViewpoint* viewpoint, short noSwap);
    void InitAlgoData(ZelFrameData* frame); // what a frame draws when it starts now

    // --- The tree of passes (ZelSupportFrames.cpp). A new one waits until the frame manager puts it in force ---
    void UpdateAlgo();                                       // has the factory build one
    ZelPassContainerGeneral* GetPassContainer() const;       // the new one, if there is one
    void SetNewPassContainer(ZelPassContainerGeneral* tree); // takes over one reference
    void UncachePassContainer();
    static void SetAlgoFactory(ZelSupportAlgoFactory* factory); // of all supports, with a reference; null: unchanged
    // Asks for a new tree of passes. Running passes lock the flag, so that what they set themselves doesn't ask.
    void SetUpdatePassAlgoFlag(short value);
    short GetUpdatePassAlgoFlag() const { return m_updatePassAlgo; }
    void LockUpdatePassAlgoFlag() { ++m_updatePassAlgoLocks; }
    void UnlockUpdatePassAlgoFlag() { --m_updatePassAlgoLocks; }
    // The number of threads, below 0: off; only while "ZelSortRep" is set. With several, parts that lie in one plane
    // may cover each other in another order in each frame.
    virtual void SetMultiThreadCullingMode(int mode);
    int GetMultiThreadCullingMode() const { return m_multiThreadCullingMode; }
    // Milliseconds that each thread needed for its share of the last culling. Passes write them on their own threads.
    std::vector<float> GetCullingTimes() const;
    void SetCullingTimes(std::vector<float> times);
    ZelPooledThread* GetContextThread() const { return nullptr; } // contexts belong to the event loop's thread
    virtual void SetOcclusionMode(const short mode);
    virtual short GetOcclusionMode() const; // 0 in stereo, without hidden lines, on small supports and for single paths
    // Depths of the occluders that were drawn: five square levels, 128 pixels wide down to 8, rows from the bottom up.
    // Made on first use, with 1 (nothing drawn) everywhere.
    static constexpr int OcclusionLevelCount = 5;
    static constexpr int GetOcclusionMapSize(int level) { return 128 >> level; }
    float* GetOcclusionMap(int level);
    int IsDrawingRepPath() const { return m_drawingRepPath; }
    void SetDrawingRepPath(int on) { m_drawingRepPath = on; }
    unsigned int GetDrawingMask() const { return m_drawingMask; } // groups of element lists to draw
    void SetDrawingMask(unsigned int mask) { m_drawingMask = mask; }

    // --- While a view moves, it is drawn faster than asked for. What is set meanwhile holds once it rests ---
    enum InMotion : unsigned int { HiddenLinesAreEdges = 1, EdgesAreLeftOut = 2, DetailIsLeftOut = 4 };
    void SetInMotion(unsigned int how, bool on);
    struct Quality {
        float sag;
        int cullingSize;
    };
    void SetQualityInMotion(std::optional<Quality> quality) { m_qualityInMotion = quality; }

    // --- View mode (ZelViewMode.h) ---
    void SetViewMode(const int bits, const int set); // with the bits that they imply and exclude
    int GetViewMode() const
    {
        return m_seeThru ? seeThruViewMode : int(m_inMotion ? GetViewModeInMotion() : m_viewMode);
    }
    int ViewMode(const int mask) const { return GetViewMode() & mask; }
    int GetLineDisplay() const { return ViewMode(0x80) != 0; } // lines in place of faces: none looks away
    bool DrawsWires() const { return m_drawsWires; }           // in place of faces
    void SetWires(bool on) { m_drawsWires = on; }
    void SetSeeThruMode(unsigned int on) { m_seeThru = on & 1; } // shadows of the versions 1 to 4 switch it off
    unsigned int GetSeeThruMode() const { return m_seeThru; }
    void SetSeeThruPlane(ZelMathPlane* plane); // copied, as the next one
    ZelMathPlane* GetSeeThruPlane() const { return m_seeThruPlane.get(); }
    // A 2D mode, with a plane of the model, changes how renders that are made from then on show main 3D viewpoints.
    void Set2DMode(ZelVis2DModeType type); // off forgets the plane
    ZelVis2DModeType Get2DMode() const { return m_2DMode; }
    void Set2DModePlane(ZelMathPlane& plane);
    ZelMathPlane* Get2DModePlane() const { return m_2DModePlane.get(); }
    // In force while the view mode has one of its bits for context filters.
    void SetViewModeContextualFilter(ZelVisContextFilter* filter);
    ZelVisContextFilter* GetViewModeContextualFilter() const { return m_contextualFilter.Get(); }
    void FillRenderWithFilter(ZelRepRender& render) const; // each render calls it when it is made

    // --- Planes: three floats a point or normal. Normals point to what clipping keeps, and out of a box.
    //     The mode is only kept ---
    void AddClippingPlane(const int count, const float* points, const float* normals, const int mode); // all; up to 6
    void RemoveClippingPlane();
    int GetClippingPlaneCount() const { return m_clippingPlanes.count; }
    int GetClippingMode() const { return m_clippingMode; }
    const float* GetClippingPoints() const { return m_clippingPlanes.points[0]; }
    const float* GetClippingNormals() const { return m_clippingPlanes.normals[0]; }
    void SetBoxPointAndNormal(const int count, const float* points, const float* normals); // 6, or none
    int GetBoxPlaneCount() const { return m_boxPlaneCount; }
    const ZelMathPointf* GetBoxPoints() const { return m_boxPoints; }
    const ZelMathDirectionf* GetBoxNormals() const { return m_boxNormals; }

    // --- Colours, light, material ---
    ZelColorMap* GetColorMap() const { return m_colorMap.get(); }
    virtual void SetBackgroundColor(const float r, const float g, const float b); // an entry of the colour map
    void GetBackgroundColor(float* r, float* g, float* b) const;
    virtual void SetGlobalAmbientLight(const float r, const float g, const float b);
    const float* GetGlobalAmbientLight() const; // red, green, blue
    void SetAmbientActivation(unsigned int on);
    unsigned int GetAmbientActivation() const { return m_imposedLight ? 1 : m_ambientActivation; }
    // Dim light and fog, until the user chooses others.
    void DimScene(bool on) { m_isDim = m_isInFog = on; }
    void SetGraphicMaterial(ZelGraphicMaterial* material); // of whatever has none of its own
    void ResetGraphicMaterial();
    ZelGraphicMaterial* GetGraphicMaterial() const { return m_hidesMaterial ? nullptr : m_material.Get(); }
    void SetDefaultFxMaterial(ZelGraphicMaterial* material); // only kept
    ZelGraphicMaterial* GetDefaultFxMaterial() const { return m_defaultFxMaterial.Get(); }
    const float* GetDefaultCoefficients() const { return m_defaultCoefficients; } // three, of renders' own material
    void SetDefaultCoefficients(float diffuse, float specular, float shininess);
    static int _MaxNbLight; // lights that the driver can show at once; 0 until a driver says it
    int GetActiveLightCount() const { return m_activeLightCount; }
    void SetActiveLightCount(int count) { m_activeLightCount = count; }

    // --- Lines and text ---
    using zel::SupportSettings::LineTypeCount, zel::SupportSettings::LineTypeLengthCount;
    void GetLinetypeTable(int* counts, float (*lengths)[LineTypeLengthCount]) const;
    void SetLinetypeTable(const int* counts, const float (*lengths)[LineTypeLengthCount]); // only noted
    void SetDisplayContext(ZelVizDisplayContext* context); // with a reference; null: the user's line types
    ZelVizDisplayContext* GetDisplayContext() const { return m_displayContext.Get(); }
    virtual ZelCharacterFont* GetCharacterFont() const; // one for all supports
    static ZelCharacterFont* FindCharacterFont();       // the same without a support
    static void SetCharacterFont(ZelCharacterFont* font);

    // --- Stereo, buffers, anti-aliasing ---
    // Each eye stands aside by the value in thirtieths of the focus, where both see the same place. A viewpoint may
    // have eyes of its own (SetStereoViewpoint).
    virtual void SetStereoMode(const int mode, const float value);
    int GetStereoMode() const { return m_stereoMode; }
    float GetStereoValue() const { return m_stereoValue; }
    virtual void SwitchBack() { m_frontBuffer = 0; }
    virtual void SwitchFront() { m_frontBuffer = 1; }
    virtual void SwitchBackLeft() { m_frontBuffer = 0; }
    virtual void SwitchBackRight() { m_frontBuffer = 0; }
    virtual void SwitchFrontLeft() { m_frontBuffer = 1; }
    virtual void SwitchFrontRight() { m_frontBuffer = 1; }
    int IsFrontBuffer() const { return m_frontBuffer; }
    void SetNbJitteringSamples(int samples) { m_jitteringSamples = samples; }
    int GetNbJitteringSamples() const { return m_jitteringSamples < 1 ? 1 : m_jitteringSamples; }
    int GetUndrawMode() const { return m_undrawMode; } // 1: undrawing restores a saved picture, 0: draws again
    void SetUndrawMode(int mode) { m_undrawMode = mode; }

    // --- Plain switches, copied by renders or read by viewers and passes ---
    virtual void SetLogicalOperation(const int operation)
    {
        m_logicalOperation = operation;
    } // of GL, as 0x1506; 0: none
    int GetLogicalOperation() const { return m_logicalOperation; }
    int GetTransparencyMode() const { return m_transparencyMode; }
    void SetTransparencyMode(int mode) { m_transparencyMode = mode; }
    int GetAntiAliasingMode() const { return m_antiAliasingMode; }
    void SetAntiAliasingMode(int mode) { m_antiAliasingMode = mode; }
    int GetFogMode() const { return m_isInFog ? 1 : m_fogMode; }
    void SetFogMode(int mode) { m_fogMode = mode, m_isInFog = false; }
    int GetLightViewerMode() const { return m_lightViewerMode; }
    enum AttributeReset { LeaveOutPlainReps = 2 }; // the main view shows only reps that don't keep their attributes
    int GetAttributeResetMode() const { return m_attributeResetMode; } // of these bits
    void SetAttributeResetMode(int mode) { m_attributeResetMode = mode; }
    int IsLightingDisabled() const { return m_lightingDisabled; }
    void DisableLighting(int on) { m_lightingDisabled = on; }
    void SetBlankingPolygonMode(const int mode) { m_blankingPolygonMode = mode; } // only noted
    int GetBlankingPolygonMode() const { return m_blankingPolygonMode; }
    void SetPBufferActivated(const int on) { m_pBufferActivated = on; }
    int GetPBufferActivated() const { return m_pBufferActivated; }
    void SetAllowAdvancedDrawingCapabilities(int on) { m_advancedDrawing = on; }
    int GetAllowAdvancedDrawingCapabilities() const { return m_advancedDrawing; }
    short GetExposeJustDoneFlag() const { return m_exposeJustDone; }
    void UnsetExposeJustDoneFlag() { m_exposeJustDone = 0; }
    // Bit 31 forces the level of bits 11 to 19; bits 2 to 10, 23 and 24 are for voxel trees.
    unsigned int GetLevelOfDetailWord() const { return m_levelOfDetail; }
    void SetLevelOfDetailWord(unsigned int word) { m_levelOfDetail = word; }

    // --- What surrounds the scene (ZelSupportEnvironment.cpp). The last one pushed is in force, else the support's
    //     own, else the grid. It imposes its colours, lights and kind of view; what is set meanwhile waits until it
    //     goes ---
    void SetInfiniteEnvironment(ZelVisInfiniteEnvironment* environment); // shared; null: none
    void SetInfiniteEnvironment(const ZelString& name); // one of GetPredefinedList; others make a new one, in grey
    ZelString GetInfiniteEnvironmentRootName() const;
    void PushInfiniteEnvironment(const ZelString& name);
    void PopInfiniteEnvironment();
    void PushOverloadInfiniteEnvironment(ZelVisInfiniteEnvironmentOverload* overload);
    void PopOverloadInfiniteEnvironment(ZelVisInfiniteEnvironmentOverload* overload); // null: the last one
    void ActivateGridPlane(int on, const ZelMathDirectionf& normal, const ZelMathDirectionf& direction);
    void ModifyGridPlane(int automatic, ZelMathPointf origin, float radius);
    int IsGridPlaneActivated() const;
    void LockInfiniteEnvGroundUpdate(int lock); // nested; the ground stays while the scene changes
    void LockGridPlaneAutoPosition(int lock) { LockInfiniteEnvGroundUpdate(lock); }
    void UpdateInfiniteEnvGround(); // with the next frame
    void UpdateGridPlane() { UpdateInfiniteEnvGround(); }
    void InvalidInfiniteEnv(); // made anew for the next frame
    void UpdateInfiniteEnvironment();
    void CloneInfiniteEnvironment(const ZelSupport& other);     // without overloads
    ZelVisInfiniteEnvironment* GetCloneOfInfiniteEnvironment(); // as it is in force; for the caller, or null
    int
    IsEnvironmentActivated(const char* property) const; // "DefaultBackground", "DefaultLights", "DefaultProjection",
                                                        // "DefaultGravity", "PushEnv", "Update"; others: any at all
    int IsGlowingActivated() const;
    int IsSSAOActivated() const;
    // By the environment in force. Empty colours are those that were asked for.
    void ImposeLook(const std::optional<ZelVisColorf>& background, const std::optional<ZelVisColorf>& light,
                    bool hidesMaterial);
    ZelVisColorf GetOwnAmbientLight() const; // as it was asked for, black while it is off

    // --- Sprites: pictures of what doesn't change, kept between frames. What changes is marked by
    //     ZelRep::SetCollectPath(1), and drawn over them. All up to the mirrors: SupportEffects ---
    void ActivateSprites(int on);
    int GetSpritesActivation() const;
    void SetSpritesList(const list<ZelRepPath>& paths); // takes the paths over; for passes, which fill it anew
    list<ZelRepPath>* GetSpritesList();
    void ResetSpritesList();
    void SetUpdateSpritesMapsFlag(short on); // 1 after each change to what is kept, and to the view
    short GetUpdateSpritesMapsFlag() const;

    // --- Shadows ---
    virtual void SetShadowMode(const ZelVisShadowMode mode); // 1 shows the map, 2 to 4 shadows of AddShadowingLight
    ZelVisShadowMode GetShadowMode() const;
    void SetShadowVersion(const ZelVisShadowVersion version);
    ZelVisShadowVersion GetShadowVersion() const;
    virtual void SetShadowOnFlag(unsigned char on);
    unsigned char GetShadowOnFlag() const;
    virtual int IsShadowMappingPossible();
    virtual int IsShadowMappingPossible(ZelVisShadowVersion version);
    Zel3DBagRepWithBox* GetShadowingRep() const; // the scene that casts them
    // Each light has one record; null changes nothing. Of more than four, only version 5 shows the shadows of all.
    void AddShadowingLight(Zel3DLightSourceRep* light);
    void RemoveShadowingLight(Zel3DLightSourceRep* light);
    void SetShadowingLight(Zel3DLightSourceRep* light); // the only one, unless it is there already
    Zel3DLightSourceRep* GetShadowingLight(int index);  // null behind the last one, as the next
    ZelDataShadowMapping* GetShadowMappingData(int index);
    void UpdateLightShadowData(ZelDataShadowMapping* data); // takes the place of its light's record
    virtual void SetShadowMapSize(const int pixels);
    int GetShadowMapSize() const;
    // It lets light through at the foot of thin sheets; less on larger maps.
    void SetShadowPolygonOffset(int factor, int units);
    void GetShadowPolygonOffset(int& factor, int& units) const;
    void SetLightViewFitting(const ZelVisLightViewFittingMode mode);
    void SetLightViewFitting(const ZelVisLightViewFittingMode mode, Zel3DViewpoint*) { SetLightViewFitting(mode); }
    ZelVisLightViewFittingMode GetLightViewFitting() const;

    // --- Mirrors of the main 3D viewpoint, found and drawn while this is on ---
    void ActivateMirroring(int on);
    void UpdateMirroring(); // after a change of viewpoints; each frame does it, too
    Zel3DMirroring* GetMirroring() const;

    // --- Outlines around highlighted reps, where the tree of passes has a ZelPassHighlight ---
    void ActivateAdvancedHighlight(unsigned int on, const ZelVisAdvancedHighlightData& data);
    bool IsAdvancedHighlightActivated() const;

    // --- Quality: the sag of tessellations and the size under which reps are left out, in pixels ---
    float GetModelSag() const { return m_qualityInMotion ? m_qualityInMotion->sag : m_modelSag; }
    void SetModelSag(float sag) { m_modelSag = sag; }
    int GetModelCullingSize() const { return m_qualityInMotion ? m_qualityInMotion->cullingSize : m_modelCullingSize; }
    void SetModelCullingSize(int size) { m_modelCullingSize = size; }
    void SetDynamicRenderingQuality(const ZelVisDynamicRenderingQualityData& quality);

    // --- Minimum frame rate: a timer coarsens the quality while frames come late. Nothing happens while the setting is
    //     off; while it is on, the frames of a view in motion do all of this ---
    void StartTimer();
    void ResetTimer(); // a frame has ended
    void SuspendTimer();
    void StopTimer();
    void SetMotion(int on); // of the main viewpoint; the timer goes on from the present quality
    int IsInMotion() const { return m_motion; }
    int IsInterrupted() const { return m_interrupted; } // the frame's time is over
    void Interrupt() { m_interrupted = 1; }

    ZelUpdateEvent* GetUpdateEvent() const { return m_updateEvent.Get(); }
    ZelSwapEvent* GetSwapEvent() const { return m_swapEvent.Get(); }

    // --- What only a driver can do ---
    // Between these two an application may draw with GL, which finds greater depths nearer: glDepthFunc and
    // glClearDepth stay as they are.
    virtual short SetContext() { return 1; } // 0: refused, and nothing to unset
    virtual void UnsetContext() {}
    virtual ZelVisuContext* GetVisuContext() { return m_visuContext; }
    enum ClearBits : int { ClearDepths = 0x100, ClearColorsAndDepths = 0x4100, ClearAll = 0x4500 }; // those of GL
    virtual void Clear() {}
    virtual void Clear(int /*bits*/) {}
    virtual void Clear(int, const ZelVisColorf&) {}
    virtual void ClearStencil(int) {}
    virtual void EnableStencil(); // both in the state cache of the context
    virtual void DisableStencil();
    virtual void GrabZToTexture(int x, int y, int width, int height, ZelVisuTexture* texture); // the depths there
    virtual void Swap() {}
    virtual void SwapBackBuffer() {}
    virtual void SaveRenderBuffer() {} // keeps the picture of the main scene
    virtual void RestoreRenderBuffer() {}
    virtual void SetViewportSize(int, int) {}
    virtual HRESULT GivePBuffer(int&, int&) { return E_FAIL; } // width and height asked, then granted
    virtual void RendertoPixelBuffer(int) {}
    // Both read x, y, width, height into the given image or a new one for the caller; null: failed.
    virtual ZelPixelImage* GrabPixelImage(int, int, int, int, ZelPixelImage*, int) { return nullptr; }
    virtual ZelPixelImage* ReadPixelImage(int, int, int, int, ZelPixelImage*, int) { return nullptr; }
    virtual void* ReadZBuffer(int) { return nullptr; } // from malloc; 6 floats, 0 bytes
    virtual void WriteZBuffer(int, void*) {}
    virtual void DrawMapToWindow(ZelVisuTexture*, float, float, float, float) {}
    virtual void DrawMapToWindow(int, float, float, float, float) {}
    virtual void FilterDrawToWindow(short, short, short, short) {}
    virtual void ReadSprites(int) {}
    virtual void GetSprites(void**, void**) {} // colours and depths
    virtual void EmptySprites() {}
    virtual int GetContextId() { return 0; }
    virtual int GetLocalContextId() { return 0; }
    virtual int GetSupportId() { return 0; }
    virtual int PolyhedralHLR() { return 0; }
    virtual void BeginShadowMapRendering() {}
    virtual void EndShadowMapRendering() {}
    virtual void PrepareSpotShadowMap(float cutOff, float nearDistance, Zel4x4Matrix projection);

protected:
    ZelVisuContext* m_visuContext = nullptr; // of the driver's supports; not owned

private:
    static constexpr int seeThruViewMode = 11; // faces, edges and materials
    unsigned int GetViewModeInMotion() const;
    void PublishWorkingQuality(); // of the timer
    void DrawDirectFrame(ZelViewpoint* viewpoint, short noSwap);
    void TellStorages();
    void Update2DModeFilter();
    ZelVisInfiniteEnvironmentStack* GetEnvironments() const; // null until the first is set

    list<ZelViewpoint> m_viewpoints;
    std::unique_ptr<l_ZelSupport> m_letter;
    std::unique_ptr<zel::SupportEffects> m_effects;
    std::unique_ptr<ZelColorMap> m_colorMap;
    ZelRef<ZelUpdateEvent> m_updateEvent;
    ZelRef<ZelSwapEvent> m_swapEvent;

    zel::UseRef<ZelGraphicMaterial> m_defaultFxMaterial;
    int m_activeLightCount = 0;

    unsigned int m_inMotion = 0;
    std::optional<Quality> m_qualityInMotion;
    bool m_storagesKnowMaterials = false;

    int m_stereoMode = 0;
    float m_stereoValue = 0.5f;
    int m_frontBuffer = 0;
    int m_undrawMode = 0;
    short m_exposeJustDone = 0;

    ZelRef<ZelPassContainerGeneral> m_passContainer, m_newPassContainer;
    std::atomic<short> m_updatePassAlgo{1}, m_updatePassAlgoLocks{0}; // passes lock on their own threads
    short m_occlusionMode = 0;
    mutable std::mutex m_cullingTimesLock;
    std::vector<float> m_cullingTimes;
    std::atomic<float*> m_occlusionMaps{nullptr}; // all levels, the largest first

    int m_motion = 0;
    std::atomic<int> m_interrupted{0}; // by the timer's thread
    int m_timerActive = 0;
    float m_timerStep = 0, m_workingSag = 0.5f; // the timer changes its own quality, then publishes it
    int m_workingCullingSize = 2;
    std::unique_ptr<ZelWaitingPoint> m_periodStart, m_periodEnd;
    std::unique_ptr<ZelFPSThread> m_timerThread; // from the first start on
};
