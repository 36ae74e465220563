#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DCurvedPipeRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/support/RecordingRender.h"

#include <limits>

#include <gtest/gtest.h>

namespace {
TEST(TubeReps, HaveCoarserAndCoarserLevels)
{
    const struct {
        float radius, sag; // 0: by the radius alone
        std::vector<float> sags;
    } cases[] = {{1, 0, {0.01921f, 0.07612f, 0.2929f, 1}},
                 {2, 0, {0.03843f, 0.1522f, 0.5858f, 2}},
                 {1, 1, {0.1f, 0.38f, 1}},
                 {1, 0.99995f, {0.1f, 0.38f, 1}},
                 {1, 0.3f, {0.3f, 1}},
                 {1, 0.01f, {0.01f, 0.0398f, 0.156f, 0.575f, 1}},
                 {842.031067f, 0, {16.179f, 64.096f, 246.63f, 842.031067f}}, // rounding must add no flat one
                 {0, 0.01f, {}}};
    Zel3DCylinderRep rep;
    for (const auto& c : cases) {
        rep.Modify({0, 0, 0}, {0, 0, 5}, c.radius, c.sag == 0 ? nullptr : &c.sag);
        ASSERT_EQ(rep.GetLevelCount(), int(c.sags.size())) << c.radius << " " << c.sag;
        for (size_t i = 0; i < c.sags.size(); ++i) EXPECT_NEAR(rep.GetSags()[i], c.sags[i], 5e-4 * c.radius);
    }
}

class TubeDrawing : public testing::Test {
protected:
    std::string Draw(ZelRep& rep, unsigned int viewMode, int level = 0, unsigned int topics = RecordingRender::Lists)
    {
        RecordingRender render(support, topics, viewMode);
        render.Name(&rep, "rep");
        render.GetAnswers().levelOfDetail = level;
        rep.Draw(render, 0);
        EXPECT_EQ(render.GetViewModeWord(), viewMode);
        return render.Take();
    }
    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
    Zel3DCylinderRep cylinder{ZelMathPointf(0, 0, 0), ZelMathPointf(0, 0, 5), 1, nullptr};
};

TEST_F(TubeDrawing, ShowsWhatTheViewModeAsksFor)
{
    const std::string line = "Zel3DLineGP", body = "Zel3DCylinderGP", rings = line + " " + line;
    const struct {
        unsigned int viewMode;
        int level;
        std::string drawn;
    } cases[] = {
        {ZelViewFaces, 0, body},
        {ZelViewFaces, 3, line},
        {ZelViewFaces | ZelViewEdges, 0, rings + " " + body},
        {ZelViewFaces | ZelViewEdges, 3, line},
        {ZelViewEdges | ZelViewHiddenEdges, 0, rings + " list7 " + rings + " -list7"},
        {ZelViewHiddenLineRemoval, 0, "instance"},
        {ZelViewOutlines, 0, body + " instance"},
    };
    for (const auto& c : cases) EXPECT_EQ(Draw(cylinder, c.viewMode, c.level), c.drawn) << c.viewMode;

    const unsigned int look = RecordingRender::Attributes;
    EXPECT_EQ(Draw(cylinder, ZelViewFaces, 3, look), "[253 1 0 1]" + line);
    cylinder.Modify({1, 1, 1}, {1, 1, 1}, 1, nullptr);
    EXPECT_EQ(Draw(cylinder, ZelViewDefault), "");
    Zel3DCylinderRep empty;
    EXPECT_EQ(Draw(empty, ZelViewDefault), "");

    Zel3DCylinderRep endless({1, 1, 1}, {2, 2, 2}, std::numeric_limits<float>::infinity(), nullptr);
    ZelMathPointf base, top;
    endless.GetEnds(base, top);
    EXPECT_EQ(base, top);
}

TEST_F(TubeDrawing, APathShowsTheSilhouetteForTheEye)
{
    Zel3DViewpoint viewpoint(ZelMathPointf(9, 0, 2), ZelMathDirectionf(-1, 0, 0), ZelMathDirectionf(0, 0, 1), 0.1f, 100,
                             ZelPerspective, 1);
    RecordingRender render(support, RecordingRender::Lists, ZelViewDefault);
    ZelRepPath path;
    path.AddRep(&cylinder, 0);
    const std::string line = "Zel3DLineGP ";
    render.BeginDraw(viewpoint);
    cylinder.DrawPath(render, 0, path);
    EXPECT_EQ(render.Take(), "list6 " + line + line + line + "list6 list47");
    path.SetFurtive(1);
    cylinder.DrawPath(render, 0, path);
    EXPECT_EQ(render.Take(), "list44 " + line + line + line + "list44 list47");
    render.EndDraw(viewpoint);
}

TEST_F(TubeDrawing, APipeTakesItsLevelsFromOutside)
{
    const float points[] = {0, 0, 0, 0, 0, 5}, axis[] = {0, 0, 5};
    Zel3DCurvedPipeRep pipe(1, 0.3f);
    ASSERT_EQ(pipe.GetLevelCount(), 2);
    pipe.AddLOD(1, new Zel3DLineGP(points, 2, 1, 0));
    EXPECT_EQ(Draw(pipe, ZelViewDefault), ""); // one is missing
    pipe.AddLOD(2, new Zel3DLineGP(points, 2, 1, 0));
    pipe.AddLOD(-1, new Zel3DLineGP(points, 2, 1, 0));
    pipe.AddLOD(0, new Zel3DCurvedPipeGP);
    pipe.AddLOD(0, new Zel3DCylinderGP(points, axis, 1, 0.1f)); // no pipe: it has no rings for the ends
    EXPECT_EQ(Draw(pipe, ZelViewDefault), "Zel3DCylinderGP");
    pipe.ComputeSag(2);
    EXPECT_EQ(pipe.GetLevelCount(), 4);
    EXPECT_EQ(Draw(pipe, ZelViewDefault), "");
}
}
