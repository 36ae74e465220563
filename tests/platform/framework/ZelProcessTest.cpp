/*
 * Checks timers, the exit code seen during shutdown and the calls made at the end. A reset with -1
 * hands out a new numbered timer, while 0 is the calling thread's own. The death tests end a child
 * process and compare its status and output.
 */
#include "platform/framework/ZelProcess.h"

#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

namespace {
TEST(ZelProcess, GivesEachThreadATimerAndNumbersTheOthers)
{
    const int first = ZelResetTimes(-1), second = ZelResetTimes(-1);
    EXPECT_GT(first, 0);
    EXPECT_NE(first, second);
    ZelResetTimes(0);
    std::this_thread::sleep_for(std::chrono::milliseconds(30));

    unsigned long cpu = 0, elapsed = 0;
    // Another thread resets its own timer 0; the one here must still show the 30 ms slept, less 1
    // ms for rounding.
    std::thread([] { ZelResetTimes(0); }).join();
    for (int id : {0, first}) {
        EXPECT_EQ(ZelGetTimes(id, cpu, elapsed), S_OK);
        EXPECT_GE(elapsed, 29u);
    }
    ZelReleaseTimes(first);
    EXPECT_LT(ZelGetTimes(first, cpu, elapsed), 0);
    EXPECT_EQ(ZelResetTimes(first), -1);
    EXPECT_EQ(ZelGetTimes(second, cpu, elapsed), S_OK);
    ZelReleaseTimes(second);
}

struct Reporter {
    // Runs during std::exit(71) and leaves with 71 + 1 = 72; 99 means that no exit code was known.
    ~Reporter()
    {
        int code = 0;
        _exit(ZelGetExitCode(&code) == 0 ? code + 1 : 99);
    }
};

TEST(ZelProcessDeathTest, TellsTheExitCodeToStaticDestructors)
{
    auto end = [] {
        static Reporter reporter;
        if (ZelGetExitCode(nullptr) == 0) _exit(98);
        std::exit(71);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(72), "");
}

TEST(ZelProcessDeathTest, CallsBackOnceAtTheEndAndNotAtAllWhenLeaving)
{
    auto call = [](int argument) { return std::fprintf(stderr, "called %d.", argument); };
    auto leave = [&] {
        ZelCallOnExit(call, 3);
        ZelExit(5);
    };
    auto end = [&] {
        // Registered first but run last: had it run before call, nothing would be printed.
        ZelCallOnExit([](int) -> int { _exit(6); }, 0);
        ZelCallOnExit(call, 3);
        std::exit(0);
    };
    EXPECT_EXIT(leave(), testing::ExitedWithCode(5), "^$");
    EXPECT_EXIT(end(), testing::ExitedWithCode(6), "^called 3.$");
}
}
