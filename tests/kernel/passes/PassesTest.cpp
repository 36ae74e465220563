// Trees of passes: which ones a support gets, how they are timed, and what each asks of its support.
#include "tests/kernel/frames/TestWindows.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/passes/ZelPassDrawMap.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <cmath>

namespace {
std::string Describe(const ZelPassContainerSerial& container)
{
    std::string text;
    const list<ZelPass>& passes = container.GetSerialMembers();
    for (int i = 0; i < passes.Count(); ++i) {
        text += std::string(i ? ", " : "") + passes[i]->GetName() + " " + std::to_string(passes[i]->GetID());
        if (passes[i]->IsAKindOf(ZelPassContainerSerial::MetaObject()))
            text += ": (" + Describe(static_cast<ZelPassContainerSerial&>(*passes[i])) + ")";
    }
    return text;
}

TEST(PassTrees, FollowTheSettingsOfTheSupport)
{
    const auto open = [] { return ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(400, 300)); };
    auto master = open(), slave = open();
    const auto tree = [](ZelGraphicWindow& window) { return Describe(*window.GetPassContainer()); };
    master->UpdateAlgo();
    EXPECT_EQ(tree(*master), "Culling 2, Drawing Serial container 3: (Clear 4, Drawing 5, Swap 6)");
    EXPECT_EQ(master->GetUpdatePassAlgoFlag(), 0);

    const std::string occluded = ", Culling Serial Container 3: (Occlusion Drawing 4, Culling 5), "
                                 "Drawing Serial container 6: (Clear 7, Drawing 8, Swap 9)";
    master->SetOcclusionMode(1);
    EXPECT_EQ(master->GetUpdatePassAlgoFlag(), 1);
    master->UpdateAlgo();
    EXPECT_EQ(tree(*master), "Occlusion Culling 2" + occluded);
    master->SetOcclusionMode(2);
    master->UpdateAlgo();
    EXPECT_EQ(tree(*master), "Occlusion Culling (debug) 2" + occluded);
    master->SetOcclusionMode(0);
    master->ActivateSprites(1);
    master->UpdateAlgo();
    EXPECT_EQ(tree(*master), "Compute  Sprites 2, Culling Serial Container 3: (Culling 4), "
                             "Drawing Serial container 5: (Clear 6, Drawing 7, Swap 8)");
    master->ActivateSprites(0);

    master->SetShadowOnFlag(1);
    if (master->GetShadowOnFlag()) {
        master->UpdateAlgo();
        EXPECT_EQ(tree(*master), "Culling 2, Drawing Serial container 3: (Clear 4, Drawing (with shadows) 5, Swap 6)");
        master->SetShadowVersion(ZelVisShadowVersion(0));
        master->UpdateAlgo();
        EXPECT_EQ(tree(*master), "Drawing Serial container 2: (Clear 3, Draw Shadow Map 4, Swap 5)");
        Zel3DLightSourceRep light;
        master->SetShadowVersion(ZelVisShadowVersion(5));
        master->AddShadowingLight(&light);
        master->UpdateAlgo();
        EXPECT_EQ(tree(*master), "Culling 2, Drawing Serial container 3: (Shadow Map 4, Blend Shadow 5, Clear 6, "
                                 "Drawing (with shadows) 7, Swap 8)");
        master->RemoveShadowingLight(&light);
        master->SetShadowOnFlag(0);
    }

    master->SetViewMode(ZelViewHiddenLineRemoval, 1);
    master->UpdateAlgo();
    EXPECT_EQ(tree(*master), "HLR 2: (HLR 3, Swap 4)");

