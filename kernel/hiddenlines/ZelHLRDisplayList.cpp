#include "kernel/hiddenlines/ZelHLRDisplayList.h"

#include "kernel/filters/ZelVisFilter.h"
#include "kernel/hiddenlines/ZelHLROcclusionMap.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <deque>
#include <utility>

ZelHLRInstance::~ZelHLRInstance()
{
    if (attachedRep) attachedRep->Destroy();
}

void ZelHLRDisplayList::AddInstance(ZelRep* rep, const Zel4x4Matrix& matrix, const ZelGraphicAttributeSet& attributes,
                                    unsigned int flags, const ZelModelIdentificator* identificator, unsigned int view)
{
    if (!rep) return;
    auto instance = std::make_unique<ZelHLRInstance>();
    for (auto i = m_active.rbegin(); i != m_active.rend(); ++i) {
        int answer = ZelVisHLRClippingVolume::Inside;
        if (*i && rep->IsA3DRep()) (*i)->Visibility(static_cast<Zel3DRep*>(rep), &matrix, answer);
        if (answer == ZelVisHLRClippingVolume::Outside) return;
        if (answer == ZelVisHLRClippingVolume::Crossing && instance->crossingVolumes.Locate(*i) < 0)
            instance->crossingVolumes.Append(*i);
    }
    instance->rep = rep;
    instance->matrix = matrix;
    instance->attributes = attributes;
    instance->flags = flags;
    instance->identificator = identificator;
    instance->view = view;
    m_instances.push_back(std::move(instance));
}

void ZelHLRDisplayList::RemoveInstance(unsigned int index)
{
    if (index < m_instances.size()) m_instances.erase(m_instances.begin() + index);
}

void ZelHLRDisplayList::Clear()
{
    m_instances.clear();
    m_active.clear();
    m_volumes.clear();
}

HRESULT ZelHLRDisplayList::RunOcclusionMap(const ZelSupport* support, const Zel3DViewpoint* viewpoint,
                                           unsigned int size)
{
    if (!support || !viewpoint) return E_FAIL;
    if (m_instances.size() < 2) return S_OK;
    const auto map = ZelHLROcclusionMap::Create(support, viewpoint, size);
    if (!map) return E_FAIL;
    map->SetKeepTransparency(false);
    map->SetEdgeMode(true);

    // What volumes cut is cut in the picture, too.
    struct CutInstance {
        ~CutInstance()
        {
            place.Empty(); // the rep is the application's
            cut.Empty();
        }
        Zel3DFilterBagRep cut;
        Zel3DBagRep place;
    };
    std::deque<CutInstance> cutInstances;
    HRESULT result = S_OK;
    for (size_t i = 0; i < m_instances.size() && result == S_OK; ++i) {
        const ZelHLRInstance& instance = *m_instances[i];
        if (!instance.rep->IsA3DRep()) return E_FAIL;
        auto& rep = static_cast<Zel3DRep&>(*instance.rep);
        if (instance.crossingVolumes.Count() == 0) {
            result = map->PushRep(rep, &instance.matrix);
            continue;
        }
        CutInstance& added = cutInstances.emplace_back();
        for (int k = 0; k < instance.crossingVolumes.Count(); ++k) {
            ZelVisFilter* filter = nullptr;
            Zel3DBoundingSphere sphere;
            instance.crossingVolumes[k]->ComputeEquivalentFilter(filter, sphere);
            if (filter) added.cut.AddFilter(ZelRef<ZelVisFilter>::Take(filter).Get());
        }
        added.place.SetMatrix(instance.matrix);
        added.place.AddChild(rep);
        added.cut.AddChild(added.place);
        result = map->PushRep(added.cut, nullptr);
    }
    if (result == S_OK) result = map->Run();
    for (size_t i = m_instances.size(); result == S_OK && i-- > 0;) {
        unsigned int hits = 1;
        if (map->GetPixelHits(unsigned(i), hits) == S_OK && hits == 0) RemoveInstance(unsigned(i));
    }
    return result;
}

int ZelHLRDisplayList::GetNbViews() const
{
    unsigned int last = 0;
    for (const auto& instance : m_instances) last = std::max(last, instance->view);
    return int(last) + 1;
}

void ZelHLRDisplayList::BeginVolume(ZelRef<ZelVisHLRClippingVolume> volume)
{
    m_active.push_back(volume.Get());
    if (volume) m_volumes.push_back(std::move(volume));
}

void ZelHLRDisplayList::EndVolume()
{
    if (!m_active.empty()) m_active.pop_back();
}
