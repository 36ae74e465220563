// A probe beside faces whose answers are known.
#include "kernel/picking/ZelCollisionRender.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelSupport.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// A square in the plane z = 0 of its bag, with corners at plus and minus its half size.
class Floor : public Zel3DRep {
public:
    explicit Floor(float half) : m_half(half) { SetBoundingElement(Zel3DBoundingSphere({}, half * 1.5f, 0)); }
    void DrawShading(ZelRender& render, int) override
    {
        const float h = m_half, vertices[] = {-h, -h, 0, h, -h, 0, h, h, 0, -h, h, 0}, normal[] = {0, 0, 1};
        const int fan[] = {0, 3, 6, 9}, size = 4, damaged[] = {0, 3, 300000000};
        Zel3DFaceGP face(vertices, 12, normal, 3, damaged, 1, nullptr, 0, nullptr, fan, 1, &size, nullptr, 0, 0x45,
                         nullptr);
        if (render.IsDrawable(GetGraphicAttributes(), GetBoundingElement(), *this, nullptr)) render.Draw3DFace(face);
    }

private:
    const float m_half;
};

TEST(CollisionRender, PushesTheProbeOutByTheAreaThatItCuts)
{
    const struct {
        const char* what;
        float half;          // of the floor
        ZelMathVectorf move; // of its bag
        ZelMathPointf probe;
        float range;
        int contacts;
        ZelMathVectorf push;
    } cases[] = {{"above", 100, {}, {0, 0, 1}, 3, 2, {0, 0, 2}},
                 {"below a moved floor", 100, {0, 0, 5}, {0, 0, 4}, 3, 2, {0, 0, -2}},
                 {"beside", 1, {}, {5, 0, 1}, 3, 0, {}},
                 {"over an edge, into one half only", 100, {100, 50, 0}, {-1, 0, 0.5f}, 2, 1, {0, 0, 1.5f}},
                 {"just out of reach", 100, {}, {0, 0, 3}, 3, 0, {}}};
    const auto support = ZelRef<ZelSupport>::Take(new ZelSupport(100, 100, nullptr));
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Floor floor(c.half);
        Zel3DBagRep inner, scene;
        inner.SetMatrix(Zel4x4Matrix(c.move));
        inner.AddChild(floor);
        scene.AddChild(inner);
        ZelCollisionRender render(*support);
        render.SetRangeGainDevice(c.range, 1);
        render.SetPositionDevice(Zel4x4Matrix(c.probe - ZelMathPointf()));
        scene.Draw(render, 0);
        ZelMathVectorf push(9, 9, 9);
        EXPECT_EQ(render.GetResultRendering(1, push), c.contacts);
        EXPECT_LT((push - c.push).Norm(), 1e-4) << push.x << ' ' << push.y << ' ' << push.z;
        inner.RemoveChild(floor);
        scene.RemoveChild(inner);
    }
}
}
