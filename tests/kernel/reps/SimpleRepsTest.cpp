// Points, lines and boxes.
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DImagePixelRep.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DPointRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/reps/Zel3DCloudOfPointsRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

namespace {
// The place and the symbol are set by different calls, and neither may reset the other: the symbol
// is changed once before and once after the move. A rep built without arguments lies at the
// origin.
TEST(PointRep, KeepsItsSymbolWhenItMovesAndItsPlaceWithAnotherSymbol)
{
    Zel3DPointRep rep;
    EXPECT_EQ(rep.GetPoint(), ZelMathPointf(0, 0, 0));
    rep.SetSymbol(STAR);
    rep.Modify({1, 2, 3});
    rep.SetSymbol(DOT);
    EXPECT_EQ(rep.GetPoint(), ZelMathPointf(1, 2, 3));
    EXPECT_EQ(rep.GetBoundingElement().center, ZelMathPointf(1, 2, 3));
    // Besides its place, the bounding element carries a size in pixels, which is 1 while the
    // symbol is DOT.
    EXPECT_EQ(rep.GetBoundingElement().pixelSize, 1);
}

TEST(CloudOfPointsRep, HoldsManyPointsOrNone)
{
    // Coordinates come in triples. The outer points are 4 apart, so the middle lies at (2, 0, 0),
    // and the third point is only 1 away from it: the radius is 2.
    const float points[] = {0, 0, 0, 4, 0, 0, 2, 1, 0};
    // The count decides, not the array: with a count of 0 the same coordinates give an empty
    // cloud, whose radius must be 0.
    Zel3DCloudOfPointsRep rep(points, 3, CROSS), none(points, 0, CROSS);
    rep.SetSymbolType(STAR);
    EXPECT_NEAR(rep.GetBoundingElement().radius, 2, 0.01);
    EXPECT_EQ(none.GetBoundingElement().radius, 0);
}

TEST(LineRep, IsNeverCulledWhenItIsEndless)
{
    const float ends[] = {0, 0, 0, 2, 0, 0};
    // Filled with nines so that a 0 read back can only have been written by Get.
    float read[6] = {9, 9, 9, 9, 9, 9};
    Zel3DLineRep rep;
    rep.Get(read);
    EXPECT_EQ(read[5], 0);
    rep.Modify(ends);
    // A line of length 2 has its centre halfway and a radius of half its length.
    EXPECT_EQ(rep.GetBoundingElement().center, ZelMathPointf(1, 0, 0));
    EXPECT_EQ(rep.GetBoundingElement().radius, 1);
    EXPECT_FALSE(rep.GetBoundingElement().IsUnbounded());
    EXPECT_NE(rep.GetGeomElement(0), nullptr);
    // A line has one geometric element; an index past it gives null.
    EXPECT_EQ(rep.GetGeomElement(1), nullptr);
    // An end at 2e6 makes the bounds unbounded, but the ends themselves must be kept exactly as
    // given.
    rep.Modify({0, 0, 0}, {2e6f, 0, 0});
    EXPECT_TRUE(rep.GetBoundingElement().IsUnbounded());
    rep.Get(read);
    EXPECT_EQ(read[3], 2e6f);
}

TEST(SimpleReps, KeepWhatTheApplicationHasAttachedWhenTheyMove)
{
    const float points[] = {0, 0, 0, 1, 1, 1};
    // Tags the primitive, runs the changes from left to right, then asks the rep for its primitive
    // again. The tag would be lost if a change put a new primitive in place of the old one.
    const auto check = [](auto&& rep, auto... changes) {
        rep.GetPrimitive()->SetDecoration("tag", 3);
        (changes(rep), ...);
        EXPECT_TRUE(rep.GetPrimitive()->IsDecoration()) << rep.IsA();
    };
    // Serves the reps whose Modify takes an array of coordinates.
    const auto move = [&](auto& rep) { rep.Modify(points); };
    check(
        Zel3DPointRep({0, 0, 0}, CROSS),
        [](auto& rep) {
            rep.Modify({1, 2, 3});
        },
        [](auto& rep) { rep.SetSymbol(STAR); });
    check(Zel3DLineRep({0, 0, 0}, {1, 0, 0}), move);
    check(Zel3DCloudOfPointsRep(points, 2, CROSS), [](auto& rep) { rep.SetSymbolType(STAR); });
    check(
        Zel2DPointRep({0, 0}, CROSS),
        [](auto& rep) {
            rep.Modify({1, 2});
        },
        [](auto& rep) { rep.SetSymbol(STAR); });
    check(Zel2DSymbolRep({0, 0}, 2, CROSS, 0), [](auto& rep) { rep.Modify({1, 2}); });
    check(Zel2DLineRep(points), move);
    // The reference keeps the image alive for the whole time that the rep below works with the raw
    // pointer.
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(4, 4, ZelPixelImageRGB));
    check(Zel2DImagePixelRep(points, image.Get(), 1, 0, 0, 0), move);
}

