#include "kernel/render/Zel3DBoundingBoxRender.h"

#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/primitives/Zel3DArrowGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelBoundingBoxes.h"
#include "kernel/render/ZelUpdateActiveLightSourceRender.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/mathematics/ZelMathTransformation.h"
#include "tests/support/CurvedSolids.h"

#include <algorithm>
#include <functional>
#include <random>
#include <utility>

#include <gtest/gtest.h>

namespace {
class Part : public Zel3DRep {
public:
    explicit Part(std::function<void(ZelRender&)> draw) : m_draw(std::move(draw))
    {
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 1, 0);
    }
    void DrawShading(ZelRender& render, int) override
    {
        if (render.IsDrawable(GetGraphicAttributes(), m_bounds, *this, nullptr)) m_draw(render);
    }

private:
    std::function<void(ZelRender&)> m_draw;
};

TEST(BoundingBoxRender, MeasuresWhatIsDrawnInTheFrameAskedFor)
{
    const float points[] = {0, 0, 0, 1, 0, 0, 1, 2, 0, 99, 99, 99}, up[] = {0, 0, 1};
    const int triangle[] = {0, 3, 6};
    auto* const face = new Zel3DFaceGP(points, 12, up, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, 7, nullptr);
    auto* const line = new Zel3DLineGP(points, 4, 1, 1);
    Part faces([&](ZelRender& render) { face->Draw(render); });
    Part lines([&](ZelRender& render) { line->Draw(render); });
    Zel3DBagRep moved, root;
    moved.SetMatrix(Zel4x4Matrix(ZelMathVectorf(10, 0, 0)));
    moved.AddChild(faces);
    root.AddChild(faces);
    root.AddChild(moved);

    const ZelSupport support(100, 100, nullptr);
    ZelMathPointf min, max;
    const auto measure = [&](const ZelMathTransformation& frame, bool withLines) {
        Zel3DBoundingBoxRender render(support, frame);
        if (!withLines) render.DisableLineicElements();
        root.Draw(render, 1);
        return render.GetBoundingBox(min, max);
    };
    const auto expect = [&](float x0, float y0, float z0, float x1, float y1, float z1) {
        EXPECT_EQ(min, ZelMathPointf(x0, y0, z0));
        EXPECT_EQ(max, ZelMathPointf(x1, y1, z1));
    };
    EXPECT_EQ(measure({}, true), S_OK);
    expect(0, 0, 0, 11, 2, 0); // without the vertex that no triangle has
    EXPECT_EQ(measure(ZelMathTransformation(ZelMathVector(0, 5, 0)), true), S_OK);
    expect(0, -5, 0, 11, -3, 0);

    root.AddChild(lines);
    EXPECT_EQ(measure({}, true), S_OK);
    expect(0, 0, 0, 99, 99, 99);
    EXPECT_EQ(measure({}, false), S_OK);
    expect(0, 0, 0, 11, 2, 0);
    root.RemoveChild(faces);
    root.RemoveChild(moved);
    EXPECT_EQ(measure({}, false), E_FAIL);
    expect(0, 0, 0, 0, 0, 0);

    root.RemoveChild(lines);
    const float axis[] = {0, 0, -600000, 0, 0, 600000}; // endless
    auto* const endless = new Zel3DLineGP(axis, 2, 1, 1);
    Part construction([&](ZelRender& render) { endless->Draw(render); });
    root.AddChild(construction);
    EXPECT_EQ(measure({}, true), E_FAIL);
    root.RemoveChild(construction);
    ZelGraphicPrimitive::Destroy(endless);

    ZelSupport own(100, 100, nullptr);
    EXPECT_EQ(ComputeBoundingBoxFromRep(own, faces, min, max), S_OK);
    expect(0, 0, 0, 1, 2, 0);
    EXPECT_EQ(ComputeBoundingBoxFromRep(own, root, min, max), E_FAIL); // it draws nothing now
    moved.RemoveChild(faces);
    ZelGraphicPrimitive::Destroy(face);
    ZelGraphicPrimitive::Destroy(line);
}

