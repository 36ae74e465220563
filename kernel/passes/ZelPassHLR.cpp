#include "kernel/passes/ZelPassHLR.h"

#include "kernel/core/ZelModelIdentificator.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/hiddenlines/ZelHLRCullingRender.h"
#include "kernel/hiddenlines/ZelHLRPlaneView.h"
#include "kernel/hiddenlines/ZelHLRVisuOutputMaker.h"
#include "kernel/hiddenlines/ZelOutlineCullingRender.h"
#include "kernel/hiddenlines/ZelProtocolHLRPlaneView.h"
#include "kernel/passes/ZelPassDrawing.h"
#include "kernel/passes/ZelPassHighlight.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <array>
#include <unordered_set>

namespace {
// Reps may stand in many places, and most classes have no engine: each is asked once. One that has an engine may still
// not have it for all of its reps.
class EngineSearch {
public:
    explicit EngineSearch(bool onlyExact) : m_onlyExact(onlyExact) {}
    ZelHLRPlaneView* Find(ZelRep* rep)
    {
        if (!rep) return nullptr;
        if ((!m_onlyExact || IsExact(*rep)) && !m_classesWithout.count(rep->GetMetaObject()))
            if (ZelHLRPlaneView* const found = CreateFor(*rep)) return found;
        const list<ZelRep>* const children = rep->GetChildren();
        if (!children || !m_bags.insert(rep).second) return nullptr;
        for (int i = 0; i < children->Count(); ++i)
            if (ZelHLRPlaneView* const found = Find((*children)[i])) return found;
        return nullptr;
    }

private:
    ZelHLRPlaneView* CreateFor(ZelRep& rep)
    {
        const auto extension = ZelRef<ZelVizBaseCodeExtension>::Take(ZelVizBaseCodeExtension::GetExt(
            &ZelProtocolHLRPlaneView::_ZelProtocolHLRPlaneViewID, static_cast<ZelBaseUnknown*>(&rep)));
        if (extension) return static_cast<ZelProtocolHLRPlaneView&>(*extension).CreateHLRPlaneView();
        m_classesWithout.insert(rep.GetMetaObject());
        return nullptr;
    }
    static bool IsExact(ZelRep& rep)
    {
        const ZelModelIdentificator* const id = rep.GetIdentificator();
        return id && ZelQuery<ZelIHLRExact>(id->GetObject());
    }

    const bool m_onlyExact;
    std::unordered_set<const ZelMetaClass*> m_classesWithout;
    std::unordered_set<const ZelRep*> m_bags;
};

// Lines that an engine has found are cut already.
class WithoutClippingPlanes {
public:
    explicit WithoutClippingPlanes(ZelSupport& support)
        : m_support(support), m_count(support.GetClippingPlaneCount()), m_mode(support.GetClippingMode())
    {
        std::copy_n(support.GetClippingPoints(), 3 * m_count, m_points.begin());
        std::copy_n(support.GetClippingNormals(), 3 * m_count, m_normals.begin());
        support.RemoveClippingPlane();
    }
    ~WithoutClippingPlanes() { m_support.AddClippingPlane(m_count, m_points.data(), m_normals.data(), m_mode); }
    WithoutClippingPlanes(const WithoutClippingPlanes&) = delete;
    WithoutClippingPlanes& operator=(const WithoutClippingPlanes&) = delete;

private:
    ZelSupport& m_support;
    const int m_count, m_mode;
    std::array<float, 18> m_points{}, m_normals{};
};
}

ZelPassHLR::ZelPassHLR(ZelSupport* support, const char* name) : ZelPass(support, name ? name : "HLR")
{
    UseGraphicsPipe();
    LockSupport();
}

namespace {
// Engines come with libraries that applications load: mostly there is none, and no reason to walk a large scene.
ZelHLRPlaneView* FindEngineFor(ZelRep* rep, bool onlyExact)
{
    const char* const protocol = ZelProtocolHLRPlaneView::_ZelProtocolHLRPlaneViewID.GetProtocolId();
    return ZelVizBaseCodeExtensionID::IsAnyRegistered(protocol) ? EngineSearch(onlyExact).Find(rep) : nullptr;
}
}

ZelHLRPlaneView* ZelPassHLR::GetHLRPlaneView(ZelRep* rep) { return FindEngineFor(rep, false); }
ZelHLRPlaneView* ZelPassHLR::GetHLRExact(ZelRep* rep) { return FindEngineFor(rep, true); }

void ZelPassHLR::Execute(ZelFrameData* frame)
{
    if (!m_support || !frame || !m_support->SetContext()) return;
    if (!m_support->GetStereoMode()) m_support->Clear();
    ZelVisuContext* const context = m_support->GetVisuContext();
    if (ZelVisGPUStorageManager* const storage = context ? context->GetGPUStorageManager() : nullptr) {
        storage->IncreaseFrameCounter();
        storage->NoteWalk();
    }

    Viewpoints& viewpoints = frame->GetMainViewpointList();
    Viewpoints hiddenLines, others;
    for (int i = 0; i < viewpoints.Count(); ++i) {
        const bool isMain = viewpoints[i]->Is3D() && static_cast<Zel3DViewpoint*>(viewpoints[i])->IsMainViewpoint();
        (isMain ? hiddenLines : others).Append(viewpoints[i]);
    }
    if (const std::unique_ptr<ZelHLRPlaneView> engine = FindEngine(hiddenLines))
        DrawByEngine(*frame, hiddenLines, others, *engine);
    else
        DrawByDepth(*frame);
    m_support->ResetDL(viewpoints);
    m_support->UnsetContext();
}

