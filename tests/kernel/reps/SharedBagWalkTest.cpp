// Several threads draw one scene: together they draw each rep once for each of its places.
#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRepRenderDrawMgt.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

#include <atomic>
#include <deque>
#include <thread>

namespace {
class Leaf : public Zel3DRep {
public:
    Leaf() { m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 1, 0); }
    void DrawShading(ZelRender&, int) override
    {
        ++drawings;
        if (drawings % 7 == 0) std::this_thread::yield(); // so that threads overtake each other
    }
    std::atomic<int> drawings = 0;
};

class SharedBagWalk : public testing::Test {
protected:
    void AddLeaves(Zel3DBagRep& bag, int count, int places)
    {
        for (int i = 0; i < count; ++i) {
            bag.AddChild(leaves.emplace_back());
            expected.push_back(places);
        }
    }
    Zel3DBagRep& AddBag(Zel3DBagRep& parent)
    {
        parent.AddChild(bags.emplace_back());
        return bags.back();
    }
    // All threads start at the root with the same number and stamp, as a culling pass does it.
    void Draw(int threadCount)
    {
        top.GetBoundingElement(); // nobody may compute bounds during the walk
        const unsigned int id = ZelRepRenderDrawMgt::PushDraw();
        std::vector<std::thread> threads;
        for (int thread = 0; thread < threadCount; ++thread)
            threads.emplace_back([&, thread] {
                RecordingRender render(support, RecordingRender::Primitives, ZelViewDefault);
                render.SetMultiThreadMode(threadCount);
                render.GetSharedWalk() = {int(id), ZelRepRenderDrawMgt::IsUsedOddTimes(id), thread};
                top.Draw(render, 0);
            });
        for (std::thread& thread : threads) thread.join();
        ZelRepRenderDrawMgt::PopDraw(id);
    }
    void ExpectEachOncePerPlace(int threadCount)
    {
        Draw(threadCount);
        int wrong = 0;
        for (size_t i = 0; i < leaves.size(); ++i) wrong += leaves[i].drawings.exchange(0) != expected[i];
        EXPECT_EQ(wrong, 0) << threadCount << " threads";
    }

    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
    std::deque<Leaf> leaves;
    std::vector<int> expected;
    std::deque<Zel3DBagRep> bags;
    Zel3DBagRep top;
};

TEST_F(SharedBagWalk, EveryLeafIsDrawnOnceForEachOfItsPlaces)
{
    constexpr int assemblies = 12;
    AddLeaves(top, 250, 1); // three chunks
    Zel3DBagRep& part = bags.emplace_back();
    AddLeaves(part, 120, 2 * assemblies);
    AddLeaves(AddBag(part), 5, 2 * assemblies);
    Zel3DBagRep& group = bags.emplace_back(); // twice in each assembly: by itself and in a group
    AddLeaves(group, 3, assemblies);
    group.AddChild(part);
    Zel4x4Matrix matrix;
    for (int i = 0; i < assemblies; ++i) {
        Zel3DBagRep& assembly = AddBag(top);
        matrix.SetTranslation(ZelMathVectorf(float(i), 0, 0));
        assembly.SetMatrix(matrix);
        AddLeaves(assembly, i * 20, 1);
        assembly.AddChild(part);
        assembly.AddChild(group);
    }
    for (int repetition = 0; repetition < 5; ++repetition)
        for (const int threads : {1, 2, 8}) ExpectEachOncePerPlace(threads);
}

TEST_F(SharedBagWalk, BagsBetweenLeavesAreDrawnWithThem)
{
    Zel3DBagRep& part = bags.emplace_back();
    AddLeaves(part, 4, 20);
    for (int i = 0; i < 20; ++i) {
        AddBag(top).AddChild(part);
        AddLeaves(top, 10, 1);
    }
    for (const int threads : {1, 2, 8}) ExpectEachOncePerPlace(threads);
}

TEST_F(SharedBagWalk, ABagThatWasFilteredIsBackInTheNextWalk)
{
    Zel3DBagRep& bag = AddBag(top);
    AddLeaves(bag, 5, 1);
    bag.SetFiltered(1);
    Draw(3);
    EXPECT_EQ(leaves[0].drawings, 0);
    bag.SetFiltered(0);
    ExpectEachOncePerPlace(3);
}

TEST(ZelRepRenderDrawMgt, FiftyWalksHaveANumber)
{
    for (unsigned int id = 1; id <= ZelRepRenderDrawMgt::MaxDraws; ++id) EXPECT_EQ(ZelRepRenderDrawMgt::PushDraw(), id);
    EXPECT_EQ(ZelRepRenderDrawMgt::PushDraw(), 0u);
    const int uses = ZelRepRenderDrawMgt::IsUsedOddTimes(7);
    ZelRepRenderDrawMgt::PopDraw(7);
    EXPECT_EQ(ZelRepRenderDrawMgt::PushDraw(), 7u);
    EXPECT_EQ(ZelRepRenderDrawMgt::IsUsedOddTimes(7), uses + 1);
    EXPECT_EQ(ZelRepRenderDrawMgt::IsUsedOddTimes(0), 0);
    for (unsigned int id = 0; id <= ZelRepRenderDrawMgt::MaxDraws + 1; ++id) ZelRepRenderDrawMgt::PopDraw(id);
    EXPECT_EQ(ZelRepRenderDrawMgt::PushDraw(), 1u);
    ZelRepRenderDrawMgt::PopDraw(1);
}
}
