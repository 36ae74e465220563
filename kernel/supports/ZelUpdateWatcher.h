#pragma once

#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "platform/framework/ZelColl.h"

class Zel3DViewpoint;
class ZelViewpoint;

// Stands in the scene as a parent of watched bags: any change below reaches it and marks what was computed from the
// scene as out of date.
class ZelUpdateWatcherRep : public Zel3DBagRep {
public:
    // Watches the scene (0) or what is highlighted (1) in those viewpoints that are the main one of their viewer.
    ZelUpdateWatcherRep(const list<ZelViewpoint>& viewpoints, unsigned char kind);
    void AddWatchedAlgo(int algorithm);
    void SetUpToDateFlag(unsigned int algorithm);
    unsigned int GetUpToDateFlag(unsigned int algorithm) const; // 1 when it isn't watched
    void SetInvalid() override;
    void CoverChanged() override { SetInvalid(); }
    void Destroy() override; // the watched bags stay

private:
    ZelRawCollint m_algorithms, m_upToDate; // the same positions
};

class ZelUpdateWatcher : public ZelVizBaseIUnknown {
public:
    explicit ZelUpdateWatcher(const list<ZelViewpoint>& viewpoints);
    bool Watches(Zel3DViewpoint& viewpoint) const;
    void SetUpToDateFlag(unsigned int algorithm);
    unsigned int GetUpToDateFlag(unsigned int algorithm) const;

private:
    ZelOwned<ZelUpdateWatcherRep> m_scene, m_highlight;
};
