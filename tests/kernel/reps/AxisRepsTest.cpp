#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/primitives/Zel3DFixedPlanGP.h"
#include "kernel/reps/RepBeforeFrame.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/reps/Zel3DAxisSystemRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelViz3DFixedPlan.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace zel;

namespace {
const ZelMathDirectionf x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);

std::string Describe(ZelGraphicPrimitive* arrow)
{
    ZelMathPointf point;
    ZelMathDirectionf direction, second;
    int total = 0, head = 0, offset = 0;
    char* text = nullptr;
    static_cast<Zel3DFixedArrowGP*>(arrow)->Get(point, direction, second, total, head, offset, text);
    std::string description = (text ? text : "") + std::to_string(total) + "/" + std::to_string(head);
    std::free(text);
    return description;
}

std::string Draw(ZelRep& rep, unsigned int viewMode)
{
    const ZelSupport support(100, 100, reinterpret_cast<void*>(-1)); // no display
    RecordingRender render(support, RecordingRender::Lists, viewMode);
    rep.Draw(render, 0);
    return render.Take();
}

TEST(AxisReps, ATriadHasTheSizesThatMakeSense)
{
    Zel4x4Matrix frame;
    const struct {
        Zel3DAxisRep rep;
        const char* arrows;
        float pixelSize;
    } cases[] = {
        {{frame, -3, 2}, "x10/2 y10/2 z10/2 ", 10},
        {{frame, 0, 2}, "x0/2 y0/2 z0/2 ", 0},
        {{frame, 8, "a", 0, "b", 12, nullptr}, "a10/2 b10/2 10/2 ", 10},
        {{frame, 8, "a", 9, "b", 12, "c"}, "a8/1 b9/1 c12/2 ", 12},
    };
    for (const auto& test : cases) {
        auto& rep = const_cast<Zel3DAxisRep&>(test.rep);
        Zel3DFixedArrowGP* arrows[3];
        Zel3DAnnotationTextGP* texts[3];
        rep.Get(arrows, texts);
        std::string description;
        for (Zel3DFixedArrowGP* arrow : arrows) description += Describe(arrow) + " ";
        EXPECT_EQ(description, test.arrows);
        EXPECT_EQ(rep.GetBoundingElement().pixelSize, test.pixelSize);
    }
    EXPECT_EQ(Zel3DAxisRep().GetMatrix(), nullptr);
}

TEST(AxisReps, AViewWithoutAxesShowsOnlyTheTriadThatKnowsNoFilter)
{
    Zel4x4Matrix frame;
    Zel3DAxisRep triad(frame, 6, 0);
    Zel3DAxisRepWithOutFilter always(frame, 6, 0);
    Zel3DAxisSystemRep system(ZelMathPointf(), x, y, z);
    const char* const arrows = "Zel3DFixedArrowGP Zel3DFixedArrowGP Zel3DFixedArrowGP";
    EXPECT_EQ(Draw(triad, ZelViewDefault), arrows);
    EXPECT_EQ(Draw(triad, ZelViewDefault | ZelViewContextFilter2), "");
    EXPECT_EQ(Draw(always, ZelViewDefault | ZelViewContextFilter2), arrows);
    EXPECT_STREQ(always.IsA(), "Zel3DAxisRep");
    EXPECT_EQ(Draw(system, ZelViewDefault | ZelViewContextFilter2), "");
    const std::string symbols =
        std::string("Zel3DMarkerGP ") + arrows + " Zel3DFixedPlanGP Zel3DFixedPlanGP Zel3DFixedPlanGP";
    EXPECT_EQ(Draw(system, ZelViewDefault), symbols);
    EXPECT_EQ(Draw(system, ZelViewHiddenLineRemoval), symbols); // and no instance of hidden lines
    EXPECT_EQ(Draw(system, ZelViewOutlines), symbols + " " + symbols);
}

TEST(AxisReps, AnAxisSystemFollowsTheSetting)
{
    const int length = ZelGetAxisSystemLength();
    ZelSetAxisSystemLength(10);
    Zel3DAxisSystemRep system(ZelMathPointf(1, 2, 3), x, y, z), plane(ZelMathPointf(), x, y);
    EXPECT_EQ(system.GetGPSize(), 7);
    EXPECT_EQ(system.GetXAxis(), system.GetGP(1));
    EXPECT_EQ(system.GetXZPlane(), system.GetGP(6));
    EXPECT_EQ(system.GetPlane(), nullptr);
    EXPECT_EQ(system.GetBoundingElement().pixelSize, 15);
    EXPECT_EQ(plane.GetPlane(), plane.GetGP(0));
    EXPECT_EQ(plane.GetOrigin(), nullptr);
    EXPECT_EQ(plane.GetBoundingElement().pixelSize, 11);

    Zel3DAxisSystemRep empty;
    ZelSetAxisSystemLength(20);
    RepBeforeFrame::UpdateAll();
    EXPECT_TRUE(empty.GetBoundingElement().IsUnbounded()) << "its owner may put anything in";
    EXPECT_EQ(Describe(system.GetZAxis()), "z20/0");
    EXPECT_EQ(system.GetBoundingElement().pixelSize, 25);
    EXPECT_EQ(system.GetBoundingElement().center.y, 2);
    for (ZelGraphicPrimitive* symbol : {system.GetXYPlane(), plane.GetPlane()}) { // as if they were made now
        int allocated = 0;
        ZelVizPrimitive* const copy = symbol->GetVizPrimitive(allocated);
        EXPECT_EQ(static_cast<ZelViz3DFixedPlan*>(copy)->Get().size, symbol == plane.GetPlane() ? 25 : 20);
        copy->Destroy();
    }
    ZelSetAxisSystemLength(length);
}
}
