// Single paths drawn over the picture of a window, and taken off again.
#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/core/ZelColorIndex.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <cstdlib>
#include <vector>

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

// As a frame would show them, but for smooth borders
TEST(PathsOverAScene, ShowSolidsThatAreInThePicture)
{
    constexpr int width = 200, height = 160;
    Desktop desktop;
    const auto window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(width, height));
    auto* const viewpoint = new Zel3DViewpoint;
    viewpoint->Set({30, 40, 50}, {-3, -4, -5}, {0, 0, 1});
    viewpoint->SetAngle(8);
    viewpoint->SetMainViewpoint(1);
    auto* const box = new Zel3DCuboidRep({-3, -3, -3}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}, ZelColorWhite);
    auto* const light = new Zel3DLightSourceRep(ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                                                ZelMathDirectionf(0.2f, 0.3f, 1), 0);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{light, box}) viewpoint->AddRep(rep);
    window->AddViewpoint(viewpoint, 1);
    window->Create(desktop.area);
    window->InitViewpoints();
    const auto drawFrame = [&] {
        ZelVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
        desktop.Settle();
    };
    const auto grab = [&] {
        const auto image = ZelRef<ZelPixelImage>::Take(window->GrabPixelImage(0, 0, width, height, nullptr, 0));
        return std::vector<unsigned char>(image->GetPixelsToRead(), image->GetPixelsToRead() + 4 * width * height);
    };
    for (const int samples : {1, 4}) {
        window->SetNbJitteringSamples(samples);
        box->SetColorRGBA(255, 0, 0, 255);
        drawFrame();
        const auto before = grab();
        box->SetColorRGBA(0, 255, 0, 255);
        ZelRepPath path(viewpoint);
        path.AddRep(box, 0);
        window->DrawRepPath(path, 0);
        const auto over = grab();
        drawFrame();
        const auto after = grab();
        int changed = 0, different = 0;
        for (size_t i = 0; i < over.size(); i += 4) {
            changed += after[i + 1] != before[i + 1];
            different += std::abs(after[i + 1] - over[i + 1]) > 8;
        }
        EXPECT_GT(changed, 3000) << samples;
        EXPECT_LT(different, samples > 1 ? 400 : 1) << samples;
    }
    window->RemoveViewpoint(viewpoint);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{light, box}) {
        viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
    viewpoint->Release();
}

} // namespace
