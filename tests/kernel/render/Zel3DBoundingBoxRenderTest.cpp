#include "kernel/render/Zel3DBoundingBoxRender.h"

#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/mathematics/ZelMathTransformation.h"

#include <functional>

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
        if (render.IsDrawable(m_attributes, m_bounds, *this, nullptr)) m_draw(render);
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
    moved.RemoveChild(faces);
    ZelGraphicPrimitive::Destroy(face);
    ZelGraphicPrimitive::Destroy(line);
}
}
