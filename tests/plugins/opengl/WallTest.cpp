// Windows that together show one picture, each with a frustum of its own.
#include "FramesOfAScene.h"

#include "tests/support/Desktop.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelEMPKRunGraphics.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/supports/ZelGraphicWindow.h"

#include <X11/StringDefs.h>
#include <X11/Xutil.h>

#include <functional>
#include <vector>

namespace {
using WindowRef = ZelRef<ZelGraphicWindow>;
using Pixels = std::vector<unsigned long>;

class Wall : public testing::Test {
protected:
    static constexpr int Width = 256, Height = 128, Columns = 2, Rows = 2;
    static constexpr int Left = 20, Upper = 20, Lower = 200; // of both pictures
    static constexpr int PartWidth = Width / Columns, PartHeight = Height / Rows;

    Wall()
        : scene(new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0), 1,
                                   1000, ZelPerspective, 50)),
          whole(Open(Left, Upper, Width, Height)), master(WindowRef::Take(createGraphicWindow(Width, Height)))
    {
        scene->SetAngle(4.5739213f);
        scene->SetMainViewpoint(1);
        for (Plate* plate : {&red, &blue}) scene->AddRep(plate);
        whole->AddViewpoint(scene, 1);
        whole->SetBackgroundColor(0, 0.2f, 0);

        master->Create(nullptr);
        master->AddViewpoint(scene, 1);
        master->SetBackgroundColor(0, 0.2f, 0);
        for (int i = 0; i < Columns * Rows; ++i) {
            parts.push_back(
                Open(Left + i % Columns * PartWidth, Lower + i / Columns * PartHeight, PartWidth, PartHeight));
            master->AddSlaveWindow(parts[i].Get());
        }
    }
    ~Wall() override
    {
        for (const WindowRef& part : parts) {
            master->RemoveSlaveWindow(part.Get());
            ZelViewpoint* const copy = part->GetViewpoints()[0];
            if (!copy) continue;
            part->RemoveViewpoint(copy);
            copy->Release();
        }
        whole->RemoveViewpoint(scene);
        master->RemoveViewpoint(scene);
        scene->Release();
    }
    WindowRef Open(int x, int y, int width, int height)
    {
        auto window = WindowRef::Take(createGraphicWindow(width, height));
        window->Create(desktop.area);
        XtVaSetValues(window->GetWidget(), XtNx, x, XtNy, y, nullptr);
        desktop.Settle();
        return window;
    }
    void ShareThePicture()
    {
        float left, right, bottom, top, nearDistance, farDistance;
        scene->GetFrustum(Width, Height, whole->GetPixelDensity(), whole->GetPixelAspect(), &left, &right, &bottom,
                          &top, &nearDistance, &farDistance);
        const float width = (right - left) / Columns, height = (top - bottom) / Rows;
        for (int i = 0; i < Columns * Rows; ++i) {
            ZelEMPKRunGraphics().SetListOfViewpointToDraw(parts[i].Get());
            const float x = left + float(i % Columns) * width, y = top - float(i / Columns + 1) * height;
            static_cast<Zel3DViewpoint*>(parts[i]->GetViewpoints()[0])
                ->SetFrustum(x, x + width, y, y + height, nearDistance, farDistance);
        }
    }
    // Whether a frame of each has ended after this request.
    bool Draw()
    {
        std::vector<ZelGraphicWindow*> windows{whole.Get()};
        for (const WindowRef& part : parts) windows.push_back(part.Get());
        for (ZelGraphicWindow* window : windows) window->SetLastFrameData(nullptr);
        ZelVisualizationScheduler::GetInstance()->DrawRequest(whole.Get());
        ZelVisualizationScheduler::GetInstance()->DrawRequest(master.Get());
        return desktop.RunUntil([&] { return std::ranges::all_of(windows, &ZelGraphicWindow::GetLastFrameData); });
    }
    Pixels OnScreen(int y) // both pictures lie in the same area, windows and all
    {
        desktop.Settle();
        XImage* const image =
            XGetImage(desktop.display, XtWindow(desktop.area), Left, y, Width, Height, AllPlanes, ZPixmap);
        Pixels pixels;
        for (int i = 0; i < Width * Height; ++i) pixels.push_back(XGetPixel(image, i % Width, i / Width) & 0xFFFFFF);
        XDestroyImage(image);
        return pixels;
    }
    int CountDifferences()
    {
        const Pixels expected = OnScreen(Upper), shown = OnScreen(Lower);
        int count = 0;
        for (size_t i = 0; i < expected.size(); ++i) count += expected[i] != shown[i];
        return count;
    }
    // Whether both come to show another picture, but for so many pixels. Where GL draws later, that takes a moment.
    bool IsReplaced(const Pixels& before, int differences)
    {
        return desktop.RunUntil([&] { return OnScreen(Upper) != before && CountDifferences() <= differences; });
    }

    Desktop desktop;
    // Slanted, so that their borders cross those of the windows, and one in front of the other. No corner lies on a
    // border between windows: Vulkan in software takes wires that end there for infinitely far.
    Plate red{{0.3f, 0.2f, 0}, {5, 1, 1}, {-0.5f, 2.5f, 0}, {200, 40, 40}};
    Plate blue{{-1.03f, -0.5f, 1}, {2, -1, 0}, {1, 2, 0}, {40, 90, 220}};
    Zel3DViewpoint* const scene;
    const WindowRef whole, master;
    std::vector<WindowRef> parts;
};