// Wherever an arc lies, the box ends where the curve does.
TEST(BoundingBoxRender, MeasuresSolidsAlsoWhereOnlyTheirLinesAreShown)
{
    const ZelOwned<Zel3DRep> reps[] = {ZelOwned<Zel3DRep>(new Zel3DCylinderRep({0, 0, 0}, {0, 0, 5}, 2, nullptr)),
                                       ZelOwned<Zel3DRep>(MakeCoarseSphere(2, 16))};
    for (const int mode :
         {ZelViewFaces, ZelViewEdges, ZelViewOutlines, ZelViewHiddenLineRemoval, ZelViewHiddenLineCulling}) {
        ZelSupport support(100, 100, nullptr);
        support.SetViewMode(0xFFFF, 0);
        support.SetViewMode(mode, 1);
        for (const auto& rep : reps) {
            ZelMathPointf min, max;
            EXPECT_EQ(ComputeBoundingBoxFromRep(support, *rep, min, max), S_OK) << rep->IsA() << ' ' << mode;
            EXPECT_FLOAT_EQ(min.x, -2) << rep->IsA() << ' ' << mode;
        }
    }
}

TEST(BoundingBoxRender, EndsAtTheOutermostPointsOfArcs)
{
    std::mt19937 random(5);
    const auto number = [&](float from, float to) { return from + (to - from) * float(random()) / 4294967296.0f; };
    const auto direction = [&] { return ZelMathDirectionf(number(-1, 1), number(-1, 1), number(0.1f, 1)); };
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    for (int round = 0; round < 200; ++round) {
        const ZelMathDirectionf normal = direction(), axis(normal ^ direction());
        const float start = number(-4, 4), end = round % 3 == 0 ? start + 6.2831855f : start + number(0.1f, 6);
        auto* const rep = new Zel3DArcEllipseRep({1, 2, 3}, normal, number(1, 50), number(1, 50), axis, start, end, 0);
        auto* const bag = new Zel3DBagRep;
        bag->SetMatrix(Zel4x4Matrix(ZelMathVectorf(3, -4, 5), ZelMathVectorf(direction()), ZelMathPointf()));
        bag->AddChild(*rep);

        ZelMathPointf min, max;
        EXPECT_EQ(ComputeBoundingBoxFromRep(support, *bag, min, max), S_OK);
        const auto& arc = static_cast<const Zel3DArcEllipseGP&>(*rep->GetPrimitive());
        ZelMathPointf low(1e9f, 1e9f, 1e9f), high(-1e9f, -1e9f, -1e9f);
        for (int i = 0; i <= 2000; ++i) {
            const double angle = arc.GetStartAngle() + (arc.GetEndAngle() - arc.GetStartAngle()) * i / 2000;
            const ZelMathPointf point = *bag->GetMatrix() * arc.GetPoint(angle);
            for (int k = 0; k < 3; ++k) {
                low.Data()[k] = std::min(low.Data()[k], point.Data()[k]);
                high.Data()[k] = std::max(high.Data()[k], point.Data()[k]);
            }
        }
        for (int k = 0; k < 3; ++k) {
            EXPECT_NEAR(min.Data()[k], low.Data()[k], 1e-3f) << round;
            EXPECT_NEAR(max.Data()[k], high.Data()[k], 1e-3f) << round;
        }
        bag->Destroy();
    }
}

TEST(BoundingBoxRender, TakesArrowsAndIndexedLinesWithTheirSizeInTheModelOnly)
{
    const float vertices[] = {0, 0, 0, 1, 2, 3, 99, 99, 99};
    const unsigned int indices[] = {0, 1};
    auto* const arc = new Zel3DArcCircleGP({0, 0, 0}, {0, 0, 1}, 500, {1, 0, 0}, 0, 7, 0);
    arc->FixArcGP(1); // in millimetres of the screen
    const struct {
        ZelGraphicPrimitive* gp;
        HRESULT result;
        ZelMathPointf min, max;
    } cases[] = {{new Zel3DArrowGP({1, 1, 1}, {0, 0, 1}, 20, 5, 2), S_OK, {0, 0, 3}, {2, 2, 23}},
                 {new Zel3DIndexedLineGP(vertices, 3, 2, indices, 1, ZelLineOpen, 1), S_OK, {0, 0, 0}, {1, 2, 3}},
                 {new Zel3DFixedArrowGP({1, 1, 1}, {0, 0, 1}, 20, 5, 2), E_FAIL, {}, {}},
                 {arc, E_FAIL, {}, {}}};
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    for (const auto& c : cases) {
        auto* const rep = new Zel3DCustomRep(c.gp, {});
        ZelMathPointf min, max;
        EXPECT_EQ(ComputeBoundingBoxFromRep(support, *rep, min, max), c.result) << c.gp->IsA();
        EXPECT_EQ(min, c.min) << c.gp->IsA();
        EXPECT_EQ(max, c.max) << c.gp->IsA();
        Zel3DBoundingBoxRender render(support, ZelMathTransformation());
        render.DisableLineicElements();
        rep->Draw(render, 1);
        EXPECT_EQ(render.GetBoundingBox(min, max), E_FAIL) << c.gp->IsA();
        rep->Destroy();
    }
}

