#include "kernel/reps/ZelWQSRep.h"

#include "kernel/render/ZelRender.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelLightSolids.h"
#include "kernel/reps/ZelVizVertexBufferRep.h"
#include "kernel/settings/ZelVisBaseEnv.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/framework/ZelStackTrace.h"

#include <cstdio>

using namespace zel;

using Scope = SemanticLevelScope;

ZelWQSRep::ZelWQSRep(const char* name) : m_name(name ? name : "") { SetGraphicMaterial(new ZelGraphicMaterial); }

HRESULT ZelWQSRep::SwitchToFull()
{
    if (m_isSwitched) return S_OK;
    if (ZelVisBaseEnv::IsDebugLightSceneGraphStack()) {
        ZelStackTrace::DirectTrace(stdout);
        std::puts("");
    }
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] { // then the proxies stay
        const MissingSolids missing = ZelBringInSolids(*this);
        if (missing.count == 0) m_isSwitched = true;
        return missing.result;
    });
}

// --- What asks for the solids ---

list<ZelRep>* ZelWQSRep::GetChildren()
{
    if (GetSemanticLevel() == Scope::Everything) SwitchToFull();
    return &m_children;
}

Zel3DBoundingSphere& ZelWQSRep::GetShowBoundingElement()
{
    const Scope level(Scope::OutsideOnly);
    return Zel3DBagRep::GetShowBoundingElement();
}

void ZelWQSRep::Draw(ZelRender& render, int inside)
{
    constexpr unsigned int solidModes = 0x20 | 0x10 | 0x04;
    if (render.GetContentLevel() >= 0 || render.GetViewModeWord() & solidModes) SwitchToFull();
    const Scope level(Scope::OutsideOnly); // nothing changes below a walk
    Zel3DBagRep::Draw(render, inside);
}

void ZelWQSRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (render.GetContentLevel() >= 0) SwitchToFull();
    const Scope level(Scope::OutsideOnly);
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
    const auto entry =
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
