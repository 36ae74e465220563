// From draw requests to frames, and who lives how long meanwhile.
#include "TestWindows.h"

#include "kernel/frames/ZelEMPKRunGraphics.h"
#include "kernel/frames/ZelPassIterator.h"
#include "kernel/frames/ZelPassLauncher.h"
#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/ZelVisuAnimation.h"
#include "platform/commands/ZelRecord.h"

#include <chrono>
#include <thread>

namespace {
// Calls the test when a window sends an event.
class Listener : public ZelEventSubscriber {
public:
    void Listen(TestWindow& window, const char* event, std::function<void()> action)
    {
        actions.push_back(std::move(action));
        AddCallback(&window, event, &Listener::Hear, reinterpret_cast<void*>(actions.size() - 1));
    }
    void Hear(const char*, void*, ZelNotification*, void* index, ZelCallback)
    {
        const std::function<void()> action = actions[reinterpret_cast<size_t>(index)];
        action();
    }
    std::vector<std::function<void()>> actions;
};

TEST_F(Frames, RequestsBetweenTwoTurnsGiveOneFrame)
{
    auto a = Open("a"), b = Open("b");
    for (int i = 0; i < 10; ++i) Scheduler().DrawRequest(a.Get());
    EXPECT_EQ(CountFrames(a.Get()), 1);
    EXPECT_EQ(Turn(), "a1 ");

    // The frame has started: what changes now needs another one, which starts when no frame is on its way.
    Scheduler().DrawRequest(b.Get());
    Scheduler().DrawRequest(a.Get());
    Scheduler().DrawRequest(a.Get());
    EXPECT_EQ(CountFrames(a.Get()), 2);
    EXPECT_EQ(Turn(), "a2 ");
    EXPECT_EQ(Turn(5), "b1 b2 a1 a2 ");

    Scheduler().LockDrawRequest(1);
    Scheduler().DrawRequest(a.Get());
    EXPECT_EQ(CountFrames(a.Get()), 0);
    Scheduler().LockDrawRequest(0);
    Scheduler().DrawRequest(a.Get());
    EXPECT_EQ(CountFrames(a.Get()), 1);
}

TEST_F(Frames, WindowsTellWhatTheirFramesDid)
{
    auto a = Open("a"), b = Open("b");
    Listener listener;
    for (TestWindow* window : {a.Get(), b.Get()}) {
        listener.Listen(*window, ZelGraphicWindow::GRAPHICWINDOW_SWAP(), [=] { s_log += window->name + "Swap "; });
        listener.Listen(*window, ZelGraphicWindow::GRAPHICWINDOW_UPDATE(), [=] { s_log += window->name + "Update "; });
    }
    Scheduler().DrawRequest(b.Get());
    EXPECT_EQ(Turn(), "b1 bUpdate ");
    Scheduler().DrawRequest(a.Get());
    EXPECT_EQ(Turn(), "b2 bSwap bUpdate ");
    ASSERT_NE(b->GetLastFrameData(), nullptr);
    EXPECT_EQ(a->GetLastFrameData(), nullptr);

    // A recorded session ends all frames in one turn.
    ZelRecord record(1), *before = ZelRecord::GetMain();
    ZelRecord::SetMain(&record);
    Scheduler().DrawRequest(b.Get());
    EXPECT_EQ(Turn(), "a1 a2 b1 b2 aSwap bSwap aUpdate bUpdate ");
    ZelRecord::SetMain(nullptr);
    Scheduler().DrawRequest(b.Get());
    EXPECT_EQ(Turn(), "b1 bUpdate ");
    ZelRecord::SetMain(before);
}

TEST_F(Frames, InMotionHaveTheTimeThatTheUserHasSet)
{
    const int mode = ZelGetMinimumFPSMode(), rate = ZelGetNumberOfMinimumFPS();
    ZelSetMinimumFPSMode(1);
    ZelSetNumberOfMinimumFPS(50);
    const auto pass = [](int periods) { std::this_thread::sleep_for(periods * std::chrono::milliseconds(20)); };
    auto window = Open("a");
    window->GetUpdateEvent()->_frameTime = 0.06f;
    int passes = 0;
    factory->work = [&](TestWindow& drawn, ZelFrameData&) {
        if (passes++ == 0) EXPECT_FALSE(drawn.IsInterrupted());
        constexpr int longest = 500;
        for (int i = 0; i < (drawn.IsInMotion() ? longest : 3) && !drawn.IsInterrupted(); ++i) pass(1);
    };
    window->SetUpdatePassAlgoFlag(1);
    const auto draw = [&] { // answers whether its time ran out
        pass(3);            // the hand rests
        Scheduler().DrawRequest(window.Get());
        passes = 0;
        Turn();
        const bool isInterrupted = window->IsInterrupted();
        Turn();
        return isInterrupted;
    };
    const float sag = window->GetModelSag();
    EXPECT_FALSE(draw()); // it stands still
    window->SetMotion(1);
    EXPECT_TRUE(draw());
    EXPECT_GT(window->GetModelSag(), sag);
    window->SetMotion(0);
    EXPECT_FALSE(draw());
    ZelSetMinimumFPSMode(mode);
    ZelSetNumberOfMinimumFPS(rate);
}

TEST_F(Frames, ANewTreeServesTheFramesThatHaveNotStarted)
{
    auto window = Open("w");
    Scheduler().DrawRequest(window.Get());
    Turn();
    Scheduler().DrawRequest(window.Get());

    factory->build = [](ZelSupport& support, ZelPassContainerGeneral& root) {
        root.AddChildPass(new TestPass(&support, "new"));
    };
    window->SetUpdatePassAlgoFlag(1);
    EXPECT_EQ(Turn(), "w2 ");
    EXPECT_EQ(Turn(), "wnew ");
    EXPECT_EQ(CountFrames(window.Get()), 0);
}

TEST_F(Frames, RunThePassesThatAnItemNames)
{
    struct Last : ZelPassContainerParallel {
        using ZelPassContainerParallel::ZelPassContainerParallel;
        list<ZelPass> GetSubPasses() override
        {
            list<ZelPass> last = m_children[m_children.Count() - 1]->GetSubPasses();
            last.Append(nullptr); // where it ends
            return last;
        }
    };
    factory->build = [](ZelSupport& support, ZelPassContainerGeneral& root) {
        auto* const item = new Last(&support, "item");
        for (const char* name : {"1", "2"}) item->AddChildPass(new TestPass(&support, name));
        root.AddChildPass(item);
    };
    auto window = Open("w");
    Scheduler().DrawRequest(window.Get());
    EXPECT_EQ(Turn(), "w2 ");
}

TEST_F(Frames, HaveThePassesThatTheLastStepOfAMotionAsksFor)
{
    struct Last : ZelVisuAnimation {
        explicit Last(ZelGraphicWindow& other) : ZelVisuAnimation(0, 0, 1, 0), other(other) {}
        ~Last() override { other.SetUpdatePassAlgoFlag(1); }
        ZelGraphicWindow& other;
    };
    auto a = Open("a"), b = Open("b");
    for (const auto& window : {a, b}) {
        const auto animation = ZelRef<ZelVisuAnimationWeakRef>::Take((new Last(*window))->GetWeakRef());
        animation->GetComponent()->CutShort();
        b->AddAnimation(animation.Get());
        Scheduler().DrawRequest(window.Get());
    }
    factory->build = [](ZelSupport& support, ZelPassContainerGeneral& root) {
        root.AddChildPass(new TestPass(&support, "New"));
    };
    EXPECT_EQ(Turn(2), "bNew aNew ");
}

TEST_F(Frames, EditsDropWhatIsPendingAndDrawAnew)
{
    auto window = Open("w");
    bool edit = false;
    factory->work = [&edit](TestWindow&, ZelFrameData&) {
        if (std::exchange(edit, false)) Scheduler().GetFrameManager()->ResetAndRedraw();
    };
    window->SetUpdatePassAlgoFlag(1);
    Scheduler().DrawRequest(window.Get());
    Turn();
    Scheduler().DrawRequest(window.Get());
    Scheduler().GetFrameManager()->ResetAndRedraw();
    EXPECT_EQ(CountFrames(window.Get()), 1);
    edit = true; // from inside a pass of the very frame
    EXPECT_EQ(Turn(), "w1 ");
    EXPECT_EQ(Turn(2), "w1 w2 ");
    EXPECT_EQ(CountFrames(window.Get()), 0);
}

TEST_F(Frames, OfAWallShowWhatItsMasterShows)
{
    auto master = Open("m"), slave = Open("s");
    slave->SetVirtualWindow(master.Get());
    master->AddSlaveWindow(slave.Get());
    auto* light = new Zel3DLightSourceRep;
    auto* rep = new Zel3DBagRep;
    for (int main : {0, 1}) {
        auto* viewpoint = new Zel3DViewpoint;
        viewpoint->SetMainViewpoint(main);
        viewpoint->AddRep(light);
        viewpoint->AddRep(rep);
        master->AddViewpoint(viewpoint, 1);
    }

    Scheduler().DrawRequest(master.Get()); // drawn by its slaves
    EXPECT_EQ(CountFrames(master.Get()), 0);
    EXPECT_EQ(CountFrames(slave.Get()), 1);
    ZelEMPKRunGraphics strategy;
    ZelDrawDirectPassLauncher launcher;
    list<ZelGWFrames> windows;
    windows.Append(new ZelGWFrames(slave.Get()));
    *windows[0] += new ZelPassIterator(slave->GetPassContainer()->GetSerialMembers());
    EXPECT_EQ(strategy.RunGraphics(windows, &launcher).Count(), 0);
    EXPECT_EQ(TakeLog(), "s1 ");
    const list<ZelGraphicWindow> ended = strategy.RunGraphics(windows, &launcher);
    EXPECT_EQ(TakeLog(), "s2 ");
    EXPECT_EQ(ended[0], slave.Get());
    EXPECT_EQ(windows.Count(), 0);

    ASSERT_EQ(slave->GetViewpoints().Count(), 1);
    const list<ZelRep>& reps = *slave->GetViewpoints()[0]->GetRepList();
    ASSERT_EQ(reps.Count(), 2);
    EXPECT_NE(reps[0], light); // a copy that ends with the viewpoint
    EXPECT_EQ(reps[1], rep);
    master->RemoveSlaveWindow(slave.Get());
    slave = master = {};
    light->Destroy();
    rep->Destroy();
}

TEST_F(Frames, OfAWallStepTheAnimationsOfItsMaster)
{
    struct Counting : ZelVisuAnimation {
        explicit Counting(int& steps) : ZelVisuAnimation(1000, 0, 1, 0), steps(steps) {}
        void GoToStep() override { ++steps; }
        int& steps;
    };
    int steps = 0;
    auto master = Open("m"), first = Open("a"), second = Open("b");
    for (const auto& slave : {first, second}) master->AddSlaveWindow(slave.Get());
    ZelVisuAnimationWeakRef* const animation = (new Counting(steps))->GetWeakRef();
    master->AddAnimation(animation);
    animation->Release();
    Scheduler().DrawRequest(master.Get());
    Turn();
    EXPECT_EQ(steps, 1);
    master->AbortAllAnimations(0);
    for (const auto& slave : {first, second}) master->RemoveSlaveWindow(slave.Get());
}

// --- Death, with frames pending and from inside callbacks ---

TEST_F(Frames, AWindowTakesItsPendingFramesWithIt)
{
    auto a = Open("a"), b = Open("b");
    Scheduler().DrawRequest(a.Get());
    Scheduler().DrawRequest(b.Get());
    Turn(); // a frame of b is on its way
    b = {};
    EXPECT_EQ(TestWindow::alive, 1);
    EXPECT_EQ(Turn(3), "a1 a2 ");
}

TEST_F(Frames, CallbacksMayCloseAnyWindow)
{
    // Whoever calls back, both windows go: the one that calls and the other one, which has a frame on its way too.
    enum Moment { InFirstPass, InLastPass, AtSwap, AtUpdate };
    for (Moment moment : {InFirstPass, InLastPass, AtSwap, AtUpdate}) {
        auto a = Open("a"), b = Open("b");
        const auto close = [&] { a = b = {}; };
        factory->build = [&](ZelSupport& support, ZelPassContainerGeneral& root) {
            for (Moment pass : {InFirstPass, InLastPass})
                root.AddChildPass(new TestPass(&support, "", [=](TestWindow&, ZelFrameData&) {
                    if (pass == moment) close();
                }));
        };
        Listener listener;
        for (TestWindow* window : {a.Get(), b.Get()}) {
            if (moment == AtSwap) listener.Listen(*window, ZelGraphicWindow::GRAPHICWINDOW_SWAP(), close);
            if (moment == AtUpdate) listener.Listen(*window, ZelGraphicWindow::GRAPHICWINDOW_UPDATE(), close);
            window->SetUpdatePassAlgoFlag(1);
            Scheduler().DrawRequest(window);
        }
        for (int i = 0; i < 4 && TestWindow::alive; ++i) Turn();
        EXPECT_EQ(TestWindow::alive, 0) << moment;
        factory->build = {};
    }
}

TEST_F(Frames, ACallbackMayAskForAnotherTurn)
{
    auto a = Open("a"), b = Open("b");
    Listener listener;
    listener.Listen(*a, ZelGraphicWindow::GRAPHICWINDOW_UPDATE(), [] { Scheduler().DoDrawJob(); });
    factory->work = [](TestWindow&, ZelFrameData&) { Scheduler().DoDrawJob(); }; // would run this pass again
    for (TestWindow* window : {b.Get(), a.Get()}) {
        window->SetUpdatePassAlgoFlag(1);
        Scheduler().DrawRequest(window);
    }
    EXPECT_EQ(Turn(), "a1 a2 b1 ");
}

TEST_F(Frames, TheLastWindowTakesTheSchedulerWithItAndTheNextOneFindsANewOne)
{
    auto window = Open("w");
    Scheduler().DrawRequest(window.Get());
    Scheduler().LockDrawRequest(1);
    window = {};
    window = Open("w");
    EXPECT_EQ(Scheduler().IsDrawLocked(), 0);
    EXPECT_EQ(Scheduler().GetFrameManager()->GiveAllFrames().Count(), 0);
}

TEST_F(Frames, AFrameDrawsItsViewpointsThoughTheyAreGone)
{
    struct OutsideFrames : Zel3DViewpoint {
        Zel3DViewpoint* FullClone() override { return nullptr; }
    };
    auto window = Open("w");
    auto* const outside = new OutsideFrames;
    window->AddViewpoint(outside, 1);
    auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    viewpoint->SetMainViewpoint(1);
    viewpoint->AddRef();
    window->AddViewpoint(viewpoint.Get(), 1);
    factory->work = [](TestWindow&, ZelFrameData& frame) {
        s_log += std::to_string(frame.GetMainViewpointList().Count());
        s_log += std::to_string(frame.Get3DViewpointWithEffectList().Count()) + " ";
        for (int i = 0; i < frame.GetMainViewpointList().Count(); ++i) frame.GetMainViewpointList()[i]->IsEmpty();
    };
    window->SetUpdatePassAlgoFlag(1);
    Scheduler().DrawRequest(window.Get());
    EXPECT_EQ(Turn(), "w1 11 ");
    EXPECT_TRUE(viewpoint->HasBeenShown() && !outside->HasBeenShown());
    window->RemoveViewpoint(viewpoint.Get());
    viewpoint->Release();
    viewpoint = {};
    EXPECT_EQ(Turn(), "w2 11 ");
}

// --- What is destroyed while frames may still draw it ---

class Material : public ZelGraphicMaterial {
public:
    ~Material() override { s_log += "gone "; }
    static void End() // as its last owner does
    {
        auto* material = new Material;
        if (!ZelVisualizationScheduler::DestroyMaterial(material)) material->Release();
    }
};

TEST_F(Frames, KeepWhatIsDestroyedUntilTheLastOneThatSawItHasEnded)
{
    auto a = Open("a"), b = Open("b");
    Material::End();
    EXPECT_EQ(TakeLog(), "gone ");

    Scheduler().DrawRequest(a.Get());
    Turn();
    Scheduler().DrawRequest(b.Get()); // waits, so it never sees the material
    Material::End();
    EXPECT_EQ(TakeLog(), "");
    EXPECT_EQ(Turn(), "a2 gone ");
    EXPECT_EQ(Turn(2), "b1 b2 ");
    Material::End();
    EXPECT_EQ(TakeLog(), "gone ");
}

TEST_F(Frames, ManualLocksKeepWhatIsDestroyedToo)
{
    auto window = Open("w");
    ZelVisualizationScheduler::UnlockCachedDestructions(); // once too often
    ZelVisualizationScheduler::LockCachedDestructions();
    ZelVisualizationScheduler::LockCachedDestructions();
    Material::End();
    ZelVisualizationScheduler::UnlockCachedDestructions();
    EXPECT_EQ(TakeLog(), "");
    ZelVisualizationScheduler::UnlockCachedDestructions();
    EXPECT_EQ(TakeLog(), "gone ");

    // A lock that outlives the frame under which it was taken
    Scheduler().DrawRequest(window.Get());
    Turn();
    ZelVisualizationScheduler::LockCachedDestructions();
    Material::End();
    EXPECT_EQ(Turn(), "w2 ");
    Material::End();
    ZelVisualizationScheduler::UnlockCachedDestructions();
    EXPECT_EQ(TakeLog(), "gone gone ");

    // A frame that started under the lock and outlives it
    ZelVisualizationScheduler::LockCachedDestructions();
    Scheduler().DrawRequest(window.Get());
    Turn();
    Material::End();
    ZelVisualizationScheduler::UnlockCachedDestructions();
    EXPECT_EQ(TakeLog(), "");
    EXPECT_EQ(Turn(), "w2 gone ");
}
}
