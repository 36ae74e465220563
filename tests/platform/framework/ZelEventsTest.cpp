// Events among objects that come and go while they are sent.
#include "platform/framework/ZelCallbackManager.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <memory>
#include <thread>
#include <vector>

namespace {
class Publisher : public ZelEventSubscriber {
    ZEL_CLASS(Publisher, ZelEventSubscriber)
    void Send() { GetCallbackManager()->DispatchCallbacks("Changed", nullptr, this); }
};

class Listener : public ZelEventSubscriber {
    ZEL_CLASS(Listener, ZelEventSubscriber)
    ZelCallback Listen(Publisher& publisher) { return AddCallback(&publisher, "Changed", &Listener::Hear); }
    void Hear(const char*, void*, ZelNotification*, void*, ZelCallback)
    {
        ++heard;
        if (then) then();
    }
    int heard = 0;
    std::function<void()> then;
};

TEST(ZelEvents, CallbacksMayTakeAwayWhoComesNext)
{
    Publisher publisher;
    Listener first, second;
    auto* third = new Listener;
    first.Listen(publisher);
    const ZelCallback id = second.Listen(publisher);
    third->Listen(publisher);
    first.then = [&] {
        second.RemoveCallback(&publisher, id);
        third->Release();
        first.then = nullptr;
    };
    publisher.Send();
    publisher.Send();
    EXPECT_EQ(first.heard, 2);
    EXPECT_EQ(second.heard, 0);
}

TEST(ZelEvents, ThePublisherMayEndInsideItsOwnEvent)
{
    auto* publisher = new Publisher;
    Listener first, second;
    first.Listen(*publisher);
    second.Listen(*publisher);
    first.then = [&] { publisher->Release(); };
    publisher->Send();
    EXPECT_EQ(first.heard, 1);
    EXPECT_EQ(second.heard, 0); // what it would be told of is gone
}

TEST(ZelEvents, NewSubscribersHearTheNextEventAndEventsNest)
{
    Publisher publisher;
    Listener first, late;
    first.Listen(publisher);
    first.then = [&] {
        if (first.heard == 1) late.Listen(publisher);
        if (first.heard == 2) publisher.Send();
    };
    publisher.Send();
    EXPECT_EQ(late.heard, 0);
    publisher.Send();
    EXPECT_EQ(first.heard, 3);
    EXPECT_EQ(late.heard, 2);
}

TEST(ZelEvents, RemovalByPublisherEventAndData)
{
    Publisher a, b;
    Listener listener;
    int data = 0;
    listener.AddCallback(&a, "Changed", &Listener::Hear, &data);
    listener.AddCallback(&a, "Changed", &Listener::Hear);
    listener.AddCallback(&b, "Changed", &Listener::Hear, &data);
    listener.RemoveCallbacksOn(&a, "Changed", &data);
    a.Send();
    b.Send();
    EXPECT_EQ(listener.heard, 2);
}

TEST(ZelEvents, RemovalFindsAllManagersThatAPublisherHasHad)
{
    struct Moving : Publisher {
        ZelCallbackManager* GetCallbackManager() override { return now ? now : Publisher::GetCallbackManager(); }
        ZelCallbackManager* now = nullptr;
    };
    ZelCallbackManager own;
    Moving publisher;
    Listener listener;
    for (ZelCallbackManager* manager : {static_cast<ZelCallbackManager*>(nullptr), &own}) {
        publisher.now = manager;
        listener.Listen(publisher);
    }
    listener.RemoveCallbacksOn(&publisher, "Changed", nullptr);
    publisher.Send();
    EXPECT_EQ(listener.heard, 0);
}

TEST(ZelEvents, AMemberManagerMayEndInsideItsOwnEvent)
{
    struct Window {
        ZelCallbackManager manager;
    };
    auto window = std::make_unique<Window>();
    Listener first, second;
    first.AddCallback(&window->manager, "Closed", &Listener::Hear);
    second.AddCallback(&window->manager, "Closed", &Listener::Hear);
    first.then = [&] { window.reset(); };
    window->manager.DispatchCallbacks("Closed", nullptr);
    EXPECT_EQ(first.heard, 1);
    EXPECT_EQ(second.heard, 0);
}

TEST(ZelEvents, ADyingPublisherMayStillSayGoodbye)
{
    class Leaving : public ZelEventSubscriber {
        ZEL_CLASS(Leaving, ZelEventSubscriber)
        ~Leaving() override
        {
            auto guard = ZelRef<Leaving>::Share(this); // as a listener would
            GetCallbackManager()->DispatchCallbacks("Gone", nullptr, this);
        }
    };
    auto* publisher = new Leaving;
    Listener first, second;
    const ZelCallback id = first.AddCallback(publisher, "Gone", &Listener::Hear);
    second.AddCallback(publisher, "Gone", &Listener::Hear);
    publisher->Release();
    EXPECT_EQ(first.heard, 1);
    EXPECT_EQ(second.heard, 1);
    first.RemoveCallback(publisher, id); // late, and harmless
}

TEST(ZelEvents, AnErrorInACallbackLeavesTheManagerUsable)
{
    Publisher publisher;
    Listener listener;
    listener.Listen(publisher);
    listener.then = [] { throw 1; };
    EXPECT_THROW(publisher.Send(), int);
    listener.then = nullptr;
    publisher.Send();
    EXPECT_EQ(listener.heard, 2);
}

TEST(ZelEvents, ThreadsSubscribeSendAndEndAtOnce)
{
    Publisher shared;
    Listener steady;
    std::atomic<int> sent{0};
    steady.Listen(shared);
    steady.then = [&] { ++sent; }; // heard itself is not counted safely here
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&, i] {
            for (int round = 0; round < 500; ++round) {
                if (i == 0) {
                    shared.Send();
                    continue;
                }
                Publisher own;
                ZelBaseUnknown passing;
                ZelSubscribe(
                    &passing, &shared, "Changed", [](auto...) {}, nullptr);
                ZelSubscribe(
                    &passing, &own, "Changed", [](auto...) {}, nullptr);
                own.Send();
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(sent, 500);
}
}