TEST_F(Wall, ShowsOnePictureWithoutASeam)
{
    ShareThePicture();
    ASSERT_TRUE(Draw());
    EXPECT_TRUE(desktop.RunUntil([&] {
        const Pixels picture = OnScreen(Upper);
        const unsigned long middle = picture[Width * Height / 2 + Width / 2];
        return middle != picture[0] && std::ranges::count(picture, middle) > 1000 && CountDifferences() == 0;
    }));

    // Whatever is asked of their master reaches all windows.
    float besideBlue[18] = {}, outwards[18] = {};
    for (int i = 0; i < 18; i += 3) besideBlue[i] = 2.2f, outwards[i] = -1;
    const std::function<void(ZelGraphicWindow&)> wishes[] = {
        [](ZelGraphicWindow& w) { w.SetPolygonDrawingMode(1); },
        [](ZelGraphicWindow& w) { w.SetPolygonDrawingMode(0); },
        [](ZelSupport& s) { s.SetViewMode(ZelViewHiddenLineRemoval, 1); },
        [](ZelSupport& s) { s.SetViewMode(ZelViewFaces, 1); },
        [&](ZelSupport& s) { s.SetBoxPointAndNormal(6, besideBlue, outwards); },
        [](ZelSupport& s) { s.DisableLighting(1); },
    };
    for (const auto& wish : wishes) {
        SCOPED_TRACE(&wish - wishes);
        const Pixels before = OnScreen(Upper);
        for (const WindowRef& window : {whole, master}) wish(*window);
        ShareThePicture();
        ASSERT_TRUE(Draw());
        EXPECT_TRUE(IsReplaced(before, 0));
    }
}

TEST_F(Wall, TakesThePointerToTheSamePlaceOfItsMaster)
{
    ShareThePicture();
    for (int i = 0; i < Columns * Rows; ++i) {
        parts[i]->SetWallMode(1);
        for (int x = 1; x < PartWidth; x += 9)
            for (int y = 1; y < PartHeight; y += 7) {
                ZelGraphicWindow* window = parts[i].Get();
                int masterX = x, masterY = y;
                ASSERT_EQ(ZelGraphicWindow::XSlaveManagement(window, masterX, masterY), 1);
                ASSERT_EQ(window, master.Get());
                ASSERT_EQ(masterX, x + i % Columns * PartWidth);
                ASSERT_EQ(masterY, y + i / Columns * PartHeight);
            }
    }
}

TEST_F(Wall, IsLitAsOnePicture)
{
    scene->Set({0, 40, 30}, ZelMathDirectionf(0, -4, -3), {0, 1, 0});
    Zel3DLightSourceRep off(ZelDirectionalLight, ZelLightInScene, {}, ZelMathDirectionf(-0.3f, 0.2f, 1), 180);
    off.SetShowMode(1, 0);
    scene->AddRep(&off);
    for (const ZelLightSourceType type : {ZelDirectionalLight, ZelSpotLight})
        for (const ZelLightSourceMode mode : {ZelLightAtEye, ZelLightInScene}) {
            SCOPED_TRACE(testing::Message() << type << ' ' << mode);
            Zel3DLightSourceRep light(type, mode, {5, 20, 10}, ZelMathDirectionf(0.2f, 0.3f, 1), 180);
            scene->AddRep(&light);
            const Pixels before = OnScreen(Upper);
            ShareThePicture();
            EXPECT_TRUE(Draw());
            EXPECT_TRUE(IsReplaced(before, 40)); // at borders
            scene->RemoveRep(&light);
        }
    scene->RemoveRep(&off);
}
}
