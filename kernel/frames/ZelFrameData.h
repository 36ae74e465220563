#pragma once

#include "kernel/core/ZelVisDynamicRenderingQualityData.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "platform/framework/ZelList.h"
#include "platform/threads/ZelMutex.h"

#include <atomic>
#include <memory>
#include <vector>

class Zel3DBagRep;
class Zel3DViewpoint;
class ZelDataShadowMapping;
class ZelPassContainerGeneral;
class ZelTexturePixelImage;
class ZelViewpoint;
class ZelVisGPUStorageManager;
class ZelVisInfiniteEnvUpdateData;
class ZelVisTexturesStorageManager;
class ZelVisuTexture;
class ZelVizDuration;
class ZelVizTimerInteraction;
class l_Zel3DMirroring;
class l_ZelVisAdvancedHighlight;
class l_ZelVisInfiniteEnvironment;

// What the passes of one frame share: what it draws, with which effects, and what one pass makes for a later one. The
// support fills it before the first pass; the window keeps it after the last one, for the times.
class ZelFrameData : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelFrameData, ZelVizBaseIUnknown)
    ZelFrameData();
    ZelFrameData(const ZelFrameData&) = delete;
    ZelFrameData& operator=(const ZelFrameData&) = delete;
    ~ZelFrameData() override;

    int GetFrameID() const { return m_frameID; } // from 1, never used twice

    // --- Viewpoints: clones, so that the frame shows the cameras of its start ---
    void SetMainViewpointList(const list<ZelViewpoint>& viewpoints);
    list<ZelViewpoint>& GetMainViewpointList() { return m_mainViewpoints; }
    const list<Zel3DViewpoint>& Get3DViewpointWithEffectList() const { return m_effectViewpoints; } // of viewers
    void SetOcclusionCullingViewpointList(const list<ZelViewpoint>& viewpoints) { m_occlusionViewpoints = viewpoints; }
    list<ZelViewpoint>& GetOcclusionCullingViewpointList() { return m_occlusionViewpoints; } // not owned

    // --- Shadows, one record a light ---
    void ResetShadowData();
    void AddShadowData(ZelDataShadowMapping* data); // adds a reference; null or one it has already: nothing
    list<ZelDataShadowMapping>& GetShadowDataList() { return m_shadowData; }

    // --- Effects, each with a reference of its own; null: none ---
    void SetAlgorithm(ZelPassContainerGeneral* root); // the tree that the frame was built from
    ZelPassContainerGeneral* GetAlgorithm() const { return m_algorithm.Get(); }
    void SetMirroring(l_Zel3DMirroring* mirroring);
    l_Zel3DMirroring* GetMirroring() const { return m_mirroring.Get(); }
    void SetInfiniteEnvironment(l_ZelVisInfiniteEnvironment* environment);
    l_ZelVisInfiniteEnvironment* GetInfiniteEnvironment() const { return m_environment.Get(); }
    ZelVisInfiniteEnvUpdateData* GetInfiniteEnvUpdateData() const
    {
        return m_environmentUpdate.get();
    } // with the first
    void SetAdvancedHighlight(l_ZelVisAdvancedHighlight* highlight);
    l_ZelVisAdvancedHighlight* GetAdvancedHighlight() const { return m_highlight.Get(); }

    // --- Plain values, nothing owned ---
    void SetDynamicMode(int on, const ZelVisDynamicRenderingQualityData& quality); // the view is moving
    int IsDynamicMode() const { return m_dynamicMode; }
    const ZelVisDynamicRenderingQualityData& GetDynamicRenderingQuality() const { return m_dynamicQuality; }
    bool KeepsReflections() const { return m_dynamicMode && m_dynamicQuality._mirror._noRedraw; } // while it moves
    void Drop() { m_dropped = true; } // memory is short: its other passes do nothing, and the window keeps its picture
    bool IsDropped() const { return m_dropped; }
    void SetDoNotSwapFlag(short on) { m_doNotSwap = on; }
    short GetDoNotSwapFlag() const { return m_doNotSwap; }
    void SetGPUStorageManager(ZelVisGPUStorageManager* manager) { m_gpuStorage = manager; } // of the frame's context
    ZelVisGPUStorageManager* GetGPUStorageManager() const { return m_gpuStorage; }
    void SetTexturesStorageManager(ZelVisTexturesStorageManager* manager) { m_texturesStorage = manager; }
    ZelVisTexturesStorageManager* GetTexturesStorageManager() const { return m_texturesStorage; }
    void SetZSpriteMap(ZelTexturePixelImage* map) { m_zSpriteMap = map; }
    ZelTexturePixelImage* GetZSpriteMap() const { return m_zSpriteMap; }
    void SetFrameSpriteMap(ZelTexturePixelImage* map) { m_frameSpriteMap = map; }
    ZelTexturePixelImage* GetFrameSpriteMap() const { return m_frameSpriteMap; }
    void SetDebuggingRep(Zel3DBagRep* rep) { m_debuggingRep = rep; }
    Zel3DBagRep* GetDebuggingRep() const { return m_debuggingRep; }

    // --- What each pass leaves here under its ID, from any thread. E_FAIL: nothing yet, and the argument stays ---
    void SetVizDuration(const ZelVizDuration& duration, int id);
    HRESULT GetVizDuration(ZelVizDuration& duration, int id);
    void GetTimer(ZelVizTimerInteraction** timer, int id); // made on first use
    void SetNbBegunChildren(int count, int id);
    HRESULT GetNbBegunChildren(int& count, int id);
    void SetNbEndedChildren(int count, int id);
    HRESULT GetNbEndedChildren(int& count, int id);

    // --- Textures that passes draw into for later passes, by name ---
    void AddVisuTexture(const char* name, ZelVisuTexture* texture); // in place of the one with that name
    void RemoveVisuTexture(const char* name);
    void GetVisuTexture(const char* name, ZelVisuTexture*& texture); // adds a reference; unknown name: unchanged
    void EmptyVisuTextures();
    list<ZelVisuTexture> GetAllTextures() const; // with those of shadows and of the texture manager

    void Clean(); // after the last pass: gives back what was made for this frame

private:
    struct PassData;
    struct NamedTexture;
    PassData& GetPassData(int id); // made on first use; under the lock
    const PassData* FindPassData(int id) const;

    const int m_frameID;
    list<ZelViewpoint> m_mainViewpoints, m_occlusionViewpoints;
    list<Zel3DViewpoint> m_effectViewpoints;
    list<ZelDataShadowMapping> m_shadowData;
    std::vector<NamedTexture> m_textures;
    std::vector<std::unique_ptr<PassData>> m_passData; // by ID
    ZelMutex m_mutex;                                  // around it: passes of a frame may run on several threads

    ZelRef<ZelPassContainerGeneral> m_algorithm;
    ZelRef<l_Zel3DMirroring> m_mirroring;
    ZelRef<l_ZelVisInfiniteEnvironment> m_environment;
    std::unique_ptr<ZelVisInfiniteEnvUpdateData> m_environmentUpdate;
    ZelRef<l_ZelVisAdvancedHighlight> m_highlight;

    int m_dynamicMode = 0;
    ZelVisDynamicRenderingQualityData m_dynamicQuality;
    short m_doNotSwap = 0;
    std::atomic<bool> m_dropped{false};
    ZelVisGPUStorageManager* m_gpuStorage = nullptr;
    ZelVisTexturesStorageManager* m_texturesStorage = nullptr;
    ZelTexturePixelImage *m_zSpriteMap = nullptr, *m_frameSpriteMap = nullptr;
    Zel3DBagRep* m_debuggingRep = nullptr;
};