// Notes the normals of faces and the starts of lines.
class BoxRender : public RecordingRender {
public:
    using RecordingRender::RecordingRender;
    // Answers 1 whatever it is asked, so the record depends on the box alone.
    int IsSeen(const float*, const float*) override { return 1; }
    // Checks that each triangle turns the same way as the normal of its face, then notes the sign
    // and axis of the normal, such as "-x".
    void Draw3DPlanarFace(Zel3DPlanarFaceGP& face) override
    {
        const float* normal = face.GetVizFace()->GetNormal();
        face.GetVizFace()->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            const float* v = face.GetVertexBuffer()->GetVertices();
            // An index counts floats and not vertices, so the coordinates are at i, i + 1 and i +
            // 2.
            const auto point = [v](unsigned int i) { return ZelMathPointf(v[i], v[i + 1], v[i + 2]); };
            // With corners (0, 0, 0), (2, 0, 0) and (0, 3, 0) the cross product is (0, 0, 6),
            // which is positive against the normal +z and negative against -z.
            EXPECT_GT((ZelMathVectorf(point(a), point(b)) ^ ZelMathVectorf(point(a), point(c))) *
                          ZelMathVectorf(normal[0], normal[1], normal[2]),
                      0);
        });
        for (int axis = 0; axis < 3; ++axis)
            if (normal[axis] != 0) Note(std::string(normal[axis] > 0 ? "+" : "-") + "xyz"[axis]);
    }
    // Notes the first point as three digits, so (0, 3, 4) becomes "034". This stays readable
    // because the coordinates here are whole and below ten.
    void Draw3DLine(Zel3DLineGP& line) override
    {
        std::string start;
        for (int axis = 0; axis < 3; ++axis) start += std::to_string(int(line.GetPoints()[axis]));
        Note(start);
    }
};

TEST(CuboidRep, ShowsTheFacesAndEdgesOfItsMask)
{
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1)); // no display
    // Each call uses a new render, so a record holds one drawing only.
    const auto draw = [&](Zel3DRep& rep) {
        BoxRender render(support, RecordingRender::Primitives, ZelViewDefault);
        rep.Draw(render, 0);
        return render.Take();
    };
    const ZelMathVectorf x(2, 0, 0), y(0, 3, 0), z(0, 0, 4), none(0, 0, 0);
    Zel3DCuboidRep box({0, 0, 0}, x, y, z, 300);
    EXPECT_EQ(draw(box), "-x -y -z +x +y +z");
    EXPECT_EQ(box.GetBoundingElement().center, ZelMathPointf(1, 1.5f, 2));
    // The diagonal of a 2 by 3 by 4 box is the root of 4 + 9 + 16, and the sphere reaches half of
    // it.
    EXPECT_NEAR(box.GetBoundingElement().radius, 0.5 * std::sqrt(29), 1e-5);
    EXPECT_EQ(box.GetGraphicAttributes().GetColor(), 253);
    // Without a third vector the four sides have no area and are left out; the two faces spanned
    // by x and y remain.
    box.Modify({0, 0, 0}, x, y, none);
    EXPECT_EQ(draw(box), "-z +z");

    // 0x1C0 sets bits 6, 7 and 8, one for the edges along each vector. Until Modify supplies the
    // vectors there is nothing to draw.
    Zel3DCuboidRep edges(0x1C0);
    EXPECT_EQ(draw(edges), "");
    edges.Modify({0, 0, 0}, x, y, z);
    // Four edges along x, then four along y, then four along z. Within each group the coordinate
    // along the edge starts at 0.
    EXPECT_EQ(draw(edges), "000 030 004 034 000 004 200 204 000 200 030 230");
}
}