    // A slave shows what its master shows, in buffers of its own.
    slave->SetViewMode(0xFFFF, 0);
    slave->SetViewMode(1, 1);
    master->SetViewMode(0xFFFF, 0);
    master->SetViewMode(2, 1);
    slave->SetVirtualWindow(master.Get());
    master->AddSlaveWindow(slave.Get());
    master->UpdateAlgo();
    EXPECT_EQ(tree(*slave), "Culling 2, Drawing Serial container 3: (Clear 4, Drawing 5, Swap 6)");
    EXPECT_EQ(slave->GetViewMode(), master->GetViewMode());
    master->RemoveSlaveWindow(slave.Get());
}

// A highlighted element that can find its reps again, or not.
class PathElement : public ZelVizBasePathElementRep {
public:
    PathElement(ZelRepPath* path, HRESULT answer) : ZelVizBasePathElementRep(path, 1), m_answer(answer) {}
    HRESULT UpdateRepPath() override
    {
        ++asked;
        return m_answer;
    }
    int asked = 0;

private:
    const HRESULT m_answer;
};

TEST(PassTrees, FramesRepairTheHighlight)
{
    const auto factory = ZelRef<ZelSupportAlgoFactory>::Take(new ZelSupportAlgoFactory);
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath(viewpoint.Get()));
    auto* rep = new Zel3DBagRep;
    path->AddRep(rep, 0);
    auto *repaired = new PathElement(path.Get(), S_OK), *lost = new PathElement(path.Get(), E_FAIL);
    viewpoint->AddRepForHighlight(repaired);
    viewpoint->AddFurtiveRep(lost);
    EXPECT_EQ(factory->UpdatePathOfHighlight(nullptr), E_FAIL);
    EXPECT_EQ(factory->UpdatePathOfHighlight(viewpoint.Get()), S_OK);
    EXPECT_EQ(repaired->asked + lost->asked, 0);
    rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(50, 0, 0), 1, 0));
    factory->UpdatePathOfHighlight(viewpoint.Get());
    EXPECT_EQ(repaired->GetBoundingElement().center.x, 50) << "it goes where the part went";
    rep->Destroy();
    EXPECT_EQ(factory->UpdatePathOfHighlight(viewpoint.Get()), E_FAIL);
    EXPECT_EQ(repaired->asked, 1);
    EXPECT_EQ(lost->asked, 1);
    repaired->Destroy();
    lost->Destroy();
}

TEST(PassTrees, KeepTheTimesOfEachFrame)
{
    const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
    const auto root = ZelRef<ZelPassContainerGeneral>::Take(new ZelPassContainerGeneral(nullptr, "Root"));
    auto* a = new ZelPass(nullptr, "a");
    auto* group = new ZelPassContainerAtomic(nullptr, "Group");
    for (const char* name : {"c", "d"}) group->AddChildPass(new ZelPass(nullptr, name));
    root->AddChildPass(a);
    root->AddChildPass(group);
    root->AddChildPass(a); // once only
    root->ComputeIDs();
    EXPECT_EQ(Describe(*root), "a 2, Group 3: (c 4, d 5)");
    EXPECT_STREQ(group->GetDescription(), "Group : Atomic for c,d,");

    const auto isTimed = [&](int id) {
        ZelVizDuration duration(nullptr);
        return frame->GetVizDuration(duration, id) == S_OK;
    };
    int begun = 7;
    EXPECT_EQ(frame->GetNbBegunChildren(begun, 1), E_FAIL);
    a->Run(frame.Get());
    EXPECT_TRUE(isTimed(2));
    EXPECT_FALSE(isTimed(1)); // open until its last pass has ended
    EXPECT_EQ(frame->GetNbBegunChildren(begun, 1), S_OK);
    EXPECT_EQ(begun, 1);
    group->Run(frame.Get());
    for (int id = 1; id <= 5; ++id) EXPECT_TRUE(isTimed(id)) << id;
    frame->GetNbBegunChildren(begun, 1);
    EXPECT_EQ(begun, 0);
    EXPECT_FALSE(isTimed(1000));

    // A group that shows a single pass is that pass in the tree of times.
    ZelVizDuration all(nullptr);
    root->ComputeDurationTree(all, frame.Get());
    ASSERT_EQ(all.GetChildList().Count(), 2);
    EXPECT_STREQ(all.GetChildList()[1]->GetName(), "Group");
    group->GetSerialMembers()[0]->SetDisplayTimeFlag(0);
    ZelVizDuration less(nullptr);
    root->ComputeDurationTree(less, frame.Get());
    EXPECT_STREQ(less.GetChildList()[1]->GetName(), "d");
}

