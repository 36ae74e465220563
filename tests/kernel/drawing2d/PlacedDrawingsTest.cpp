// Drawings on planes of a 3D scene.
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DPerforatedPolygonRep.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/render/ShownBounds.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

#include <memory>

namespace {
// Stands for a graphics driver: where the matrix in force takes the x axis of the lines that are drawn.
class PlaneDriver : public ZelDrawRender {
public:
    using ZelDrawRender::PushMatrix;
    using ZelDrawRender::ZelDrawRender;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override
    {
        m_matrix = matrix;
        return this;
    }
    void PopMatrix(ZelRender*) override {}
    void Draw2DLine(Zel2DLineGP&) override { axes.push_back(m_matrix * ZelMathVectorf(1, 0, 0)); }
    void Draw2DPolygon(Zel2DPolygonGP&) override { ++polygons; }
    void ImmediateDraw2DPolygon(const float* xy, int, int, int, const int*, const int*, const int*, TessFlag) override
    {
        widths.push_back(std::abs(xy[4] - xy[0])); // between the first and the third corner
    }
    std::vector<ZelMathVectorf> axes;
    std::vector<float> widths;
    int polygons = 0;

private:
    Zel4x4Matrix m_matrix;
};

class PlacedDrawings : public testing::Test {
protected:
    PlacedDrawings()
        : m_viewpoint(new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                         ZelMathDirectionf(1, 0, 0), 1, 1000, ZelPerspective, 50))
    {
        m_viewpoint->SetAngle(45);
        m_viewpoint->SetMainViewpoint(1);
        m_support.AddViewpoint(m_viewpoint, 1);
        const float line[] = {0, 0, 2, 2};
        m_bag->AddChild(*new Zel2DLineRep(line, 2, 1, 1, ZelTessPlain));
    }
    ~PlacedDrawings() override
    {
        m_support.RemoveViewpoint(m_viewpoint);
        m_viewpoint->Release();
    }
    std::vector<ZelMathVectorf> Draw(Zel3DRep& rep) { return Draw(rep, m_support, *m_viewpoint); }
    static std::vector<ZelMathVectorf> Draw(Zel3DRep& rep, ZelSupport& support, Zel3DViewpoint& viewpoint)
    {
        viewpoint.AddRep(&rep);
        const std::unique_ptr<ZelCullingRender> culling(support.CreateCullingRender());
        support.DrawWithRender(*culling, support.GetViewpoints());
        PlaneDriver driver(support);
        support.DrawWithRender(driver, support.GetViewpoints());
        viewpoint.ResetFilledDisplayLists();
        viewpoint.RemoveRep(&rep);
        return driver.axes;
    }

    ZelSupport m_support{100, 100, reinterpret_cast<void*>(-1)};
    Zel3DViewpoint* m_viewpoint;
    Zel2DBagRep* m_bag = new Zel2DBagRep;
};

