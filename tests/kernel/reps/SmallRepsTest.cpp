// Points, lines, boxes, and reps that stand for a path.
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/ZelVizBasePathElement2DRep.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCloudOfPointsRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/Zel3DSemanticBagRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {
// Gives every test a support without a display and a way to turn the drawing of a rep into a
// string that can be compared.
class SmallReps : public testing::Test {
protected:
    // Without topics the record holds just the names of the primitives in the order in which they
    // are drawn; topics add matrices, lists, attributes or brackets. The render is new for each
    // call, so nothing carries over from an earlier drawing.
    std::string Draw(ZelRep& rep, unsigned int topics = 0)
    {
        RecordingRender render(support, topics, ZelViewDefault);
        rep.Draw(render, 0);
        return render.Take();
    }
    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
};

// Compares the centre by its distance from the expected one, so a deviation along any axis counts.
void ExpectSphere(Zel3DRep& rep, const ZelMathPointf& center, float radius)
{
    const Zel3DBoundingSphere& sphere = rep.GetBoundingElement();
    EXPECT_NEAR(ZelMathVectorf(sphere.center, center).Norm(), 0, 1e-5);
    EXPECT_NEAR(sphere.radius, radius, 1e-5);
}

// Collects the geometry of faces and lines.
class GeometryRender : public RecordingRender {
public:
    using RecordingRender::RecordingRender;
    // Both fields grow with each drawing, so a test that uses the render again has to clear the
    // normals first.
    std::vector<std::array<float, 3>> normals;
    int lines = 0;
    void Draw3DPlanarFace(Zel3DPlanarFaceGP& face) override
    {
        // Get fills in every part of the face at once. Only the normal is of use here; the other
        // variables are there to receive the rest.
        float *vertices, *normal;
        int allocated, vertexFloats, normalFloats, counts[3], *indices[5];
        face.Get(&allocated, &vertices, &vertexFloats, &normal, &normalFloats, &indices[0], &counts[0], &indices[1],
                 &counts[1], &indices[2], &indices[3], &counts[2], &indices[4]);
        // Copies the three numbers, as the pointer leads into the primitive and the box is
        // modified later.
        normals.push_back({normal[0], normal[1], normal[2]});
    }
    void Draw3DLine(Zel3DLineGP&) override { ++lines; }
};
}

TEST_F(SmallReps, PointsKeepWhatDoesntChange)
{
    Zel3DPointRep point;
    // A rep that has been given neither a place nor a symbol draws nothing.
    EXPECT_EQ(Draw(point), "");
    point.Modify({1, 2, 3});
    point.SetSymbol(STAR);
    EXPECT_EQ(point.GetPoint().z, 3);
    EXPECT_EQ(Draw(point), "Zel3DMarkerGP");
    ExpectSphere(point, {1, 2, 3}, 0);

    float coordinates[] = {0, 0, 0, 4, 0, 0};
    Zel3DCloudOfPointsRep cloud(coordinates, 2, STAR);
    cloud.SetSymbolType(DOT);
    // The points are 4 apart, so the sphere lies around (2, 0, 0) with radius 2, and changing the
    // symbol leaves it there.
    ExpectSphere(cloud, {2, 0, 0}, 2);
    // However many points the cloud has, it is drawn as one marker primitive.
    EXPECT_EQ(Draw(cloud), "Zel3DMarkerGP");
    Zel3DCloudOfPointsRep none(coordinates, 0, STAR);
    // An empty cloud still has a valid sphere, at the origin and with radius 0.
    ExpectSphere(none, {0, 0, 0}, 0);
}

TEST_F(SmallReps, LinesOfAnyLengthHaveBounds)
{
    Zel3DLineRep line(ZelMathPointf(0, 0, 0), ZelMathPointf(2, 0, 0));
    ExpectSphere(line, {1, 0, 0}, 1);
    EXPECT_FALSE(line.GetBoundingElement().IsUnbounded());
    // Too long for a finite sphere, yet the end has to come back unchanged and the line still has
    // to be drawn.
    line.Modify({0, 0, 0}, {2e6f, 0, 0});
    EXPECT_TRUE(line.GetBoundingElement().IsUnbounded());
    ZelMathPointf first, second;
    line.Get(first, second);
    EXPECT_EQ(second.x, 2e6f);
    EXPECT_TRUE(line.GetGeomElement(0) && !line.GetGeomElement(1));
    EXPECT_EQ(Draw(line), "Zel3DLineGP");
}

