#pragma once

#include "kernel/core/ZelVisDynamicRenderingQualityData.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelEventSubscriber.h"

class ZelSupport;
class ZelUpdateWatcher;

enum l_ZelSupportDebugMode : int { ZelDebugSprites = 0 };

// What a support keeps behind its interface: whether the user moves something in it, the quality of such frames, and
// whether its scene has changed since a computation last ran.
class l_ZelSupport : public ZelEventSubscriber {
public:
    explicit l_ZelSupport(ZelSupport& support);
    l_ZelSupport(ZelSupport& support, const l_ZelSupport& source); // the same quality, at rest
    l_ZelSupport(const l_ZelSupport&) = delete;
    l_ZelSupport& operator=(const l_ZelSupport&) = delete;
    ~l_ZelSupport() override;

    // --- Dynamic mode: while any support of the process moves, all draw their frames faster and coarser ---
    void StartManipulation() { Start(m_manipulated); }
    void StopManipulation() { Stop(m_manipulated); }
    void StartViewpointManipulation() { Start(m_viewpointManipulated); }
    void StopViewpointManipulation() { Stop(m_viewpointManipulated); }
    void StartViewpointAnimation(); // nested
    void StopViewpointAnimation();
    bool IsViewpointAnimated() const { return m_animations > 0; }
    static unsigned int IsDynamicMode();
    void SetDynamicRenderingQuality(const ZelVisDynamicRenderingQualityData& quality) { m_quality = quality; }
    const ZelVisDynamicRenderingQualityData& GetDynamicRenderingQuality() const { return m_quality; }

    // --- Watching the scene of the main 3D viewpoint, while somebody uses the watcher ---
    void UseUpdateWatcher(unsigned char use); // 1 or 0, in pairs
    void FollowMainViewpoint();               // when it has changed, everything is out of date
    void SetUpToDateFlag(unsigned int algorithm);
    unsigned int GetUpToDateFlag(unsigned int algorithm) const; // 0 without watcher

    int GetDebugModeFlag(l_ZelSupportDebugMode mode) const { return m_debugModes.Locate(mode) != 0; }
    void AddDebugMode(l_ZelSupportDebugMode mode);
    void RemoveDebugMode(l_ZelSupportDebugMode mode) { m_debugModes.RemoveValue(mode); }

private:
    static void Start(bool& state);
    static void Stop(bool& state);

    ZelSupport& m_support;
    ZelRef<ZelUpdateWatcher> m_watcher;
    int m_watcherUses = 0;
    ZelRawCollint m_debugModes;
    ZelVisDynamicRenderingQualityData m_quality;
    bool m_manipulated = false, m_viewpointManipulated = false;
    unsigned int m_animations = 0;
};
