#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/ZelRepServices.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

namespace {
const ZelMathVectorf z(0, 0, 1), x(1, 0, 0);

TEST(ArcReps, TheBoundsFollowTheArc)
{
    Zel3DArcEllipseRep arc(ZelMathPointf(1, 2, 3), z, 3, 5, x, 0, 3, 0), nothing;
    EXPECT_EQ(arc.GetBoundingElement().radius, 5);
    arc.Modify(ZelMathPointf(4, 0, 0), 7, 2, 0, 3);
    EXPECT_EQ(arc.GetBoundingElement().radius, 7);
    arc.Modify(ZelMathPointf(9, 0, 0), x, z);
    EXPECT_EQ(arc.GetBoundingElement().radius, 7);
    EXPECT_EQ(arc.GetBoundingElement().center.x, 9);
    arc.Modify(ZelMathPointf(9, 0, 0), z, ZelMathVectorf(0, 3, 0));
    EXPECT_EQ(arc.GetBoundingElement().radius, 21) << "axes are used as they are given";
    arc.Modify(ZelMathPointf(9, 0, 0), z, x);
    arc.FixArc(1);
    EXPECT_EQ(arc.GetBoundingElement().radius, 0) << "its size is one on the screen now";
    EXPECT_EQ(arc.GetBoundingElement().pixelSize, 7);

    nothing.Modify(ZelMathPointf(4, 0, 0), 7, 2, 0, 1);
    nothing.FixArc(1);
    const ZelSupport support(100, 100, reinterpret_cast<void*>(-1)); // no display
    RecordingRender render(support, RecordingRender::Reps, ZelViewDefault);
    Zel3DArcCircleRep circle(ZelMathPointf(), z, 2, x, 0, 1, 0);
    for (ZelRep* rep : {static_cast<ZelRep*>(&circle), static_cast<ZelRep*>(&nothing)}) rep->Draw(render, 0);
    EXPECT_EQ(render.Take(), "Zel3DArcCircleRep{ Zel3DArcEllipseGP } Zel3DArcEllipseRep{ }");
}

TEST(ZelGPIterator, GoesThroughThePrimitives)
{
    const float point[] = {0, 0, 0};
    Zel3DCustomRep rep;
    for (int i = 0; i < 2; ++i) rep.AddGP(new Zel3DMarkerGP(point, 1, DOT, 0), {});
    ZelGPIterator iterator(rep);
    EXPECT_EQ(iterator.Next(), rep.GetGP(0));
    EXPECT_TRUE(iterator.HasMoreElements());
    EXPECT_EQ(iterator.Next(), rep.GetGP(1));
    EXPECT_FALSE(iterator.HasMoreElements());
    iterator.First();
    EXPECT_TRUE(iterator.HasMoreElements());
}
}
