// Contexts of a driver that writes down what happens to them.
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/threads/ZelThreads.h"

#include <cstdlib>
#include <string>
#include <thread>
#include <utility>

#include <gtest/gtest.h>

namespace {
class Contexts : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        setenv("ZelDetectGraphicNeeded", "", 1);
        setenv("ZelTestTextures", "", 1);
    }
    void SetUp() override { TakeLog(); }
    static std::string TakeLog()
    {
        char library[] = "libZelVisDetectGraphicNeeded.so";
        static auto* const log = reinterpret_cast<std::string* (*)()>(ZelGetEntryPoint(library, "ZelTestContextLog"))();
        return std::exchange(*log, {});
    }
    // Their numbers in the log go on from test to test.
    static std::string Named(const char* pattern, ZelVisuContext* a, ZelVisuContext* b = nullptr)
    {
        std::string text;
        for (const char* c = pattern; *c; ++c)
            if (*c == 'A')
                text += std::to_string(a->GetContextId());
            else if (*c == 'B')
                text += std::to_string(b->GetContextId());
            else
                text += *c;
        return text;
    }

    int display = 0;
    ZelVisuContextManager manager;
};

TEST_F(Contexts, NestedRequestsAreCountedAndOthersSwitchAtOnce)
{
    ZelVisuContext* const a = manager.CreateContext(&display, 1, 0);
    ZelVisuContext* const b = manager.CreateContext(&display, 2, 0);
    TakeLog();
    manager.SetCurrentContext(a);
    manager.SetCurrentContext(a);
    a->GetVisuStateMachine()->SetBlend(1);
    b->GetVisuStateMachine()->SetBlend(1);
    EXPECT_EQ(manager.UnsetCurrentContext(a), 0);
    EXPECT_EQ(TakeLog(), Named("=As7", a));

    manager.SetCurrentContext(b);
    a->GetVisuStateMachine()->SetBlend(0);
    EXPECT_EQ(TakeLog(), Named("=Bs7", a, b));
    EXPECT_EQ(manager.UnsetCurrentContext(b), 1);
    EXPECT_EQ(manager.IsThereACurrentContext(), 0);
    manager.SetCurrentContext(a);
    EXPECT_EQ(manager.IsThereACurrentContext(), 1);
    EXPECT_EQ(manager.UnsetCurrentContext(b), 1); // whatever is current
    EXPECT_EQ(TakeLog(), Named("=0=As7=0", a, b));

    const std::string expected = Named("=A-A=0~A=B-B=0~B", a, b);
    manager.DestroyContext(a);
    manager.DestroyContext(b);
    EXPECT_EQ(TakeLog(), expected);
}

TEST_F(Contexts, SharingOnesHaveOneFontAndSurviveTheFirstDrawable)
{
    ZelVisuContext* const first = manager.CreateContext(&display, 1, 1);
    ZelVisuContext* const shared = manager.GetSharedContext();
    ASSERT_TRUE(shared);
    EXPECT_EQ(TakeLog(), Named("+A=AfA+0=0+B", shared, first));
    EXPECT_EQ(first->GetSharedContext(), shared);
    EXPECT_EQ(first->GetCharacterFont(), shared->GetCharacterFont());

    // The drawable of the shared context may have gone: another one initialises it.
    manager.DestroyContextSensitiveData(shared);
    EXPECT_EQ(TakeLog(), Named("=B-A=0", shared, first));
    EXPECT_EQ(manager.CreateContext(&display, ~0ul, 1), nullptr); // refused by the driver
    manager.DestroyContext(first);
}

TEST_F(Contexts, ThreadsKnowTheirOwn)
{
    ZelVisuContext* const a = manager.CreateContext(&display, 1, 0);
    ZelVisuContext* const b = manager.CreateContext(&display, 2, 0);
    const unsigned long here = ZelThreads::GetCurrentThreadId();
    unsigned long there = 0;
    EXPECT_EQ(manager.GiveExistingContext(~0ul), nullptr);
    manager.SetCurrentContext(b);
    std::thread([&] {
        there = ZelThreads::GetCurrentThreadId();
        EXPECT_EQ(manager.IsThereACurrentContext(), 0);
        manager.SetCurrentContext(a);
        EXPECT_EQ(manager.GiveExistingContext(here), b);
    }).join();
    EXPECT_EQ(manager.GiveExistingContext(there), a);
    EXPECT_EQ(manager.GiveExistingContext(here), b);
    manager.UnsetCurrentContext(b);
    EXPECT_EQ(manager.GiveExistingContext(here), a); // the oldest
    std::thread([&] {                                // a thread id of its own that never had one
        EXPECT_EQ(manager.GiveExistingContext(ZelThreads::GetCurrentThreadId()), nullptr);
        EXPECT_EQ(manager.UnsetCurrentContext(a), 1);
    })
        .join();
    manager.DestroyContext(a);
    manager.DestroyContext(b);
}
}
