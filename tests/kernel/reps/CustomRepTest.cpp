/*
 * Draws custom reps into a render that records words instead of pixels, and compares the recorded
 * text with what is expected. A fixture puts four primitives into one rep, and its tests cover
 * ownership, view modes and paths to single primitives. Further tests build bounding boxes from
 * spheres and from reps under nested matrices, and send a plane symbol through a stream at several
 * versions. Indices matter throughout, as tests address primitives by the order in which they were
 * added.
 */
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DFixedPlanGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/Zel3DBoundingBoxRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DPlanRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelViz3DFixedPlan.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

namespace {
ZelGraphicAttributeSet Kind(ZelGeometryKind kind)
{
    ZelGraphicAttributeSet set;
    set.SetGeometryKind(kind);
    return set;
}

// The primitives share these nine floats: the marker takes one point, the line three. The
// triangle's indices count floats, so its corners start at 0, 3 and 6.
const float points[] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
const int triangle[] = {0, 3, 6};

// A marker, a line, a face of a volume and a plane symbol.
class CustomRep : public testing::Test {
protected:
    // The order of these calls fixes the indices used below: 0 marker, 1 line, 2 face, 3 plane.
    CustomRep()
    {
        rep.AddGP(marker, Kind(ZelKindNone));
        rep.AddGP(line, Kind(ZelKindEdge));
        rep.AddGP(face, Kind(ZelKindVolume));
        rep.AddGP(plane, Kind(ZelKindNone));
    }
    RecordingRender MakeRender(unsigned int viewMode)
    {
        RecordingRender render(support, RecordingRender::Lists, viewMode);
        render.Name(marker, "marker");
        render.Name(line, "line");
        render.Name(face, "face");
        render.Name(plane, "plane");
        return render;
    }
    std::string Draw(unsigned int viewMode)
    {
        RecordingRender render = MakeRender(viewMode);
        rep.Draw(render, 0);
        // A rep may change the view mode while drawing, but has to put it back before it returns.
        EXPECT_EQ(render.GetViewModeWord(), viewMode);
        return render.Take();
    }
    std::string DrawPath(std::vector<int> elements, int furtive)
    {
        RecordingRender render = MakeRender(ZelViewDefault);
        ZelRepPath path;
        list<int> numbers;
        // The list is given addresses, so the loop runs by reference; a copy would be gone after
        // its turn. The vector is a parameter and outlives the drawing.
        for (int& element : elements) numbers.Append(&element);
        path.SetSubElementList(numbers);
        path.SetFurtive(furtive);
        rep.DrawPath(render, 0, path);
        return render.Take();
    }
    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
    Zel3DMarkerGP* marker = new Zel3DMarkerGP(points, 1, CROSS, 1);
    Zel3DLineGP* line = new Zel3DLineGP(points, 3, 1, ZelLineOpen);
    Zel3DFaceGP* face = new Zel3DFaceGP(points, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                        nullptr, 0, ZelCopyVertices, nullptr);
    Zel3DFixedPlanGP* plane = new Zel3DFixedPlanGP({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 2);
    // The fixture deletes none of the primitives itself; the rep ends those it still holds. A test
    // that takes one out for good must end it.
    Zel3DCustomRep rep;
};

TEST_F(CustomRep, HoldsWhatItIsGivenUntilItIsTakenBack)
{
    EXPECT_TRUE(rep.GetBoundingElement().IsUnbounded());
    EXPECT_EQ(*Zel3DCustomRep().GetAttribut(0), ZelGraphicAttributeSet());
    // An index past the end falls back to the first attribute set, and an empty rep still answers
    // with a default one, so callers get no null here.
    EXPECT_EQ(rep.GetAttribut(9), rep.GetAttribut(0));
    EXPECT_EQ(rep.GetGeomElement(4), nullptr);

    rep.AddGP(nullptr, {});
    rep.AddGP(marker, Kind(ZelKindSkin)); // once more; it ends once
    rep.AddGP(line, {});
    rep.RemoveGP(line);
    rep.RemoveGP(nullptr);
    // Four primitives, plus the marker and the line once more, make six; the null adds nothing.
    // Removing the line takes away its later entry, so five are left and index 1 still holds the
    // line.
    EXPECT_EQ(rep.GetGPSize(), 5);
    EXPECT_EQ(rep.GetGP(1), line);

    // Modify takes the face out of the rep without ending it, so this reference takes charge of it
    // first.
    const auto former = ZelRef<Zel3DFaceGP>::Take(face);
    // Null attributes mean that the new primitive keeps those of the one it replaces.
    rep.Modify(face, new Zel3DLineGP(points, 2, 1, 0), nullptr);
    EXPECT_EQ(*rep.GetAttribut(2), Kind(ZelKindVolume));
    const ZelGraphicAttributeSet skin = Kind(ZelKindSkin);
    // The marker stands at 0 and at 4. The change goes to 4, so entry 0 must keep its kind.
    rep.Modify(marker, marker, &skin);
    EXPECT_EQ(*rep.GetAttribut(0), Kind(ZelKindNone)); // the last one counts

    rep.SetPickMode(1);
    for (int i = 0; i < rep.GetGPSize(); ++i) EXPECT_FALSE(rep.GetAttribut(i)->IsPickable());
}

TEST_F(CustomRep, ShowsWhatTheViewModeAsksFor)
{
    // The naming context matters once the view mode has a context filter: with context 2, filter 3
    // drops the marker and filter 2 drops the plane, while context 0 drops nothing. In hidden line
    // removal the line and the face are not drawn directly but left to the instance at the end.
    const struct {
        unsigned int viewMode;
        int context;
        const char* drawn;
    } cases[] = {
        {0, 0, ""},
        {ZelViewDefault, 0, "marker line face plane"},
        {ZelViewEdges, 0, "marker line list6 polygons1 face polygons0 -list47 plane"},
        {ZelViewFaces | ZelViewOutlines, 0, "marker line face plane instance marker line face plane"},
        {ZelViewHiddenLineRemoval, 0, "marker plane instance"},
        {ZelViewDefault | ZelViewContextFilter3, 0, "marker line face plane"},
        {ZelViewDefault | ZelViewContextFilter3, 2, "line face plane"},
        {ZelViewDefault | ZelViewContextFilter2, 2, "marker line face"},
    };
    for (const auto& c : cases) {
        rep.SetNamingContext(c.context);
        EXPECT_EQ(Draw(c.viewMode), c.drawn) << c.viewMode;
    }
    rep.SetNamingContext(0);
    rep.GetAttribut(2)->SetShowMode(1);
    EXPECT_EQ(Draw(ZelViewDefault), "marker line plane");
    rep.RemoveGP(line);
    // The order is now marker, face, plane, line.
    rep.AddGP(line, {}); // a line of no kind is drawn last, and nothing is left for the hidden lines
    rep.RemoveGP(face);
    EXPECT_EQ(Draw(ZelViewHiddenLineRemoval), "marker plane line");
    // The rep gave the face up above and will not end it.
    ZelGraphicPrimitive::Destroy(face);
}

TEST_F(CustomRep, APathMeansAllOrSomePrimitives)
{
    // An empty element list stands for the whole rep.
    EXPECT_EQ(DrawPath({}, 0), "list47 marker list6 line list6 polygons1 face polygons0 list47 plane list47");
    // Indices 9 and -1 lie outside the four primitives and are skipped without spoiling the valid
    // one.
    EXPECT_EQ(DrawPath({1, 9, -1}, 0), "list6 line list47");
    // A furtive path leaves out the face and puts list44 before the line instead of list6.
    EXPECT_EQ(DrawPath({}, 1), "list47 marker list44 line list47 plane list47");
    rep.GetAttribut(1)->SetShowMode(1);
    EXPECT_EQ(DrawPath({}, 0), "list47 marker list6 polygons1 face polygons0 list47 plane list47");
    // A hidden line is skipped when the path means the whole rep, but drawn when the path names
    // it.
    EXPECT_EQ(DrawPath({1}, 0), "list6 line list47");
}

// --- Reps made of such primitives ---

TEST(BoundingBoxRep, SurroundsASphereAndEndsOnce)
{
    const Zel3DBoundingSphere sphere(ZelMathPointf(1, 2, 3), 1, 0);
    auto* rep = new Zel3DBoundingBoxRep(&sphere);
    EXPECT_EQ(rep->GetEnclosedRep(), rep);
    ASSERT_EQ(rep->GetChildren()->Count(), 1);
    auto* box = static_cast<Zel3DCustomRep*>((*rep->GetChildren())[0]);
    ASSERT_EQ(box->GetGPSize(), 14);
    // Entries 0 and 6 are opposite corners: centre (1, 2, 3) less and plus the radius 1 gives (0,
    // 1, 2) and (2, 3, 4).
    const float* low = static_cast<Zel3DMarkerGP*>(box->GetGP(0))->GetPoints();
    const float* high = static_cast<Zel3DMarkerGP*>(box->GetGP(6))->GetPoints();
    EXPECT_EQ(std::vector(low, low + 3), std::vector({0.0f, 1.0f, 2.0f}));
    EXPECT_EQ(std::vector(high, high + 3), std::vector({2.0f, 3.0f, 4.0f}));
    EXPECT_EQ(box->GetAttribut(7)->GetColor(), 20);
    EXPECT_EQ(box->GetAttribut(8)->GetColor(), 100);
    EXPECT_FALSE(box->GetAttribut(13)->IsPickable() || box->GetGraphicAttributes().IsPickable());
    // The sphere around the box passes through its corners, so its radius is half the diagonal,
    // the square root of 3, and not 1.
    EXPECT_NEAR(rep->GetBoundingElement().radius, 1.7320508f, 1e-5);
    rep->Destroy();

    Zel3DBoundingBoxRep onStack(&sphere); // ends without Destroy, and its box with it
    const Zel3DBoundingSphere empty;
    EXPECT_EQ(Zel3DBoundingBoxRep(&empty).GetChildren()->Count(), 0);
    Zel3DLightSourceRep light; // an assembly's light has no extent
    Zel3DBoundingSphere assembly = light.GetBoundingElement();
    EXPECT_EQ(Zel3DBoundingBoxRep(&assembly).GetChildren()->Count(), 0);
    // Adding a real sphere to one without extent gives the sum an extent, so a box appears.
    assembly += sphere;
    EXPECT_EQ(Zel3DBoundingBoxRep(&assembly).GetChildren()->Count(), 1);
    EXPECT_EQ(Zel3DBoundingBoxRep(nullptr, nullptr).GetChildren()->Count(), 0);
}

TEST(BoundingBoxRep, TakesOverTheMatricesAboveTheRep)
{
    Zel3DBagRep root, middle, nearest;
    Zel3DCustomRep rep;
    rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(1, 0, 0), 1, 0));
    // The middle bag gets no matrix, so the box must also cope with a step that has none. The
    // matrix nearest the rep applies first and the root's last; the other order would put the
    // centre elsewhere.
    const Zel4x4Matrix turn(ZelMathVectorf(0, 0, 1.5f), ZelMathPointf(0, 0, 0)), shift(ZelMathVectorf(5, 0, 0));
    nearest.SetMatrix(turn);
    root.SetMatrix(shift);
    root.AddChild(middle);
    middle.AddChild(nearest);
    nearest.AddChild(rep);
    ZelRepPath path;
    for (ZelRep* step : {static_cast<ZelRep*>(&root), static_cast<ZelRep*>(&middle), static_cast<ZelRep*>(&nearest),
                         static_cast<ZelRep*>(&rep)})
        path.AddRep(step, 0);
    Zel3DBoundingBoxRep box(&rep, &path);
    const ZelMathPointf placed = *box.GetMatrix() * ZelMathPointf(1, 0, 0),
                        wanted = shift * (turn * ZelMathPointf(1, 0, 0));
    EXPECT_LT(placed.DistanceTo(wanted), 1e-5);
    // The root's own bounding sphere reaches the same centre by another way, through the tree
    // instead of the path.
    const Zel3DBoundingSphere& whole = root.GetBoundingElement();
    EXPECT_LT(whole.center.DistanceTo(box.GetBoundingElement().center), 1e-4);
}

