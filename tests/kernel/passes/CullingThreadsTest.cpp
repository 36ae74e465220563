// Threads that are lent out, and the culling pass that shares a scene among them.
#include "kernel/filters/ZelVis2DModeFilter.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelThreadPool.h"
#include "kernel/passes/ZelPassCullingMT.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "tests/support/Line.h"
#include "tests/support/Surroundings.h"

#include <gtest/gtest.h>

#include <deque>
#include <map>

namespace {
class Task : public ZelThreadBehaviour {
public:
    void Execute() override { ++runs; }
    std::atomic<int> runs = 0;
};

TEST(ZelThreadPool, LendsItsThreadsAgainAndAgain)
{
    ZelThreadPool pool(2, 0);
    const auto task = ZelRef<Task>::Take(new Task);
    ZelPooledThread* const first = pool.GetThread(task.Get());
    ZelPooledThread* const second = pool.GetThread(task.Get());
    ASSERT_TRUE(first && second);
    EXPECT_EQ(pool.GetThread(task.Get()), nullptr);
    EXPECT_EQ(pool.GetNbRemainingThreads(), 0);
    for (int i = 1; i <= 20; ++i) {
        first->Start();
        second->Start();
        first->WaitForEndOfTask();
        second->WaitForEndOfTask();
        EXPECT_EQ(task->runs, 2 * i);
    }
    pool.ReleaseThread(second);
    pool.ReleaseThread(second); // not busy any more
    pool.WaitForAThread();
    EXPECT_EQ(pool.GetThread(task.Get()), second);

    // By themselves they come back after each task.
    task->runs = 0;
    first->SetAutoReleaseMode(1);
    first->Start();
    for (int i = 1; i < 50; ++i) {
        pool.WaitForAThread();
        ZelPooledThread* const thread = pool.GetThread(task.Get());
        ASSERT_EQ(thread, first);
        thread->Start();
    }
    pool.WaitForAThread();
    EXPECT_EQ(task->runs, 50);
    pool.RemoveThreads(5);
    EXPECT_EQ(pool.GetNbRemainingThreads(), 1); // the second one is still out
}

// Counts how often each line is drawn in each place.
class CountingDriver : public ZelDrawRender {
public:
    using ZelDrawRender::ZelDrawRender;
    std::map<std::pair<const void*, float>, int> drawn;

    using ZelDrawRender::PushMatrix;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override
    {
        m_places.push_back(m_places.back() + matrix.m[3][0]);
        return this;
    }
    void PopMatrix(ZelRender*) override { m_places.pop_back(); }
    void Draw3DLine(Zel3DLineGP& line) override { ++drawn[{&line, m_places.back()}]; }

private:
    std::vector<float> m_places{0};
};

// Draw bags themselves, in two places: one holds them as children, the other one doesn't.
template<class Base> struct Copies : Base {
    void DrawShading(ZelRender& render, int inside) override
    {
        for (const float place : {-0.25f, 0.25f}) {
            Zel4x4Matrix matrix(ZelMathVectorf(place, 0, 0));
            ZelRender* const below = render.PushMatrix(matrix);
            for (Zel3DBagRep* const bag : bags) bag->Draw(*below, inside);
            render.PopMatrix(below);
        }
    }
    std::vector<Zel3DBagRep*> bags;
};

TEST(ZelPassCullingMT, RecordsWhatOneThreadWouldRecord)
{
    const EnvironmentVariable sorted("ZelSortRep", "1");
    std::deque<Line> parts(700);
    std::deque<Zel3DBagRep> bags(12);
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1)); // no display
    auto* viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                         ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50);
    viewpoint->SetMainViewpoint(1);
    support.AddViewpoint(viewpoint, 1);
    auto* material = new ZelGraphicMaterial;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (i % 3 == 0) parts[i].SetGraphicMaterial(material);
        if (i < 250)
            viewpoint->AddRep(&parts[i]);
        else
            bags[i % bags.size()].AddChild(parts[i]);
    }
    for (size_t i = 1; i < bags.size(); ++i) { // the first bag in all the others
        bags[i].SetMatrix(Zel4x4Matrix(ZelMathVectorf(float(i), 0, 0)));
        bags[i].AddChild(bags[0]);
        viewpoint->AddRep(&bags[i]);
    }

    const auto draw = [&](int threads) {
        support.SetMultiThreadCullingMode(-1);
        support.SetMultiThreadCullingMode(threads);
        const auto pass = ZelRef<ZelPassCullingMT>::Take(new ZelPassCullingMT(&support, "Culling"));
        const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
        frame->SetMainViewpointList(support.GetViewpoints());
        viewpoint->RefreshBoundingElement();
        pass->Run(frame.Get());
        if (threads > 1) EXPECT_EQ(support.GetCullingTimes().size(), size_t(threads));
        CountingDriver driver(support);
        support.DrawWithRender(driver, frame->GetMainViewpointList());
        return driver.drawn;
    };
    const auto compare = [&](size_t count) {
        const auto expected = draw(0);
        EXPECT_EQ(expected.size(), count);
        for (int repetition = 0; repetition < 5; ++repetition)
            for (const int threads : {1, 2, 8, 40}) EXPECT_TRUE(draw(threads) == expected) << threads << " threads";
    };
    const size_t all = parts.size() + 10 * bags[0].GetChildren()->Count();
    compare(all);

    Copies<Zel3DBagRep> parent;
    Copies<Line> leaf;
    std::deque<Zel3DBagRep> copied(3);
    for (Zel3DBagRep& bag : copied) {
        for (int i = 0; i < 10; ++i) bag.AddChild(parts[size_t(i)]);
        parent.AddChild(bag);
    }
    parent.bags = leaf.bags = {&copied[0], &copied[2]};
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{&parent, &leaf}) viewpoint->AddRep(rep);
    compare(all + 20);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{&parent, &leaf}) viewpoint->RemoveRep(rep);

    // Each thread finds its own way through a filter, which leaves out what lies beside a plane.
    bags[3].SetMatrix(Zel4x4Matrix(ZelMathVectorf(3, 0, 1)));
    ZelMathPlane plane;
    support.Set2DModePlane(plane);
    support.Set2DMode(ZelVis2DModeHide);
    compare(all - (bags[3].GetChildren()->Count() - 1) - bags[0].GetChildren()->Count());

    support.RemoveViewpoint(viewpoint);
    viewpoint->Release();
}
}
