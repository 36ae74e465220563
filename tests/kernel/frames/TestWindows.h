// Windows and passes that write down what happens to them, in order, as one text.
#pragma once

#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelFrameManager.h"
#include "kernel/frames/ZelGWFrames.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/passes/ZelSupportAlgoFactory.h"
#include "kernel/supports/ZelGraphicWindow.h"

#include <functional>
#include <string>

#include <gtest/gtest.h>

inline std::string s_log;
inline std::string TakeLog() { return std::exchange(s_log, {}); }

class TestWindow : public ZelGraphicWindow {
public:
    explicit TestWindow(std::string name) : ZelGraphicWindow(400, 300), name(std::move(name))
    {
        ++alive;
        UpdateAlgo();
        UncachePassContainer();
    }
    ~TestWindow() override { --alive; }
    static inline int alive = 0;

    const std::string name;
};

// Writes the window's name and its own; then does what the test wants.
class TestPass : public ZelPass {
public:
    using Work = std::function<void(TestWindow& window, ZelFrameData& frame)>;
    TestPass(ZelSupport* support, const char* name, Work work = {}) : ZelPass(support, name), m_work(std::move(work)) {}

protected:
    void Execute(ZelFrameData* frame) override
    {
        auto& window = static_cast<TestWindow&>(*m_support);
        s_log += window.name + GetName() + " ";
        if (m_work) m_work(window, *frame);
    }

private:
    const Work m_work;
};

// Every tree has the passes "1" and "2", unless the test has another idea.
class TestFactory : public ZelSupportAlgoFactory {
public:
    void CreateSupportAlgo(ZelSupport* support) override
    {
        auto* root = new ZelPassContainerGeneral(support, "Main");
        if (build)
            build(*support, *root);
        else
            for (const char* name : {"1", "2"}) root->AddChildPass(new TestPass(support, name, work));
        root->ComputeIDs();
        support->SetNewPassContainer(root);
        support->SetUpdatePassAlgoFlag(0);
    }

    TestPass::Work work;
    std::function<void(ZelSupport& support, ZelPassContainerGeneral& root)> build;
};

class Frames : public testing::Test {
protected:
    Frames() { ZelSupport::SetAlgoFactory(factory.Get()); }
    ~Frames() override
    {
        ZelSupport::SetAlgoFactory(ZelRef<ZelSupportAlgoFactory>::Take(new ZelSupportAlgoFactory).Get());
        EXPECT_EQ(TestWindow::alive, 0);
        s_log.clear();
    }

    static ZelRef<TestWindow> Open(const char* name) { return ZelRef<TestWindow>::Take(new TestWindow(name)); }
    static ZelVisualizationScheduler& Scheduler() { return *ZelVisualizationScheduler::GetInstance(); }
    static int CountFrames(ZelGraphicWindow* window)
    {
        const ZelGWFrames* frames = Scheduler().GetFrameManager()->GetGWIteratorList(window);
        return frames ? frames->GetNbFrames() : 0;
    }
    static std::string Turn(int count = 1)
    {
        while (count-- > 0) Scheduler().DoDrawJob();
        return TakeLog();
    }

    const ZelRef<TestFactory> factory = ZelRef<TestFactory>::Take(new TestFactory);
};
