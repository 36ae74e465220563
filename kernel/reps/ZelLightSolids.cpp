#include "kernel/reps/ZelLightSolids.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/interaction/ZelManipulator.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/ZelRepWeakRef.h"
#include "kernel/reps/ZelSorted3DBagRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/storage/ZelStorage.h"
#include "platform/threads/ZelMutex.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <new>
#include <unordered_map>
#include <unordered_set>

using namespace zel;

namespace {
constinit ZelMutex s_lock; // several threads may need the same solids: one brings them in, the others wait

// All proxies at and below a rep that stand for something in a file, each once.
class ProxyWalk {
public:
    explicit ProxyWalk(ZelRep& top) { Visit(top); }
    std::vector<ZelVizSurfacicRepProxy*> found;

private:
    void Visit(ZelRep& rep)
    {
        if (rep.GetNbParents() > 1 && !m_shared.insert(&rep).second) return;
        if (rep.IsAKindOf(ZelVizSurfacicRepProxy::MetaObject())) {
            auto& proxy = static_cast<ZelVizSurfacicRepProxy&>(rep);
            if (proxy.GetFullRepPosition() >= 0) found.push_back(&proxy);
        } else if (rep.IsAKindOf(Zel3DLodRep::MetaObject())) {
            const auto& lods = static_cast<const Zel3DLodRep&>(rep);
            for (int i = 0; i < lods.GetNumberOfLods(); ++i) Visit(*lods.GetLod(i));
        }
        const list<ZelRep>* children = rep.GetChildren();
        for (int i = 0; children && i < children->Count(); ++i) Visit(*(*children)[i]);
    }
    const SemanticLevelScope m_level{SemanticLevelScope::OutsideOnly}; // asking for children brings nothing in
    std::unordered_set<const ZelRep*> m_shared;
};

// The solids of one file after the other.
class SolidsReader {
public:
    ZelRep* Read(ZelVizSurfacicRepProxy& proxy) // null when its file is another one now; throws when memory is short
    {
        const ShortMemoryWatch watch;
        ZelRep* const full = Open(proxy.GetSolidsFile()) < 0 ? nullptr : ReadFull(proxy);
        if (!watch.HasSeenAny()) return full;
        if (full) full->Destroy(); // parts of it may be missing
        throw std::bad_alloc();
    }
    HRESULT GetFailure() const { return m_result < 0 ? m_result : E_FAIL; }

private:
    HRESULT Open(const std::shared_ptr<const SourceFile>& file)
    {
        if (file && file == m_file) return m_result;
        m_file = file;
        m_main.reset();
        m_solids = nullptr;
        m_result = file ? OpenFile() : E_FAIL;
        return m_result;
    }
    ZelRep* ReadFull(ZelVizSurfacicRepProxy& proxy)
    {
        ZelLoadRepStreams();
        const auto extension = ZelRef<ZelProtocolVmqStream>::Take(static_cast<ZelProtocolVmqStream*>(
            ZelVizBaseCodeExtension::GetExt(&ZelProtocolVmqStream::_ZelProtocolVmqStreamID, "ZelSurfacicRep")));
        void* object = static_cast<ZelRep*>(&proxy);
        if (!m_solids || !extension || extension->UnStream(*m_solids, object) < 0) return nullptr;
        return object == &proxy ? nullptr : static_cast<ZelRep*>(object);
    }
    HRESULT OpenFile()
    {
        ZelStorage* storage = nullptr;
        const HRESULT opened = m_file->Open(storage);
        if (opened < 0 || !storage) return opened < 0 ? opened : E_FAIL;
        std::unique_ptr<ZelStorage, StorageCloser> held(storage);
        m_main = std::make_unique<ZelWQSContainer>(ZelWqsMain);
        m_main->Open(held.release(), ZelWQSContainer::Read | ZelWQSContainer::Memory);
        ZelWQSContainer* const scene = m_main->GetChildContainer(ZelWqsSceneGraph);
        m_solids = scene ? scene->GetStreamer(ZelWqsSurfacicReps) : nullptr;
        if (m_solids && m_file->IsThere()) return S_OK; // all of them are in memory now
        m_solids = nullptr;
        return E_FAIL;
    }
    std::shared_ptr<const SourceFile> m_file;
    std::unique_ptr<ZelWQSContainer> m_main;
    ZelStreamer* m_solids = nullptr;
    HRESULT m_result = E_FAIL;
};

struct EndUnlessPlaced {
    void operator()(ZelRep* rep) const
    {
        if (rep->GetNbParents() == 0) rep->Destroy();
    }
};

// Where the children of large bags are: replacing them moves none.
class ProxyPlaces {
public:
    int Locate(const ZelRep& parent, const list<ZelRep>& children, const ZelRep& proxy)
    {
        constexpr int few = 32;
        if (children.Count() <= few) return children.Locate(&proxy);
        std::unordered_map<const ZelRep*, int>& places = m_places[&parent];
        if (places.empty())
            for (int i = 0; i < children.Count(); ++i) places.emplace(children[i], i);
        const auto at = places.find(&proxy);
        return at != places.end() && children[at->second] == &proxy ? at->second : children.Locate(&proxy);
    }

private:
    std::unordered_map<const ZelRep*, std::unordered_map<const ZelRep*, int>> m_places;
};

void ReplaceBelow(ZelRep& parent, ZelRep& proxy, ZelRep& full, ProxyPlaces& places)
{
    if (auto* sorted = dynamic_cast<ZelSorted3DBagRep*>(&parent)) {
        sorted->AddChild(full);
        sorted->RemoveChild(proxy);
        return;
    }
    list<ZelRep>* const children = parent.GetChildren();
    const int at = children ? places.Locate(parent, *children, proxy) : -1;
    full.AddNewParent(parent); // all that needs memory comes first
    if (auto* lods = dynamic_cast<Zel3DLodRep*>(&parent)) lods->ReplaceLod(proxy, static_cast<Zel3DRep&>(full));
    if (at >= 0) children->Replace(at, &full);
    proxy.ZelRep::RemoveParent(parent);
    parent.ForgetKept(nullptr);
    parent.Changed();
}

// It may have several parents, holders of weak references, and a manipulator.
void Replace(ZelVizSurfacicRepProxy& proxy, ZelRep& full, ProxyPlaces& places)
{
    const auto reference = ZelRef<ZelRepWeakRef>::Take(proxy.GetRepWeakRef());
    full.SetNewId(*proxy.GetIdentificator());
    while (ZelRep* parent = proxy.GetRepParents(0)) ReplaceBelow(*parent, proxy, full, places);
    if (ZelManipulator* manipulator = proxy.GetManipulator()) manipulator->ReplaceRep(proxy, full);
    reference->SetRep(&full);
    proxy.SetSolidsFile(nullptr);                                        // which may stay open for it
    if (!ZelVisualizationScheduler::DestroyRep(&proxy)) proxy.Destroy(); // others may draw it meanwhile
}
}

