// Views of a cluster, with an engine that writes down what it is told. A process finds its engine once.
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/settings/ZelClusterSettings.h"
#include "kernel/supports/ZelClusterEngine.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/supports/ZelIVrcInfo.h"
#include "kernel/viewers/ZelVRImmersionManager.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelTie.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <vector>

// An immersive display
static int s_isReady = 0;
static double s_distance = 0;

class TestDisplay : public ZelBaseUnknown {
    ZEL_CLASS(TestDisplay, ZelBaseUnknown)
};
class TIEZelIVrcInfoTestDisplay final : public ZelTie<ZelIVrcInfo, TestDisplay> {
public:
    using ZelTie::ZelTie;
    int IsReady(int) override { return s_isReady; }
    HRESULT RequestStereo(int mode) override { return mode == 2 ? S_OK : E_FAIL; }
    void GetImmersionIPD(double* value) override { *value = s_distance; }
};
static const ZelFillDictionary s_display(TestDisplay::MetaObject(), ZelIVrcInfo::MetaObject(),
                                         ZelMakeTie<TIEZelIVrcInfoTestDisplay>);
ZEL_COMPONENT(ZelVrcInfo, TestDisplay)

namespace {
std::string s_log;

class Engine : public ZelClusterEngine {
public:
    int IsGLClusterWindow(ZelSupport* support) override { return support == window; }
    ZelGraphicWindow* GetGLClusterWindow() override { return window; }
    void SetFullScreen(ZelGraphicWindow*, int on) override { s_log += on ? "full " : "window "; }
    void BeginBlock() override { s_log += "block( "; }
    void EndBlock() override { s_log += ") "; }
    void BeginBoundingSphereObject(const float* center, float radius) override
    {
        s_log += "sphere" + std::to_string(int(center[0])) + "/" + std::to_string(int(radius)) + "( ";
    }
    void EndBoundingSphereObject() override { s_log += ") "; }
    void Run(bool on) { m_isRunning = on; }

    ZelGraphicWindow* window = nullptr;
};

class Driver : public ZelDrawRender {
public:
    using ZelDrawRender::ZelDrawRender;
    void Draw3DLine(Zel3DLineGP&) override { s_log += "line "; }
};

class Cluster : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        static const TemporaryFolder settings;
        setenv("ZelUserSettingPath", settings.Path().c_str(), 1);
        setenv("ZelDetectGraphicNeeded", "", 1);
        char library[] = "libZelVisDetectGraphicNeeded.so";
        const auto place =
            reinterpret_cast<ZelClusterEngine** (*)()>(ZelGetEntryPoint(library, "ZelTestClusterEngine"));
        *place() = new Engine;
    }
    Cluster()
        : engine(static_cast<Engine&>(*ZelClusterEngine::GetClusterEngine())),
          window(ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(100, 100))),
          viewpoint(new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0),
                                       1, 1000, ZelPerspective, 50))
    {
        engine.window = window.Get();
        window->AddViewpoint(viewpoint, 1);
        s_log.clear();
    }
    ~Cluster() override
    {
        window->RemoveViewpoint(viewpoint);
        viewpoint->Release();
        engine.window = nullptr;
        ZelInitializeClusterRepository(1);
        engine.GetEnvSettings();
        engine.GetEnvOverrides();
    }
    Zel3DRep& AddLine(Zel3DBagRep& bag, float x, float radius)
    {
        const float points[] = {x, 0, 0, x + radius, 0, 0};
        lines.push_back(std::make_unique<Zel3DCustomRep>(new Zel3DLineGP(points, 2, 1, 1), ZelGraphicAttributeSet()));
        lines.back()->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(x, 0, 0), radius, 0));
        bag.AddChild(*lines.back());
        return *lines.back();
    }
    std::string Draw()
    {
        s_log.clear();
        list<ZelViewpoint> walked = window->Culling(window->GetViewpoints());
        Driver driver(*window);
        window->DrawWithRender(driver, walked);
        window->ResetDL(walked);
        return s_log;
    }

    Engine& engine;
    const ZelRef<ZelGraphicWindow> window;
    Zel3DViewpoint* const viewpoint;
    std::vector<std::unique_ptr<Zel3DCustomRep>> lines;
};

TEST_F(Cluster, MarksWhatCanBeLeftOutAsAWhole)
{
    const EnvironmentVariable few("ZelClusterOverride_MinNumberOfChildrenToMakeABlock", "2");
    const EnvironmentVariable spheres("ZelClusterSendBoundingSpheres", "");
    engine.GetEnvOverrides();
    Zel3DBagRep bag, pair, one;
    AddLine(bag, 0, 2);
    AddLine(pair, 3, 2);
    AddLine(pair, 3, 2);
    AddLine(one, 0, 2);
    bag.AddChild(pair);
    bag.AddChild(one);
    viewpoint->AddRep(&bag);
    EXPECT_EQ(Draw(), "block( sphere1/3( line sphere3/2( line line ) line ) ) ");
    engine.window = nullptr; // another window's view
    EXPECT_EQ(Draw(), "line line line line ");
}

