// Single paths drawn over the picture of a window, and taken off again.
#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

namespace {

constexpr float small[] = {-300, -300, 300, -300, 300, 300, -300, 300};
constexpr float large[] = {-1000, -1000, 1000, -1000, 1000, 1000, -1000, 1000};

class PathsOverAWindow : public testing::Test {
protected:
    PathsOverAWindow()
        : window(ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(200, 100))), viewpoint(new Zel2DViewpoint),
          scene(new Zel2DPolygonRep(large, 4, 1)), feedback(new Zel2DPolygonRep(small, 4, 1))
    {
        scene->SetColorRGBA(0, 255, 0, 255);
        feedback->SetColorRGBA(255, 0, 0, 255);
        viewpoint->AddRep(scene);
        window->AddViewpoint(viewpoint, 1);
        window->Create(desktop.area);
        window->InitViewpoints();
        ZelVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
        desktop.Settle();
    }
    ~PathsOverAWindow() override
    {
        window = {};
        feedback->Destroy();
        scene->Destroy();
    }
    unsigned At(int x, int y)
    {
        const auto image = ZelRef<ZelPixelImage>::Take(window->GrabPixelImage(x, y, 1, 1, nullptr, 0));
        const unsigned char* const pixel = image->GetPixelsToRead();
        return unsigned(pixel[0] << 16 | pixel[1] << 8 | pixel[2]);
    }

    Desktop desktop;
    ZelRef<ZelGraphicWindow> window;
    Zel2DViewpoint* viewpoint;
    Zel2DPolygonRep *scene, *feedback;
};

TEST_F(PathsOverAWindow, FurtiveOnesComeAndGoWithoutAFrame)
{
    EXPECT_EQ(At(100, 50), 0x00FF00u);
    ZelRepPath path(viewpoint);
    path.AddRep(feedback, 0);
    path.SetFurtive(1);
    window->DrawRepPath(path, 0);
    EXPECT_EQ(At(100, 50), 0xFF0000u);
    EXPECT_EQ(At(100, 20), 0x00FF00u);
    window->UnDrawRepPath(path);
    EXPECT_EQ(At(100, 50), 0x00FF00u);
}

TEST_F(PathsOverAWindow, OthersGoWithTheNextFrame)
{
    ZelRepPath path(viewpoint);
    path.AddRep(feedback, 0);
    window->DrawRepPath(path, 0);
    EXPECT_EQ(At(100, 50), 0xFF0000u);
    window->UnDrawRepPath(path);
    EXPECT_EQ(At(100, 50), 0xFF0000u);
    desktop.Settle();
    EXPECT_EQ(At(100, 50), 0x00FF00u);
}

} // namespace