TEST(PlaneSymbol, ReadsBackAndTurnsIntoACompactPrimitive)
{
    for (const int version : {1100900, 1100910, 1101910})
        for (const int mode : {0, 1, 2}) {
            Zel3DFixedPlanGP plane({1, 2, 3}, {1, 0, 0}, {0, 1, 0}, 4);
            plane.SetMode(mode);
            ZelStreamer stream;
            stream.SetVersion(version);
            plane.Stream(stream, 0);
            // The bytes are copied out with their length, as a record may contain zeros.
            const std::string record(stream.GetBuffer(), size_t(stream.GetSize()));
            ZelStreamer in(const_cast<char*>(record.data()), int(record.size()));
            // The reader must be set to the version the record was written with, since the mode
            // depends on it.
            in.SetVersion(version);
            Zel3DFixedPlanGP copy;
            copy.UnStream(in);
            int allocated = 0;
            auto* compact = static_cast<ZelViz3DFixedPlan*>(copy.GetVizPrimitive(allocated));
            EXPECT_EQ(allocated, 1);
            // Mode 1 survives from version 1100910 on. Older records lose it, and mode 2 gives 0
            // at every version.
            EXPECT_EQ(compact->Get().mode, version >= 1100910 && mode == 1);
            EXPECT_EQ(compact->Get().origin, ZelMathPointf(1, 2, 3));
            // The diagonals are the sum and the difference of the two axes at unit length, so
            // their y is plus and minus 1 / sqrt(2).
            EXPECT_NEAR(compact->Get().firstDiagonal.y, 0.7071f, 1e-4);
            EXPECT_NEAR(compact->Get().secondDiagonal.y, -0.7071f, 1e-4);
            // The compact primitive was allocated for this call, so it is handed back with the
            // primitive that made it.
            copy.SetVizPrimitive(compact, 0);
        }
    Zel3DPlanRep rep({1, 2, 3}, {1, 0, 0}, {0, 1, 0}, 4);
    EXPECT_EQ(rep.GetBoundingElement().pixelSize, 15);
    EXPECT_TRUE(rep.GetBoundingElement().IsFinite());
}
}
