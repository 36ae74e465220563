#include "platform/commands/ZelCommand.h"
#include "platform/commands/Timer.h"
#include "platform/commands/ZelApplication.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/commands/ZelRecord.h"

#include <functional>
#include <string>

#include <gtest/gtest.h>

#include <X11/Intrinsic.h> // last: its macros disturb the test framework

using namespace zel;

namespace {
int s_alive = 0; // probes and notes

class Note : public ZelNotification {
    ZEL_CLASS(Note, ZelNotification)
    Note() : ZelNotification(0) { ++s_alive; }
    ~Note() override { --s_alive; }
};
class LateNote : public Note {
    ZEL_CLASS(LateNote, Note)
};

class Probe : public ZelCommand {
public:
    explicit Probe(ZelCommand* father = nullptr, const char* name = "") : ZelCommand(father, name) { ++s_alive; }
    ~Probe() override
    {
        --s_alive;
        if (atEnd) atEnd();
    }
    void AnalyseNotification(ZelCommand*, ZelNotification* n) override
    {
        heard += std::string("analyse ") + n->IsA() + ";";
    }
    void Hear(ZelCommand*, ZelNotification* n, void* data)
    {
        heard += std::string(static_cast<const char*>(data)) + " " + n->IsA() + ";";
        if (const auto run = action) run(); // a copy: it may replace itself
    }
    void HearToo(ZelCommand*, ZelNotification*, void*) { heard += "too;"; }

