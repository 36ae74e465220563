// Silhouettes in the frames of supports whose view mode asks for them.
#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

#include <deque>
#include <memory>
#include <thread>

namespace {
// Notes faces, and lines by the number of their segments.
class Driver : public ZelDrawRender {
public:
    using ZelDrawRender::ZelDrawRender;
    void Draw3DFace(Zel3DFaceGP&) override { log += "face "; }
    void Draw3DLine(Zel3DLineGP& line) override { log += std::to_string(line.GetNumberOfPoints() / 2) + "segments "; }
    std::string log;
};

// A box, seen at an angle.
class Outlines : public testing::Test {
protected:
    Outlines()
        : viewpoint(new Zel3DViewpoint(ZelMathPointf(30, 20, 15), ZelMathDirectionf(-30, -20, -15),
                                       ZelMathDirectionf(0, 0, 1), 1, 1000, ZelParallel, 40))
    {
        const float vertices[] = {0, 0, 0, 4, 0, 0, 4, 4, 0, 0, 4, 0, 0, 0, 4, 4, 0, 4, 4, 4, 4, 0, 4, 4};
        const int sides[][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}};
        for (const auto& side : sides) {
            const int triangles[] = {3 * side[0], 3 * side[1], 3 * side[2], 3 * side[0], 3 * side[2], 3 * side[3]};
            auto* set = new ZelGraphicAttributeSet;
            set->SetGeometryKind(ZelKindVolume);
            box->AddGeomFace(new Zel3DFaceGP(vertices, 24, vertices, 24, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                             nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr),
                             set);
        }
        box->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(2, 2, 2), 3.5f, 0));
        viewpoint->AddRep(box);
        viewpoint->SetAngle(45);
        support.AddViewpoint(viewpoint, 1);
    }
    ~Outlines() override
    {
        support.RemoveViewpoint(viewpoint);
        viewpoint->Release();
        box->Destroy();
    }
    std::string Draw(unsigned int viewMode)
    {
        support.SetViewMode(0xFFFF, 0);
        support.SetViewMode(int(viewMode), 1);
        ZelVisualizationScheduler::LockCachedDestructions(); // the lists name lines that reps have made for them
        const std::unique_ptr<ZelCullingRender> culling(support.CreateCullingRender());
        support.DrawWithRender(*culling, support.GetViewpoints());
        Driver driver(support);
        support.DrawWithRender(driver, support.GetViewpoints());
        support.ResetDL(support.GetViewpoints());
        ZelVisualizationScheduler::UnlockCachedDestructions();
        return driver.log;
    }

    ZelSupport support{200, 200, reinterpret_cast<void*>(-1)}; // no display
    Zel3DViewpoint* viewpoint;
    ZelSurfacicRep* box = new ZelSurfacicRep;
};

TEST_F(Outlines, ABoxHasSixSilhouetteEdges)
{
    EXPECT_EQ(Draw(ZelViewOutlines), "6segments ");
    EXPECT_EQ(Draw(ZelViewFaces), "face face face face face face ");
    EXPECT_EQ(Draw(ZelViewFaces | ZelViewOutlines), "face face face face face face 6segments ");
    support.SetSeeThruMode(1);
    EXPECT_EQ(Draw(ZelViewOutlines).find("segments"), std::string::npos);
    support.SetSeeThruMode(0);

    viewpoint->Set(ZelMathPointf(2, 2, 50), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    EXPECT_EQ(Draw(ZelViewOutlines), "4segments ");
}

TEST_F(Outlines, TheEyeIsSeenFromTheRepsOwnPlace)
{
    Zel3DBagRep turned; // so that the box shows two sides to an eye that looks straight down
    Zel4x4Matrix matrix;
    matrix.SetRotation(ZelMathDirectionf(1, 0, 0), ZelMathPointf(2, 2, 2), 0.7f);
    turned.SetMatrix(matrix);
    viewpoint->RemoveRep(box);
    turned.AddChild(*box);
    viewpoint->AddRep(&turned);
    viewpoint->Set(ZelMathPointf(2, 2, 50), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    EXPECT_EQ(Draw(ZelViewOutlines), "6segments ");
}

TEST_F(Outlines, TubesKeepTheirSilhouetteWhenHiddenEdgesAreSwitched)
{
    Zel3DCylinderRep tube({-2, 0, 0}, {2, 0, 0}, 1, nullptr);
    viewpoint->RemoveRep(box);
    viewpoint->AddRep(&tube);
    const struct {
        ZelMathDirectionf sight;
        const char *outline, *sides; // with the rings at both ends, or between them
    } cases[] = {{{0, 1, -1}, "18segments ", "2segments "},
                 {{0, 0, -1}, "18segments ", "2segments "},
                 {{1, 0, 0}, "16segments ", ""}};
    for (const auto& [sight, outline, sides] : cases) {
        viewpoint->Set(ZelMathPointf(0, 0, 0) - 50 * sight, sight, ZelMathDirectionf(0, 1, 1));
        EXPECT_EQ(Draw(ZelViewOutlines), outline);
        const std::string once = std::string("4segments 4segments ") + sides; // the rings come as edges
        EXPECT_EQ(Draw(ZelViewOutlines | ZelViewHiddenEdges), once + once) << "solid, and dotted where it is hidden";
    }
    viewpoint->RemoveRep(&tube);
    viewpoint->AddRep(box);
}

TEST_F(Outlines, SeveralThreadsMayDrawOneTubeForTheFirstTime)
{
    struct Walk {
        Walk()
        {
            support.SetViewMode(0xFFFF, 0);
            support.SetViewMode(ZelViewOutlines, 1);
            viewpoints.Append(viewpoint.Get());
        }
        ZelSupport support{200, 200, reinterpret_cast<void*>(-1)};
        const ZelRef<Zel3DViewpoint> viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(
            {0, 0, 50}, ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0), 1, 100, ZelParallel, 50));
        list<ZelViewpoint> viewpoints;
    };
    std::deque<Walk> walks(4);
    ZelVisualizationScheduler::LockCachedDestructions();
    for (int round = 0; round < 20; ++round) {
        Zel3DCylinderRep tube({-2, 0, 0}, {2, 0, 0}, 1, nullptr);
        for (Walk& walk : walks) walk.viewpoint->AddRep(&tube);
        std::vector<std::thread> threads;
        for (Walk& walk : walks)
            threads.emplace_back([&walk] {
                const std::unique_ptr<ZelCullingRender> culling(walk.support.CreateCullingRender());
                culling->Draw(walk.viewpoints, 0, 0);
            });
        for (std::thread& thread : threads) thread.join();
        for (Walk& walk : walks) {
            Driver driver(walk.support);
            driver.Draw(walk.viewpoints, 0, 0);
            EXPECT_EQ(driver.log, "18segments ");
            walk.support.ResetDL(walk.viewpoints);
            walk.viewpoint->RemoveRep(&tube);
        }
    }
    ZelVisualizationScheduler::UnlockCachedDestructions();
}
}