void ZelSetSolidsFile(ZelRep& scene, const std::shared_ptr<const SourceFile>& file)
{
    for (ZelVizSurfacicRepProxy* proxy : ProxyWalk(scene).found) proxy->SetSolidsFile(file);
}

MissingSolids ZelBringInSolids(ZelRep& rep)
{
    const std::scoped_lock lock(s_lock);
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly);
    std::vector<ZelVizSurfacicRepProxy*> proxies = ProxyWalk(rep).found;
    std::erase(proxies, &rep);
    std::ranges::stable_sort(proxies, {}, [](const auto* proxy) { return proxy->GetSolidsFile().get(); });

    MissingSolids missing;
    SolidsReader reader;
    ProxyPlaces places;
    for (ZelVizSurfacicRepProxy* proxy : proxies) {
        const std::shared_ptr<const SourceFile> file = proxy->GetSolidsFile();
        if (const std::unique_ptr<ZelRep, EndUnlessPlaced> full(reader.Read(*proxy)); full) {
            Replace(*proxy, *full, places);
            continue;
        }
        if (missing.count++ == 0) missing.result = reader.GetFailure();
        if (file && (missing.files.empty() || missing.files.back() != file)) missing.files.push_back(file);
    }
    return missing;
}

ZelRep* ZelReadSolid(ZelVizSurfacicRepProxy& proxy)
{
    const std::scoped_lock lock(s_lock);
    return SolidsReader().Read(proxy);
}
