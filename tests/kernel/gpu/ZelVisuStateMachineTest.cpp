#include "kernel/gpu/ZelVisuStateMachine.h"

#include <string>
#include <utility>

#include <gtest/gtest.h>

namespace {
// Writes down what GL would be told: arity, index and first value.
class StateMachine : public ZelVisuStateMachine {
public:
    std::string TakeLog() { return std::exchange(m_log, {}); }
    int offeredPlanes = 12;

private:
    int Log(int same, int arity, int index, const unsigned int& value)
    {
        if (!same) m_log += std::to_string(arity) + "." + std::to_string(index) + "=" + std::to_string(value) + " ";
        return same;
    }
    int ApplyModification(int i) override
    {
        return Log(ZelVisuStateMachine::ApplyModification(i), 1, i, m_values[i].applied);
    }
    int ApplyModification2(int i) override
    {
        return Log(ZelVisuStateMachine::ApplyModification2(i), 2, i, m_doubles[i][0].applied);
    }
    int ApplyModification3(int i) override
    {
        return Log(ZelVisuStateMachine::ApplyModification3(i), 3, i, m_triples[i][0].applied);
    }
    int ApplyModification4(int i) override
    {
        return Log(ZelVisuStateMachine::ApplyModification4(i), 4, i, m_quadruples[i][0].applied);
    }
    int ApplyModificationClipping(int id) override
    {
        auto& flags = m_clippingPlanes[id].flags;
        const int changed = flags & (ClippingPlane::EnableChanged | ClippingPlane::EquationChanged);
        flags &= ~changed;
        return Log(!changed, 0, id, unsigned(changed));
    }
    void GetParameter(int, unsigned int* value) override { *value = 77; }
    void ComputeMaxClippingPlane() override { _maxClippingPlane = offeredPlanes; }
    std::string m_log;
};

TEST(StateMachine, OnlyRealChangesReachGL)
{
    StateMachine states;
    states.SetAutoFlushFlag(1);
    EXPECT_EQ(states.SetDepthTest(1), 77u); // GL's own, as nothing was set
    EXPECT_EQ(states.SetDepthTest(1), 1u);
    EXPECT_EQ(states.SetDepthTest(0), 1u);
    states.SetBlend(0);
    states.BlendFunc(5, 6);
    states.BlendFunc(5, 6);
    states.BlendFunc(5, 7);
    states.ColorMask(1, 1, 1, 1);
    EXPECT_EQ(states.TakeLog(), "1.9=1 1.9=0 1.7=0 2.0=5 2.0=5 4.0=1 ");
    EXPECT_EQ(states.FrontFace(0), 77u);
    EXPECT_EQ(states.FrontFace(3), 77u);
    EXPECT_EQ(states.FrontFace(0), 3u);
    EXPECT_EQ(states.TakeLog(), "1.11=3 ");
}

TEST(StateMachine, ChangesWaitUntilTheContextIsCurrent)
{
    StateMachine states;
    states.StencilFunc(1, 2, 3);
    states.SetDepthFunc(4);
    states.SetCullFace(1);
    states.SetCullFace(0);
    EXPECT_EQ(states.TakeLog(), "");
    states.Flush();
    EXPECT_EQ(states.TakeLog(), "1.0=0 1.16=4 3.0=1 ");
    states.Flush();
    EXPECT_EQ(states.TakeLog(), "");
    EXPECT_EQ(states.GetDepthFunc(), 4u);
    states.ResetParameters();
    states.Flush();
    EXPECT_EQ(states.TakeLog(), "");
    EXPECT_EQ(states.GetDepthFunc(), 77u);
}

TEST(StateMachine, StencilBitsAreLentLowestFirst)
{
    StateMachine states;
    unsigned int bit = 0;
    for (unsigned int expected = 1; expected <= 128; expected *= 2) {
        EXPECT_EQ(states.GetStencilMaskBit(bit), 1);
        EXPECT_EQ(bit, expected);
    }
    EXPECT_EQ(states.GetStencilMaskBit(bit), 0);
    EXPECT_EQ(bit, 128u);
    EXPECT_EQ(states.ReleaseStencilMaskBit(4), 1);
    EXPECT_EQ(states.ReleaseStencilMaskBit(4 | 8), 0); // one of them isn't lent
    EXPECT_EQ(states.GetStencilMaskBit(bit), 1);
    EXPECT_EQ(bit, 4u);
}

TEST(StateMachine, ClippingPlanesStayInTheirTable)
{
    StateMachine states;
    ZelVisuStateMachine::_maxClippingPlane = -1;
    int id = 0;
    for (int expected = 0; expected < ZelVisuStateMachine::ClippingPlaneCount; ++expected) {
        EXPECT_EQ(states.GetClippingID(id), 1);
        EXPECT_EQ(id, expected);
    }
    EXPECT_EQ(states.GetClippingID(id), 0); // the driver said 12
    EXPECT_EQ(id, -1);

    double equation[] = {0, 0, 1, 0};
    states.SetAutoFlushFlag(1);
    states.SetClippingPlane(3, equation); // the one it has: told again all the same
    states.SetClippingTest(3, 1);
    states.SetClippingTest(3, 2);
    states.SetClippingTest(10, 1);
    states.SetClippingPlane(-1, equation);
    EXPECT_EQ(states.TakeLog(), "0.3=32 0.3=64 ");
    EXPECT_EQ(states.ReleaseClippingID(10), 0);
    EXPECT_EQ(states.ReleaseClippingID(3), 1);
    EXPECT_EQ(states.TakeLog(), "0.3=64 ");
    EXPECT_EQ(states.GetClippingID(id), 1);
    EXPECT_EQ(id, 3);
    ZelVisuStateMachine::_maxClippingPlane = -1;
}
}
