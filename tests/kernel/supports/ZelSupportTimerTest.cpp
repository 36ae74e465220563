#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/settings/ZelSettingRepository.h"
#include "platform/threads/ZelThreads.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {
class SupportTimer : public testing::Test {
protected:
    void SetUp() override
    {
        ZelSetSettingFolders((m_folder / "user").c_str(), (m_folder / "administrator").c_str());
        ZelInitializeVisualizationRepository(0, 0);
    }
    void TearDown() override { ZelSetSettingFolders(nullptr, nullptr); }
    static void SetMinimumFPS(int on, int frames)
    {
        ZelSetMinimumFPSMode(on);
        ZelSetNumberOfMinimumFPS(frames);
    }
    static bool WaitForInterrupt(const ZelSupport& support)
    {
        for (int i = 0; i < 5000 && !support.IsInterrupted(); ++i) ZelSleep(1);
        return support.IsInterrupted();
    }
    TemporaryFolder m_folder;
};
void* const noDisplay = reinterpret_cast<void*>(-1);

TEST_F(SupportTimer, NothingChangesWhileTheSettingIsOff)
{
    ZelSupport support(100, 100, noDisplay);
    SetMinimumFPS(0, 10);
    support.StartTimer();
    support.Interrupt();
    support.ResetTimer();
    support.SuspendTimer();
    EXPECT_EQ(support.GetModelSag(), 0.5f);
    EXPECT_TRUE(support.IsInterrupted());
    support.StopTimer();
    EXPECT_FALSE(support.IsInterrupted());
}

TEST_F(SupportTimer, LateFramesCoarsenAndFramesInTimeRefine)
{
    ZelSupport support(100, 100, noDisplay);
    SetMinimumFPS(1, 1);
    support.GetUpdateEvent()->_frameTime = 3;
    support.StartTimer();
    const struct {
        bool late;
        float sag;
        int size;
    } frames[] = {{true, 3.5f, 5}, {false, 2, 4}, {false, 1, 3}, {false, 1, 2}, {true, 2, 3}, {true, 3, 4}};
    for (const auto& frame : frames) {
        if (frame.late) support.Interrupt();
        support.ResetTimer();
        EXPECT_EQ(support.GetModelSag(), frame.sag);
        EXPECT_EQ(support.GetModelCullingSize(), frame.size);
        EXPECT_FALSE(support.IsInterrupted());
    }
}

TEST_F(SupportTimer, APeriodThatRunsOutInterruptsTheFrame)
{
    ZelSupport support(100, 100, noDisplay);
    SetMinimumFPS(1, 100);
    for (int run = 0; run < 2; ++run) {
        support.StartTimer();
        EXPECT_TRUE(WaitForInterrupt(support));
        support.ResetTimer();
        EXPECT_TRUE(WaitForInterrupt(support));
        support.StopTimer();
        EXPECT_FALSE(support.IsInterrupted());
    }
}

// Also one that the thread hasn't begun yet, and one that the user doesn't want any more.
TEST_F(SupportTimer, APeriodThatWasEndedInterruptsNothing)
{
    ZelSupport support(100, 100, noDisplay);
    for (int run = 0; run < 4; ++run) {
        SCOPED_TRACE(run);
        SetMinimumFPS(1, 30);
        support.StartTimer();
        if (run == 1) support.ResetTimer();
        if (run == 2) support.SuspendTimer();
        if (run == 3) SetMinimumFPS(0, 30);
        if (run != 2) support.StopTimer();
        ZelSleep(60); // nearly two periods
        EXPECT_FALSE(support.IsInterrupted());
        support.StopTimer();
    }
}

TEST_F(SupportTimer, ASupportEndsWhateverItsTimerDoes)
{
    for (int frames : {1, 1000}) {
        SetMinimumFPS(1, frames);
        for (int i = 0; i < 50; ++i) {
            ZelSupport other(100, 100, noDisplay);
            other.StartTimer();
        }
    }
}
}