class LockingPass : public ZelPass {
public:
    LockingPass(std::initializer_list<ZelVisualizationResource> resources) : ZelPass(nullptr, "locking")
    {
        for (const auto& resource : resources) {
            m_resourcesToLock.Append(resource);
            m_resourcesToUnlock.Append(resource);
        }
    }
};

TEST(Passes, LockAllTheirResourcesOrNone)
{
    int things[3], frames[2];
    const auto alone = [&](int i) {
        return ZelVisualizationResource{ZelVisualizationResource::GraphicsPipe, &things[i]};
    };
    const auto inFrame = [&](int i) {
        return ZelVisualizationResource{ZelVisualizationResource::Support, &things[i],
                                        ZelVisualizationResource::ShareInFrame};
    };
    LockingPass none{}, middle{alone(1)}, all{alone(0), alone(1), inFrame(2)}, first{alone(0)}, last{inFrame(2)};
    EXPECT_TRUE(none.TryLockResources(&frames[0]));
    EXPECT_TRUE(middle.TryLockResources(&frames[0]));
    EXPECT_FALSE(middle.TryLockResources(&frames[0])); // not even for the frame that holds it
    EXPECT_FALSE(all.TryLockResources(&frames[0]));
    EXPECT_TRUE(first.TryLockResources(&frames[1])); // given back by the failure
    EXPECT_TRUE(last.TryLockResources(&frames[0]));
    EXPECT_TRUE(last.TryLockResources(&frames[0]));
    EXPECT_FALSE(last.TryLockResources(&frames[1]));
    last.UnlockResources(); // for everybody
    EXPECT_TRUE(last.TryLockResources(&frames[1]));
    for (LockingPass* pass : {&middle, &first, &last}) pass->UnlockResources();
    EXPECT_TRUE(all.TryLockResources(&frames[0]));
    all.UnlockResources();
}

// --- What passes ask of a support, as text ---

class Context : public ZelVisuContext {
public:
    Context() : ZelVisuContext(nullptr) { m_stateMachine = std::make_unique<ZelVisuStateMachine>(); }
    void MakeCurrent() override {}
    void CreateCharacterFont() override {}
    void DestroyContextSensitiveData() override {}
};

class LoggingSupport : public ZelSupport {
public:
    LoggingSupport(int width, int height) : ZelSupport(width, height, nullptr) { m_visuContext = &context; }
    short SetContext() override
    {
        log += accessible ? "{ " : "refused ";
        return accessible;
    }
    void UnsetContext() override { log += "} "; }
    using ZelSupport::Clear;
    void Clear() override { log += "clear "; }
    void Swap() override { log += "swap "; }
    void DrawWithRender(ZelRender& render, list<ZelViewpoint>& viewpoints) override
    {
        log += (render.IsDrawingRender() ? "draw" : "cull") + std::to_string(viewpoints.Count()) + " ";
        ZelSupport::DrawWithRender(render, viewpoints);
        for (int i = 0; i < viewpoints.Count(); ++i)
            log += std::to_string(viewpoints[i]->GetFilledDisplayList().Count()) + " ";
    }
    using ZelSupport::DrawMapToWindow;
    void DrawMapToWindow(ZelVisuTexture*, float x, float y, float width, float) override
    {
        log += std::to_string(std::lround(x)) + "," + std::to_string(std::lround(y)) + ":" +
               std::to_string(std::lround(width)) + " ";
    }
    std::string DrawFrame(ZelViewpoint* viewpoint, short noSwap)
    {
        DrawSceneDirectly(viewpoint, noSwap);
        return std::exchange(log, {});
    }

