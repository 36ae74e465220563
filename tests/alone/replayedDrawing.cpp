// Recordings of older software replay as they were drawn then. The level is asked once for a process.
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/commands/ZelRecord.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

TEST(ReplayedDrawing, OldRecordingsShowMarkersAndKeepTheKindOfHiddenEdges)
{
    ZelRecord replay(2, 1);
    ZelRecord* const idle = ZelRecord::GetMain();
    ZelRecord::SetMain(&replay);
    const ZelSupport support(100, 100, reinterpret_cast<void*>(-1)); // no display
    ZelSurfacicRep rep;
    rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 5, 0));
    const float points[] = {0, 0, 0, 1, 1, 1};
    rep.AddGeomElt(ZelGeomInnerEdges, new Zel3DMarkerGP(points, 2, DOT, 0), new ZelGraphicAttributeSet);
    rep.AddGeomElt(ZelGeomPoints, new Zel3DMarkerGP(points, 1, DOT, 0), new ZelGraphicAttributeSet);
    rep.AddGeomElt(ZelGeomMarkers, new Zel3DMarkerGP(points, 1, DOT, 0), new ZelGraphicAttributeSet);

    RecordingRender render(support, RecordingRender::Attributes, ZelViewEdges | ZelViewHiddenEdges);
    rep.Draw(render, 1);
    EXPECT_EQ(render.Take(), "[253 1 0 1]Zel3DMarkerGP [253 2 1 1]Zel3DMarkerGP "
                             "[253 1 0 1]Zel3DMarkerGP Zel3DMarkerGP");
    ZelRecord::SetMain(idle);
}