TEST_F(PlacedDrawings, LieOnTheirPlane)
{
    const ZelMathDirectionf x(1, 0, 0), y(0, 1, 0);
    auto* const rep = new Zel2DTo3DRep(m_bag, ZelMathPointf(5, 0, 0), x, y, Zel2DTo3DRep::FixedFront);
    EXPECT_EQ(rep->AddChild(*m_bag), E_FAIL) << "once only";
    const Zel3DBoundingSphere& sphere = rep->GetBoundingElement();
    EXPECT_NEAR(sphere.center.x, 6, 1e-5);
    EXPECT_NEAR(sphere.center.y, 1, 1e-5);
    const auto axes = Draw(*rep);
    ASSERT_EQ(axes.size(), 1u);
    EXPECT_NEAR(axes[0].x, 1, 1e-5);
    rep->SetMatrix(Zel4x4Matrix(x, ZelMathVectorf(0, -1, 0), ZelMathVectorf(0, 0, -1), {5, 0, 0}));
    EXPECT_TRUE(Draw(*rep).empty()) << "seen from behind";
    for (const float aside : {-5.f, 5.f}) { // on the walls of a corridor that one looks along
        rep->SetMatrix(Zel4x4Matrix({0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {aside, 0, 0}));
        EXPECT_EQ(Draw(*rep).size(), aside < 0 ? 1u : 0u) << aside;
    }
    m_bag->UpdateBoundingElement(Zel2DBoundingBox(0, 20, 0, 20));
    EXPECT_GE(rep->GetBoundingElement().radius, 20) << "grows with the drawing";
    rep->Destroy();
}

TEST(DrawingBags, HaveNoLargerBoxThanTheirPartsWhenTheyTurn)
{
    auto* const bag = new Zel2DBagRep;
    for (const float at : {-50.f, 50.f}) {
        const float line[] = {at, at, at + 1, at + 1};
        bag->AddChild(*new Zel2DLineRep(line, 2, 1, 1, ZelTessPlain));
    }
    const float half = std::sqrt(0.5f);
    Zel3x3Matrix turn;
    turn.SetComponents(ZelMathVector2Df(half, half), ZelMathVector2Df(-half, half), ZelMathPoint2Df(0, 0));
    bag->SetMatrix(turn);
    const Zel2DBoundingBox& box = bag->GetBoundingElement();
    EXPECT_LT(box.xmax - box.xmin, 2) << "the diagonal stands upright";
    EXPECT_GT(box.ymax - box.ymin, 140);
    bag->Destroy();
}

TEST_F(PlacedDrawings, FaceTheViewer)
{
    const ZelMathDirectionf x(0, 0, 1), y(0, 1, 0); // seen edge-on as they stand
    constexpr int facing = 1;
    auto* const rep = new Zel2DTo3DRep(m_bag, ZelMathPointf(5, 0, 0), x, y, facing);
    const Zel3DBoundingSphere bounds = rep->GetBoundingElement();
    for (const ZelMathPointf& corner : {ZelMathPointf(7, 2, 0), ZelMathPointf(5, 2, 2), ZelMathPointf(3, -2, 0)})
        EXPECT_LE(ZelMathVectorf(bounds.center, corner).Norm(), bounds.radius) << "wherever it turns to";
    // Assemblies that are mirrored or turned make no difference.
    auto* const assembly = new Zel3DBagRep;
    assembly->AddChild(*rep);
    const Zel4x4Matrix matrices[] = {Zel4x4Matrix({1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, 0}),
                                     Zel4x4Matrix(ZelMathVectorf(1, 0.5f, 0), ZelMathPointf())};
    const auto expectReadable = [&](ZelSupport& support, Zel3DViewpoint& viewpoint) {
        for (const Zel4x4Matrix& placed : matrices) {
            assembly->SetMatrix(placed);
            const auto axes = Draw(*assembly, support, viewpoint);
            ASSERT_EQ(axes.size(), 1u);
            EXPECT_GT(ZelMathDirectionf(placed * axes[0]) * ZelMathVectorf(0, -1, 0), 0.98f) << &placed - matrices;
        }
    };
    for (const int spherical : {0, 1}) {
        rep->SetSpherical(spherical);
        expectReadable(m_support, *m_viewpoint);
        const auto axes = Draw(*rep);
        ASSERT_EQ(axes.size(), 1u);
        EXPECT_NEAR(axes[0].y, -1, 1e-5) << "to the right, since the viewer's up is x";
        EXPECT_NEAR(rep->GetMatrix()->m[0][2], 1, 1e-5) << "a walk changes no rep";
        EXPECT_FALSE(rep->IsInvalid());
    }

    // In a window of a wall, whose eye looks aside, it faces the eye of the whole.
    const auto wall = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(100, 100)),
               part = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(100, 100));
    wall->AddSlaveWindow(part.Get());
    wall->AddViewpoint(m_viewpoint, 1);
    const auto aside = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(*m_viewpoint));
    aside->Set({0, 0, 50}, {0.3f, 0.3f, -0.9f}, {1, 0, 0});
    part->AddViewpoint(aside.Get(), 1);
    const auto axes = Draw(*rep, *part, *aside);
    ASSERT_EQ(axes.size(), 1u);
    EXPECT_NEAR(axes[0].y, -1, 1e-5);
    expectReadable(*part, *aside);
    part->RemoveViewpoint(aside.Get());
    wall->RemoveViewpoint(m_viewpoint);
    wall->RemoveSlaveWindow(part.Get());

    ZelMathPointf eye(0, 0, 50);
    Zel4x4Matrix matrix;
    EXPECT_EQ(rep->ComputeSphericalMatrix(&matrix, m_viewpoint, eye), 0);
    EXPECT_EQ(rep->ComputeSphericalMatrix(&matrix, m_viewpoint, {0, 0, 49.999f}), 1) << "the unit may be a metre";

    rep->SetPlane(ZelMathPointf(500, 0, 0), facing);
    EXPECT_EQ(rep->GetBoundingElement().center, ZelMathPointf(500, 0, 0));
    assembly->Destroy();
}

