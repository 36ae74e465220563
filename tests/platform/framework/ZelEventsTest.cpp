// Events among objects that come and go while they are sent.
#include "platform/framework/ZelCallbackManager.h"
#include "platform/framework/ZelTie.h"

#include <gtest/gtest.h>

#include <functional>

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

constexpr IID IID_ISpeaker = ZelNameId("TestISpeaker");
class ISpeaker : public ZelBaseUnknown {
    ZEL_INTERFACE(ISpeaker, IID_ISpeaker)
    virtual int Speak() = 0;
};
class Speaker : public ZelBaseUnknown {
    ZEL_CLASS(Speaker, ZelBaseUnknown)
    int Speak() { return 7; }
};
class LoudSpeaker : public Speaker {
    ZEL_CLASS(LoudSpeaker, Speaker)
};
class TieSpeaker final : public ZelTie<ISpeaker, Speaker> {
public:
    using ZelTie::ZelTie;
    int Speak() override { return m_target->Speak(); }
};
ZelFillDictionary s_speaker(Speaker::MetaObject(), ISpeaker::MetaObject(), ZelMakeTie<TieSpeaker>);

TEST(ZelObjects, AnInterfaceIsFoundThroughBasesAndIsOneObject)
{
    auto object = ZelRef<LoudSpeaker>::Take(new LoudSpeaker);
    ZelRef<ISpeaker> speaker = ZelQuery<ISpeaker>(object.Get());
    ASSERT_TRUE(speaker);
    EXPECT_EQ(speaker->Speak(), 7);
    EXPECT_EQ(ZelQuery<ISpeaker>(object.Get()).Get(), speaker.Get());
    EXPECT_EQ(speaker->GetImpl(), object.Get());
    EXPECT_TRUE(speaker->IsEqual(object.Get()));
    object = {};
    EXPECT_EQ(speaker->Speak(), 7); // the tie keeps what it speaks for
    ZelBaseUnknown mute;
    EXPECT_FALSE(ZelQuery<ISpeaker>(&mute));
}

TEST(ZelObjects, KindsFollowTheBases)
{
    LoudSpeaker object;
    EXPECT_STREQ(object.IsA(), "LoudSpeaker");
    EXPECT_TRUE(object.IsAKindOf("Speaker"));
    EXPECT_TRUE(object.IsAKindOf(ZelBaseUnknown::MetaObject()));
    EXPECT_FALSE(object.IsAKindOf("ISpeaker"));
    EXPECT_FALSE(object.IsAKindOf("NobodyKnowsMe"));
    EXPECT_FALSE(Speaker().IsAKindOf(LoudSpeaker::MetaObject()));
}
}
