// Passes of several frames at the same time.
#include "TestWindows.h"

#include "kernel/reps/ZelGraphicMaterial.h"
#include "platform/threads/ZelThreads.h"
#include "platform/threads/ZelWaitingPoint.h"

#include <atomic>
#include <cstdlib>

namespace {
class FramesOnThreads : public Frames {
protected:
    FramesOnThreads()
    {
        setenv("ZelVisuNoThread", "0", 1); // read with the first frame of a scheduler
        setenv("ZelVisuNbThread", "4", 1);
        setenv("MulProcModOn", "", 1);
    }
    ~FramesOnThreads() override
    {
        for (const char* name : {"ZelVisuNoThread", "ZelVisuNbThread", "MulProcModOn"}) unsetenv(name);
    }
};

// Holds a display, as passes that draw do.
class DrawingPass : public ZelPass {
public:
    DrawingPass(ZelSupport* support, const void* display, std::function<void()> work)
        : ZelPass(support, "draw"), m_work(std::move(work))
    {
        m_resourcesToLock.Append({ZelVisualizationResource::GraphicsPipe, display});
        m_resourcesToUnlock.Append({ZelVisualizationResource::GraphicsPipe, display});
    }

protected:
    void Execute(ZelFrameData*) override { m_work(); }

private:
    const std::function<void()> m_work;
};

class CullingPass : public ZelPass {
public:
    CullingPass(ZelSupport* support, std::function<void()> work) : ZelPass(support, "cull"), m_work(std::move(work)) {}

protected:
    void Execute(ZelFrameData*) override { m_work(); }

private:
    const std::function<void()> m_work;
};

TEST_F(FramesOnThreads, WindowsCullTogetherAndDrawOneByOneHere)
{
    constexpr int windowCount = 4, frameCount = 50;
    std::atomic<int> culling{0}, culled{0}, drawing{0}, drawn{0}, elsewhere{0};
    const unsigned long here = ZelThreads::GetCurrentThreadId();
    ZelWaitingPoint met;
    const int display = 0;
    factory->build = [&](ZelSupport& support, ZelPassContainerGeneral& root) {
        root.AddChildPass(new CullingPass(&support, [&] {
            if (++culling > 1) met.Broadcast();
            met.Wait(60'000); // the first ones meet
            auto* material = new ZelGraphicMaterial;
            ZelGraphicMaterial::Destroy(material); // waits for the frames in flight
            ++culled;
            --culling;
        }));
        root.AddChildPass(new DrawingPass(&support, &display, [&] {
            EXPECT_EQ(++drawing, 1);
            elsewhere += ZelThreads::GetCurrentThreadId() != here;
            ++drawn;
            --drawing;
        }));
    };

    std::vector<ZelRef<TestWindow>> windows;
    for (int i = 0; i < windowCount; ++i) windows.push_back(Open("w"));
    for (int frame = 0; frame < frameCount; ++frame) {
        for (const auto& window : windows) Scheduler().DrawRequest(window.Get());
        Turn();
    }
    Turn(2);
    EXPECT_EQ(culled, windowCount * frameCount);
    EXPECT_EQ(drawn, windowCount * frameCount);
    EXPECT_EQ(elsewhere, 0);
    EXPECT_EQ(met.Wait(0), 0);
    EXPECT_EQ(Scheduler().GetFrameManager()->GiveAllFrames().Count(), 0);
}

TEST_F(FramesOnThreads, AskForFramesFromAnyOfThem)
{
    constexpr int last = 100;
    std::atomic<int> ran{0};
    factory->build = [&](ZelSupport& support, ZelPassContainerGeneral& root) {
        root.AddChildPass(new CullingPass(&support, [&, window = static_cast<ZelGraphicWindow*>(&support)] {
            if (++ran < last) Scheduler().DrawRequest(window);
        }));
    };
    auto a = Open("a"), b = Open("b");
    Scheduler().DrawRequest(a.Get());
    Scheduler().DrawRequest(b.Get());
    Turn(last);
    EXPECT_GE(ran, last);
    EXPECT_EQ(Scheduler().GetFrameManager()->GiveAllFrames().Count(), 0);
}

TEST_F(FramesOnThreads, APassMayEndAnotherOneOfItsGroup)
{
    const int display = 0;
    std::string ran;
    factory->build = [&](ZelSupport& support, ZelPassContainerGeneral& root) {
        auto* const group = new ZelPassContainerParallel(&support, "group");
        auto* const second = new DrawingPass(&support, &display, [&] { ran += "2"; });
        group->AddChildPass(new DrawingPass(&support, &display, [&ran, group, second] {
            ran += "1";
            group->RemoveChildPass(second);
            second->Release();
        }));
        group->AddChildPass(second);
        root.AddChildPass(group);
    };
    auto window = Open("w");
    Scheduler().DrawRequest(window.Get());
    Turn();
    EXPECT_EQ(ran, "12"); // the frame had begun with both
}

TEST_F(FramesOnThreads, AResourceThatNobodyGivesBackStopsNoFrame)
{
    int thing = 0, ran = 0;
    class Greedy : public DrawingPass {
    public:
        Greedy(ZelSupport* support, const void* display, std::function<void()> work)
            : DrawingPass(support, display, std::move(work))
        {
            m_resourcesToUnlock.RemoveAll();
        }
    };
    factory->build = [&](ZelSupport& support, ZelPassContainerGeneral& root) {
        root.AddChildPass(new Greedy(&support, &thing, [&] { ++ran; }));
    };
    auto a = Open("a"), b = Open("b");
    Scheduler().DrawRequest(a.Get());
    Scheduler().DrawRequest(b.Get());
    Turn();
    EXPECT_EQ(ran, 2);
}
}
