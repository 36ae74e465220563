// Single paths drawn over the picture of a window, and taken off again.
#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/plugins/opengl/CutBag.h"
#include "tests/support/Desktop.h"

#include <X11/Xutil.h>

#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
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

TEST_F(PathsOverAWindow, LeaveFurtiveRepsButTheirOwn)
{
    viewpoint->AddFurtiveRep(feedback);
    ZelVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
    desktop.Settle();
    const auto pass = [this](Zel2DPolygonRep* rep) {
        ZelRepPath path(viewpoint);
        path.AddRep(rep, 0);
        path.SetFurtive(1);
        window->DrawRepPath(path, 0);
        window->UnDrawRepPath(path);
        return At(100, 50);
    };
    EXPECT_EQ(pass(scene), 0xFF0000u);
    EXPECT_EQ(pass(feedback), 0x00FF00u);
    EXPECT_EQ(pass(scene), 0xFF0000u);
    viewpoint->RemoveFurtiveRep(feedback);
    EXPECT_EQ(pass(scene), 0x00FF00u);
}

TEST_F(PathsOverAWindow, WaitInAPictureThatIsHeld)
{
    const auto getShown = [this] {
        desktop.Settle();
        XImage* const pixel = XGetImage(desktop.display, window->GetWindow(), 100, 50, 1, 1, AllPlanes, ZPixmap);
        const unsigned long color = XGetPixel(pixel, 0, 0);
        XDestroyImage(pixel);
        return color & 0xFFFFFF;
    };
    ASSERT_TRUE(desktop.RunUntil([&] { return getShown() == 0x00FF00; })); // GL may draw later
    ZelRepPath path(viewpoint);
    path.AddRep(feedback, 0);
    window->HoldPicture(true);
    window->DrawRepPath(path, 0);
    EXPECT_EQ(getShown(), 0x00FF00u);
    window->HoldPicture(false);
    window->SwapBackBuffer();
    EXPECT_TRUE(desktop.RunUntil([&] { return getShown() == 0xFF0000; }));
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

class PathsOverAScene : public testing::Test {
protected:
    PathsOverAScene()
    {
        viewpoint->Set({30, 40, 50}, {-3, -4, -5}, {0, 0, 1});
        viewpoint->SetAngle(8);
        viewpoint->SetMainViewpoint(1);
        for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{light, box}) viewpoint->AddRep(rep);
        window->AddViewpoint(viewpoint, 1);
        window->Create(desktop.area);
        window->InitViewpoints();
    }
    ~PathsOverAScene() override
    {
        window->RemoveViewpoint(viewpoint);
        for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{light, box}) {
            viewpoint->RemoveRep(rep);
            rep->Destroy();
        }
        viewpoint->Release();
    }
    using Pixels = std::vector<unsigned char>;
    Pixels Grab()
    {
        const auto image = ZelRef<ZelPixelImage>::Take(window->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        return Pixels(image->GetPixelsToRead(), image->GetPixelsToRead() + 4 * Width * Height);
    }
    Pixels DrawFrame()
    {
        ZelVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
        desktop.Settle();
        return Grab();
    }
    Pixels DrawOver(Zel3DRep* rep, bool isFurtive = false)
    {
        ZelRepPath path(viewpoint);
        path.AddRep(rep, 0);
        path.SetFurtive(isFurtive);
        window->DrawRepPath(path, 0);
        return Grab();
    }
    static int CountDifferent(const Pixels& a, const Pixels& b, int tolerance) // in green
    {
        int different = 0;
        for (size_t i = 0; i < a.size(); i += 4) different += std::abs(a[i + 1] - b[i + 1]) > tolerance;
        return different;
    }

    static constexpr int Width = 200, Height = 160;
    Desktop desktop;
    ZelRef<ZelGraphicWindow> window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(Width, Height));
    Zel3DViewpoint* const viewpoint = new Zel3DViewpoint;
    Zel3DCuboidRep* const box = new Zel3DCuboidRep({-3, -3, -3}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}, ZelColorWhite);
    Zel3DLightSourceRep* const light = new Zel3DLightSourceRep(
        ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0), ZelMathDirectionf(0.2f, 0.3f, 1), 0);
};

// As a frame would show them, but for smooth borders
TEST_F(PathsOverAScene, ShowSolidsThatAreInThePicture)
{
    for (const int samples : {1, 4}) {
        window->SetNbJitteringSamples(samples);
        box->SetColorRGBA(255, 0, 0, 255);
        const Pixels before = DrawFrame();
        box->SetColorRGBA(0, 255, 0, 255);
        const Pixels over = DrawOver(box), after = DrawFrame();
        EXPECT_GT(CountDifferent(after, before, 0), 3000) << samples;
        EXPECT_LT(CountDifferent(after, over, 8), samples > 1 ? 400 : 1) << samples;
    }
}

TEST_F(PathsOverAScene, ShowSolidsWholeAfterDepthsWereReadAndWrittenBack)
{
    viewpoint->SetClippingMode(3);
    viewpoint->SetMinimumNear(0);
    for (const auto& [first, last] : {std::pair(1.f, 1000.f), {1e-5f, 80.f}}) { // then all is as far as can be told
        viewpoint->SetClippingValue(first, last);
        box->SetColorRGBA(255, 0, 0, 255);
        DrawFrame();
        void* const depths = window->ReadZBuffer(6);
        window->WriteZBuffer(6, depths);
        std::free(depths);
        box->SetColorRGBA(0, 255, 0, 255);
        const Pixels over = DrawOver(box);
        EXPECT_EQ(CountDifferent(DrawFrame(), over, 8), 0) << first;
    }
}

