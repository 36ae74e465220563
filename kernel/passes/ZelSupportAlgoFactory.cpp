#include "kernel/passes/ZelSupportAlgoFactory.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/ZelVizBasePathElement2DRep.h"
#include "kernel/filters/ZelVisBeforeDrawDataManager.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/passes/ZelPassBlendShadow.h"
#include "kernel/passes/ZelPassClear.h"
#include "kernel/passes/ZelPassComputeSprites.h"
#include "kernel/passes/ZelPassCullingMT.h"
#include "kernel/passes/ZelPassDrawMap.h"
#include "kernel/passes/ZelPassDrawing.h"
#include "kernel/passes/ZelPassHLR.h"
#include "kernel/passes/ZelPassMirroring.h"
#include "kernel/passes/ZelPassOcclusion.h"
#include "kernel/passes/ZelPassResetDL.h"
#include "kernel/passes/ZelPassShadowMap.h"
#include "kernel/passes/ZelPassSwap.h"
#include "kernel/passes/ZelPassUpdateEnvironment.h"
#include "kernel/reps/RepBeforeFrame.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/ZelViewpoint.h"
#include "platform/framework/ZelEnvironment.h"

using namespace zel;

ZelSupportAlgoFactory::ZelSupportAlgoFactory() : m_multiThreadCulling(ZelGetEnv("ZelMPCulling") != nullptr) {}

namespace {
bool ShowsShadowMaps(const ZelSupport& support)
{
    return support.GetShadowOnFlag() == 1 && support.GetShadowVersion() == 0;
}

using Environment = ZelPassUpdateEnvironment;

void AddEnvironment(ZelSupport& support, ZelPassContainer& group, Environment::ZelPassUpdateEnvType type)
{
    if (!support.IsEnvironmentActivated(nullptr)) return;
    group.AddChildPass(new Environment(&support, type,
                                       type == Environment::Geometry ? "Update Infinite Environment (geometry)"
                                                                     : "Update Infinite Environment (drawing)"));
}

void AddCulling(ZelSupport& support, ZelPassContainerGeneral& root)
{
    const short occlusion = support.GetOcclusionMode();
    const int sprites = support.GetSpritesActivation(), environment = support.IsEnvironmentActivated(nullptr);
    if (occlusion)
        root.AddChildPass(
            new ZelPassOcclusionCulling(&support, occlusion == 1 ? "Occlusion Culling" : "Occlusion Culling (debug)"));

    ZelPassContainer* group = &root;
    if (sprites || occlusion || environment)
        root.AddChildPass(group = new ZelPassContainerAtomic(&support, "Culling Serial Container"));
    if (occlusion) group->AddChildPass(new ZelPassOcclusionDrawing(&support, "Occlusion Drawing"));
    AddEnvironment(support, *group, Environment::Geometry);
    group->AddChildPass(support.GetMultiThreadCullingMode() ? new ZelPassCullingMT(&support, "Multi-Threaded Culling")
                                                            : new ZelPassCulling(&support, "Culling"));
}

void AddPreparations(ZelSupport& support, ZelPassContainer& drawing)
{
    AddEnvironment(support, drawing, Environment::Drawing);
    const bool shades = support.GetShadowOnFlag() == 1 && !support.ViewMode(ZelViewHiddenLineRemoval);
    for (int i = 0; shades && support.GetShadowingLight(i); ++i)
        drawing.AddChildPass(new ZelPassShadowMap(&support, "Shadow Map", i));
    if (support.GetMirroring()) drawing.AddChildPass(new ZelPassMirroring(&support, "Create Mirroring Texture"));
    for (int i = 0; shades && ZelPassBlendShadow::IsWanted(support) && support.GetShadowingLight(i); ++i)
        drawing.AddChildPass(new ZelPassBlendShadow(&support, "Blend Shadow", i));
}

void AddPicture(ZelSupport& support, ZelPassContainer& drawing)
{
    drawing.AddChildPass(new ZelPassClear(&support, "Clear"));
    const char* name = support.GetShadowOnFlag() ? "Drawing (with shadows)" : "Drawing";
    if (ShowsShadowMaps(support))
        drawing.AddChildPass(new ZelPassDrawMap(&support, "Draw Shadow Map"));
    else
        drawing.AddChildPass(new ZelPassDrawing(&support, name));
    drawing.AddChildPass(new ZelPassSwap(&support, "Swap"));
}

void AddPictureWithoutHiddenLines(ZelSupport& support, ZelPassContainer& drawing)
{
    drawing.AddChildPass(new ZelPassHLR(&support, nullptr));
    if (ZelPassBlendShadow::IsWanted(support)) drawing.AddChildPass(new ZelPassResetDL(&support, "ResetDL"));
    drawing.AddChildPass(new ZelPassSwap(&support, "Swap"));
}

// Whether what the rep shows is still there, or there again. Its bounds follow what has moved.
template<class PathElement> bool RepairPath(ZelRep& rep)
{
    auto& element = static_cast<PathElement&>(rep);
    if (!element.GetRepPath()->IsValid() && element.UpdateRepPath() == E_FAIL) {
        element.SetInvalidDraw();
        return false;
    }
    element.FollowPath();
    return true;
}

bool RepairPaths(const list<ZelRep>* reps)
{
    bool all = true;
    for (int i = 0; reps && i < reps->Count(); ++i) {
        ZelRep& rep = *(*reps)[i];
        if (rep.IsAKindOf(ZelVizBasePathElementRep::MetaObject()))
            all &= RepairPath<ZelVizBasePathElementRep>(rep);
        else if (rep.IsAKindOf(ZelVizBasePathElement2DRep::MetaObject()))
            all &= RepairPath<ZelVizBasePathElement2DRep>(rep);
    }
    return all;
}
}

