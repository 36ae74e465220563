#pragma once

#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelVisShadowVersion.h"
#include "kernel/effects/ZelVisAdvancedHighlight.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"

#include <cstdint>
#include <memory>
#include <vector>

class Zel3DBagRepWithBox;
class Zel3DLightSourceRep;
class Zel3DMirroring;
class Zel3DViewpoint;
class ZelViewpoint;
class ZelDataShadowMapping;
class ZelRepPath;
class ZelSupport;
class ZelVisInfiniteEnvironmentStack;

namespace zel {
// The environments, shadows, mirrors and sprites of a support. Its reps lie above the scene of the main 3D viewpoint,
// so that they hear of every change there, and follow it to another scene.
class SupportEffects {
public:
    struct Shadows {
        ZelVisShadowVersion version{3};
        int offsetFactor = 7, offsetUnits = 1;
        ZelVisLightViewFittingMode lightViewFitting = ZelFitLightViewToBox;
        int mapSize = 512;
    };

    explicit SupportEffects(ZelSupport& support);
    SupportEffects(const SupportEffects&) = delete;
    SupportEffects& operator=(const SupportEffects&) = delete;
    ~SupportEffects();
    void TakeOver(const SupportEffects& source); // what a copy of a support shows as well
    void FollowMainViewpoint();                  // and the environment, before each frame
    void FollowSelection();                      // the same, once filters are up to date

    // --- Environments ---
    ZelVisInfiniteEnvironmentStack* GetEnvironments() const { return m_environments.get(); } // null until used
    ZelVisInfiniteEnvironmentStack& UseEnvironments();
    void UpdateEnvironment(); // after a change: passes and mirrors follow it

    // --- Shadows ---
    const Shadows& GetShadows() const { return m_shadows; }
    Shadows& ChangeShadows() // for one change
    {
        ForgetShadowMaps();
        return m_shadows;
    }
    unsigned char AreShadowsOn() const { return m_shadowsOn; }
    void SwitchShadows(unsigned char on);
    void ForgetShadowMaps(); // the next frame makes them anew
    Zel3DBagRepWithBox* GetCasters() const { return m_casters.get(); }
    void AddLight(Zel3DLightSourceRep* light);
    void RemoveLight(Zel3DLightSourceRep* light);
    void SetOnlyLight(Zel3DLightSourceRep* light);
    ZelDataShadowMapping* GetShadowData(int index) const;
    void ReplaceShadowData(ZelDataShadowMapping* data);

    // --- Mirrors ---
    void SwitchMirrors(bool on);
    Zel3DMirroring* GetMirrors() const { return m_mirrors.get(); }

    // --- Outlines of highlighted reps ---
    void SwitchHighlight(const ZelVisAdvancedHighlightData* data); // null: off
    ZelVisAdvancedHighlight* GetHighlight() const { return m_highlight.Get(); }

    // --- Sprites ---
    bool ActivateSprites(int on); // false: nothing has changed
    int AreSpritesActivated() const { return m_spritesOn; }
    list<ZelRepPath>& GetSprites() { return m_sprites; } // each with a reference
    void ResetSprites();
    void SetSpritesOutdated(short on); // with the shadows in them
    short AreSpritesOutdated() const { return m_spritesOutdated; }

private:
    bool HasLight(const Zel3DLightSourceRep* light) const;
    uint64_t GetSelection(const Zel3DViewpoint& viewpoint) const;

    ZelSupport& m_support;
    std::vector<const ZelViewpoint*> m_borrowed; // of the support that this one was copied from
    std::unique_ptr<ZelVisInfiniteEnvironmentStack> m_environments;
    int m_environmentEffects = 0; // that the tree of passes was built for
    uint64_t m_selection = 0;     // of the last frame
    Shadows m_shadows;
    unsigned char m_shadowsOn = 0;
    ZelOwned<Zel3DBagRepWithBox> m_casters;
    list<ZelDataShadowMapping> m_shadowData; // each with a reference
    bool m_mirrorsOn = false;
    ZelOwned<Zel3DMirroring> m_mirrors;
    ZelRef<ZelVisAdvancedHighlight> m_highlight;
    int m_spritesOn = 0;
    short m_spritesOutdated = 0;
    list<ZelRepPath> m_sprites;
};
}
