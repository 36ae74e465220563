#include "kernel/reps/ZelWQSRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepWeakRef.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/settings/ZelVisBaseEnv.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelStackTrace.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/ZelStorage.h"
#include "platform/threads/ZelMutex.h"

#include <mutex>
#include <vector>

namespace {
constexpr ZelVizSemanticLevel OutsideOnly = -1, Everything = 6;

class SemanticLevelScope {
public:
    explicit SemanticLevelScope(ZelVizSemanticLevel level) : m_former(ZelRep::GetSemanticLevel())
    {
        ZelRep::SetSemanticLevel(level);
    }
    ~SemanticLevelScope() { ZelRep::SetSemanticLevel(m_former); }
    SemanticLevelScope(const SemanticLevelScope&) = delete;
    SemanticLevelScope& operator=(const SemanticLevelScope&) = delete;

private:
    const ZelVizSemanticLevel m_former;
};

constinit ZelMutex s_switching; // several threads may draw a file for the first time: one brings it in, the others wait
}

ZelWQSRep::ZelWQSRep(const char* name) : m_name(name ? name : "") { SetGraphicMaterial(new ZelGraphicMaterial); }

// --- From proxies to solids ---

HRESULT ZelWQSRep::SwitchToFull()
{
    if (m_isSwitched || m_name.empty()) return S_OK;
    const std::scoped_lock lock(s_switching);
    if (m_isSwitched) return S_OK;
    const SemanticLevelScope level(OutsideOnly);
    if (ZelVisBaseEnv::IsDebugLightSceneGraphStack()) {
        ZelStackTrace::DirectTrace(stdout);
        std::puts("");
    }

    ZelStorage* storage = nullptr;
    const HRESULT opened = ZelStorage::OpenRootStg(ZelUnicodeString(m_name.c_str()).ConvertToUCChar(), 0, storage, 3);
    if (opened < 0 || !storage) return opened < 0 ? opened : E_FAIL;
    ZelWQSContainer main(ZelWqsMain, storage, ZelWQSContainer::Read | ZelWQSContainer::Memory);
    ZelWQSContainer* sceneGraph = main.GetChildContainer(ZelWqsSceneGraph);
    if (!sceneGraph || !ReplaceProxies(*this, *sceneGraph)) return E_FAIL;
    m_isSwitched = true;
    return S_OK;
}

// False when a proxy has to stay. It may have several parents, and holders of weak references.
bool ZelWQSRep::ReplaceProxies(ZelRep& rep, ZelWQSContainer& sceneGraph)
{
    if (&rep != this && rep.IsAKindOf(ZelWQSRep::MetaObject())) return true; // of another file
    if (!rep.IsAKindOf(ZelVizSurfacicRepProxy::MetaObject())) {
        std::vector<ZelRep_WR> below; // a proxy that stands in two places is gone at the second one
        const list<ZelRep>* children = rep.GetChildren();
        for (int i = 0; children && i < children->Count(); ++i) below.emplace_back((*children)[i]);
        bool all = true;
        for (const ZelRep_WR& child : below)
            if (ZelRep* found = child.GiveRep()) all &= ReplaceProxies(*found, sceneGraph);
        return all;
    }

    auto& proxy = static_cast<ZelVizSurfacicRepProxy&>(rep);
    if (proxy.GetFullRepPosition() < 0) return true; // it stands for nothing in a file
    ZelStreamer* solids = sceneGraph.GetStreamer(ZelWqsSurfacicReps);
    ZelLoadRepStreams();
    const auto extension = ZelRef<ZelProtocolVmqStream>::Take(static_cast<ZelProtocolVmqStream*>(
        ZelVizBaseCodeExtension::GetExt(&ZelProtocolVmqStream::_ZelProtocolVmqStreamID, "ZelSurfacicRep")));
    void* object = &rep;
    if (!solids || !extension || extension->UnStream(*solids, object) < 0 || object == &rep) return false;
    auto* full = static_cast<ZelRep*>(object);
    full->SetNewId(*proxy.GetIdentificator());

    while (ZelRep* parent = proxy.GetRepParents(0)) {
        list<ZelRep>* children = parent->GetChildren();
        const int at = children ? children->Locate(&proxy) : -1;
        if (at >= 0) {
            children->Replace(at, full);
            full->AddParent(*parent);
        }
        proxy.ZelRep::RemoveParent(*parent);
    }
    ZelRepWeakRef* reference = proxy.GetRepWeakRef();
    reference->SetRep(full);
    reference->Release();
    proxy.Destroy();
    return true;
}

// --- What asks for the solids ---

list<ZelRep>* ZelWQSRep::GetChildren()
{
    if (GetSemanticLevel() == Everything) SwitchToFull();
    return &m_children;
}

Zel3DBoundingSphere& ZelWQSRep::GetShowBoundingElement()
{
    const SemanticLevelScope level(OutsideOnly);
    return Zel3DBagRep::GetShowBoundingElement();
}

void ZelWQSRep::Draw(ZelRender& render, int inside)
{
    constexpr unsigned int solidModes = 0x20 | 0x10 | 0x04;
    if (render.GetContentLevel() >= 0 || render.GetViewModeWord() & solidModes) SwitchToFull();
    const SemanticLevelScope level(OutsideOnly); // nothing changes below a walk
    Zel3DBagRep::Draw(render, inside);
}

void ZelWQSRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (render.GetContentLevel() >= 0) SwitchToFull();
    const SemanticLevelScope level(OutsideOnly);
    Zel3DBagRep::DrawPath(render, inside, path);
}

// --- Texture coordinates ---

namespace {
bool HasValidTC(ZelRep& rep, bool isUnderMaterial)
{
    if (isUnderMaterial && rep.IsAKindOf(ZelVizVertexBufferRep::MetaObject()) && !rep.GetIsValidTC()) return false;
    const list<ZelRep>* children = rep.GetChildren();
    for (int i = 0; children && i < children->Count(); ++i)
        if (ZelRep* child = (*children)[i];
            child && !HasValidTC(*child, isUnderMaterial || child->GetGraphicMaterial()))
            return false;
    return true;
}
}

int ZelWQSRep::GetIsValidTC()
{
    if (!m_knowsValidTC) {
        SetIsValidTC(HasValidTC(*this, GetGraphicMaterial() != nullptr));
        m_knowsValidTC = true;
    }
    return Zel3DBagRep::GetIsValidTC();
}

// --- Free functions ---

ZelRep* CreateSmartRep(const char* name)
{
    using Entry = ZelRep* (*)(const char*);
    static const auto entry =
        reinterpret_cast<Entry>(ZelGetEntryPoint("libZelSmartLoading", "CreateSmartRepImpl", nullptr, 1, 1, 0));
    return entry ? entry(name) : nullptr;
}

void ZelGetListOfWQSReps(ZelRep* rep, ZelVizPtrList<ZelWQSRep>& found)
{
    if (!rep) return;
    if (rep->IsAKindOf(ZelWQSRep::MetaObject())) return found.Append(static_cast<ZelWQSRep*>(rep));
    const list<ZelRep>* children = rep->GetChildren();
    for (int i = 0; children && i < children->Count(); ++i) ZelGetListOfWQSReps((*children)[i], found);
}