TEST_F(SmallReps, CuboidsShowWhatTheirMaskSays)
{
    Zel3DCuboidRep box({0, 0, 0}, {2, 0, 0}, {0, 3, 0}, {0, 0, 4}, 5);
    ExpectSphere(box, {1, 1.5f, 2}, std::sqrt(29.f) / 2);
    GeometryRender render(support, 0, ZelViewDefault);
    box.Draw(render, 0);
    // The three faces at the starting corner come first, then the three opposite ones, each in the
    // order of the vectors.
    const std::vector<std::array<float, 3>> outwards = {{-1, 0, 0}, {0, -1, 0}, {0, 0, -1},
                                                        {1, 0, 0},  {0, 1, 0},  {0, 0, 1}};
    EXPECT_EQ(render.normals, outwards);
    EXPECT_EQ(render.lines, 0);

    render.normals.clear();
    // Swapping the first two vectors turns a right-handed box into a left-handed one. Normals
    // taken straight from cross products would then point inwards. The order of the faces may
    // change with the vectors, so only the set of normals is compared.
    box.Modify({0, 0, 0}, {0, 3, 0}, {2, 0, 0}, {0, 0, 4});
    box.Draw(render, 0);
    EXPECT_TRUE(std::ranges::is_permutation(render.normals, outwards)) << "whatever the order of its edges";

    render.normals.clear();
    // With a zero third vector only the two faces spanned by the other two have an area.
    box.Modify({0, 0, 0}, {2, 0, 0}, {0, 3, 0}, {0, 0, 0});
    box.Draw(render, 0);
    EXPECT_EQ(render.normals.size(), 2u) << "a flat box has no sides";

    render.normals.clear();
    // Bits 6 to 8 ask for the edges along the three vectors and no bit asks for a face: 3 times 4
    // lines.
    Zel3DCuboidRep wire(0x1C0);
    wire.Modify({0, 0, 0}, {2, 0, 0}, {0, 3, 0}, {0, 0, 4});
    wire.Draw(render, 0);
    EXPECT_EQ(render.normals.size(), 0u);
    EXPECT_EQ(render.lines, 12);
}

TEST_F(SmallReps, SlantedCuboidsLieWithinTheirBounds)
{
    // The second edge leans back over the first. The sum of all three is (2, 4, 2), about 4.9
    // long, while the diagonal with the second edge reversed is (18, -4, 2), about 18.5 long. A
    // sphere made from the wrong diagonal would leave corners outside.
    const ZelMathVectorf edges[] = {{10, 0, 0}, {-8, 4, 0}, {0, 0, 2}};
    for (int longest = 0; longest < 4; ++longest) { // of the diagonals
        ZelMathVectorf v[] = {edges[0], edges[1], edges[2]};
        // Reversing one vector moves the starting corner to another corner of the same shape, so
        // each of the four diagonals in turn is the one that leaves from it. The last round
        // reverses none.
        if (longest < 3) v[longest] = -v[longest];
        // Copied and not bound to a reference, as the rep is a temporary that is gone after this
        // statement.
        const Zel3DBoundingSphere sphere = Zel3DCuboidRep({1, 2, 3}, v[0], v[1], v[2], 5).GetBoundingElement();
        float farthest = 0;
        // Bit k of i says whether vector k is added: i = 5 is the corner reached by the first and
        // third vectors.
        for (int i = 0; i < 8; ++i) {
            ZelMathPointf corner(1, 2, 3);
            for (int k = 0; k < 3; ++k)
                if (i >> k & 1) corner += v[k];
            farthest = std::max(farthest, corner.DistanceTo(sphere.center));
        }
        // Equality demands both that no corner lies outside and that the sphere is no larger than
        // needed.
        EXPECT_NEAR(sphere.radius, farthest, 1e-5f);
    }
}

TEST_F(SmallReps, CuboidsAreLinesWhereNoFacesAreShown)
{
    Zel3DCuboidRep rep(0x41); // a face and the edges along one vector
    rep.Modify({0, 0, 0}, {2, 0, 0}, {0, 3, 0}, {0, 0, 4});
    const std::string face = "[253 1 0 2]Zel3DPlanarFaceGP ",
                      edges = "[253 1 0 1]Zel3DLineGP Zel3DLineGP Zel3DLineGP Zel3DLineGP",
                      wires = edges + " Zel3DLineGP"; // with those of the face, in one
    // When faces aren't shown, the outline of the masked face joins the wires as a fifth line
    // primitive. When faces are shown it is left out, except with ZelViewHiddenByDepth, which
    // wants both.
    const struct {
        unsigned int viewMode;
        std::string record;
    } cases[] = {{ZelViewDefault, face + edges},
                 {ZelViewEdges, wires},
                 {ZelViewEdges | ZelViewOutlines, wires},
                 {ZelViewHiddenByDepth, face + wires},
                 {ZelViewDefault | ZelViewOutlines, face + edges + " instance"}};
    for (const auto& test : cases) {
        RecordingRender render(support, RecordingRender::Lists | RecordingRender::Attributes, test.viewMode);
        rep.Draw(render, 0);
        EXPECT_EQ(render.Take(), test.record) << std::hex << test.viewMode;
        // Drawing may change the view mode on the way, but has to leave it as it was found.
        EXPECT_EQ(render.GetViewModeWord(), test.viewMode);
    }
}

