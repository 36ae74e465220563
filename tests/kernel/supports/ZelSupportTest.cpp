#include "kernel/supports/ZelSupport.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/supports/ZelSupportData.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelRecord.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "tests/support/Surroundings.h"

#include <gtest/gtest.h>

#include <vector>

namespace {
void* const noDisplay = reinterpret_cast<void*>(-1);

class Support : public ZelSupport {
public:
    Support() : ZelSupport(100, 100, noDisplay) {}
    using ZelSupport::IsShadowMappingPossible;
    int IsShadowMappingPossible(ZelVisShadowVersion version) override { return version <= lastVersion; }
    int lastVersion = 3;
};

class Viewpoint : public Zel3DViewpoint {
public:
    explicit Viewpoint(int priority = ZelVPNormal) { SetPriority(ZelVPPriority(priority)); }
    using Zel3DViewpoint::Reframe;
    void Reframe(float width, float height, float density, float aspect) override
    {
        frames.push_back({width, height, density, aspect});
        if (support) support->RemoveViewpoint(this);
    }
    std::vector<std::vector<float>> frames;
    ZelSupport* support = nullptr;
};

// --- Viewpoints ---

TEST(Support, ViewpointsStandByPriority)
{
    Viewpoint first, second, top(ZelVPTop), bottom(ZelVPBottom);
    for (int placement : {1, 0}) {
        ZelSupport support(100, 100, noDisplay);
        for (Viewpoint* viewpoint : {&first, &top, &bottom, &second, &first}) {
            if (support.GetViewpoints().Locate(viewpoint) < 0) viewpoint->AddRef();
            support.AddViewpoint(viewpoint, placement);
        }
        support.AddViewpoint(nullptr, placement);
        ASSERT_EQ(support.GetViewpoints().Count(), 4);
        EXPECT_EQ(support.GetViewpoints()[0], &bottom);
        EXPECT_EQ(support.GetViewpoints()[1], placement ? &first : &second);
        EXPECT_EQ(support.GetViewpoints()[3], &top);
    }
}

TEST(Support, AViewpointThatLeavesWhileItIsFramedHidesNoOther)
{
    Viewpoint first, second;
    ZelSupport support(200, 100, noDisplay);
    for (Viewpoint* viewpoint : {&first, &second}) {
        viewpoint->AddRef();
        support.AddViewpoint(viewpoint, 1);
    }
    first.support = &support;
    support.InitViewpoints();
    EXPECT_EQ(first.frames.size(), 1u);
    ASSERT_EQ(second.frames.size(), 1u);
    EXPECT_EQ(second.frames[0], (std::vector<float>{200, 100, 3.6f, 1}));
    first.Release(); // removing hands the reference back
}

TEST(Support, ACopyHasTheSameSettingsAndItsOwnReferences)
{
    auto* viewpoint = new Viewpoint;
    auto* material = new ZelGraphicMaterial;
    material->AddReference();
    {
        Support source;
        source.AddViewpoint(viewpoint, 1);
        source.SetGraphicMaterial(material);
        source.SetGraphicMaterial(material);
        source.SetBackgroundColor(1, 0.5f, 0);
        source.SetStereoMode(1, 2);
        source.SetViewMode(0x8, 1);
        const float planes[6] = {1, 2, 3, 4, 5, 6};
        source.AddClippingPlane(2, planes, planes, 7);
        ZelMathPlane plane(ZelMathPoint(1, 2, 3), ZelMathVector(0, 0, 1));
        source.Set2DModePlane(plane);
        source.GetLetter()->StartManipulation();

        ZelSupport copy(source);
        EXPECT_EQ(copy.GetViewpoints()[0], viewpoint);
        EXPECT_EQ(copy.GetGraphicMaterial(), material);
        EXPECT_EQ(material->GetReferenceNumber(), 3);
        float r, g, b;
        copy.GetBackgroundColor(&r, &g, &b);
        EXPECT_EQ(g, 0.5f);
        EXPECT_EQ(copy.GetStereoMode(), 0);
        EXPECT_EQ(copy.GetViewMode(), 0xB);
        EXPECT_EQ(copy.GetClippingPlaneCount(), 2);
        EXPECT_EQ(copy.GetClippingPoints()[5], 6);
        EXPECT_EQ(copy.GetClippingMode(), 7);
        ASSERT_TRUE(copy.Get2DModePlane());
        EXPECT_EQ(copy.Get2DModePlane()->GetOrigin().z, 3);
        EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 1u);
    }
    EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 0u);
    EXPECT_EQ(material->GetReferenceNumber(), 1);
    material->SubReference();
    material->Destroy();
}