// A turned box of 4 x 2 x 1 in a moved bag.
TEST(OrientedBoundingBox, FollowsTheThinnestDirection)
{
    float corners[24];
    for (int i = 0; i < 8; ++i) {
        const float x = i & 1 ? 2 : -2, y = i & 2 ? 1 : -1, z = i & 4 ? 0.5f : -0.5f;
        corners[3 * i] = 0.6f * x - 0.8f * y;
        corners[3 * i + 1] = 0.8f * x + 0.6f * y;
        corners[3 * i + 2] = z;
    }
    const float normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 3, 9, 6, 12, 15, 18, 15, 21, 18}; // uneven: some corners are used twice
    auto* const face = new Zel3DFaceGP(corners, 24, normal, 3, triangles, 4, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, 7, nullptr);
    Part part([&](ZelRender& render) { face->Draw(render); });
    Zel3DBagRep bag;
    bag.SetMatrix(Zel4x4Matrix(ZelMathVectorf(10, 0, 0)));
    bag.AddChild(part);

    ZelMathPointf min, max;
    Zel4x4Matrix frame;
    ASSERT_EQ(ZelVizGetOrientedBoundingBox(&bag, min, max, frame), S_OK);
    const ZelMathVectorf size = max - min;
    EXPECT_NEAR(size.x, 1, 1e-4f);
    EXPECT_NEAR(size.y, 2, 1e-4f);
    EXPECT_NEAR(size.z, 4, 1e-4f);
    const ZelMathPointf middle = frame * ZelMathPointf((min.x + max.x) / 2, (min.y + max.y) / 2, (min.z + max.z) / 2);
    EXPECT_NEAR(middle.x, 10, 1e-4f);
    EXPECT_NEAR(middle.y, 0, 1e-4f);

    constexpr float small = 1e-5f;
    bag.SetMatrix(Zel4x4Matrix({small, 0, 0}, {0, small, 0}, {0, 0, small}, {0, 0, 0}));
    ASSERT_EQ(ZelVizGetOrientedBoundingBox(&bag, min, max, frame), S_OK);
    EXPECT_NEAR(max.z - min.z, 4 * small, 1e-4f * small);

    EXPECT_EQ(ZelVizGetOrientedBoundingBox(nullptr, min, max, frame), S_FALSE);
    Zel3DBagRep empty;
    EXPECT_EQ(ZelVizGetOrientedBoundingBox(&empty, min, max, frame), E_FAIL);
    bag.RemoveChild(part);
    ZelGraphicPrimitive::Destroy(face);
}

TEST(ActiveLights, AreTheFirstOnesOfTheScene)
{
    Zel3DBagRep scene, inner;
    Zel3DLightSourceRep lights[4];
    scene.AddChild(lights[0]);
    scene.AddChild(inner);
    inner.AddChild(lights[1]);
    inner.AddChild(lights[2]);
    scene.AddChild(lights[3]);
    const int before = std::exchange(ZelSupport::_MaxNbLight, 2);
    ZelSupport support(100, 100, nullptr);
    ZelUpdateActiveLightSourceRender render(support);
    scene.Draw(render, 1);
    ZelSupport::_MaxNbLight = before;
    EXPECT_EQ(support.GetActiveLightCount(), 4);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(lights[i].IsActive(), i < 2) << i;
    for (int i : {1, 2}) inner.RemoveChild(lights[i]);
    for (int i : {0, 3}) scene.RemoveChild(lights[i]);
    scene.RemoveChild(inner);
}
}