void ZelSupportAlgoFactory::CreateSupportAlgo(ZelSupport* support)
{
    if (!support) return;
    if (m_multiThreadCulling && !support->GetMultiThreadCullingMode()) support->SetMultiThreadCullingMode(1);

    auto* window =
        support->IsAKindOf(ZelGraphicWindow::MetaObject()) ? static_cast<ZelGraphicWindow*>(support) : nullptr;
    for (int i = 0; ZelGraphicWindow* slave = window ? window->GetSlaveWindow(i) : nullptr; ++i) {
        slave->ShowAs(*support);
        slave->SetShadowVersion(support->GetShadowVersion());
        slave->SetShadowOnFlag(support->GetShadowOnFlag());
        CreateSupportAlgo(slave);
    }

    auto root = ZelRef<ZelPassContainerGeneral>::Take(new ZelPassContainerGeneral(support, "Main Container"));
    const bool hidesLines = support->ViewMode(ZelViewHiddenLineRemoval);
    const bool culls = !hidesLines && !ShowsShadowMaps(*support);
    if (culls && support->GetSpritesActivation()) {
        auto* const sprites = new ZelPassComputeSprites(support, "Compute  Sprites");
        root->AddChildPass(sprites);
        AddPreparations(*support, sprites->GetPreparations());
        AddEffects(*support, sprites->GetPreparations());
    }
    if (culls) AddCulling(*support, *root);
    auto* drawing = new ZelPassContainerAtomic(support, hidesLines ? "HLR" : "Drawing Serial container");
    root->AddChildPass(drawing);
    if (hidesLines) AddEnvironment(*support, *drawing, Environment::Geometry);
    AddPreparations(*support, *drawing);
    AddEffects(*support, *drawing);
    hidesLines ? AddPictureWithoutHiddenLines(*support, *drawing) : AddPicture(*support, *drawing);

    root->ComputeIDs();
    support->SetNewPassContainer(root.Detach());
    support->SetUpdatePassAlgoFlag(0);
}

void ZelSupportAlgoFactory::InitAlgoData(ZelSupport* support, ZelFrameData* frame)
{
    if (!support || !frame) return;
    frame->SetAlgorithm(support->GetPassContainer());
    frame->SetMainViewpointList(support->GetViewpoints());
    if (support->GetShadowOnFlag() == 1) {
        frame->ResetShadowData();
        for (int i = 0; ZelDataShadowMapping* data = support->GetShadowMappingData(i); ++i) frame->AddShadowData(data);
    }

    // Before any pass starts: passes of several frames may walk the same reps at the same time.
    RepBeforeFrame::UpdateAll();
    const list<ZelViewpoint>& viewpoints = support->GetViewpoints();
    for (int i = 0; i < viewpoints.Count(); ++i) {
        viewpoints[i]->RefreshBoundingElement();
        UpdatePathOfHighlight(viewpoints[i]);
    }
    if (ZelVisBeforeDrawDataManager* manager = ZelVisBeforeDrawDataManager::GetManager()) manager->Run();
}

HRESULT ZelSupportAlgoFactory::UpdatePathOfHighlight(ZelViewpoint* viewpoint)
{
    if (!viewpoint) return E_FAIL;
    const bool furtive = RepairPaths(viewpoint->GetFurtiveRepList());
    const bool highlighted = RepairPaths(viewpoint->GetHighlightRepList());
    return furtive && highlighted ? S_OK : E_FAIL;
}
