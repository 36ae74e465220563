// What an engine for hidden lines gets: the instances of a scene, and the volumes that cut them.
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelModelIdentificator.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/hiddenlines/ZelHLRCullingRender.h"
#include "kernel/hiddenlines/ZelVisHLRClippingVolumeBy2DProfile.h"
#include "kernel/hiddenlines/ZelVisHLRClippingVolumeByPlanes.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DSemanticBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <deque>

namespace {
// A line between two corners of a box around the origin, reported to engines.
class Part : public Zel3DRep {
public:
    explicit Part(float half = 1) : m_points{-half, -half, -half, half, half, half}, m_line(m_points, 2, 0, 0)
    {
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 1.8f * half, 0);
    }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (!OkToDraw(render, inside) || !render.IsDrawable(GetGraphicAttributes())) return;
        m_line.Draw(render);
        render.AddInstance(this);
    }

private:
    float m_points[6];
    Zel3DLineGP m_line;
};

class HiddenLineWalk : public testing::Test {
protected:
    HiddenLineWalk() { viewpoint->AddRep(&scene); }
    ~HiddenLineWalk() override
    {
        support.ResetDL(viewpoints);
        viewpoint->RemoveRep(&scene);
    }
    const std::vector<std::unique_ptr<ZelHLRInstance>>& Walk()
    {
        render.ClearDLs();
        viewpoints.Empty();
        viewpoints.Append(viewpoint.Get());
        support.DrawWithRender(render, viewpoints);
        return render.GetHLRDisplayList()->GetInstances();
    }

    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
    ZelHLRCullingRender render{support};
    const ZelRef<Zel3DViewpoint> viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(
        {0, 0, 50}, ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0), 1, 100, ZelParallel, 50));
    list<ZelViewpoint> viewpoints;
    Zel3DBagRep scene;
};

TEST_F(HiddenLineWalk, EachPlaceOfARepIsOneInstance)
{
    Part part;
    Zel3DBagRep bags[3];
    for (int i = 0; i < 3; ++i) {
        bags[i].SetMatrix(Zel4x4Matrix(ZelMathVectorf(i == 0 ? 3 : -3, 0, 0))); // the last two coincide
        bags[i].AddChild(part);
        scene.AddChild(bags[i]);
    }
    const auto& instances = Walk();
    ASSERT_EQ(instances.size(), 2u);
    EXPECT_EQ(instances[0]->matrix.m[3][0] + instances[1]->matrix.m[3][0], 0);
    EXPECT_EQ(Walk().size(), 2u) << "after ClearDLs all count anew";
}

TEST_F(HiddenLineWalk, InstancesKnowWhatIsForcedFromAbove)
{
    Part part;
    scene.AddChild(part);
    EXPECT_EQ(Walk()[0]->flags, 0u);
    ZelGraphicAttributeSet forced;
    forced.SetLineType(4);
    forced.SetThickness(3);
    scene.SetGraphicAttributes(forced);
    scene.SetInheritanceMode(ZelInheritLineType | ZelInheritThickness);
    const ZelHLRInstance& instance = *Walk()[0];
    EXPECT_EQ(instance.flags, unsigned(ZelHLRInstance::LineTypeFromAbove | ZelHLRInstance::ThicknessFromAbove));
    EXPECT_EQ(instance.attributes.GetLineType(), 4u);
    EXPECT_EQ(instance.attributes.GetThickness(), 3u);
    scene.SetFixedThickness(3);
    EXPECT_EQ(Walk()[0]->attributes.GetThickness(), scene.GetGraphicAttributes().GetThickness());
}

TEST_F(HiddenLineWalk, AGroupIsReportedOnceForItsModelObject)
{
    ZelBaseUnknown object;
    ZelModelIdentificator id(&object), number(7); // numbers are no objects
    Zel3DSemanticBagRep group(2);
    *group.GetIdentificator() = id;
    std::deque<Part> parts(4);
    for (Part& part : parts) {
        *part.GetIdentificator() = &part == &parts[0] ? number : id;
        (&part == &parts[3] ? scene : group).AddChild(part);
    }
    scene.AddChild(group);
    const auto& instances = Walk();
    int reported = 0;
    for (const auto& instance : instances) reported += instance->identificator == group.GetIdentificator();
    EXPECT_EQ(reported, 1);
    EXPECT_GE(instances.size(), 2u);
    EXPECT_LE(instances.size(), 3u) << "the first with a number may come before";
}

// --- Volumes ---