std::unique_ptr<ZelHLRPlaneView> ZelPassHLR::FindEngine(const Viewpoints& hiddenLines) const
{
    const int count = hiddenLines.Count();
    auto* const last = static_cast<Zel3DViewpoint*>(hiddenLines[count - 1]);
    return std::unique_ptr<ZelHLRPlaneView>(last ? GetHLRPlaneView(last->GetMainBag()) : nullptr);
}

// The mode is changed on the renders: on the support it would ask for another tree of passes.
void ZelPassHLR::Prepare(ZelRender& render, unsigned int viewMode) const
{
    ZelVisuContext* const context = m_support->GetVisuContext();
    render.SetGPUStorageManager(context ? context->GetGPUStorageManager() : nullptr);
    render.SetTexturesStorageManager(context ? context->GetTexturesStorageManager() : nullptr);
    render.SetViewModeWord((render.GetViewModeWord() & ~ZelViewHiddenLineRemoval) | viewMode);
}

void ZelPassHLR::DrawByDepth(ZelFrameData& frame)
{
    Viewpoints& viewpoints = frame.GetMainViewpointList();
    ZelHRDCullingRender culling(*m_support);
    Prepare(culling, ZelViewHiddenByDepth);
    if (ZelPassHighlight::ReplacesColor(frame)) culling.DisableMain3DHighlight();
    m_support->DrawWithRender(culling, viewpoints);
    const std::unique_ptr<ZelDrawRender> drawing{m_support->CreateDrawingRender()};
    if (!drawing) return;
    Prepare(*drawing, ZelViewHiddenByDepth);
    ZelPassDrawing::GiveEffects(*drawing, *m_support, frame);
    m_support->DrawWithRender(*drawing, viewpoints);
}

void ZelPassHLR::DrawByEngine(ZelFrameData& frame, Viewpoints& hiddenLines, Viewpoints& others, ZelHLRPlaneView& engine)
{
    const std::unique_ptr<ZelDrawRender> drawing{m_support->CreateDrawingRender()};
    if (!drawing) return;
    const int stereoMode = m_support->GetStereoMode();
    const float stereoValue = m_support->GetStereoValue();
    ZelCullingRender ordinary(*m_support);
    Prepare(ordinary, ZelViewDefault);
    m_support->DrawWithRender(ordinary, others);
    ordinary.DrawDialog(hiddenLines, 0, stereoValue);
    Prepare(*drawing, ZelViewDefault);
    drawing->Draw(others, stereoMode, stereoValue);

    ZelHLRCullingRender culling(*m_support);
    Prepare(culling, ZelViewHiddenLineRemoval);
    ZelHLRVisuOutputMaker outputMaker;
    engine.SetModes(m_support->GetViewMode(), m_support->PolyhedralHLR() != 0);
    engine.SetOutputMaker(&outputMaker);
    engine.SetDisplayList(culling.GetHLRDisplayList());
    for (int i = 0; i < hiddenLines.Count(); ++i) {
        auto& viewpoint = static_cast<Zel3DViewpoint&>(*hiddenLines[i]);
        Viewpoints walked;
        walked.Append(&viewpoint);
        m_support->DrawWithRender(culling, walked);
        auto *const results = new Zel3DBagRep, *const nonHandled = new Zel3DBagRep;
        if (!culling.GetHLRDisplayList()->GetInstances().empty()) {
            outputMaker.SetBags(results, nonHandled);
            engine.SetViewPoint(&viewpoint);
            engine.ComputeHLR();
            results->SetBoundingElement(viewpoint.GetBoundingSphere());
        }
        DrawResults(frame, viewpoint, *results, *nonHandled);
        // The application's reps only looked in.
        for (int place = 0; place < nonHandled->GetChildren()->Count(); ++place)
            (*nonHandled->GetChildren())[place]->Empty();
        outputMaker.SetBags(nullptr, nullptr);
        results->Destroy();
        nonHandled->Destroy();
        culling.ClearDLs();
    }

    // What isn't for the engine, as lines and points, and what stands above the scenes.
    drawing->SetAdvancedHighlight(frame.GetAdvancedHighlight());
    m_support->DrawWithRender(*drawing, hiddenLines);
    drawing->DrawFurtive(others, stereoMode, stereoValue);
    drawing->DrawDialog(others, 0, stereoValue);
}

// Over what surrounds the scene.
void ZelPassHLR::DrawResults(ZelFrameData& frame, Zel3DViewpoint& viewpoint, Zel3DBagRep& results,
                             Zel3DBagRep& nonHandled)
{
    const WithoutClippingPlanes scope(*m_support);
    const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(viewpoint));
    for (Zel3DBagRep* bag : {&results, &nonHandled}) {
        if (!viewpoint.IsShowSpace()) bag->SetShowMode(1, 0);
        view->AddRep(bag);
    }
    Viewpoints drawn;
    drawn.Append(view.Get());
    ZelCullingRender culling(*m_support);
    Prepare(culling, ZelViewEdges);
    culling.Draw(drawn, m_support->GetStereoMode(), m_support->GetStereoValue());
    if (const std::unique_ptr<ZelDrawRender> drawing{m_support->CreateDrawingRender()}) {
        Prepare(*drawing, ZelViewEdges);
        drawing->SetInfiniteEnvironment(frame.GetInfiniteEnvironment());
        drawing->SetMirroring(frame.GetMirroring());
        drawing->Draw(drawn, m_support->GetStereoMode(), m_support->GetStereoValue());
    }
    m_support->ResetDL(drawn);
    for (Zel3DBagRep* bag : {&results, &nonHandled}) view->RemoveRep(bag);
}
