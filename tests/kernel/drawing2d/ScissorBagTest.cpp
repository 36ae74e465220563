// Outlines around what a bag of a drawing holds.
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <string>

#include <gtest/gtest.h>

namespace {
class Visitor : public ZelRepRender {
public:
    using ZelRepRender::ZelRepRender, ZelRepRender::IsDrawable, ZelRepRender::IsToSmall;
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel2DBoundingBox&, int) override { return 1; }
    int IsToSmall(const Zel2DBoundingBox&) override { return 0; }
    void DrawScissor(float* polygon, ZelGraphicAttributeSet&) override
    {
        seen += std::to_string(int(polygon[0])) + "," + std::to_string(int(polygon[2])) + "(";
    }
    void EndDrawScissor() override { seen += ")"; }
    void Draw2DLine(Zel2DLineGP&) override { seen += "line"; }
    std::string seen;
};

TEST(ScissorBag, CutsOnEveryRoadWhileItIsActive)
{
    const ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    const auto viewpoint = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint);
    const float points[] = {0, 7, 5, 0, 5, 5}, ends[] = {0, 0, 1, 1};
    Zel2DScissorBagRep bag(3, points, 0);
    Zel2DLineRep line(ends, 2, 1, 1, {});
    bag.AddChild(line);
    viewpoint->AddRep(&bag);
    ZelRepPath path(viewpoint.Get());
    path.AddRep(&bag, 0);
    path.AddRep(&line, 0);
    const auto expect = [&](const char* expected) {
        Visitor walk(support), along(support);
        walk.DrawViewpoint(viewpoint.Get());
        EXPECT_EQ(walk.seen, expected);
        along.DrawPath(path, *viewpoint, 0);
        EXPECT_EQ(along.seen, expected);
    };
    expect("line");
    bag.ActivateScissor(1);
    expect("-3,7(line)");
    bag.SetBorderVisible(1);
    expect("3,7(line)");

    Zel2DScissorBagRep copy(bag);
    bag.SetPolygon(0, points, 1);
    bag.SetBorderVisible(0);
    expect("line");
    EXPECT_EQ(copy.GetChildren()->Count(), 0);
    EXPECT_TRUE(copy.IsAScissorRep());
    EXPECT_EQ(copy.GetScissorPolygon()[0], 3);
    viewpoint->RemoveRep(&bag);
}
}