TEST(Support, ACopyShadesEachLightAsBefore)
{
    Zel3DLightSourceRep light;
    auto* const ending = new Zel3DLightSourceRep;
    Support source;
    source.AddShadowingLight(ending);
    source.AddShadowingLight(&light);
    source.GetShadowMappingData(1)->SetNear(7);
    ending->Destroy();

    ZelSupport copy(source);
    ASSERT_EQ(copy.GetShadowingLight(0), &light);
    EXPECT_EQ(copy.GetShadowMappingData(0)->GetNear(), 7);
}

// --- Settings ---

TEST(Support, ViewModeBitsBringAndExcludeOthers)
{
    const struct {
        int word, bits, set, result, newPasses;
    } cases[] = {
        {0x3, 0x20, 1, 0x27, 0},        // hidden-line culling needs faces, edges and outlines
        {0x3, 0x10, 1, 0x10, 1},        // hidden-line removal stands alone
        {0x10, 0x1, 1, 0x1, 1},         // and ends with the next style
        {0x50, 0x2, 1, 0x43, 1},        // which brings back what dotted edges need
        {0x10, 0x2000, 1, 0x2012, 1},   //
        {0x3, 0x1000, 1, 0x1003, 0},    //
        {0x1003, 0x2000, 1, 0x2003, 0}, // smooth edges: one kind at a time
        {0x2003, 0x1000, 1, 0x1003, 0}, //
        {0xB, 0x80, 1, 0x83, 0},        // lines hide materials
        {0x83, 0x8, 1, 0xB, 0},         //
        {0x3, 0x200, 1, 0x201, 0},      //
        {0x3, 0x4000, 1, 0x4002, 0},    //
        {0x3, 0x10000, 1, 0x10002, 0},  //
        {0x3, 0x800, 1, 0x803, 0},      //
        {0x803, 0x4, 1, 0x7, 0},        // locked modes only with the plainest styles
        {0x83, 0x1, 0, 0x2, 0},         // without faces neither materials nor lines
        {0x27, 0x1, 0, 0x6, 0},         //
        {0x1003, 0x2, 0, 0x1, 0},       //
        {0x50, 0x10, 0, 0x43, 1},       //
        {0x20003, 0x40000, 1, 0x60003, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.word << (c.set ? " + " : " - ") << c.bits);
        ZelSupport support(100, 100, noDisplay);
        support.SetViewMode(~0, 0);
        support.SetViewMode(c.word, 1);
        ASSERT_EQ(support.GetViewMode(), c.word);
        support.SetUpdatePassAlgoFlag(0);
        support.SetViewMode(c.bits, c.set);
        EXPECT_EQ(support.GetViewMode(), c.result);
        EXPECT_EQ(support.GetUpdatePassAlgoFlag(), c.newPasses);
    }
}

TEST(Support, ViewsWithoutHiddenLinesShowEdgesAloneInMotion)
{
    ZelSupport support(100, 100, noDisplay);
    for (const int hiddenEdges : {0, int(ZelViewHiddenEdges)}) {
        support.SetViewMode(~0, 0);
        support.SetViewMode(ZelViewHiddenLineRemoval, 1);
        if (hiddenEdges) support.SetViewMode(hiddenEdges, 1);
        support.SetInMotion(ZelSupport::HiddenLinesAreEdges, true);
        EXPECT_EQ(support.GetViewMode(), int(ZelViewEdges));
        support.SetInMotion(ZelSupport::HiddenLinesAreEdges, false);
        EXPECT_EQ(support.GetViewMode(), int(ZelViewHiddenLineRemoval) | hiddenEdges);
    }
}

TEST(Support, SeeThroughHidesTheViewModeOnlyWhileItIsOn)
{
    ZelSupport support(100, 100, noDisplay);
    support.SetViewMode(0x80, 1);
    EXPECT_EQ(support.GetLineDisplay(), 1);
    support.SetSeeThruMode(1);
    EXPECT_EQ(support.ViewMode(0xFF), 11);
    EXPECT_EQ(support.GetLineDisplay(), 0);
    support.SetSeeThruMode(0);
    EXPECT_EQ(support.GetViewMode(), 0x83);
}

