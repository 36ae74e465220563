#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/hiddenlines/ZelVisHLRClippingVolume.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"

#include <memory>
#include <vector>

class Zel3DViewpoint;
class ZelModelIdentificator;
class ZelRep;
class ZelSupport;

// A rep in one of its places, as an engine gets it.
struct ZelHLRInstance {
    enum Flag : unsigned int { LineTypeFromAbove = 16, ThicknessFromAbove = 64 }; // forced by a rep above

    ZelHLRInstance() = default;
    ZelHLRInstance(const ZelHLRInstance&) = delete;
    ZelHLRInstance& operator=(const ZelHLRInstance&) = delete;
    ~ZelHLRInstance();

    ZelRep* rep = nullptr; // not owned
    Zel4x4Matrix matrix;
    ZelGraphicAttributeSet attributes;
    const ZelModelIdentificator* identificator = nullptr; // what its lines are reported for, unless it is the rep's own
    ZelVizPtrList<ZelVisHLRClippingVolume> crossingVolumes; // that cut it; they live as long as the display list
    ZelRep* attachedRep = nullptr;                          // for the engine's use; destroyed with the instance
    unsigned int flags = 0;
    unsigned int view = 0; // of those on a sheet, from 1; 0 outside of them
};

// What one viewpoint without hidden lines shows: the reps within its clipping volumes.
class ZelHLRDisplayList {
public:
    ZelHLRDisplayList() = default;
    ZelHLRDisplayList(const ZelHLRDisplayList&) = delete;
    ZelHLRDisplayList& operator=(const ZelHLRDisplayList&) = delete;

    const std::vector<std::unique_ptr<ZelHLRInstance>>& GetInstances() const { return m_instances; }
    void AddInstance(ZelRep* rep, const Zel4x4Matrix& matrix, const ZelGraphicAttributeSet& attributes,
                     unsigned int flags, const ZelModelIdentificator* identificator, unsigned int view);
    void RemoveInstance(unsigned int index);
    void Clear();
    int GetNbViews() const; // with the one outside the sheet's views
    // Removes the instances that others hide. The size is as for ZelHLROcclusionMap; after a failure all are kept.
    HRESULT RunOcclusionMap(const ZelSupport* support, const Zel3DViewpoint* viewpoint, unsigned int size);

    // Brackets around what a volume cuts. Null stands for one that cuts nothing.
    void BeginVolume(ZelRef<ZelVisHLRClippingVolume> volume);
    void EndVolume();

private:
    std::vector<std::unique_ptr<ZelHLRInstance>> m_instances;
    std::vector<ZelRef<ZelVisHLRClippingVolume>> m_volumes; // all that instances may name
    std::vector<ZelVisHLRClippingVolume*> m_active;         // the open brackets
};