TEST_F(HiddenLineWalk, PlanesAndOutlinesCutInstances)
{
    std::deque<Part> parts(3);
    std::deque<Zel3DBagRep> places(3);
    Zel3DFilterBagRep row; // whose filters are moved with it
    row.SetMatrix(Zel4x4Matrix(ZelMathVectorf(-10, 0, 0)));
    for (int i = 0; i < 3; ++i) {
        places[i].SetMatrix(Zel4x4Matrix(ZelMathVectorf(float(10 * i), 0, 0)));
        places[i].AddChild(parts[i]);
        row.AddChild(places[i]);
    }
    scene.AddChild(row);
    const auto expectCut = [&](const char* by) {
        SCOPED_TRACE(by);
        ZelHLRCullingRender cutting(support);
        viewpoints.Empty();
        viewpoints.Append(viewpoint.Get());
        support.DrawWithRender(cutting, viewpoints);
        const auto& instances = cutting.GetHLRDisplayList()->GetInstances();
        ASSERT_EQ(instances.size(), 2u) << "one lies outside";
        for (const auto& instance : instances)
            EXPECT_EQ(instance->crossingVolumes.Count(), instance->rep == &parts[1] ? 1 : 0);
    };
    const float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
    support.AddClippingPlane(1, point, normal, 0);
    expectCut("a plane of the support");
    support.RemoveClippingPlane();

    const float inRow[] = {10, 0, 0}, centre[] = {20, 0}, square[] = {10, -5, 30, -5, 30, 5, 10, 5};
    const int mode = 0;
    const ZelMathDirectionf right(1, 0, 0), up(0, 1, 0);
    const std::pair<const char*, ZelVisFilter*> filters[] = {
        {"a plane", ZelVisClippingFilter::Create(1, inRow, normal, &mode, nullptr)},
        {"a polygon", ZelVisPolygonalScissorFilter::Create(4, square, {0, 0, 0}, right, up, {})},
        {"a circle", ZelVisCircularScissorFilter::Create(centre, 10, {0, 0, 0}, right, up, {})}};
    for (const auto& [name, filter] : filters) {
        row.AddFilter(filter);
        expectCut(name);
        row.RemoveFilter(filter);
        filter->Release();
    }
}

// The plane leans with what it cuts: the same parts stay as when they are placed so one by one.
TEST_F(HiddenLineWalk, StretchedAssembliesAreCutWhereTheWindowCutsThem)
{
    std::deque<Part> parts;
    std::deque<Zel3DBagRep> places;
    Zel3DFilterBagRep stretched;
    stretched.SetMatrix(Zel4x4Matrix({4, 0, 0}, {0, 1, 0}, {0, 0, 1}, ZelMathVectorf(0, 0, 0)));
    const float point[] = {0, 0, 0}, normal[] = {0.6f, 0.8f, 0};
    const int mode = 0;
    int expected = 0;
    for (int i = -3; i <= 3; ++i)
        for (int j = -3; j <= 3; ++j) {
            places.emplace_back().SetMatrix(Zel4x4Matrix(ZelMathVectorf(float(i), float(j), 0)));
            places.back().AddChild(parts.emplace_back(0.02f));
            stretched.AddChild(places.back());
            expected += float(i) * normal[0] + float(j) * normal[1] > -0.1f;
        }
    ZelVisFilter* const plane = ZelVisClippingFilter::Create(1, point, normal, &mode, nullptr);
    scene.AddChild(stretched);
    stretched.AddFilter(plane);
    support.SetModelCullingSize(0);
    ZelHLRCullingRender cutting(support);
    viewpoints.Append(viewpoint.Get());
    support.DrawWithRender(cutting, viewpoints);
    EXPECT_EQ(cutting.GetHLRDisplayList()->GetInstances().size(), size_t(expected));
    stretched.RemoveFilter(plane);
    plane->Release();
}

TEST(ClippingVolumes, TellWhereRepsLie)
{
    using Volume = ZelVisHLRClippingVolume;
    const std::vector<ZelMathPlane> slab{{ZelMathPoint(-5, 0, 0), ZelMathVector(1, 0, 0)},
                                         {ZelMathPoint(5, 0, 0), ZelMathVector(-1, 0, 0)}};
    const auto planes = ZelRef<Volume>::Take(new ZelVisHLRClippingVolumeByPlanes(slab, {}));
    const float square[] = {-5, -5, 5, -5, 5, 5, -5, 5};
    const Zel3DBoundingSphere sphere(ZelMathPointf(0, 0, 0), 10, 0);
    const auto parallel = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(
        {0, 0, 50}, ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0), 1, 100, ZelParallel, 50));
    const auto profile = ZelRef<ZelVisHLRClippingVolumeBy2DProfile>::Take(
        new ZelVisHLRClippingVolumeBy2DProfile(4, square, {}, sphere, *parallel));
    Part part;
    const struct {
        float x;
        int byPlanes, byProfile;
    } cases[] = {{0, Volume::Inside, Volume::Inside},
                 {3.5f, Volume::Inside, Volume::Crossing}, // its sphere reaches the border, its box doesn't
                 {5, Volume::Crossing, Volume::Crossing},
                 {9, Volume::Outside, Volume::Outside}};
    for (const auto& [x, byPlanes, byProfile] : cases) {
        const Zel4x4Matrix place(ZelMathVectorf(x, 0, 0));
        int answer = -1;
        EXPECT_EQ(planes->Visibility(&part, &place, answer), S_OK);
        EXPECT_EQ(answer, byPlanes) << x;
        EXPECT_EQ(profile->Visibility(&part, &place, answer), S_OK);
        EXPECT_EQ(answer, byProfile) << x;
    }
    for (Volume* volume : {planes.Get(), static_cast<Volume*>(profile.Get())}) {
        ZelVisFilter *first = nullptr, *second = nullptr;
        Zel3DBoundingSphere around;
        volume->ComputeEquivalentFilter(first, around);
        volume->ComputeEquivalentFilter(second, around);
        ASSERT_TRUE(first);
        EXPECT_EQ(first, second);
        first->Release();
        second->Release();
    }

    float* vertices = nullptr;
    int count = 0;
    ASSERT_EQ(profile->ComputeVertex(vertices, count), S_OK);
    EXPECT_EQ(count, 4);
    EXPECT_EQ(vertices[2], 10) << "towards the eye";
    EXPECT_EQ(vertices[12 + 2], -10);
    EXPECT_EQ(vertices[12], -5);
    delete[] vertices;
}
}