TEST(Support, RecordedSessionsFindTheSamePixelsOnEveryScreen)
{
    if (ZelSupport(10, 10, nullptr).GetPixelDensity() == 3.6f) GTEST_SKIP() << "needs a display";
    ZelRecord* const idle = ZelRecord::GetMain();
    ZelRecord capture(1);
    for (ZelRecord* record : {&capture, static_cast<ZelRecord*>(nullptr)}) {
        ZelRecord::SetMain(record);
        EXPECT_EQ(ZelSupport(10, 10, nullptr).GetPixelDensity(), 3.6f);
    }
    ZelRecord::SetMain(idle);
}

// As createSupport describes it for prints of another shape.
TEST(Support, ANarrowerPictureGoesByItsWidth)
{
    ZelSupport picture(900, 600, noDisplay); // as large as the window
    picture.ScaleTo(1800, 3000);
    picture.ScaleTo(1800, 1800 * 600 / 900);
    picture.SetSize(1800, 3000);
    EXPECT_FLOAT_EQ(picture.GetPixelScale(), 2);
    EXPECT_FLOAT_EQ(picture.GetPixelDensity(), 2 * 3.6f);
}

TEST(Support, PlanesOfAnotherCountAreRefused)
{
    ZelSupport support(100, 100, noDisplay);
    float planes[18];
    for (int i = 0; i < 18; ++i) planes[i] = float(i + 1);
    support.AddClippingPlane(6, planes, planes, 1);
    support.AddClippingPlane(7, planes, planes, 2);
    support.AddClippingPlane(-1, planes, planes, 2);
    EXPECT_EQ(support.GetClippingPlaneCount(), 6);
    EXPECT_EQ(support.GetClippingMode(), 1);
    support.AddClippingPlane(2, nullptr, planes, 3);
    EXPECT_EQ(support.GetClippingPlaneCount(), 2);
    EXPECT_EQ(support.GetClippingNormals()[17], 18);

    support.SetBoxPointAndNormal(6, planes, planes);
    EXPECT_EQ(support.GetBoxPlaneCount(), 6);
    EXPECT_EQ(support.GetBoxNormals()[5].z, 18); // as given, not made a unit vector
    support.SetBoxPointAndNormal(5, planes, planes);
    EXPECT_EQ(support.GetBoxPlaneCount(), 0);

    ZelSupportData data(5);
    data.SetClippingPlanes(6, planes, planes, 1);
    for (int count : {-1, 7}) data.SetClippingPlanes(count, planes, planes, 2);
    float *points, *normals;
    int mode;
    EXPECT_EQ(data.GetClippingPlanes(&points, &normals, &mode), 6);
    EXPECT_EQ(mode, 1);
    EXPECT_EQ(normals[17], 18);
}

TEST(Support, RunningPassesAskForNoNewOnes)
{
    ZelSupport support(200, 500, noDisplay);
    support.SetUpdatePassAlgoFlag(0);
    support.LockUpdatePassAlgoFlag();
    support.SetOcclusionMode(2);
    support.ActivateSprites(1);
    EXPECT_EQ(support.GetUpdatePassAlgoFlag(), 0);
    support.UnlockUpdatePassAlgoFlag();
    support.ActivateSprites(0);
    EXPECT_EQ(support.GetUpdatePassAlgoFlag(), 1);

    EXPECT_EQ(support.GetOcclusionMode(), 2);
    support.SetStereoMode(1, 0);
    EXPECT_EQ(support.GetOcclusionMode(), 0);
    support.SetStereoMode(0, 0);
    support.SetSize(100, 500);
    EXPECT_EQ(support.GetOcclusionMode(), 0);
}

TEST(Support, CullingThreadsNeedTheirVariable)
{
    ZelSupport support(100, 100, noDisplay);
    support.SetMultiThreadCullingMode(1);
    EXPECT_EQ(support.GetMultiThreadCullingMode(), 0);
    EnvironmentVariable sort("ZelSortRep", "1");
    for (const auto& [mode, result] : {std::pair{1, 1}, {0, 1}, {-1, 0}, {-1, 0}, {4, 4}, {1, 1}, {2, 2}}) {
        support.SetMultiThreadCullingMode(mode);
        EXPECT_EQ(support.GetMultiThreadCullingMode(), result);
    }
}

