#include "kernel/frames/ZelVizDuration.h"
#include "kernel/frames/ZelVizPerfoInteraction.h"

#include <gtest/gtest.h>

#include <string>

namespace {
TEST(VizDuration, OwnsEachPartOnceAndCopiesNone)
{
    ZelVizDuration frame("frame");
    auto* pass = new ZelVizDuration(std::string(300, 'x').c_str());
    frame.AddChild(pass);
    frame.AddChild(pass);
    frame.AddChild(nullptr);
    frame.AddChild(&frame);
    EXPECT_EQ(frame.GetChildList().Count(), 1);
    EXPECT_EQ(std::string(pass->GetName()).size(), 127u);

    frame.elapsed = 5;
    ZelVizDuration copy(frame);
    copy += frame;
    EXPECT_EQ(copy.elapsed, 10u);
    EXPECT_STREQ(copy.GetName(), "frame");
    EXPECT_EQ(copy.GetChildList().Count(), 0);
    frame = copy;
    EXPECT_EQ(frame.GetChildList().Count(), 1);
}

TEST(VizTimerInteraction, TimesOneInteractionAtATime)
{
    ZelVizTimerInteraction timer;
    unsigned long cpu = 1, elapsed = 1;
    EXPECT_EQ(timer.GetInteractionName(), nullptr);
    EXPECT_EQ(timer.StopInteraction(cpu, elapsed), E_FAIL);
    EXPECT_EQ(cpu + elapsed, 0u);
    EXPECT_EQ(timer.StartInteraction("zoom"), S_OK);
    EXPECT_EQ(timer.StartInteraction("pan"), E_FAIL);
    EXPECT_STREQ(timer.GetInteractionName(), "zoom");
    EXPECT_EQ(timer.StopInteraction(cpu, elapsed), S_OK);
    EXPECT_LT(elapsed, 60000u);
    EXPECT_EQ(timer.StartInteraction("pan"), S_OK); // running at its end

    ZelVizPerfoInteraction monitored;
    cpu = 7;
    EXPECT_EQ(monitored.StopInteraction(cpu, elapsed), E_FAIL);
    EXPECT_EQ(cpu, 7u);
    EXPECT_EQ(monitored.StartInteraction("turn"), S_OK);
    EXPECT_EQ(monitored.StopInteraction(cpu, elapsed), S_OK);
    EXPECT_EQ(monitored.StopInteraction(cpu, elapsed), E_FAIL);
    EXPECT_EQ(ZelVizPerfoInteraction::GetMemoryUsed(cpu), S_OK);
}
}