    Context context;
    std::string log;
    short accessible = 1;
};

TEST(Passes, DrawASupport)
{
    LoggingSupport support(400, 300);
    EXPECT_EQ(support.DrawFrame(nullptr, 0), ""); // no tree yet
    support.UpdateAlgo();
    support.UncachePassContainer();

    auto* rep = new Zel3DBagRep;
    const auto shown = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    const auto empty = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    shown->AddRep(rep);
    for (Zel3DViewpoint* viewpoint : {shown.Get(), empty.Get()}) {
        viewpoint->AddRef();
        support.AddViewpoint(viewpoint, 1);
    }
    // Each walk fills a list for the scene, one for furtive elements and one for dialogs.
    EXPECT_EQ(support.DrawFrame(nullptr, 0), "cull2 3 3 clear { draw2 3 3 } swap ");
    EXPECT_EQ(support.DrawFrame(shown.Get(), 1), "cull1 3 clear { draw1 3 } ");
    EXPECT_EQ(shown->GetFilledDisplayList().Count(), 0); // the frame draws a clone
    support.SetStereoMode(1, 0.5f);                      // each eye clears for itself
    EXPECT_EQ(support.DrawFrame(empty.Get(), 1), "cull1 3 { draw1 clear clear 3 } ");
    support.SetStereoMode(0, 0.5f);
    support.accessible = 0;
    EXPECT_EQ(support.DrawFrame(shown.Get(), 0), "cull1 3 clear refused swap ");
    rep->Destroy();
}

TEST(Passes, ShowShadowMapsAsTiles)
{
    struct {
        int width, height, textures;
        const char* tiles;
    } const cases[] = {
        {400, 300, 0, ""},
        {400, 300, 1, "58,8:285 "},
        {300, 600, 3, "55,5:190 55,205:190 55,405:190 "},
        {800, 600, 5, "7,23:253 273,23:253 540,23:253 7,323:253 273,323:253 "},
        {0, 300, 1, ""},
    };
    for (const auto& c : cases) {
        LoggingSupport support(c.width, c.height);
        const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
        for (int i = 0; i < c.textures; ++i) {
            const auto data = ZelRef<ZelDataShadowMapping>::Take(new ZelDataShadowMapping);
            data->SetShadowTexture(ZelRef<ZelVisuTexture>::Take(new ZelVisuTexture(1, 1, ZelTextureFormat(9))).Get());
            frame->AddShadowData(data.Get());
            frame->AddShadowData(data.Get()); // once only
        }
        ZelPassDrawMap(&support, "map").Run(frame.Get());
        EXPECT_EQ(support.log, c.tiles) << c.width << "x" << c.height;
    }
}

TEST(FrameData, NamesTexturesForLaterPasses)
{
    const auto texture = [] { return ZelRef<ZelVisuTexture>::Take(new ZelVisuTexture(1, 1, ZelTextureFormat(5))); };
    const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
    const auto a = texture(), b = texture();
    frame->AddVisuTexture("Glow", a.Get());
    frame->AddVisuTexture("Glow", b.Get());
    ZelVisuTexture* found = nullptr;
    frame->GetVisuTexture("Glow", found);
    EXPECT_EQ(ZelRef<ZelVisuTexture>::Take(found).Get(), b.Get());
    found = a.Get();
    frame->GetVisuTexture("Other", found);
    EXPECT_EQ(found, a.Get());
    frame->Clean();
    frame->GetVisuTexture("Glow", found);
    EXPECT_EQ(found, a.Get());
    EXPECT_GT(ZelRef<ZelFrameData>::Take(new ZelFrameData)->GetFrameID(), frame->GetFrameID());
}
}