TEST(Support, TheOcclusionMapsStartWithNothingDrawn)
{
    ZelSupport support(100, 100, noDisplay);
    for (int level = 0; level < ZelSupport::OcclusionLevelCount; ++level) {
        const int size = ZelSupport::GetOcclusionMapSize(level);
        for (int i = 0; i < size * size; ++i) ASSERT_EQ(support.GetOcclusionMap(level)[i], 1);
    }
    support.GetOcclusionMap(1)[64 * 64 - 1] = 0;
    EXPECT_EQ(support.GetOcclusionMap(2)[0], 1);
    EXPECT_EQ(support.GetOcclusionMap(5), nullptr);
}

// --- Shadows and the scene ---

TEST(Support, ShadowsFollowTheDriverAndTheMainViewpoint)
{
    auto* viewpoint = new Viewpoint;
    Support support;
    support.AddViewpoint(viewpoint, 1);
    support.lastVersion = -1;
    support.SetShadowMode(ZelVisShadowMode(4));
    EXPECT_EQ(support.GetShadowOnFlag(), 0);

    support.lastVersion = 3;
    support.SetShadowMode(ZelVisShadowMode(2));
    EXPECT_EQ(support.GetShadowVersion(), 1);
    EXPECT_EQ(support.GetShadowMode(), 2);
    EXPECT_EQ(support.GetShadowingRep(), nullptr); // nobody's main viewpoint

    support.SetShadowOnFlag(0);
    viewpoint->SetMainViewpoint(1);
    support.SetShadowOnFlag(1);
    ASSERT_TRUE(support.GetShadowingRep());
    EXPECT_EQ((*support.GetShadowingRep()->GetChildren())[0], viewpoint->GetMainBag());
    support.SetShadowOnFlag(0);
    EXPECT_EQ(support.GetShadowingRep(), nullptr);
    EXPECT_EQ(viewpoint->GetMainBag()->GetNbParents(), 0);
    EXPECT_EQ(support.GetShadowMode(), 0);
    support.SetShadowOnFlag(1); // the support ends with shadows on
}

TEST(SupportLetter, TheWatcherSeesEveryChangeOfTheScene)
{
    auto* viewpoint = new Viewpoint;
    Support support;
    l_ZelSupport& letter = *support.GetLetter();
    support.AddViewpoint(viewpoint, 1);
    letter.UseUpdateWatcher(1);
    letter.SetUpToDateFlag(1);
    EXPECT_EQ(letter.GetUpToDateFlag(1), 0u); // no main viewpoint, no watcher

    viewpoint->SetMainViewpoint(1);
    letter.UseUpdateWatcher(1);
    EXPECT_EQ(letter.GetUpToDateFlag(1), 0u);
    EXPECT_EQ(letter.GetUpToDateFlag(5), 1u); // nobody watches that one
    auto* rep = new Zel3DBagRep;
    for (int i = 0; i < 2; ++i) {
        letter.SetUpToDateFlag(1);
        EXPECT_EQ(letter.GetUpToDateFlag(1), 1u);
        i == 0 ? viewpoint->AddRep(rep) : rep->SetInvalid();
        EXPECT_EQ(letter.GetUpToDateFlag(1), 0u);
    }
    viewpoint->AddRepForHighlight(rep);
    letter.SetUpToDateFlag(0);
    viewpoint->EmptyHighlightBag();
    EXPECT_EQ(letter.GetUpToDateFlag(0), 0u);

    letter.UseUpdateWatcher(0);
    EXPECT_EQ(viewpoint->GetMainBag()->GetNbParents(), 0);
    rep->Destroy();
}

TEST(SupportLetter, DynamicStatesAreCountedOnceEach)
{
    auto* support = new Support;
    l_ZelSupport& letter = *support->GetLetter();
    letter.StopManipulation();
    letter.StopViewpointAnimation();
    EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 0u);
    for (int i = 0; i < 3; ++i) {
        letter.StartManipulation();
        letter.StartViewpointManipulation();
        letter.StartViewpointAnimation();
    }
    EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 3u);
    letter.StopManipulation();
    letter.StopViewpointAnimation();
    EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 2u);
    support->Release();
    EXPECT_EQ(l_ZelSupport::IsDynamicMode(), 0u);
}
}
