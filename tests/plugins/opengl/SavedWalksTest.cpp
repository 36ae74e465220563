// What frames needn't walk again: reps that stand behind others, and those that a kept picture shows.
#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <cstdlib>
#include <cstring>
#include <vector>

namespace {
constexpr float normal[] = {0, 0, 1};
constexpr int triangles[] = {0, 3, 6, 0, 6, 9};

// Faces the eye, and counts how often it is recorded.
class Square : public Zel3DRep {
public:
    Square(float x, float z, float half)
        : m_corners{x - half, -half, z, x + half, -half, z, x + half, half, z, x - half, half, z},
          m_face(m_corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1)
    {
        EditAttributes().SetGeometryKind(ZelKindSkin);
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(x, 0, z), half * 1.5f, 0);
    }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (!OkToDraw(render, inside)) return;
        ++recorded;
        m_face.Draw(render);
    }
    int TakeRecorded() { return std::exchange(recorded, 0); }
    int recorded = 0;

private:
    float m_corners[12];
    Zel3DPlanarFaceGP m_face;
};

class SavedWalks : public testing::Test {
protected:
    SavedWalks()
    {
        viewpoint->SetAngle(30);
        viewpoint->SetMainViewpoint(1);
        window->AddViewpoint(viewpoint, 1);
        window->Create(desktop.area);
    }
    void Draw()
    {
        ZelVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
        desktop.Settle();
    }
    bool IsDrawn(int x)
    {
        const auto read = [&](int column, int row) {
            return ZelRef<ZelPixelImage>::Take(window->GrabPixelImage(column, row, 1, 1, nullptr, 0));
        };
        return std::memcmp(read(150 + x, 150)->GetPixelsToRead(), read(2, 2)->GetPixelsToRead(), 3) != 0;
    }

    Desktop desktop;
    ZelRef<ZelGraphicWindow> window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(300, 300));
    Zel3DViewpoint* viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 100), ZelMathDirectionf(0, 0, -1),
                                                   ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 100);
};

TEST_F(SavedWalks, AWallHidesWhatStandsBehindIt)
{
    auto *wall = new Square(0, 50, 12), *hidden = new Square(0, 0, 3), *beside = new Square(45, 0, 3);
    for (Square* square : {wall, hidden, beside}) viewpoint->AddRep(square);
    Draw();
    EXPECT_EQ(hidden->TakeRecorded(), 1);

    wall->recorded = beside->recorded = 0;
    window->SetOcclusionMode(1);
    Draw();
    EXPECT_EQ(wall->TakeRecorded(), 2); // as an occluder and as a part of the scene
    EXPECT_EQ(hidden->TakeRecorded(), 0);
    EXPECT_EQ(beside->TakeRecorded(), 1);
    viewpoint->SetOrigin(ZelMathPointf(60, 0, 100)); // now it looks out beside the wall
    Draw();
    EXPECT_EQ(hidden->TakeRecorded(), 1);

    window = {};
    for (Square* square : {wall, hidden, beside}) square->Destroy();
}

TEST_F(SavedWalks, APictureShowsWhatStays)
{
    auto *stays = new Square(-25, 0, 10), *moves = new Square(25, 0, 10);
    auto* bag = new Zel3DBagRep;
    bag->AddChild(*moves);
    moves->SetCollectPath(1);
    viewpoint->AddRep(stays);
    viewpoint->AddRep(bag);

    window->ActivateSprites(1);
    Draw();
    EXPECT_EQ(stays->TakeRecorded(), 1); // for the picture
    EXPECT_EQ(moves->TakeRecorded(), 1); // over it
    Draw();
    EXPECT_EQ(stays->TakeRecorded(), 0);
    EXPECT_EQ(moves->TakeRecorded(), 1);
    EXPECT_TRUE(IsDrawn(-65) && IsDrawn(65));
    moves->Destroy();
    Draw();
    EXPECT_TRUE(IsDrawn(-65));
    EXPECT_FALSE(IsDrawn(65));

    window->ActivateSprites(0);
    Draw();
    EXPECT_EQ(stays->TakeRecorded(), 1);
    window = {};
    stays->Destroy();
    bag->Destroy();
}

class SavedWalksOnThreads : public testing::Test {
protected:
    SavedWalksOnThreads() // read with the first frame
    {
        setenv("ZelVisuNoThread", "0", 1);
        setenv("ZelVisuNbThread", "4", 1);
        setenv("MulProcModOn", "", 1);
    }
    ~SavedWalksOnThreads() override
    {
        for (const char* name : {"ZelVisuNoThread", "ZelVisuNbThread", "MulProcModOn"}) unsetenv(name);
    }
};

TEST_F(SavedWalksOnThreads, FramesInFlightKeepTheirPaths)
{
    struct Scene : SavedWalks {
        void TestBody() override {}
        using SavedWalks::viewpoint, SavedWalks::window, SavedWalks::desktop;
    } scene;
    std::vector<Square*> squares;
    for (int i = 0; i < 200; ++i) {
        squares.push_back(new Square(float(i % 20) * 3 - 30, float(i / 20), 1));
        squares.back()->SetCollectPath(1);
        scene.viewpoint->AddRep(squares.back());
    }
    scene.window->ActivateSprites(1);
    for (int i = 0; i < 200; ++i) { // no events in between: several frames are on their way
        scene.window->SetUpdateSpritesMapsFlag(1);
        ZelVisualizationScheduler::GetInstance()->DrawRequest(scene.window.Get());
        ZelVisualizationScheduler::GetInstance()->DoDrawJob();
    }
    scene.desktop.Settle();
    scene.window = {};
    for (Square* square : squares) square->Destroy();
}
}