// --- Reps that stand for a path ---

TEST_F(SmallReps, APathElementDrawsItsPathWhereTheLeafLies)
{
    Zel3DBagRep top;
    Zel3DLineRep leaf(ZelMathPointf(-1, 0, 0), ZelMathPointf(1, 0, 0)),
        sibling(ZelMathPointf(), ZelMathPointf(1, 0, 0));
    top.SetMatrix(Zel4x4Matrix(ZelMathVectorf(10, 0, 0)));
    top.AddChild(leaf);
    top.AddChild(sibling);
    auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
    // The path runs from the bag to one of its two lines, so the sibling must not show up in what
    // the element draws.
    path->AddRep(&top, 0);
    path->AddRep(&leaf, 0);

    ZelVizBasePathElementRep plain(path.Get(), 0), highlighted(path.Get(), 1);
    // The leaf lies around the origin with radius 1, and the matrix of the bag moves it to x = 10.
    ExpectSphere(plain, {10, 0, 0}, 1);
    top.SetMatrix(Zel4x4Matrix(ZelMathVectorf(20, 0, 0)));
    // Brings the bounds up to date after a rep on the path has moved, here from 10 to 20.
    plain.FollowPath();
    ExpectSphere(plain, {20, 0, 0}, 1);
    // The matrix of the bag is applied once, around the leaf alone.
    EXPECT_EQ(Draw(plain, RecordingRender::Matrices), "matrix( Zel3DLineGP )");
    EXPECT_EQ(Draw(plain, RecordingRender::Lists), "Zel3DLineGP");
    highlighted.SetHighlightMode(1, 0);
    // The highlighted element puts its path between an opening and a closing list bracket, and
    // changes what is inherited before and after it.
    EXPECT_EQ(Draw(highlighted, RecordingRender::Lists | RecordingRender::Brackets),
              "inherit:0x1 list43 Zel3DLineGP -list43 inherit:0x2");

    // The element lies in its own path.
    top.AddChild(plain);
    auto loop = ZelRef<ZelRepPath>::Take(new ZelRepPath);
    loop->AddRep(&top, 0);
    ZelVizBasePathElementRep whole(loop.Get(), 0);
    // Now the bag holds an element whose path is the bag itself. Drawing must not enter that
    // element again, or it would never end.
    top.AddChild(whole);
    EXPECT_EQ(Draw(whole), "Zel3DLineGP Zel3DLineGP Zel3DLineGP") << "both lines, and that of the other path";

    // The copy refers to the same path but keeps its own state: made before SetInvalidDraw, it
    // goes on drawing, while the copy made afterwards takes over the invalid state.
    ZelVizBasePathElementRep copy(highlighted);
    EXPECT_EQ(copy.GetRepPath(), path.Get());
    highlighted.SetInvalidDraw();
    EXPECT_EQ(Draw(highlighted), "");
    ZelVizBasePathElementRep invalid(highlighted);
    EXPECT_EQ(Draw(invalid), "");
    EXPECT_NE(Draw(copy), "");
}

TEST_F(SmallReps, APathElementWithoutAPathDrawsNothing)
{
    // A null path becomes an empty one in the 3D rep, so its path can be used without a check. The
    // 2D rep reports E_FAIL instead.
    ZelVizBasePathElementRep rep(nullptr, 1);
    ZelVizBasePathElement2DRep drawing(nullptr);
    EXPECT_EQ(Draw(rep) + Draw(drawing), "");
    EXPECT_EQ(rep.GetRepPath()->Size(), 0);
    // Left without a value, so that the null checked below has to come from the call.
    ZelRepPath* path;
    EXPECT_EQ(drawing.GetRepPath(path), E_FAIL);
    EXPECT_EQ(path, nullptr);
}

TEST_F(SmallReps, SemanticBagsAreFilteredByTypeAtAnyDepth)
{
    // The bag built with 2 lies between two built with 1. The search has to go on through a bag
    // that doesn't match, or the innermost would be missed.
    Zel3DSemanticBagRep top(1), other(2), below(1);
    top.AddChild(other);
    other.AddChild(below);
    ZelVisSetSemanticFilter(&top, 1, 1);
    EXPECT_TRUE(top.IsFiltered() && !other.IsFiltered() && below.IsFiltered());
    // The second call also has to clear the marks that the first one set.
    ZelVisSetSemanticFilter(&top, 1, 2);
    EXPECT_FALSE(top.IsFiltered() || below.IsFiltered());
    // Without a root there is nothing to walk, and the result is 0.
    EXPECT_EQ(ZelVisSetSemanticFilter(nullptr, 1, 1), 0);
}
