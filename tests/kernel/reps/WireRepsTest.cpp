#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/Zel3DPolylineGP.h"
#include "kernel/reps/Zel3DCurveRep.h"
#include "kernel/reps/ZelMonoWireRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

namespace {
const float points[] = {0, 0, 0, 1, 0, 0};
Zel3DPolylineGP* Line() { return new Zel3DPolylineGP(points, 2, 1); }
Zel3DMarkerGP* Point() { return new Zel3DMarkerGP(points, 1, CROSS, 1); }
ZelGraphicAttributeSet* Colored(unsigned int color)
{
    auto* set = new ZelGraphicAttributeSet;
    set->SetColor(color);
    return set;
}

class WireReps : public testing::Test {
protected:
    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
};

// Two points and two curves.
class MonoWire : public WireReps {
protected:
    MonoWire()
    {
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(rep.AddGeomElt(ZelGeomPoints, Point(), Colored(1)), S_OK);
            EXPECT_EQ(rep.AddGeomElt(ZelGeomCurves, Line(), Colored(unsigned(10 + i))), S_OK);
        }
        rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 1, 0));
    }
    RecordingRender MakeRender(unsigned int viewMode)
    {
        RecordingRender render(support, RecordingRender::Lists | RecordingRender::Attributes, viewMode);
        for (int i = 0; i < 2; ++i) {
            render.Name(rep.GeomElt(ZelGeomPoints, i), "p" + std::to_string(i));
            render.Name(rep.GeomElt(ZelGeomCurves, i), "c" + std::to_string(i));
        }
        return render;
    }
    ZelMonoWireRep rep;
};

TEST_F(MonoWire, KeepsOneAttributeSetForPointsAndOneForEachCurve)
{
    EXPECT_EQ(rep.GeomEltAttribut(ZelGeomPoints), nullptr);
    ZelGraphicAttributeSet set;
    EXPECT_EQ(rep.GetGeomEltAttribut(ZelGeomPoints, 0, set), E_FAIL);
    set.SetColor(7);
    EXPECT_EQ(rep.SetGeomEltAttribut(ZelGeomPoints, 1, set), S_OK);
    EXPECT_EQ(rep.GeomEltAttribut(ZelGeomPoints)->GetColor(), 7);
    EXPECT_EQ(rep.SetGeomEltAttribut(ZelGeomCurves, set), E_FAIL);
    EXPECT_EQ(rep.GetGeomEltAttribut(ZelGeomCurves, 1, set), S_OK);
    EXPECT_EQ(set.GetColor(), 11);
    EXPECT_EQ(rep.GetGeomEltAttribut(ZelGeomCurves, -1, set), E_FAIL);

    EXPECT_EQ(rep.AddGeomElt(ZelGeomMarkers, Point(), Colored(1)), E_FAIL); // nothing of it is left behind
    EXPECT_EQ(rep.AddGeomElt(ZelGeomCurves, Line(), nullptr), E_FAIL);
    EXPECT_EQ(rep.AddGeomElt(ZelGeomCurves, nullptr, Colored(1)), E_FAIL);
    EXPECT_EQ(rep.ReplaceGeomElt(ZelGeomCurves, Line(), 0), S_OK);
    EXPECT_EQ(rep.GeomNumberOfElt(ZelGeomCurves), 2);
    int lines = 1;
    EXPECT_EQ(rep.GeomIso(0, &lines), nullptr);
    EXPECT_EQ(rep.AddGeomFace(nullptr, nullptr), E_FAIL);
}

TEST_F(MonoWire, DrawsPointsThenCurves)
{
    const struct {
        unsigned int viewMode;
        const char* drawn;
    } cases[] = {{ZelViewDefault, "[253 1 0 0]p1 p0 [11 1 0 0]c1 [10 1 0 0]c0"},
                 {ZelViewDefault | ZelViewNoPoints, "[11 1 0 0]c1 [10 1 0 0]c0"},
                 {ZelViewFaces, "[11 1 0 0]c1 [10 1 0 0]c0"},
                 {ZelViewDefault | ZelViewContextFilter1, ""}};
    for (const auto& c : cases) {
        RecordingRender render = MakeRender(c.viewMode);
        rep.Draw(render, 0);
        EXPECT_EQ(render.Take(), c.drawn) << c.viewMode;
    }
}

TEST_F(MonoWire, APathMeansItsCurvesOrSingleElements)
{
    const struct {
        std::vector<int> elements;
        const char* drawn;
    } cases[] = {{{}, "list47 [11 1 0 0]c1 [10 1 0 0]c0 list47"},
                 {{2, 0}, "list47 list42 [239 1 0 0]p0 list47 [10 1 0 0]c0"},
                 {{-1, 4}, "list47 list47"}};
    for (const auto& c : cases) {
        RecordingRender render = MakeRender(ZelViewDefault);
        ZelRepPath path;
        list<int> numbers;
        for (const int& element : c.elements) numbers.Append(const_cast<int*>(&element));
        path.SetSubElementList(numbers);
        rep.DrawPath(render, 0, path);
        EXPECT_EQ(render.Take(), c.drawn);
    }
}

TEST_F(WireReps, ACurveShowsTheLevelThatTheRenderChooses)
{
    Zel3DCurveRep rep;
    Zel3DPolylineGP *fine = Line(), *coarse = Line(), *found;
    float sag;
    rep.AddWireframeLOD(5, Line(), 0.1f);
    rep.AddWireframeLOD(0, nullptr, 9);
    rep.AddWireframeLOD(0, fine, 0.2f);
    rep.AddWireframeLOD(-1, coarse, 0.3f);
    ASSERT_EQ(rep.GetNbWireframeLODs(), 2);
    rep.GetWireframeLOD(0, found, sag);
    EXPECT_EQ(found, fine);
    EXPECT_EQ(sag, 0.2f);
    rep.GetWireframeLOD(2, found, sag);
    EXPECT_EQ(found, nullptr);

    rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 1, 0));
    for (const int level : {0, 1, 2}) {
        RecordingRender render(support, RecordingRender::Primitives, 0);
        render.Name(fine, "fine");
        render.Name(coarse, "coarse");
        render.GetAnswers().levelOfDetail = level;
        rep.Draw(render, 0);
        EXPECT_EQ(render.Take(), level == 0 ? "fine" : level == 1 ? "coarse" : "");
    }
}
}