// Bags in drawings have matrices of the plane. A render that only knows those of space has to get back what it gave.
TEST_F(PlacedDrawings, AreFramedWithAPathIntoThem)
{
    const Zel3x3Matrix aside(ZelMathVector2Df(3, 0));
    auto* const inner = new Zel2DBagRep;
    const float line[] = {0, 0, 2, 0};
    auto* const leaf = new Zel2DLineRep(line, 2, 1, 1, ZelTessPlain);
    inner->AddChild(*leaf);
    inner->SetMatrix(aside);
    m_bag->AddChild(*inner);
    m_bag->SetMatrix(aside);
    auto* const rep = new Zel2DTo3DRep(m_bag, ZelMathPointf(5, 0, 0), ZelMathDirectionf(1, 0, 0),
                                       ZelMathDirectionf(0, 1, 0), Zel2DTo3DRep::FixedFront);
    const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
    for (ZelRep* each : std::initializer_list<ZelRep*>{rep, m_bag, inner, leaf}) path->AddRep(each, 0);
    auto* const again = new ZelVizBasePathElementRep(path.Get(), 0);
    m_viewpoint->AddRep(again);

    const Zel3DBoundingSphere sphere = ComputeShownSphere(*m_viewpoint, m_support);
    EXPECT_NEAR(sphere.center.x, 12, 1e-4);
    EXPECT_NEAR(sphere.radius, again->GetBoundingElement().radius, 1e-4);

    m_viewpoint->RemoveRep(again);
    again->Destroy();
    rep->Destroy();
}

TEST_F(PlacedDrawings, AreFramedWithoutWhatTheirScissorsCutAway)
{
    const float outline[] = {0, 0, 4, 0, 4, 4, 0, 4}, far[] = {0, 0, 500, 500};
    auto* const detail = new Zel2DScissorBagRep(4, outline, 1);
    detail->ActivateScissor(1);
    detail->AddChild(*new Zel2DLineRep(far, 2, 1, 1, ZelTessPlain));
    m_bag->AddChild(*detail);
    auto* const rep = new Zel2DTo3DRep(m_bag, {5, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    m_viewpoint->AddRep(rep);
    const Zel3DBoundingSphere sphere = ComputeShownSphere(*m_viewpoint, m_support);
    EXPECT_NEAR(sphere.center.x, 7, 1e-4);
    EXPECT_NEAR(sphere.center.y, 2, 1e-4);
    EXPECT_LE(sphere.radius, 4);
    m_viewpoint->RemoveRep(rep);
    rep->Destroy();
}

TEST_F(PlacedDrawings, ShowTheirAreasThroughPaths)
{
    const float corners[] = {0, 0, 2, 0, 2, 2};
    const int count = 3;
    for (const int mode : {0, 1, 2}) { // the outline, the area, or both
        auto* const bag = new Zel2DBagRep;
        auto* const area = new Zel2DPerforatedPolygonRep(1, &count, corners, mode);
        bag->AddChild(*area);
        auto* const rep = new Zel2DTo3DRep(bag, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
        const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
        for (ZelRep* each : std::initializer_list<ZelRep*>{rep, bag, area}) path->AddRep(each, 0);
        auto* const again = new ZelVizBasePathElementRep(path.Get(), 0);
        m_viewpoint->AddRep(again);
        const std::unique_ptr<ZelCullingRender> culling(m_support.CreateCullingRender());
        m_support.DrawWithRender(*culling, m_support.GetViewpoints());
        PlaneDriver driver(m_support);
        m_support.DrawWithRender(driver, m_support.GetViewpoints());
        m_viewpoint->ResetFilledDisplayLists();
        EXPECT_EQ(driver.polygons, 1) << mode;
        m_viewpoint->RemoveRep(again);
        again->Destroy();
        rep->Destroy();
    }
    m_bag->Destroy();
}

TEST_F(PlacedDrawings, HaveArrowheadsThatKeepTheirSizeOnTheScreen)
{
    const float tip[] = {0, 0}, up[] = {0, 1}, spread = std::atan(0.5f); // as wide as it is long
    m_bag->AddChild(*new Zel2DArrowSymbolRep(tip, up, 3, spread, FILLED_ARROW, 0));
    m_bag->AddChild(*new Zel2DSymbolRep({0, 0}, 3, FILLED_SQUARE, 0));
    auto* const rep = new Zel2DTo3DRep(m_bag, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    m_viewpoint->AddRep(rep);
    std::vector<float> widths;
    for (const float distance : {5.f, 500.f}) {
        m_viewpoint->Set({0, 0, distance}, {0, 0, -1}, {1, 0, 0});
        const std::unique_ptr<ZelCullingRender> culling(m_support.CreateCullingRender());
        m_support.DrawWithRender(*culling, m_support.GetViewpoints());
        PlaneDriver driver(m_support);
        m_support.DrawWithRender(driver, m_support.GetViewpoints());
        m_viewpoint->ResetFilledDisplayLists();
        ASSERT_EQ(driver.widths.size(), 2u);
        EXPECT_NEAR(driver.widths[0], driver.widths[1], 1e-4 * distance) << "as other symbols do";
        widths.push_back(driver.widths[0]);
    }
    EXPECT_NEAR(widths[1], 100 * widths[0], 1e-3 * widths[1]);
    m_viewpoint->RemoveRep(rep);
    rep->Destroy();
}
}