TEST_F(Cluster, LeavesOutWhatTheUserWants)
{
    Zel3DBagRep bag;
    AddLine(bag, 0, 2);
    AddLine(bag, 1000, 2);
    AddLine(bag, 0, 0.001f);
    viewpoint->AddRep(&bag);
    const struct {
        int frustum, pixels;
        const char* drawn;
    } cases[] = {{0, 0, "line "},           {2, 0, "line line "}, {1, 2, "line line "},
                 {2, 2, "line line line "}, {1, 3, "line "},      {2, 3, "line line "}};
    for (const auto& [frustum, pixels, drawn] : cases) {
        ZelSetClusterFrustumCulling(frustum);
        ZelSetClusterPixelCulling(ZelClusterPixelCullingMode(pixels));
        EXPECT_EQ(Draw(), drawn) << frustum << pixels;
    }

    const float sags[] = {0, 0.001f, 1, 100};
    const int levels[] = {0, 3, 1, 0, 1}; // of modes 1 to 5
    for (int mode = 2; mode <= 5; ++mode) {
        ZelSetClusterLODMode(ZelClusterLODMode(mode));
        const std::unique_ptr<ZelCullingRender> render(window->CreateCullingRender());
        render->BeginDraw(*viewpoint);
        EXPECT_EQ(render->Get3DLODNumber(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 2, 0), 4, sags), levels[mode - 1])
            << mode;
        render->EndDraw(*viewpoint);
    }
    window->ResetDL(window->GetViewpoints());
}

TEST_F(Cluster, IsThereWhenTheDriverOrTheEnvironmentSaysSo)
{
    const auto is = [this](const char* active, const char* available) {
        const EnvironmentVariable first("ZelClusterOverride_IsClusterActive", active),
            second("ZelClusterOverride_IsClusterAvailable", available);
        engine.GetEnvOverrides();
        return std::pair(engine.IsClusterAvailable(), engine.IsClusterActive());
    };
    EXPECT_EQ(is(nullptr, nullptr), std::pair(0, 0));
    const uint32_t ofCard = ZelVisGPUStorageManager(nullptr).GetFreeMemory();
    EXPECT_EQ(is(nullptr, "1"), std::pair(1, 0));
    EXPECT_NE(ofCard, 1u << 30);
    EXPECT_EQ(ZelVisGPUStorageManager(nullptr).GetFreeMemory(), 1u << 30) << "its computers have more";
    engine.Run(true);
    EXPECT_EQ(is(nullptr, "1"), std::pair(1, 1));
    EXPECT_EQ(is("0", "yes"), std::pair(1, 0));
    EXPECT_EQ(is("yes", "0"), std::pair(0, 1));
    engine.Run(false);
}

TEST_F(Cluster, AsksTheImmersiveDisplay)
{
    const auto manager = ZelRef<ZelVRImmersionManager>::Take(new ZelVRImmersionManager(nullptr));
    int mode = 7;
    float value = 7;
    for (const bool ready : {false, true}) {
        s_isReady = ready;
        s_distance = 0.0625;
        engine.SetClusterStereoMode(1, 0.5f);
        engine.GetClusterStereoMode(&mode, &value);
        EXPECT_EQ(mode, int(ready));
        EXPECT_EQ(value, ready ? 0.5f : 0);

        manager->SetLastSetImmersionIPD(-1);
        EXPECT_EQ(manager->GetLastSetImmersionIPD(), ready ? 0.0625f : 0);
        s_distance = 1; // isn't asked again
        EXPECT_EQ(manager->GetLastSetImmersionIPD(), ready ? 0.0625f : 0);
    }
    manager->SetLastSetImmersionIPD(0.07f);
    EXPECT_EQ(manager->GetLastSetImmersionIPD(), 0.07f);
}

TEST_F(Cluster, ShowsACursorThatFollowsTheMouse)
{
    const EnvironmentVariable windows("ZelTestWindows", "");
    auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("viewer", 100, 100, 0));
    ZelGraphicWindow* const shown = engine.window = viewer->GetSupport();
    ASSERT_TRUE(shown);
    const int before = shown->GetViewpoints().Count();
    const auto hasCursor = [&] {
        int count = 0;
        for (int i = 0; i < shown->GetViewpoints().Count(); ++i)
            count += shown->GetViewpoints()[i]->GetFurtiveRepList()->Count();
        return count == 1;
    };
    const auto move = [&](int x, int y) {
        shown->SetReplayMousePosition(x, y);
        shown->DispatchCallbacks(ZelGraphicWindow::DEVICE_ACTION(), nullptr);
    };

    for (int i = 0; i < 2; ++i) engine.SetAsGLClusterWindow(shown, 1);
    EXPECT_EQ(shown->GetViewpoints().Count(), before + 1);
    EXPECT_FALSE(hasCursor());
    move(10, 10);
    EXPECT_TRUE(hasCursor());
    move(20, 10);
    EXPECT_TRUE(hasCursor());

    engine.SetMouseMode(0);
    EXPECT_EQ(shown->GetViewpoints().Count(), before);
    engine.SetAsGLClusterWindow(shown, 1);
    EXPECT_EQ(shown->GetViewpoints().Count(), before) << "the mode is off";
    engine.SetMouseMode(1);
    move(10, 10);
    EXPECT_TRUE(hasCursor());

    viewer->SetFullScreen(1);
    EXPECT_EQ(s_log, "full ");
    viewer = {}; // the engine forgets a window that ends
    engine.window = window.Get();
    engine.SetMouseMode(0);
}
}
