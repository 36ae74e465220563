// Culling of what stands behind others, by the depths of the largest faces.
#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelDriverGateway.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

namespace {
constexpr float normal[] = {0, 0, 1};
constexpr int triangles[] = {0, 3, 6, 0, 6, 9};

// A square that faces the eye; counts how often it is recorded.
class Square : public Zel3DRep {
public:
    Square(float x, float z, float half)
        : m_corners{x - half, -half, z, x + half, -half, z, x + half, half, z, x - half, half, z},
          m_face(m_corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 1)
    {
        m_attributes.SetGeometryKind(ZelKindSkin);
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(x, 0, z), half * 1.5f, 0);
    }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (!OkToDraw(render, inside)) return;
        ++recorded;
        m_face.Draw(render);
    }
    int recorded = 0;

private:
    float m_corners[12];
    Zel3DPlanarFaceGP m_face;
};

TEST(Occlusion, LeavesOutWhatAWallHides)
{
    Desktop desktop;
    auto window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(300, 300));
    auto* viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 100), ZelMathDirectionf(0, 0, -1),
                                         ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 100);
    viewpoint->SetAngle(30);
    viewpoint->SetMainViewpoint(1);
    window->AddViewpoint(viewpoint, 1);
    auto *wall = new Square(0, 50, 12), *hidden = new Square(0, 0, 3), *beside = new Square(45, 0, 3),
         *before = new Square(0, 80, 1);
    for (Square* square : {wall, hidden, beside, before}) viewpoint->AddRep(square);
    window->Create(desktop.area);

    const auto draw = [&] {
        for (Square* square : {wall, hidden, beside, before}) square->recorded = 0;
        ZelVisualizationScheduler::GetInstance()->DrawRequest(window.Get());
        desktop.RunFor(100);
    };
    draw();
    EXPECT_EQ(hidden->recorded, 1);
    window->SetOcclusionMode(1);
    draw();
    EXPECT_EQ(wall->recorded, 2); // as an occluder and as a part of the scene
    EXPECT_EQ(hidden->recorded, 0);
    EXPECT_EQ(beside->recorded, 1);
    EXPECT_GE(before->recorded, 1);
    viewpoint->SetOrigin(ZelMathPointf(60, 0, 100)); // now it looks out beside the wall
    draw();
    EXPECT_EQ(hidden->recorded, 1);

    window = {};
    for (Square* square : {wall, hidden, beside, before}) square->Destroy();
}
}