TEST_F(PathsOverAScene, ShowLinesAloneWhereHiddenOnesAreLeftOut)
{
    window->SetViewMode(ZelViewHiddenLineRemoval, 1);
    auto* const shaft = new Zel3DCylinderRep({0, 0, -5}, {0, 0, 5}, 2, nullptr);
    viewpoint->AddRep(shaft);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{box, shaft}) {
        rep->SetColorRGBA(255, 0, 0, 255);
        const Pixels before = DrawFrame();
        rep->SetColorRGBA(0, 255, 0, 255);
        const Pixels over = DrawOver(rep), after = DrawFrame();
        EXPECT_GT(CountDifferent(after, before, 8), 100);
        EXPECT_LT(CountDifferent(after, over, 8), 5);
    }
    viewpoint->RemoveRep(shaft);
    shaft->Destroy();
}

TEST_F(PathsOverAScene, ShowTheCutsOfSolids)
{
    viewpoint->RemoveRep(box);
    auto* const bag = new CutBag;
    bag->AddChild(*box);
    viewpoint->AddRep(bag);
    for (const float side : {10.f, -10.f}) { // one of the halves has its cut towards the eye
        bag->CutInstead({-side, 0, 0, side, 0, 0});
        box->SetColorRGBA(255, 0, 0, 255);
        const Pixels before = DrawFrame();
        box->SetColorRGBA(0, 255, 0, 255);
        const Pixels over = DrawOver(bag), after = DrawFrame(), again = DrawOver(bag, true);
        EXPECT_GT(CountDifferent(after, before, 0), 2500) << side;
        EXPECT_LT(CountDifferent(after, over, 8), 1) << side;
        EXPECT_LT(CountDifferent(after, again, 8), 1) << side;
    }
    viewpoint->RemoveRep(bag);
    bag->RemoveChild(*box);
    bag->Destroy();
    viewpoint->AddRep(box);
}

// Other views of the window have depths and lights of their own.
TEST_F(PathsOverAScene, LieInTheirOwnView)
{
    auto* const before = new Zel3DCuboidRep({-4, -4, 4}, {4, 0, 0}, {0, 9, 0}, {0, 0, 1}, ZelColorWhite);
    auto* const elsewhere = new Zel3DCuboidRep({0, 0, 0}, {500, 0, 0}, {0, 600, 0}, {0, 0, 700}, ZelColorWhite);
    const auto other = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    other->SetMainViewpoint(1);
    other->AddRep(elsewhere);
    other->AddRep(light);
    other->Set({900, 100, 2000}, ZelMathDirectionf(-0.3f, 0, -1), {0, 1, 0});
    viewpoint->AddRep(before);
    window->AddViewpoint(other.Get(), 1);
    viewpoint->SetStretchRectangle({0, 0, Width / 2, Height});
    other->SetStretchRectangle({Width / 2, 0, Width / 2, Height});

    box->SetColorRGBA(255, 0, 0, 255);
    const Pixels red = DrawFrame();
    box->SetColorRGBA(0, 255, 0, 255);
    const Pixels over = DrawOver(box), after = DrawFrame();
    EXPECT_GT(CountDifferent(after, red, 0), 500);
    EXPECT_LT(CountDifferent(after, over, 8), 1);

    window->RemoveViewpoint(other.Get());
    other->RemoveRep(light);
    other->RemoveRep(elsewhere);
    viewpoint->RemoveRep(before);
    for (Zel3DRep* const rep : {before, elsewhere}) rep->Destroy();
}

TEST_F(PathsOverAScene, LeaveFurtiveLinesOfViewsAboveIt)
{
    const auto above = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(*viewpoint));
    above->SetMainViewpoint(0);
    window->AddViewpoint(above.Get(), 1);
    Zel3DLineRep line({-4, 3, 0}, {4, -3, 0}); // through the box
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(255, 0, 0, 255);
    look.SetGeometryKind(ZelKindEdge);
    line.SetGraphicAttributes(look);
    const Pixels without = DrawFrame();
    above->AddFurtiveRep(&line);
    const Pixels frame = DrawFrame();
    EXPECT_GT(CountDifferent(frame, without, 8), 30);
    ZelRepPath path(viewpoint);
    path.AddRep(box, 0);
    path.SetFurtive(1);
    window->DrawRepPath(path, 0);
    window->UnDrawRepPath(path);
    EXPECT_EQ(CountDifferent(Grab(), frame, 0), 0);
    above->RemoveFurtiveRep(&line);
    window->RemoveViewpoint(above.Get());
}

TEST_F(PathsOverAScene, ShowLinesOnFacesThatHadNone)
{
    window->SetViewMode(ZelViewEdges, 0);
    box->SetColorRGBA(255, 0, 0, 255);
    auto* const lines = new Zel3DBagRep;
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(0, 255, 0, 255);
    look.SetGeometryKind(ZelKindEdge);
    for (float y = -2; y < 3; ++y) {
        auto* const line = new Zel3DLineRep({-3, y, 3}, {3, y / 2, 3});
        line->SetGraphicAttributes(look);
        lines->AddChild(*line);
    }
    viewpoint->AddRep(lines);
    for (const ZelMathDirectionf& sight : {ZelMathDirectionf(-3, -4, -5), ZelMathDirectionf(-3, -4, -1.5f)}) {
        viewpoint->Set(ZelMathPointf(0, 0, 0) - 70 * ZelMathVectorf(sight), sight, {0, 0, 1});
        const Pixels all = DrawFrame();
        lines->SetShowMode(1, 0);
        const Pixels plain = DrawFrame();
        lines->SetShowMode(0, 0);
        const Pixels over = DrawOver(lines);
        EXPECT_GT(CountDifferent(all, plain, 8), 100);
        EXPECT_LT(CountDifferent(all, over, 8), 5);
    }
    viewpoint->RemoveRep(lines);
    lines->Destroy();
}

} // namespace