    std::string heard;
    std::function<void()> action, atEnd;
};

char s_first[] = "first", s_second[] = "second";

class ZelCommandTest : public testing::Test {
protected:
    ZelCommandTest() { s_alive = 0; }
    ~ZelCommandTest() override
    {
        ZelCleaner::Flush();
        EXPECT_EQ(s_alive, 0);
    }
};

TEST_F(ZelCommandTest, DeliversToTheReceiverThenToItsMatchingCallbacksInOrder)
{
    auto *sender = new Probe, *receiver = new Probe, *stranger = new Probe;
    receiver->AddAnalyseNotificationCB(sender, Note::ClassName(), &Probe::Hear, s_first);
    receiver->AddAnalyseNotificationCB(sender, "LateNote", &Probe::Hear, s_second);
    receiver->AddAnalyseNotificationCB(sender, "Note", &Probe::HearToo);
    receiver->AddAnalyseNotificationCB(stranger, "Note", &Probe::HearToo);
    stranger->AddAnalyseNotificationCB(sender, "Note", &Probe::HearToo);

    Note onStack;
    sender->SendNotification(receiver, &onStack);
    EXPECT_EQ(receiver->heard, "analyse Note;first Note;too;");
    receiver->heard.clear();

    // The first callback removes itself and the last one while the delivery runs.
    receiver->action = [&] {
        receiver->action = nullptr;
        receiver->RemoveAnalyseNotificationCB(sender, "Note", &Probe::Hear, s_first);
        receiver->RemoveAnalyseNotificationCB(sender, "Note", &Probe::HearToo);
        receiver->RemoveAnalyseNotificationCB(sender, "Note", &Probe::HearToo); // none left
    };
    LateNote late;
    sender->SendNotification(receiver, &late);
    sender->SendNotification(receiver, &late);
    EXPECT_EQ(receiver->heard, "analyse LateNote;first LateNote;second LateNote;analyse LateNote;second LateNote;");

    sender->SendNotification(nullptr, &late);
    sender->SendNotification(receiver, nullptr);
    EXPECT_EQ(stranger->heard, "");
    for (ZelCommand* command : {sender, receiver, stranger}) command->Release();
}

TEST_F(ZelCommandTest, QueuedObjectsDieWhenTheOutermostTransactionEnds)
{
    auto *sender = new Probe, *receiver = new Probe;
    const int standing = s_alive;

    auto* before = new Note; // queued, then delivered
    ZelCleaner::DeleteOnTransactionEnd(before);
    EXPECT_EQ(s_alive, standing + 1);
    sender->SendNotification(receiver, before);
    EXPECT_EQ(s_alive, standing);

    {
        const Transaction outer;
        auto* after = new Note; // delivered, then queued
        sender->SendNotification(receiver, after);
        ZelCleaner::DeleteOnTransactionEnd(after);
        {
            const Transaction inner;
        }
        EXPECT_EQ(s_alive, standing + 1);
    }
    EXPECT_EQ(s_alive, standing);

    // Whoever dies at the end may still queue others, and a stray end leaves the count at none open.
    ZelNotifierTransactionMode(0, 0);
    receiver->atEnd = [&] {
        ZelCleaner::DeleteOnTransactionEnd(new Note);
        ZelCommandDeletion(sender);
    };
    ZelCommandDeletion(receiver);
    ZelCommandDeletion(receiver);
    ZelCommandDeletion(nullptr);
    EXPECT_EQ(s_alive, standing);
    ZelNotifierTransactionMode(-1, 0);
    ZelNotifierTransactionMode(0, 0);
    EXPECT_EQ(s_alive, 0);
}

TEST_F(ZelCommandTest, CommandsMayEndInsideTheirOwnCallback)
{
    enum { itself, senderAtOnce, receiverAtOnce, both };
    for (const int who : {itself, senderAtOnce, receiverAtOnce, both}) {
        SCOPED_TRACE(who);
        auto *sender = new Probe, *receiver = new Probe;
        receiver->AddAnalyseNotificationCB(sender, "Note", &Probe::Hear, s_first);
        receiver->AddAnalyseNotificationCB(sender, "Note", &Probe::HearToo);
        receiver->action = [&] {
            if (who == itself) receiver->RequestDelayedDestruction();
            if (who == senderAtOnce || who == both) sender->Release();
            if (who == receiverAtOnce || who == both) receiver->Release();
        };
        std::string heard;
        receiver->atEnd = [&] { heard = receiver->heard; };
        auto* note = new Note;
        ZelCleaner::DeleteOnTransactionEnd(note);
        sender->SendNotification(receiver, note);

        if (who == itself || who == receiverAtOnce) sender->Release();
        if (who == senderAtOnce) receiver->Release();
        EXPECT_EQ(heard, "analyse Note;first Note;too;");
        EXPECT_EQ(s_alive, 0);
    }
}

TEST_F(ZelCommandTest, AFatherThatDiesFirstLeavesOrphans)
{
    auto* father = new Probe;
    auto *child = new Probe(father, "child"), *moved = new Probe(father);
    moved->SetFather(child);
    EXPECT_STREQ(child->GetName(), "child");
    father->RequestDelayedDestruction();
    father->Release(); // before its turn: the queue must forget it
    EXPECT_EQ(child->GetFather(), nullptr);
    EXPECT_EQ(moved->GetFather(), child);
    moved->Release();
    child->Release();

    auto* orphan = new Probe(ZelCommandSelector::GetCommandSelectorInstance());
    Note note;
    orphan->SendNotification(orphan->GetFather(), &note);
    orphan->Release();
}

TEST_F(ZelCommandTest, CommandsKnowTheRecordOfTheSession)
{
    ZelRecord* const idle = ZelRecord::GetMain();
    ZelRecord capture(1, 0), replay(2);
    auto* command = new Probe;
    const struct {
        ZelRecord* record;
        int isCapture, isReplay, level;
    } cases[] = {{idle, 0, 0, 7}, {&capture, 1, 0, 0}, {&replay, 0, 1, 7}, {nullptr, 0, 0, 7}};
    for (const auto& [record, isCapture, isReplay, expectedLevel] : cases) {
        ZelRecord::SetMain(record);
        int level = 7; // stays when the recording has none
        if (record) record->GetSoftwareRecordLevel("UQDRecordLevel", &level);
        EXPECT_EQ(ZelRecord::GetMain(), record);
        EXPECT_EQ(command->IsCapture(), isCapture);
        EXPECT_EQ(command->IsReplay(), isReplay);
        EXPECT_EQ(level, expectedLevel);
    }
    ZelRecord::SetMain(idle);
    command->Release();
}

TEST_F(ZelCommandTest, TimersNeedNoClockOnTheWall)
{
    XtToolkitInitialize();
    XtAppContext context = XtCreateApplicationContext();
    int calls = 0;
    const auto count = [](void* data) { ++*static_cast<int*>(data); };
    {
        const Timer first(context, 1, count, &calls), second(context, 3600000, count, &calls);
        XtAppProcessEvent(context, XtIMAlternateInput); // Xt's own timeouts stand still
        EXPECT_EQ(calls, 1);
        EXPECT_EQ(XtAppPending(context), 0u);
    }
    XtDestroyApplicationContext(context);
}

TEST_F(ZelCommandTest, TheEventLoopRunsTimeoutsAndEmptiesTheQueue)
{
    XtToolkitInitialize();
    XtAppContext context = XtCreateApplicationContext();
    const auto runTimers = [context] {
        while (XtAppPending(context) & XtIMTimer) XtAppProcessEvent(context, XtIMTimer);
    };
    int calls = 0;
    const auto count = [](void* data) { ++*static_cast<int*>(data); };
    EXPECT_EQ(ZelApplication::MainApplication(), nullptr);
    {
        ZelApplication application(context);
        ASSERT_EQ(ZelApplication::MainApplication(), &application);
        auto *living = new Probe, *gone = new Probe;
        application.AddTimeOut(0, living, &calls, count);
        application.AddTimeOut(0, gone, &calls, count);
        gone->Release();
        runTimers();
        runTimers();
        EXPECT_EQ(calls, 1);

        ZelCleaner::DeleteOnTransactionEnd(new Note);
        ZelCommandDeletion(living);
        EXPECT_EQ(s_alive, 2);
        runTimers();
        EXPECT_EQ(s_alive, 0);
        application.AddTimeOut(0, nullptr, &calls, count);
    }
    runTimers(); // the application took its timeout along
    EXPECT_EQ(calls, 1);
    XtDestroyApplicationContext(context);
}
}
