#include "platform/threads/ZelThreads.h"
#include "platform/framework/ZelError.h"
#include "platform/threads/ZelThrMessage.h"
#include "platform/threads/ZelWaitingPoint.h"

#include <gtest/gtest.h>

#include <functional>
#include <set>
#include <stdexcept>

namespace {
class Worker : public ZelThreads {
public:
    explicit Worker(std::function<void()> work) : ZelThreads("a name longer than the system takes"), m_work(work) {}
    int Begin(void*) override
    {
        m_work();
        return 0;
    }

private:
    std::function<void()> m_work;
};

TEST(ZelThreads, RunsWithTheSmallestStackAndSurvivesErrors)
{
    testing::internal::CaptureStderr();
    int done = 0;
    const std::function<void()> works[] = {
        [&] {
            char frame[100000];
            for (char& byte : frame) const_cast<volatile char&>(byte) = 1;
            done += frame[99999];
        },
        [&] { ++done, throw std::runtime_error("first"); },
        [&] { ++done, ZelInternalError().Throw(__FILE__, __LINE__); },
        [&] { ++done, throw 1; },
    };
    for (const auto& work : works) {
        Worker worker(work);
        worker.Join(); // never ran: returns at once
        ASSERT_EQ(worker.Run(1), 0);
        EXPECT_EQ(worker.Run(), -1);
        worker.Join();
    }
    EXPECT_EQ(done, 4);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("first"), std::string::npos);
}

TEST(ZelThreads, AnIdentifierIsNeverUsedTwice)
{
    std::set<unsigned long> seen{ZelThreads::GetCurrentThreadId()};
    for (int i = 0; i < 20; ++i) {
        Worker worker([&] { seen.insert(ZelThreads::GetCurrentThreadId()); });
        worker.Run();
        worker.Join();
    }
    EXPECT_EQ(seen.size(), 21u);
}

TEST(ZelWaitingPoint, StaysSetUntilReset)
{
    ZelWaitingPoint point;
    EXPECT_EQ(point.Wait(0), -1);
    Worker worker([&] { point.Broadcast(); });
    worker.Run();
    EXPECT_EQ(point.Wait(), 0);
    EXPECT_EQ(point.Wait(0), 0);
    worker.Join();
    point.Reset();
    EXPECT_EQ(point.Wait(1), -1);
}

struct Numbered : ZelThrMessage {
    explicit Numbered(int n) : number(n) { ++alive; }
    ~Numbered() override { --alive; }
    int number;
    static inline int alive = 0;
};

TEST(ZelThrMessageQueue, KeepsTheNewestInOrderAndReleasesTheRest)
{
    {
        ZelThrMessageQueue queue;
        EXPECT_FALSE(queue.Take(0));
        for (int i = 0; i < 1500; ++i) {
            auto* message = new Numbered(i);
            queue.Post(ZelThrMessage_var(message));
            message->Release();
        }
        EXPECT_EQ(Numbered::alive, 1000);
        for (int i = 500; i < 510; ++i) EXPECT_EQ(static_cast<Numbered*>(queue.Take().Get())->number, i);
    }
    EXPECT_EQ(Numbered::alive, 0);
}
}
