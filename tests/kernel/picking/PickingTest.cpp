// Picks in windows and viewers, nearly all without a display.
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DBitmapGP.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/drawing2d/Zel2DImagePixelGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DPerforatedPolygonRep.h"
#include "kernel/drawing2d/Zel2DQuadStripGP.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/render/ZelClippingPlaneRecord.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/reps/ZelVizUVServices.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/uv/ZelUVCircle.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "tests/support/CurvedSolids.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>
#include <string>
#include <vector>

namespace {

ZelGraphicAttributeSet Kind(ZelGeometryKind kind)
{
    ZelGraphicAttributeSet set;
    set.SetGeometryKind(kind);
    return set;
}

// A square of 20 around the axis that the viewpoint looks along, at this height.
Zel3DCustomRep* MakeSquare(float z)
{
    const float corners[] = {-10, -10, z, 10, -10, z, 10, 10, z, -10, 10, z};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    auto* rep = new Zel3DCustomRep;
    rep->AddGP(new Zel3DFaceGP(corners, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr,
                               0, ZelCopyVertices, nullptr),
               Kind(ZelKindSkin));
    rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, z}, 60, 0));
    return rep;
}

// A pipe in both of its forms has three faces. Where a ray enters it at the lower edge, it meets all of them.
enum PipeElement : int { Wall, Lower, Upper, LowerEdge };
Zel3DBagRep* Lean(Zel3DRep& pipe)
{
    auto* const bag = new Zel3DBagRep;
    const float c = std::cos(0.5f), s = std::sin(0.5f);
    bag->SetMatrix({{c, 0, -s}, {0, 1, 0}, {s, 0, c}, {0, 0, 0}});
    bag->AddChild(pipe);
    return bag;
}

std::vector<int> GetElements(const ZelPickPathList& found)
{
    std::vector<int> elements;
    for (int i = 0; i < found.GetPathCount(); ++i)
        elements.push_back(found.GetPickPathList()[i]->GetCurrentSubElement());
    return elements;
}

// Cuts what lies below it.
class PlaneBag : public Zel3DBagRep {
public:
    void DrawShading(ZelRender& render, int inside) override
    {
        ZelClippingPlaneRecord planes{1, {}, {{1, 0, 0}}, {}, {}};
        auto& walk = static_cast<ZelRepRender&>(render);
        walk.AddClippingPlanes(reinterpret_cast<float*>(&planes));
        Zel3DBagRep::DrawShading(render, inside);
        walk.RemoveClippingPlanes(reinterpret_cast<float*>(&planes));
    }
};

// Draws what lies below it into a render of its own.
class CopyBag : public Zel3DBagRep {
public:
    void DrawShading(ZelRender& render, int inside) override
    {
        ZelPickingRender own(static_cast<ZelPickingRender&>(render));
        Zel3DBagRep::DrawShading(own, inside);
    }
};

// A window of 200 by 100 pixels that looks down at the origin.
class PicksInSpace : public testing::Test {
protected:
    PicksInSpace()
    {
        viewpoint->Set({0, 0, 100}, ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
        viewpoint->SetFocus(100);
        window->AddViewpoint(viewpoint, 1);
    }
    void Pick(float x, float y, float size, int style = ZelPickSimple)
    {
        found.Reset();
        window->Pick(style, x, y, size, size, found, nullptr, nullptr, 0, 0);
    }
    const ZelPickPath& Path(int i) { return *found.GetPickPathList()[i]; }
    ZelMathPoint2Df ToPixel(const ZelMathPointf& point)
    {
        ZelMathPoint2Df pixel;
        viewpoint->ComputePixelFromModel(point, pixel, 200, 100, window->GetPixelDensity(), window->GetPixelAspect());
        return pixel;
    }
    int CountIn(float left, float right, int style) // a rectangle of the window's height, in units of the scene
    {
        const float x1 = ToPixel({left, 0, 0}).x, x2 = ToPixel({right, 0, 0}).x;
        found.Reset();
        window->Pick(style, (x1 + x2) / 2, 50, (x2 - x1) / 2, 50, found, nullptr, nullptr, 0, 0);
        return found.GetPathCount();
    }

    const EnvironmentVariable display{"DISPLAY", nullptr};
    ZelRef<ZelGraphicWindow> window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(200, 100));
    Zel3DViewpoint* viewpoint = new Zel3DViewpoint;
    ZelPickPathList found;
};

TEST_F(PicksInSpace, FindWhatLiesUnderThePixelNearestFirst)
{
    Zel3DCustomRep *const near = MakeSquare(0), *const far = MakeSquare(0);
    Zel4x4Matrix down(ZelMathVectorf(0, 0, -30));
    auto* bag = new Zel3DBagRep;
    bag->SetMatrix(down);
    bag->AddChild(*far);
    viewpoint->AddRep(bag);
    viewpoint->AddRep(near);

    Pick(100, 50, 2);
    ASSERT_EQ(found.GetPathCount(), 2);
    EXPECT_EQ(Path(0).Size(), 1);
    EXPECT_EQ(Path(0).GetTopRep(), near);
    EXPECT_EQ(Path(0).GetCurrentSubElement(), 0);
    EXPECT_EQ(Path(0).GetViewpoint(), viewpoint);
    EXPECT_LT(Path(0).GetDeep(), Path(1).GetDeep());
    EXPECT_EQ(Path(0).GetDimension(), 2);
    EXPECT_EQ(Path(1).Size(), 2);
    EXPECT_EQ(Path(1).GetTopRep(), bag);
    const ZelMathPointf place = Path(1).GetGlobalIntersection();
    EXPECT_NEAR(place.x, 0, 0.5f);
    EXPECT_NEAR(place.z, -30, 1e-3f);

    Pick(1, 1, 2);
    EXPECT_EQ(found.GetPathCount(), 0);
    near->SetPickMode(1);
    Pick(100, 50, 2);
    EXPECT_EQ(found.GetPathCount(), 1);
    viewpoint->RemoveRep(near);
    viewpoint->RemoveRep(bag);
    near->Destroy();
    bag->Destroy();
}

// Faces of a volume that look away aren't drawn.
TEST_F(PicksInSpace, FindWhatIsSeenThroughASolidThatLooksInwards)
{
    const auto makeFace = [](float z, bool looksDown) {
        const float corners[] = {-10, -10, z, 10, -10, z, 10, 10, z, -10, 10, z};
        const int up[] = {0, 3, 6, 0, 6, 9}, down[] = {0, 6, 3, 0, 9, 6};
        return new Zel3DFaceGP(corners, 12, nullptr, 0, looksDown ? down : up, 2, nullptr, 0, nullptr, nullptr, 0,
                               nullptr, nullptr, 0, ZelCopyVertices, nullptr);
    };
    Zel3DCustomRep housing;
    housing.AddGP(makeFace(10, true), Kind(ZelKindVolume));
    housing.AddGP(makeFace(-10, false), Kind(ZelKindVolume));
    housing.SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 30, 0));
    Zel3DCustomRep* const inside = MakeSquare(0);
    viewpoint->AddRep(&housing);
    const auto pick = [&] {
        Pick(100, 50, 0.5f);
        return found.GetPathCount();
    };
    ASSERT_EQ(pick(), 2);
    EXPECT_EQ(Path(0).GetCurrentSubElement(), 1) << "its floor";
    EXPECT_EQ(Path(1).GetCurrentSubElement(), 0);
    viewpoint->AddRep(inside);
    for (const bool hasBounds : {true, false}) {
        if (!hasBounds) housing.SetBoundingElement(Zel3DCustomRep().GetBoundingElement());
        ASSERT_EQ(pick(), 3);
        EXPECT_EQ(Path(0)[Path(0).Size() - 1], inside) << hasBounds;
    }
    viewpoint->RemoveRep(inside);
    viewpoint->RemoveRep(&housing);
    inside->Destroy();
}

TEST_F(PicksInSpace, TakeTheOutlinesOfRoundPartsForTheseParts)
{
    Zel3DCustomRep* const behind = MakeSquare(0);
    viewpoint->AddRep(behind);
    for (const float radius : {3.0f, 0.1f}) { // a thin one lies between the middle and the corners of what is picked
        auto* const tube = new Zel3DCylinderRep({0, -5, 10}, {0, 5, 10}, radius, nullptr);
        viewpoint->AddRep(tube);
        const ZelMathPoint2Df side = ToPixel({radius, 0, 10});
        const struct {
            int viewMode;
            bool isTube; // a pixel beside its face
        } cases[] = {{ZelViewFaces, false},
                     {ZelViewDefault | ZelViewOutlines, false},
                     {ZelViewOutlines, true},
                     {ZelViewHiddenLineRemoval, true},
                     {ZelViewHiddenLineCulling, true}};
        for (const auto& [viewMode, isTube] : cases) {
            window->SetViewMode(0xFFFF, 0);
            window->SetViewMode(viewMode, 1);
            Pick(side.x + 1, side.y, 3);
            ASSERT_GT(found.GetPathCount(), 0) << viewMode;
            EXPECT_EQ(Path(0).GetTopRep() == tube, isTube) << viewMode << ", radius " << radius;
        }
        tube->Destroy();
    }
    behind->Destroy();
}

TEST_F(PicksInSpace, FindASheetBeforeWhatLiesCloselyBehindIt)
{
    for (const float size : {100.0f, 1e5f}) { // of a line beside it
        ZelGraphicAttributeSet look = Kind(ZelKindEdge);
        std::vector<Zel3DRep*> reps{new Zel3DCuboidRep({-10, -10, 0}, {20, 0, 0}, {0, 20, 0}, {0, 0, 0.5f}, 0),
                                    new Zel3DLineRep({-9, 1, 0}, {9, 1, 0}),
                                    new Zel3DLineRep({-size, 15, 0}, {size, 15, 0})};
        for (size_t i = 1; i < reps.size(); ++i) reps[i]->SetGraphicAttributes(look);
        for (Zel3DRep* const rep : reps) viewpoint->AddRep(rep);
        for (const ZelProjectionType type : {ZelParallel, ZelPerspective}) {
            viewpoint->SetProjectionType(type);
            const ZelMathPoint2Df pixel = ToPixel({0, 1, 0.5f});
            Pick(pixel.x, pixel.y, 4);
            ASSERT_GT(found.GetPathCount(), 1);
            EXPECT_EQ(Path(0).GetTopRep(), reps[0]) << size << " " << type;
        }
        for (Zel3DRep* const rep : reps) rep->Destroy();
    }
}

TEST_F(PicksInSpace, TakeTheFacesBesideAPickedEdgeWhereOnlyEdgesAreShown)
{
    const ZelVizFacesSelectionModeInWireframe before = ZelGetNewFacesSelectionForWireframeMode();
    const struct {
        ZelVizFacesSelectionModeInWireframe mode;
        unsigned int viewMode;
        float x;
        std::vector<int> found;
    } cases[] = {
        {ZelVizFacesSelectedByNewMode, ZelViewEdges, 6, {LowerEdge, Wall, Lower}},
        {ZelVizFacesSelectedByNewMode, ZelViewEdges, 8, {Upper, Wall}}, // no edge is near
        {ZelVizFacesSelectedByNewMode, ZelViewEdges | ZelViewFaces, 6, {Upper, LowerEdge, Wall, Lower}},
        {ZelVizFacesSelectedAsBefore, ZelViewEdges, 6, {LowerEdge, Upper, Wall}},
    };
    ZelVizUV3DRep* const pipe = MakeCoarsePipe(10, 10, 24);
    float sag = 0;
    auto* const standard = static_cast<Zel3DRep*>(ZelVizConvertUVRepToStdRep(*pipe, sag));
    const TemporaryFolder folder;
    const std::string name = folder / "pipe";
    ASSERT_EQ(ZelWriteWqs(standard, name.c_str()), 0);
    ZelSetLightSceneGraph(1);
    auto* const light = static_cast<Zel3DRep*>(ZelReadWqs(name.c_str(), ZelSettingWqs()));
    ZelSetLightSceneGraph(0);
    for (Zel3DRep* const rep : {static_cast<Zel3DRep*>(pipe), standard, light}) {
        Zel3DBagRep* const leaning = Lean(*rep);
        viewpoint->AddRep(leaning);
        for (const auto& c : cases) {
            ZelSetNewFacesSelectionForWireframeMode(c.mode);
            window->SetViewMode(0xFFFF, 0);
            window->SetViewMode(int(c.viewMode), 1);
            const ZelMathPoint2Df pixel = ToPixel({c.x, 0, 0});
            Pick(pixel.x, pixel.y, 1);
            std::vector<int> expected = c.found;
            if (rep == light && &c == cases) expected.insert(expected.begin() + 1, Upper); // it knows no edge
            EXPECT_EQ(GetElements(found), expected) << rep->IsA() << " " << &c - cases;
        }
        viewpoint->RemoveRep(leaning);
        leaning->Destroy();
    }
    ZelSetNewFacesSelectionForWireframeMode(before);
}

TEST_F(PicksInSpace, FindOnlyWhatThePickModeOfARepLeaves)
{
    const struct {
        int mode;
        std::vector<int> found;
    } cases[] = {{0, {Upper, LowerEdge, Wall}}, {ZelViewFaces, {Upper, Wall}}, {ZelViewEdges, {LowerEdge}}, {4, {}}};
    const ZelMathPoint2Df pixel = ToPixel({6, 0, 0});
    for (const auto& c : cases) {
        ZelVizUV3DRep* const pipe = MakeCoarsePipe(10, 10, 24);
        pipe->SetRepPickMode(c.mode, 1);
        Zel3DBagRep* const leaning = Lean(*pipe);
        Zel3DCustomRep* const behind = MakeSquare(-20);
        viewpoint->AddRep(leaning);
        viewpoint->AddRep(behind);
        Pick(pixel.x, pixel.y, 1);
        ASSERT_GT(found.GetPathCount(), 0);
        EXPECT_EQ(Path(found.GetPathCount() - 1).GetTopRep(), behind) << "others have all";
        std::vector<int> elements = GetElements(found);
        elements.pop_back();
        EXPECT_EQ(elements, c.found) << c.mode;
        viewpoint->RemoveRep(leaning);
        viewpoint->RemoveRep(behind);
        leaning->Destroy();
        behind->Destroy();
    }
}

// The first pick leaves bounds behind that hold the shown parts only.
TEST_F(PicksInSpace, FindHiddenPartsFarFromTheShownOnesBesideThem)
{
    auto* const top = new Zel3DBagRep;
    for (float x = -20; x <= 20; x += 5) {
        auto* const bag = new Zel3DBagRep;
        auto* const hidden = new Zel3DCuboidRep({x - 1, -1, 0}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, 1);
        bag->AddChild(*new Zel3DCuboidRep({x, 5000, 0}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, 1));
        bag->AddChild(*hidden);
        hidden->SetShowMode(1, 0);
        top->AddChild(*bag);
    }
    viewpoint->AddRep(top);
    for (const int showSpace : {1, 0, 1}) {
        viewpoint->SetShowSpace(showSpace);
        Pick(100, 50, 1);
        EXPECT_EQ(found.GetPathCount() > 0, !showSpace);
        EXPECT_EQ(CountIn(-7, 7, ZelPickInside), showSpace ? 0 : 3);
    }
    viewpoint->RemoveRep(top);
    top->Destroy();
}

TEST_F(PicksInSpace, PutPointsBeforeLinesBeforeFaces)
{
    const float points[] = {-50, 0, -5, 50, 0, -5};
    Zel3DCustomRep* rep = MakeSquare(0);
    rep->AddGP(new Zel3DLineGP(points, 2, 1, ZelLineOpen), Kind(ZelKindNone));
    const float origin[] = {0, 0, -8};
    rep->AddGP(new Zel3DMarkerGP(origin, 1, CROSS, 1), Kind(ZelKindNone));
    viewpoint->AddRep(rep);
    Pick(100, 50, 2);
    ASSERT_EQ(found.GetPathCount(), 3);
    EXPECT_EQ(Path(0).GetCurrentSubElement(), 2);
    EXPECT_EQ(Path(1).GetCurrentSubElement(), 1);
    EXPECT_EQ(Path(2).GetCurrentSubElement(), 0);

    found.Reset();
    window->Pick(*viewpoint, ZelPickSimple, {5, 0, 50}, ZelMathDirectionf(0, 0, -1), 1, 100, 2, 2, found, nullptr, 0);
    ASSERT_EQ(found.GetPathCount(), 2); // the marker isn't there
    EXPECT_EQ(Path(0).GetViewpoint(), nullptr);
    EXPECT_NEAR(Path(0).GetGlobalIntersection().x, 5, 0.5f);
    rep->Destroy();

    // So they do in every form that lines have.
    const unsigned int ends[] = {0, 1};
    auto *const compact = new ZelVizMonoWireRep, *const refined = new ZelVizMonoWireRep;
    compact->SetWireEdge(new ZelViz3DLine(points, 2, ZelLineOpen, 1, 0), {});
    refined->SetWireEdge(new ZelVizUV3DLine(points, 2, ZelLineOpen, 1, 0), {});
    Zel3DCustomRep* const square = MakeSquare(0);
    viewpoint->AddRep(square);
    for (Zel3DRep* const line : std::initializer_list<Zel3DRep*>{
             new Zel3DCustomRep(new Zel3DIndexedLineGP(points, 2, 2, ends, 1, ZelLineOpen, 1), {}), compact, refined}) {
        line->SetBoundingElement(Zel3DBoundingSphere({0, 0, -5}, 50, 0));
        viewpoint->AddRep(line);
        Pick(100, 50, 2);
        ASSERT_EQ(found.GetPathCount(), 2) << line->IsA();
        EXPECT_EQ(Path(0).GetTopRep(), line) << line->IsA();
        EXPECT_NEAR(Path(0).GetGlobalIntersection().z, -5, 1e-3f) << line->IsA();
        line->Destroy();
    }
    square->Destroy();
}

// Whichever is drawn first. A box around a part has edges in one place with it.
TEST_F(PicksInSpace, PutLinesBeforeTheEdgesOfABlockAndTheseBeforeOthers)
{
    Zel3DLineRep line({-10, 0, 0}, {10, 0, 0});
    line.SetGraphicAttributes(Kind(ZelKindEdge));
    Zel3DCuboidRep block(0x1FF);
    block.Modify({-10, 0, 0}, {20, 0, 0}, {0, 20, 0}, {0, 0, -20});
    const float points[] = {-10, 0, 0, 10, 0, 0};
    const unsigned ends[] = {0, 1};
    Zel3DCustomRep edge(new Zel3DIndexedLineGP(points, 2, 2, ends, 1, ZelLineOpen, 1), Kind(ZelKindEdge));
    edge.SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 10, 0));
    Zel3DRep* const cases[][2] = {{&line, &block}, {&block, &line}, {&block, &edge}, {&edge, &block}};
    for (const auto& [first, second] : cases) {
        viewpoint->AddRep(first);
        viewpoint->AddRep(second);
        Pick(100, 50, 2);
        const bool hasLine = first == &line || second == &line;
        EXPECT_EQ(Path(0).GetTopRep(), hasLine ? static_cast<Zel3DRep*>(&line) : &block) << first->IsA();
        viewpoint->RemoveRep(first);
        viewpoint->RemoveRep(second);
    }
}

// As the contour around a part has them, and the points of a scan.
TEST_F(PicksInSpace, TakeTheNearestOfALineAndOfPoints)
{
    const float ring[] = {10, 0, 0, 0, 0, -10, -10, 0, 0, 0, 0, 10, 10, 0, 0};
    const auto circle = ZelRef<ZelUVCircle>::Take(new ZelUVCircle({}, {0, 1, 0}, 10));
    auto* const curve = new ZelVizUV3DCanonicalLine(ring, 5, ZelLineOpen, 1, 0);
    curve->SetGeometry(circle.Get());
    auto *const compact = new ZelVizMonoWireRep, *const refined = new ZelVizMonoWireRep;
    compact->SetWireEdge(new ZelViz3DLine(ring, 5, ZelLineOpen, 1, 0), {});
    refined->SetWireEdge(curve, {});
    refined->SetMesh0Quality(10);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{
             compact, refined, new Zel3DCustomRep(new Zel3DMarkerGP(ring, 5, CROSS, 1), {})}) {
        rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 50, 0));
        viewpoint->AddRep(rep);
        Pick(100, 50, 2);
        ASSERT_EQ(found.GetPathCount(), 1) << rep->IsA();
        EXPECT_NEAR(Path(0).GetGlobalIntersection().z, 10, 0.1f) << rep->IsA();
        rep->Destroy();
    }
}

// What ends in the corner of a part lies there as well as its border does.
TEST_F(PicksInSpace, TakeTheBorderAtACorner)
{
    const auto addLine = [](Zel3DCustomRep& rep, const ZelMathPointf& from, const ZelMathPointf& to) {
        const float ends[] = {from.x, from.y, from.z, to.x, to.y, to.z};
        rep.AddGP(new Zel3DLineGP(ends, 2, 1, ZelLineOpen), Kind(ZelKindEdge));
    };
    // Equal plates below each other: one looks along their upright edges.
    viewpoint->SetProjectionType(ZelParallel);
    std::vector<Zel3DCustomRep*> plates;
    for (const float z : {0.f, -10.f, -20.f}) {
        plates.push_back(MakeSquare(z));
        addLine(*plates.back(), {-10, 10, z}, {10, 10, z});
        addLine(*plates.back(), {10, 10, z}, {10, 10, z - 10});
        viewpoint->AddRep(plates.back());
    }
    const ZelMathPoint2Df corner = ToPixel({10, 10, 0});
    for (const float aside : {-1.f, 0.f, 1.f}) {
        Pick(corner.x + aside, corner.y + aside, 3);
        ASSERT_GT(found.GetPathCount(), 0);
        EXPECT_EQ(Path(0).GetTopRep(), plates[0]) << aside;
    }

    // An edge that leads away behind the plate.
    addLine(*plates[0], {10, 10, 0}, {4, 4, -10});
    Pick(corner.x - 1, corner.y + 1, 3);
    ASSERT_GT(found.GetPathCount(), 0);
    EXPECT_EQ(Path(0).GetCurrentSubElement(), 1);
    for (Zel3DCustomRep* const plate : plates) plate->Destroy();
}

TEST_F(PicksInSpace, TakeAMarkOnTheAxisThatOneLooksAlongIfNothingHidesIt)
{
    Zel3DRep* const reps[] = {new Zel3DLineRep({0, 0, -10}, {0, 0, 10}), new Zel3DPointRep({0, 0, 0}, FULLSQUARE),
                              MakeSquare(0)};
    for (const int i : {0, 1}) reps[i]->SetGraphicAttributes(Kind(ZelKindEdge));
    auto* const place = new Zel3DBagRep;
    place->AddChild(*reps[2]);
    for (Zel3DRep* const rep : {reps[0], reps[1], static_cast<Zel3DRep*>(place)}) viewpoint->AddRep(rep);
    for (const float z : {-5.f, 5.f}) {
        place->SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, z)));
        Pick(100, 50, 2);
        ASSERT_GT(found.GetPathCount(), 0);
        EXPECT_EQ(Path(0).GetTopRep(), reps[z < 0]) << z;
    }
    for (Zel3DRep* const rep : {reps[0], reps[1], static_cast<Zel3DRep*>(place)}) rep->Destroy();
}

TEST_F(PicksInSpace, FindWhatHasASizeOnTheScreenInStretchedParts)
{
    for (const ZelMathVectorf& size : {ZelMathVectorf(1, 1, 1), ZelMathVectorf(0.2f, 1, 1), ZelMathVectorf(1, 5, 1)}) {
        Zel4x4Matrix frame;
        auto* const axes = new Zel3DAxisRep(frame, 10, 3);
        auto* const part = new Zel3DBagRep;
        part->SetMatrix({{size.x, 0, 0}, {0, size.y, 0}, {0, 0, size.z}, {0, 0, 0}});
        part->AddChild(*axes);
        viewpoint->AddRep(part);
        const float length = 9 * window->GetPixelDensity();
        const ZelMathPoint2Df origin = ToPixel({0, 0, 0});
        Pick(origin.x + length, origin.y, 1);
        EXPECT_GT(found.GetPathCount(), 0) << size.x << " " << size.y;
        Pick(origin.x, origin.y - length, 1);
        EXPECT_GT(found.GetPathCount(), 0) << size.x << " " << size.y;
        part->Destroy();
    }
}

TEST_F(PicksInSpace, FindPartsOfPrimitivesInLineDrawings)
{
    Zel3DCustomRep* const square = MakeSquare(0);
    viewpoint->AddRep(square);
    for (const unsigned mode : {ZelViewHiddenLineRemoval, ZelViewHiddenLineCulling, ZelViewOutlines}) {
        window->SetViewMode(0xFFFF, 0);
        window->SetViewMode(int(mode), 1);
        Pick(110, 50, 2);
        EXPECT_EQ(found.GetPathCount(), 1) << mode;
    }
    square->Destroy();
}

TEST_F(PicksInSpace, TakeTheNearestOfEqualPartsInLineDrawings)
{
    viewpoint->SetProjectionType(ZelParallel); // along their sides
    window->SetViewMode(0xFFFF, 0);
    window->SetViewMode(int(ZelViewHiddenLineRemoval), 1);
    std::vector<Zel3DRep*> parts;
    for (const float z : {-30.f, -20.f, -10.f}) {
        parts.push_back(new Zel3DCuboidRep({-10, -10, z}, {20, 0, 0}, {0, 20, 0}, {0, 0, 10}, ZelColorRed));
        viewpoint->AddRep(parts.back());
    }
    for (const ZelMathPointf& place : {ZelMathPointf(10, 10, 0), ZelMathPointf(-10, 10, 0), ZelMathPointf(10, 3, 0)}) {
        const ZelMathPoint2Df pixel = ToPixel(place);
        Pick(pixel.x, pixel.y, 3);
        ASSERT_GT(found.GetPathCount(), 0);
        EXPECT_EQ(Path(0).GetTopRep(), parts.back()) << place.x << " " << place.y;
    }
    for (Zel3DRep* const part : parts) part->Destroy();
}

int reads; // of faces below
class CountedFace : public Zel3DFaceGP {
public:
    using Zel3DFaceGP::Zel3DFaceGP;
    ZelVizPrimitive* GetVizPrimitive(int& allocated) override
    {
        ++reads;
        return Zel3DFaceGP::GetVizPrimitive(allocated);
    }
};

// The joint of two parts is cut, so that the upper one is gone.
TEST_F(PicksInSpace, LeaveOutWhatStandsOnACut)
{
    viewpoint->SetMainViewpoint(1);
    Zel3DRep* const lower = new Zel3DCuboidRep({-9, -9, -5}, {18, 0, 0}, {0, 18, 0}, {0, 0, 5}, ZelColorRed);
    auto* const corner = new ZelSurfacicRep; // only its faces tell that it is a solid
    Zel3DFaceGP* faces[2];
    for (const int i : {0, 1}) { // one stands on the cut, the other lies in it
        const float y = i ? 5 : -5, z = i ? 0 : 5, points[] = {-5, -5, 0, 5, -5, 0, 5, y, z};
        const float n = i ? 0 : -1, m = i ? -1 : 0, normals[] = {0, n, m, 0, n, m, 0, n, m};
        const int triangle[] = {0, 3, 6};
        faces[i] = new CountedFace(points, 9, normals, 9, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                   nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
        ZelGraphicAttributeSet look;
        look.SetGeometryKind(ZelKindVolume);
        look.SetTransparentMode(i == 0); // one sees the other from behind
        corner->AddGeomFace(faces[i], new ZelGraphicAttributeSet(look));
    }
    const int upwards[] = {3, 6}, between[] = {0, 3};
    corner->AddGeomEdge(new Zel3DEdgeGP(faces[0], nullptr, upwards, 2));
    constexpr int many = 1000; // which are looked at together
    for (int i = 0; i < many; ++i) {
        auto* const edge = new Zel3DEdgeGP(faces[0], faces[1], between, 2);
        i % 2 ? corner->AddGeomEdge(edge) : corner->AddGeomElt(ZelGeomInnerEdges, edge, nullptr);
    }
    Zel3DRep* const gone[] = {new Zel3DCuboidRep({-5, -5, 0}, {10, 0, 0}, {0, 10, 0}, {0, 0, 5}, ZelColorRed),
                              new Zel3DCylinderRep({0, 0, 0}, {0, 0, 5}, 5, nullptr), corner};
    const float joint[] = {0, 0, 0}, kept[] = {0, 0, -1};
    window->AddClippingPlane(1, joint, kept, 0);
    viewpoint->AddRep(lower);
    for (Zel3DRep* const upper : gone) {
        viewpoint->AddRep(upper);
        for (const unsigned mode : {unsigned(ZelViewFaces), unsigned(ZelViewHiddenLineRemoval),
                                    ZelViewHiddenLineRemoval | ZelViewHiddenEdges}) {
            window->SetViewMode(0xFFFF, 0);
            window->SetViewMode(int(mode), 1);
            for (const float x : {-5.f, -4.f, 0.f, 3.f, 5.f})
                for (const float y : {-5.f, 0.f}) {
                    const ZelMathPoint2Df pixel = ToPixel({x, y, 0});
                    Pick(pixel.x, pixel.y, 3);
                    for (int i = 0; i < found.GetPathCount(); ++i)
                        EXPECT_EQ(Path(i).GetTopRep(), lower) << mode << " " << x << " " << y;
                }
            reads = 0;
            EXPECT_EQ(CountIn(-8, 8, ZelPickInside), 0) << mode;
            EXPECT_LT(reads, many / 2) << mode;
        }
        upper->Destroy();
    }
    lower->Destroy();
}

// Whatever else their part has.
TEST_F(PicksInSpace, FindSheetsThatLieInACut)
{
    viewpoint->SetMainViewpoint(1);
    auto* const part = new ZelSurfacicRep;
    for (const ZelGeometryKind kind : {ZelKindVolume, ZelKindSkin}) {
        const float z = kind == ZelKindSkin ? 0 : -9, corners[] = {-5, -5, z, 5, -5, z, 0, 5, z};
        const int triangle[] = {0, 3, 6};
        part->AddGeomFace(new Zel3DFaceGP(corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                          nullptr, 0, ZelCopyVertices, nullptr),
                          new ZelGraphicAttributeSet(Kind(kind)));
    }
    Zel3DCustomRep* const square = MakeSquare(0);
    square->SetGraphicAttributes(Kind(ZelKindVolume));
    for (Zel3DRep* const rep : {static_cast<Zel3DRep*>(part), static_cast<Zel3DRep*>(square)}) {
        viewpoint->AddRep(rep);
        for (const float side : {-1.f, 1.f}) {
            const float point[] = {0, 0, 0}, kept[] = {0, 0, side};
            window->AddClippingPlane(1, point, kept, 0);
            Pick(100, 50, 1);
            ASSERT_GT(found.GetPathCount(), 0) << side;
            EXPECT_EQ(Path(0).GetCurrentSubElement(), rep == part) << side;
            window->RemoveClippingPlane();
        }
        rep->Destroy();
    }
}

TEST_F(PicksInSpace, LeaveOutWhatClippingPlanesCutAway)
{
    Zel3DCustomRep* rep = MakeSquare(0);
    viewpoint->AddRep(rep);
    viewpoint->SetMainViewpoint(1);
    const float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
    window->AddClippingPlane(1, point, normal, 0);
    const auto isHit = [&](float x) {
        ZelMathPoint2Df pixel;
        viewpoint->ComputePixelFromModel({x, 1, 0}, pixel, 200, 100, window->GetPixelDensity(),
                                         window->GetPixelAspect());
        Pick(pixel.x, pixel.y, 1);
        return found.GetPathCount() == 1;
    };
    EXPECT_TRUE(isHit(6));
    EXPECT_FALSE(isHit(-6));
    window->RemoveClippingPlane();
    EXPECT_TRUE(isHit(-6));
    viewpoint->RemoveRep(rep);
    rep->Destroy();
}

// A square whose left half is cut away, in each of the ways that there are, counts as its right half in every style.
TEST_F(PicksInSpace, KnowNothingOfWhatIsCutAway)
{
    viewpoint->SetMainViewpoint(1);
    const auto expectRightHalf = [&](const char* cut) {
        EXPECT_EQ(CountIn(4, 5, ZelPickSimple), 1) << cut;
        EXPECT_EQ(CountIn(-5, -4, ZelPickSimple), 0) << cut;
        EXPECT_EQ(CountIn(-1, 15, ZelPickInside), 1) << cut;
        EXPECT_EQ(CountIn(-15, -1, ZelPickNoOutside), 0) << cut;
        EXPECT_EQ(CountIn(-15, -1, ZelPickOutside), 1) << cut;
        EXPECT_EQ(CountIn(-15, 5, ZelPickNoInside), 1) << cut;
        EXPECT_EQ(CountIn(-15, 15, ZelPickNoInside), 0) << cut;
        const ZelMathPoint2Df low = ToPixel({-1, -12, 0}), high = ToPixel({12, 12, 0});
        const float polygon[] = {low.x, 100 - low.y, high.x, 100 - low.y, high.x, 100 - high.y, low.x, 100 - high.y};
        found.Reset();
        window->Pick(ZelPickInsidePolygon, 0, 0, 0, 0, found, nullptr, polygon, 4, 0);
        EXPECT_EQ(found.GetPathCount(), 1) << cut;
    };
    const auto show = [&](Zel3DBagRep* bag, const char* cut) {
        bag->AddChild(*MakeSquare(0));
        viewpoint->AddRep(bag);
        expectRightHalf(cut);
        viewpoint->RemoveRep(bag);
        bag->Destroy();
    };
    const float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
    window->AddClippingPlane(1, point, normal, 0);
    show(new Zel3DBagRep, "planes of the window");
    window->RemoveClippingPlane();

    ZelMathPlane plane(ZelMathPoint(0, 0, 0), ZelMathVector(1, 0, 0));
    window->SetSeeThruPlane(&plane);
    window->SetSeeThruMode(1);
    auto* const copying = new CopyBag;
    copying->AddChild(*MakeSquare(0));
    viewpoint->AddRep(copying);
    EXPECT_EQ(CountIn(4, 5, ZelPickSimple), 1);
    EXPECT_EQ(CountIn(-5, -4, ZelPickSimple), 0);
    viewpoint->RemoveRep(copying);
    copying->Destroy();
    window->SetSeeThruMode(0);

    auto* moved = new Zel3DBagRep; // the planes go along with it
    moved->SetMatrix(Zel4x4Matrix(ZelMathVectorf(30, 0, 0)));
    auto* back = new PlaneBag;
    auto* inner = new Zel3DBagRep;
    inner->SetMatrix(Zel4x4Matrix(ZelMathVectorf(-30, 0, 0)));
    moved->AddChild(*inner);
    inner->AddChild(*back);
    back->AddChild(*MakeSquare(0));
    viewpoint->AddRep(moved);
    expectRightHalf("planes of a bag");
    viewpoint->RemoveRep(moved);
    moved->Destroy();

    const auto profile =
        ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, ZelMathDirectionf(0, 0, 1), 1));
    const float line[] = {0, -20, 0, 0, 20, 0};
    profile->SetPolygon(2, line);
    const auto sections = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
    sections->AddClippingGeom(profile.Get());
    auto* filtered = new Zel3DFilterBagRep;
    filtered->AddFilter(sections.Get());
    show(filtered, "sections");
}

// Through a section a solid looks solid, however it is placed.
TEST_F(PicksInSpace, MeetTheSurfaceOfACut)
{
    const auto profile =
        ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, ZelMathDirectionf(1, 0, 0), 1));
    const float line[] = {0, -50, 10, 0, 50, 10};
    profile->SetPolygon(2, line);
    const auto sections = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
    sections->AddClippingGeom(profile.Get());
    auto* const cut = new Zel3DFilterBagRep;
    cut->AddFilter(sections.Get());
    auto* const mirrored = new Zel3DBagRep;
    mirrored->SetMatrix(Zel4x4Matrix({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}));
    cut->AddChild(*mirrored);
    auto* const cuboid = new Zel3DCuboidRep({-5, -5, 0}, {10, 0, 0}, {0, 10, 0}, {0, 0, 20}, 1);
    auto* const tube = new Zel3DCylinderRep(ZelMathPointf(0, 0, 0.1f), ZelMathPointf(0, 0, 20), 5, nullptr);
    viewpoint->AddRep(cut);
    for (Zel3DRep* rep : {static_cast<Zel3DRep*>(cuboid), static_cast<Zel3DRep*>(tube)})
        for (Zel3DBagRep* bag : {static_cast<Zel3DBagRep*>(cut), mirrored}) {
            bag->AddChild(*rep);
            for (const int style : {ZelPickSimple, ZelPickSimpleWithNormal}) {
                const ZelMathPoint2Df pixel = ToPixel({1, 2, 10});
                Pick(pixel.x, pixel.y, 1, style);
                ASSERT_GE(found.GetPathCount(), 1);
                EXPECT_EQ(Path(0)[Path(0).Size() - 1], rep);
                EXPECT_NEAR(Path(0).GetGlobalIntersection().z, 10, 1e-3f);
                EXPECT_NEAR(std::abs(Path(0).GetGlobalNormal().z), 1, 1e-3f);
                Pick(1, 1, 1, style);
                EXPECT_EQ(found.GetPathCount(), 0);
            }
            bag->RemoveChild(*rep);
        }
    // Of two that run into each other the picture shows the one that ends first.
    constexpr float inch = 25.4f, away = 1000;         // one has another unit, and another place in its own frame
    auto* const withEdges = new Zel3DCuboidRep(0x1FF); // which come after its faces
    withEdges->Modify({-5 / inch, -5 / inch, -away / inch}, {10 / inch, 0, 0}, {0, 10 / inch, 0}, {0, 0, 20 / inch});
    auto* const inInches = new Zel3DBagRep;
    inInches->SetMatrix(Zel4x4Matrix({inch, 0, 0}, {0, inch, 0}, {0, 0, inch}, {0, 0, away}));
    inInches->AddChild(*withEdges);
    for (Zel3DRep* first : {static_cast<Zel3DRep*>(inInches), static_cast<Zel3DRep*>(tube)}) {
        cut->AddChild(*first);
        cut->AddChild(first == tube ? static_cast<Zel3DRep&>(*inInches) : *tube);
        const ZelMathPoint2Df pixel = ToPixel({1, 2, 10});
        Pick(pixel.x, pixel.y, 1);
        ASSERT_GE(found.GetPathCount(), 1);
        EXPECT_EQ(Path(0)[Path(0).Size() - 1], tube);
        cut->RemoveChild(*inInches);
        cut->RemoveChild(*tube);
    }
    inInches->Destroy();
    viewpoint->RemoveRep(cut);
    cut->Destroy();
    cuboid->Destroy();
    tube->Destroy();
}

// The box chooses reps and leaves them whole: one that reaches into it is found all over, one beside it nowhere.
TEST_F(PicksInSpace, FollowTheBoxOfTheWindow)
{
    const float points[] = {-3, 0, 0, 3, 0, 0, 0, -3, 0, 0, 3, 0, 0, 0, -3, 0, 0, 3};
    const float normals[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
    window->SetBoxPointAndNormal(6, points, normals);
    Zel3DCustomRep *const inside = MakeSquare(0), *const beside = MakeSquare(-20);
    viewpoint->AddRep(inside);
    viewpoint->AddRep(beside);
    for (const bool isMain : {true, false}) {
        viewpoint->SetMainViewpoint(isMain);
        EXPECT_EQ(CountIn(6, 7, ZelPickSimple), isMain ? 1 : 2);
        EXPECT_EQ(CountIn(-1, 1, ZelPickSimple), isMain ? 1 : 2);
        EXPECT_EQ(Path(0).GetTopRep(), inside);
    }
    for (Zel3DCustomRep* rep : {inside, beside}) {
        viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
}

TEST_F(PicksInSpace, LeaveOutDamagedAndPlacelessReps)
{
    const float corners[] = {-10, -10, 0, 10, -10, 0, 0, 30, 0};
    const int damaged[] = {0, 3, 3000000};
    auto* rep = new Zel3DCustomRep;
    rep->AddGP(new Zel3DFaceGP(corners, 9, nullptr, 0, damaged, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                               ZelCopyVertices, nullptr),
               Kind(ZelKindSkin));
    viewpoint->AddRep(rep);
    const float points[18] = {}, normals[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
    window->SetBoxPointAndNormal(6, points, normals);
    rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 60, 0));
    Pick(100, 50, 2);
    EXPECT_EQ(found.GetPathCount(), 0);

    rep->SetBoundingElement(Zel3DBoundingSphere({NAN, 0, 0}, 1, 0));
    Pick(10, 10, 2);
    EXPECT_EQ(found.GetPathCount(), 0);
    viewpoint->RemoveRep(rep);
    rep->Destroy();
}

TEST_F(PicksInSpace, FindWhatHasNoBoundsBesideWhatHasThem)
{
    Zel3DCustomRep *const open = MakeSquare(0), *const small = MakeSquare(0);
    Zel3DBoundingSphere everywhere;
    everywhere.SetState(ZelBoundingElement::Unbounded);
    open->SetBoundingElement(everywhere);
    small->SetBoundingElement(Zel3DBoundingSphere({500, 0, 0}, 1, 0));
    auto* const bag = new Zel3DBagRep;
    bag->AddChild(*open);
    bag->AddChild(*small);
    viewpoint->AddRep(bag);
    Pick(100, 50, 2);
    EXPECT_EQ(found.GetPathCount(), 1);
    EXPECT_EQ(CountIn(-15, 15, ZelPickInside), 1);
    viewpoint->RemoveRep(bag);
    bag->Destroy();
}

TEST_F(PicksInSpace, TakeSmallRepsWhereTheyStand)
{
    Zel3DCustomRep *const wall = MakeSquare(0), *const behind = MakeSquare(-5), *const before = MakeSquare(5);
    for (Zel3DCustomRep* small : {behind, before})
        small->SetBoundingElement(Zel3DBoundingSphere({0, 0, small == before ? 5.f : -5.f}, 1.5f, 0));
    for (Zel3DCustomRep* rep : {wall, behind, before}) viewpoint->AddRep(rep);
    Pick(100, 50, 4);
    ASSERT_EQ(found.GetPathCount(), 3);
    EXPECT_EQ(Path(0).GetTopRep(), before);
    EXPECT_EQ(Path(1).GetTopRep(), wall);
    for (Zel3DCustomRep* rep : {wall, behind, before}) {
        viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
}

TEST_F(PicksInSpace, FindNothingBehindTheEyeHoweverFarOneSees)
{
    Zel3DCustomRep* const lawn = MakeSquare(0);
    auto* const star = new Zel3DPointRep;
    for (Zel3DRep* const rep : {static_cast<Zel3DRep*>(lawn), static_cast<Zel3DRep*>(star)}) viewpoint->AddRep(rep);
    for (const float distance : {1e3f, 1e8f, 1e18f}) {
        star->BuildPoint({0, distance, 0}, DOT);
        for (const float slope : {0.3f, -0.5f}) { // the sky, and the lawn ahead
            viewpoint->Set({0, 0, 1.7f}, ZelMathDirectionf(0, 1, slope), ZelMathDirectionf(0, 0, 1));
            viewpoint->SetFocus(5);
            viewpoint->SetNearFar(200, 100, window->GetPixelDensity());
            Pick(100, 50, 2);
            EXPECT_EQ(found.GetPathCount(), slope < 0) << distance;
        }
    }
    for (Zel3DRep* const rep : {static_cast<Zel3DRep*>(lawn), static_cast<Zel3DRep*>(star)}) rep->Destroy();
}

TEST_F(PicksInSpace, FindSmallPartsOfLargeScenesInParallelViews)
{
    auto* const part = new Zel3DPointRep({1, 2, 3}, CROSS);
    Zel3DRep* const reps[] = {part, new Zel3DPointRep({1e8f, 3e7f, 0}, CROSS), new Zel3DPointRep({-1e8f, 0, 0}, CROSS)};
    for (Zel3DRep* const rep : reps) viewpoint->AddRep(rep);
    viewpoint->SetProjectionDirectionAs(ZelMathDirectionf(-1.1f, -1, -1)); // its shift is of no use to them
    viewpoint->SetNearFar(200, 100, window->GetPixelDensity());
    for (const float turn : {0.5f, 0.6f, 0.7f}) {
        const ZelMathDirectionf sight(-turn, 0.7f, -0.75f);
        viewpoint->Set(ZelMathPointf() - 50 * sight, sight, ZelMathDirectionf(0, 0, 1));
        viewpoint->SetFocus(50);
        viewpoint->SetProjectionType(ZelParallel);
        viewpoint->SetNearFar(200, 100, window->GetPixelDensity());
        const ZelMathPoint2Df pixel = ToPixel({1, 2, 3});
        Pick(pixel.x, pixel.y, 2);
        ASSERT_EQ(found.GetPathCount(), 1) << turn;
        EXPECT_EQ(Path(0).GetTopRep(), part);
    }
    for (Zel3DRep* const rep : reps) rep->Destroy();
}

TEST_F(PicksInSpace, FindWhatLiesBetweenTheDistancesOfARay)
{
    Zel3DCustomRep* rep = MakeSquare(0);
    viewpoint->AddRep(rep);
    const auto count = [&](float nearValue, float farValue) { // from a tenth of a thousandth above the square
        found.Reset();
        window->Pick(*viewpoint, ZelPickSimple, {1, 2, 1e-4f}, ZelMathDirectionf(0, 0, -1), nearValue, farValue, 2, 2,
                     found, nullptr, 0);
        return found.GetPathCount();
    };
    EXPECT_EQ(count(1e-5f, 1e-3f), 1);
    EXPECT_EQ(count(0, 1), 1);
    EXPECT_EQ(count(5e-4f, 1e-3f), 0);
    viewpoint->RemoveRep(rep);
    rep->Destroy();
}

// Handles, which whatever is drawn over them doesn't cover.
TEST_F(PicksInSpace, PutWhatIsRaisedFirst)
{
    const float points[] = {-10, 0, 0, 10, 0, 0}, corners[] = {-10, -10, 0, 10, -10, 0, 0, 10, 0};
    const int triangle[] = {0, 3, 6};
    auto* const handle = new Zel3DCustomRep(new Zel3DLineGP(points, 2, 1, ZelLineOpen), Kind(ZelKindNone));
    auto* const face = new Zel3DCustomRep(new Zel3DFaceGP(corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr,
                                                          nullptr, 0, nullptr, nullptr, 0, ZelCopyVertices, nullptr),
                                          Kind(ZelKindNone));
    for (Zel3DCustomRep* const rep : {handle, face}) {
        rep->SetBoundingElement(Zel3DBoundingSphere({}, 60, 0));
        viewpoint->AddRep(rep);
    }
    for (const bool isRaised : {false, true}) {
        if (isRaised) handle->SetInheritanceMode(ZelInheritPickPriority);
        Pick(100, 50, 2);
        ASSERT_EQ(found.GetPathCount(), 2);
        EXPECT_EQ(Path(0).GetTopRep(), isRaised ? handle : face);
    }
    for (Zel3DCustomRep* const rep : {handle, face}) {
        viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
}

TEST_F(PicksInSpace, FindWhatWasDrawnLastInOrderedDrawings)
{
    const float corners[] = {-10, -10, 10, -10, 10, 10, -10, 10};
    auto* const bag = new Zel2DBagRep;
    auto* const last = new Zel2DPolygonRep(corners, 4, 1);
    for (Zel2DRep* const rep : {new Zel2DPolygonRep(corners, 4, 1), last}) {
        rep->SetGraphicAttributes(Kind(ZelKindSkin));
        bag->AddChild(*rep);
    }
    auto* const drawing = new Zel2DTo3DRep(bag, {}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    drawing->SetOrdered(1, 0);
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{drawing, MakeSquare(1)}) viewpoint->AddRep(rep);
    Pick(100, 50, 2);
    ASSERT_EQ(found.GetPathCount(), 3);
    EXPECT_EQ(Path(0)[2], last) << "nor does the square over it hide it";
    while (auto* const rep = (*viewpoint->GetRepList())[0]) {
        viewpoint->RemoveRep(static_cast<Zel3DRep*>(rep));
        rep->Destroy();
    }
}

// A triangle that a primitive of an application draws itself, below a matrix that stretches it.
TEST_F(PicksInSpace, GiveNormalsThatStandOnWhatIsStretched)
{
    struct Slope : ZelDynamicGP {
        void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override
        {
            float a[] = {-10, -10, -10}, b[] = {10, -10, 10}, c[] = {0, 10, 0};
            render.ImmediateDrawTriangle(a, b, c);
        }
    };
    auto* const rep = new Zel3DCustomRep(new Slope, Kind(ZelKindSkin));
    rep->SetBoundingElement(Zel3DBoundingSphere({}, 60, 0));
    auto* const bag = new Zel3DBagRep;
    bag->SetMatrix({{4, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}});
    bag->AddChild(*rep);
    viewpoint->AddRep(bag);
    for (const int style : {ZelPickSimple, ZelPickSimpleWithNormal}) {
        Pick(100, 50, 0.1f, style);
        ASSERT_EQ(found.GetPathCount(), 1);
        const ZelMathDirectionf normal = Path(0).GetGlobalNormal();
        EXPECT_NEAR(normal.x / normal.z, -0.25f, 1e-4f);
        EXPECT_NEAR(normal.y, 0, 1e-4f);
    }
    viewpoint->RemoveRep(bag);
    bag->Destroy();
}

TEST_F(PicksInSpace, FindTheSameAlongThePathToAllThatIsThere)
{
    auto* const bag = new Zel3DBagRep;
    bag->AddChild(*new Zel3DCylinderRep({0, -5, 0}, {0, 5, 0}, 3, nullptr));
    auto* const alone = new Zel3DCylinderRep({0, -5, 0}, {0, 5, 0}, 3, nullptr);
    for (Zel3DRep* const top : std::initializer_list<Zel3DRep*>{bag, alone}) {
        viewpoint->AddRep(top);
        ZelRepPath path(viewpoint);
        path.AddRep(top, 0);
        if (top == bag) path.AddRep((*bag->GetChildren())[0], 0);
        for (const bool isRay : {false, true})
            for (const int style : {ZelPickSimple, ZelPickInside, ZelPickNoOutside, ZelPickSimpleWithNormal,
                                    ZelPickNoInside, ZelPickFacesInTrap}) {
                if (isRay && style == ZelPickFacesInTrap) continue;
                const float size = style == ZelPickSimple || style == ZelPickSimpleWithNormal ? 2 : 50;
                std::vector<int> sizes[2]; // of the paths that are found, without and with the path
                for (const bool isAlong : {false, true}) {
                    ZelRepPath* const along = isAlong ? &path : nullptr;
                    found.Reset();
                    if (isRay)
                        window->Pick(*viewpoint, style, {0, 0, 50}, ZelMathDirectionf(0, 0, -1), 1, 100, size, size,
                                     found, along, 0);
                    else
                        window->Pick(style, 100, 50, size, size, found, along, nullptr, 0, 0);
                    for (int i = 0; i < found.GetPathCount(); ++i) sizes[isAlong].push_back(Path(i).Size());
                }
                EXPECT_EQ(sizes[0], sizes[1]) << style << isRay;
                if (style != ZelPickNoInside) EXPECT_FALSE(sizes[1].empty()) << style << isRay;
            }
        path.AddRep(path[0], 1); // leads in a circle
        Pick(100, 50, 2);
        window->Pick(ZelPickSimple, 100, 50, 2, 2, found, &path, nullptr, 0, 0);
        viewpoint->RemoveRep(top);
        top->Destroy();
    }
}

// Faces by their corners, wherever the bags above place them.
TEST_F(PicksInSpace, TellTheFacesInATrap)
{
    Zel3DCustomRep* rep = MakeSquare(0);
    for (const float x : {20.f, 30.f}) {
        const float corners[] = {x, 0, 0, x + 5, 0, 0, x, 5, 0};
        const int triangle[] = {0, 3, 6};
        rep->AddGP(new Zel3DFaceGP(corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                   nullptr, 0, ZelCopyVertices, nullptr),
                   Kind(ZelKindSkin));
    }
    auto *const outer = new Zel3DBagRep, *const inner = new Zel3DBagRep;
    outer->SetMatrix(Zel4x4Matrix(ZelMathVectorf(-20, 0, 0)));
    inner->SetMatrix(Zel4x4Matrix(ZelMathVectorf(-5, 0, 0)));
    inner->AddChild(*rep);
    outer->AddChild(*inner);
    viewpoint->AddRep(outer);

    const auto facesIn = [&](float left, float right, ZelRepPath* path) {
        const float x1 = ToPixel({left, 0, 0}).x, x2 = ToPixel({right, 0, 0}).x;
        found.Reset();
        window->Pick(ZelPickFacesInTrap, (x1 + x2) / 2, 50, (x2 - x1) / 2, 50, found, path, nullptr, 0, 0);
        std::string faces;
        for (int i = 0; i < found.GetPathCount(); ++i) faces += std::to_string(Path(i).GetCurrentSubElement());
        std::ranges::sort(faces);
        return faces;
    };
    ZelRepPath path(viewpoint);
    for (ZelRep* step : {static_cast<ZelRep*>(outer), static_cast<ZelRep*>(inner), static_cast<ZelRep*>(rep)})
        path.AddRep(step, 0);
    for (ZelRepPath* along : {static_cast<ZelRepPath*>(nullptr), &path}) {
        EXPECT_EQ(facesIn(-6, 11, along), "12");
        EXPECT_EQ(facesIn(4, 6, along), "2");
        EXPECT_EQ(Path(0).Size(), 3);
        EXPECT_NEAR(Path(0).GetGlobalIntersection().x, 5, 1e-3f);
        EXPECT_EQ(facesIn(-28, -22, along), "") << "inside the square";
        EXPECT_EQ(facesIn(-40, 40, along), "012");
    }
    viewpoint->RemoveRep(outer);
    outer->Destroy();
}

TEST_F(PicksInSpace, TakeSmallRepsWhole)
{
    Zel3DCustomRep* rep = MakeSquare(0);
    rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 15, 0));
    viewpoint->AddRep(rep);
    Pick(100, 50, 45);
    ASSERT_EQ(found.GetPathCount(), 1);
    EXPECT_EQ(Path(0).GetDimension(), 0);
    EXPECT_FALSE(Path(0).HasSubElement());
    viewpoint->RemoveRep(rep);
    rep->Destroy();
}

// Lines without depths, and the nearest faces, whenever they are met.
TEST_F(PicksInSpace, LoseOnlyWhatMayBeHiddenWhenTheListIsFull)
{
    const float points[] = {-50, 0, 5, 50, 0, 5};
    Zel3DCustomRep* rep = MakeSquare(0);
    for (const float z : {2.0f, -2.0f, 1.0f, -1.0f}) {
        const float triangle[] = {-10, -10, z, 10, -10, z, 0, 10, z};
        const int corners[] = {0, 3, 6};
        rep->AddGP(new Zel3DFaceGP(triangle, 9, nullptr, 0, corners, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                   nullptr, 0, ZelCopyVertices, nullptr),
                   Kind(ZelKindSkin));
    }
    rep->AddGP(new Zel3DLineGP(points, 2, 1, ZelLineOpen), Kind(ZelKindNone));
    viewpoint->AddRep(rep);
    found.SetMaxPickLimit(2);
    Pick(100, 50, 2);
    ASSERT_EQ(found.GetPathCount(), 3);
    EXPECT_EQ(Path(0).GetCurrentSubElement(), 5);
    EXPECT_EQ(Path(1).GetCurrentSubElement(), 1);
    EXPECT_EQ(Path(2).GetCurrentSubElement(), 3);
    viewpoint->RemoveRep(rep);
    rep->Destroy();
}

TEST_F(PicksInSpace, FindCurvedFacesByTheirNormals)
{
    const float corners[] = {-10, -10, 0, 10, -10, 0, 0, 30, 0}, normals[] = {-1, 0, 1, 1, 0, 1, 0, 0, 1};
    const float below[] = {-20, -20, -5, 20, -20, -5, 0, 60, -5}, plane[] = {0, 0, 1};
    const int triangle[] = {0, 6, 3}; // it turns away from the eye, but its normals don't
    auto* const rep = new ZelSurfacicRep;
    const auto add = [&](const float* points, const float* outwards, int floats) {
        rep->AddGeomFace(new Zel3DFaceGP(points, 9, outwards, floats, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                         nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr),
                         new ZelGraphicAttributeSet(Kind(ZelKindVolume)));
    };
    add(corners, normals, 9);
    add(below, plane, 3);
    viewpoint->AddRep(rep);
    for (const bool isStripped : {false, true}) { // then they share a buffer with plane ones
        if (isStripped) rep->StripGeometry();
        const ZelMathPoint2Df pixel = ToPixel({5, -10 + 1e-2f, 0});
        for (const int style : {ZelPickSimple, ZelPickSimpleWithNormal}) {
            Pick(pixel.x, pixel.y, 2, style);
            ASSERT_GT(found.GetPathCount(), 0);
            EXPECT_EQ(Path(0).GetCurrentSubElement(), 0) << isStripped << style;
        }
        const ZelMathDirectionf normal = Path(0).GetGlobalNormal();
        EXPECT_NEAR(normal.x / normal.z, 0.5f, 0.01f) << isStripped; // half-way from the middle to the corner
        EXPECT_NEAR(normal.y, 0, 1e-5f);
    }
    viewpoint->RemoveRep(rep);
    rep->Destroy();
}

// A cylinder of few facets, which lies across the view.
TEST_F(PicksInSpace, GiveTheNormalOfCylinders)
{
    auto* rep = new Zel3DCylinderRep(ZelMathPointf(-20, 0, 0), ZelMathPointf(20, 0, 0), 10, nullptr);
    rep->SetGraphicAttributes(Kind(ZelKindVolume));
    viewpoint->AddRep(rep);
    for (float y = -9; y < 9; y += 0.7f) {
        const ZelMathPoint2Df pixel = ToPixel({1.3f, y, std::sqrt(100 - y * y)});
        Pick(pixel.x, pixel.y, 0.1f, ZelPickSimpleWithNormal);
        ASSERT_GE(found.GetPathCount(), 2) << y; // in and out again
        const ZelMathDirectionf normal = Path(0).GetGlobalNormal();
        EXPECT_NEAR(normal.x, 0, 1e-3f);
        EXPECT_NEAR(std::abs(normal.y), std::abs(y) / 10, 0.05f);
    }
    viewpoint->Set({-90, 0, 0}, {1, 0, 0}, {0, 1, 0});
    for (const float y : {1.3f, 0.f}) { // also where triangles meet
        const ZelMathPoint2Df pixel = ToPixel({-20, y, y / 2});
        Pick(pixel.x, pixel.y, 2, ZelPickSimpleWithNormal);
        ASSERT_EQ(found.GetPathCount(), 2) << y; // through both ends
        EXPECT_NEAR(Path(0).GetGlobalIntersection().y, y, 1e-3f);
        for (const int i : {0, 1}) EXPECT_NEAR(Path(i).GetGlobalNormal().x, i ? 1 : -1, 1e-5f);
    }
    auto* const line = new Zel3DLineRep({-30, -5, 0}, {-30, 5, 0});
    line->SetGraphicAttributes(Kind(ZelKindEdge));
    viewpoint->AddRep(line);
    Pick(100, 50, 2, ZelPickSimpleWithNormal);
    EXPECT_EQ(Path(0).GetTopRep(), line) << "before the cylinder";
    for (Zel3DRep* const shown : {static_cast<Zel3DRep*>(rep), static_cast<Zel3DRep*>(line)}) {
        viewpoint->RemoveRep(shown);
        shown->Destroy();
    }
}

// How reps lie to a rectangle counts by their geometry, not by the spheres around them.
TEST_F(PicksInSpace, TellWhatLiesInsideARectangleAndWhatCrossesIt)
{
    const auto makeLine = [](float x1, float x2) {
        const float points[] = {x1, 0, 0, x2, 0, 0};
        auto* rep = new Zel3DCustomRep;
        rep->AddGP(new Zel3DLineGP(points, 2, 1, ZelLineOpen), Kind(ZelKindEdge));
        rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 200, 0));
        return rep;
    };
    ZelRep* const reps[] = {makeLine(-5, 5), makeLine(-80, 80), MakeSquare(0), makeLine(60, 80)};
    auto* bag = new Zel3DBagRep;
    for (ZelRep* rep : reps) bag->AddChild(*rep);
    viewpoint->AddRep(bag);
    window->InitViewpoints();

    ZelMathPoint2Df edge;
    const auto pick = [&](int style, float halfWidth) {
        viewpoint->ComputePixelFromModel({halfWidth, 0, 0}, edge, 200, 100, window->GetPixelDensity(),
                                         window->GetPixelAspect());
        Pick(100, 50, edge.x - 100, style);
        std::string names;
        for (int i = 0; i < found.GetPathCount(); ++i) {
            EXPECT_EQ(Path(i).Size(), 2);
            EXPECT_LT(Path(i).GetDeep(), 1) << "how far away they are";
            names += char('a' + (std::ranges::find(reps, Path(i)[1]) - reps));
        }
        return names;
    };
    EXPECT_EQ(pick(ZelPickInside, 15), "ac");
    EXPECT_EQ(pick(ZelPickNoOutside, 15), "abc");
    EXPECT_EQ(pick(ZelPickOutside, 15), "d");
    EXPECT_EQ(pick(ZelPickNoInside, 15), "bd");
    EXPECT_EQ(pick(ZelPickNoOutside, 3), "abc"); // no corner of theirs lies in it
    EXPECT_EQ(pick(ZelPickInside, 3), "");

    // Polygons: around everything but the long line; the same with a notch from above as far as the middle.
    const auto pickPolygon = [&](std::initializer_list<ZelMathPointf> corners) {
        std::vector<float> points;
        for (const ZelMathPointf& corner : corners) {
            viewpoint->ComputePixelFromModel(corner, edge, 200, 100, window->GetPixelDensity(),
                                             window->GetPixelAspect());
            points.insert(points.end(), {edge.x, 100 - edge.y});
        }
        found.Reset();
        window->Pick(ZelPickInsidePolygon, 0, 0, 0, 0, found, nullptr, points.data(), int(corners.size()), 0);
        return found.GetPathCount();
    };
    EXPECT_EQ(pickPolygon({{-20, -20, 0}, {20, -20, 0}, {20, 20, 0}, {-20, 20, 0}}), 2);
    EXPECT_EQ(pickPolygon({{-20, -20, 0}, {20, -20, 0}, {20, 20, 0}, {1, 20, 0}, {0, 1, 0}, {-1, 20, 0}, {-20, 20, 0}}),
              1);                                                                    // the square crosses the notch
    EXPECT_EQ(pickPolygon({{-20, 5, 0}, {20, 5, 0}, {20, 20, 0}, {-20, 20, 0}}), 0); // above the line
    viewpoint->RemoveRep(bag);
    bag->Destroy();
}

TEST(PicksInViewers, EndInTheBackground)
{
    const EnvironmentVariable display("DISPLAY", nullptr);
    const auto viewer = ZelRef<ZelVizViewer>::Take(new ZelVizViewer("Viewer", 200, 100, 0));
    ZelPickPathList found;
    viewer->Pick(ZelPickSimple, 100, 50, 2, 2, found, nullptr, nullptr, 0, 0);
    ASSERT_EQ(found.GetPathCount(), 1);
    EXPECT_EQ(found.GetPickPathList()[0]->Size(), 0);
    viewer->Pick(ZelPickSimplePlain, 100, 50, 2, 2, found, nullptr, nullptr, 0, 0);
    EXPECT_EQ(found.GetPathCount(), 0);
}

TEST(PicksInViewers, LookCloselyFirstIfTheUserWantsThat)
{
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", 200, 100, 0));
    Zel3DViewpoint& viewpoint = *viewer->GetMain3DViewpoint();
    viewpoint.Set({0, 0, 100}, ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    viewpoint.SetFocus(100);
    Zel3DBagRep* const leaning = Lean(*MakeCoarsePipe(10, 10, 24));
    viewer->AddRep(leaning);
    viewer->SetViewMode(0xFFFF, 0);
    viewer->SetViewMode(ZelViewEdges, 1);

    const ZelVizFacesSelectionModeInWireframe before = ZelGetNewFacesSelectionForWireframeMode();
    const struct {
        int isAccurate;
        ZelVizFacesSelectionModeInWireframe mode;
        float x;
        std::vector<int> found;
    } cases[] = {
        {0, ZelVizFacesSelectedAsBefore, 5, {LowerEdge, Upper, Lower}},
        {1, ZelVizFacesSelectedAsBefore, 5, {Upper, Lower}},
        {1, ZelVizFacesSelectedByNewMode, 5, {Lower}},      // of these the one beside the edge
        {1, ZelVizFacesSelectedAsBefore, -13, {LowerEdge}}, // nothing is closer
    };
    for (const auto& c : cases) {
        ZelSetAccuratePickingMode(c.isAccurate);
        ZelSetNewFacesSelectionForWireframeMode(c.mode);
        const ZelMathPoint2Df pixel = viewpoint.GetView().ToPixel({c.x, 0, 0}, viewer->GetSupport()->GetScreen());
        ZelPickPathList found;
        viewer->Pick(ZelPickSimplePlain, pixel.x, pixel.y, 4, 4, found, nullptr, nullptr, 0, 0);
        EXPECT_EQ(GetElements(found), c.found) << &c - cases;
    }
    ZelSetAccuratePickingMode(0);
    ZelSetNewFacesSelectionForWireframeMode(before);
    viewer->RemoveRep(leaning);
    leaning->Destroy();
}

TEST(PicksInDrawings, FollowWhatIsTurned)
{
    const EnvironmentVariable display("DISPLAY", nullptr);
    const auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(200, 200));
    auto* const viewpoint = new Zel2DViewpoint;
    const float corners[] = {-10, -10, 10, -10, 10, 10, -10, 10};
    auto* const square = new Zel2DPolygonRep(corners, 4, 1);
    auto* const bag = new Zel2DBagRep;
    const float c = std::numbers::sqrt2_v<float> / 2;
    Zel3x3Matrix turned({c, c}, {-c, c}, {0, 0});
    bag->SetMatrix(turned);
    bag->AddChild(*square);
    viewpoint->AddRep(bag);
    window->AddViewpoint(viewpoint, 1);
    window->InitViewpoints();

    const auto isHit = [&](float x, float y) { // in the drawing
        float px = 0, py = 0;
        viewpoint->ComputePixelFromModel(x, y, px, py, 200, 200, window->GetPixelDensity(), window->GetPixelAspect());
        ZelPickPathList found;
        window->Pick(ZelPickSimple, px, py, 1, 1, found, nullptr, nullptr, 0, 0);
        return found.GetPathCount() == 1 && found.GetPickPathList()[0]->Size() == 2;
    };
    EXPECT_TRUE(isHit(0, 0));
    EXPECT_TRUE(isHit(13, 0)); // a corner now
    EXPECT_TRUE(isHit(0, -13));
    EXPECT_FALSE(isHit(9, 9)); // was one

    float left = 0, right = 0, y = 0;
    const auto toPixel = [&](float x, float& px) {
        viewpoint->ComputePixelFromModel(x, 0, px, y, 200, 200, window->GetPixelDensity(), window->GetPixelAspect());
    };
    const auto countInside = [&](float halfWidth) {
        toPixel(-halfWidth, left);
        toPixel(halfWidth, right);
        ZelPickPathList found;
        window->Pick(ZelPickInside, (left + right) / 2, y, (right - left) / 2, (right - left) / 2, found, nullptr,
                     nullptr, 0, 0);
        return found.GetPathCount();
    };
    EXPECT_EQ(countInside(15), 1);
    EXPECT_EQ(countInside(12), 0); // the corners reach out
    EXPECT_EQ(countInside(12), 0);

    // Where the viewpoint shows only a part of the window, the rest has nothing to pick.
    viewpoint->CreateClippedViewport({-8, -20}, {20, 20});
    EXPECT_FALSE(isHit(-13, 0));
    EXPECT_TRUE(isHit(0, 0));
    viewpoint->RemoveRep(bag);
    bag->Destroy();
}

// One that lies in a polygon, as large as the polygon almost, whose box reaches out at its corners.
TEST(PicksInDrawings, LieWithinPolygonsByTheirShape)
{
    const EnvironmentVariable display("DISPLAY", nullptr);
    const auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(200, 200));
    auto* const viewpoint = new Zel2DViewpoint;
    const float corners[] = {-10, 10, 10, 10, 0, -10};
    auto* const triangle = new Zel2DPolygonRep(corners, 3, 1);
    viewpoint->AddRep(triangle);
    window->AddViewpoint(viewpoint, 1);
    window->InitViewpoints();
    for (const float size : {0.9f, 1.1f}) {
        float outline[6];
        for (int i = 0; i < 6; i += 2) {
            viewpoint->ComputePixelFromModel(size * corners[i], size * corners[i + 1], outline[i], outline[i + 1], 200,
                                             200, window->GetPixelDensity(), window->GetPixelAspect());
            outline[i + 1] = 200 - outline[i + 1];
        }
        ZelPickPathList found;
        window->Pick(ZelPickInsidePolygon, 0, 0, 0, 0, found, nullptr, outline, 3, 0);
        EXPECT_EQ(found.GetPathCount(), size > 1) << size;
    }
    viewpoint->RemoveRep(triangle);
    triangle->Destroy();
}

// An area and its border are one thing: a rectangle within the area doesn't leave it outside.
TEST(PicksInDrawings, JudgeAreasWithTheirBorders)
{
    const EnvironmentVariable display("DISPLAY", nullptr);
    const auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(200, 200));
    auto* const viewpoint = new Zel2DViewpoint;
    const float corners[] = {-10, -10, 10, -10, 10, 10, -10, 10};
    const int count = 4, withBorder = 2;
    auto* const area = new Zel2DPerforatedPolygonRep(1, &count, corners, withBorder);
    viewpoint->AddRep(area);
    window->AddViewpoint(viewpoint, 1);
    window->InitViewpoints();
    for (const auto& [style, expected] :
         {std::pair(ZelPickOutside, 0), {ZelPickNoInside, 1}, {ZelPickNoOutside, 1}, {ZelPickInside, 0}}) {
        ZelPickPathList found;
        window->Pick(style, 100, 100, 5, 5, found, nullptr, nullptr, 0, 0);
        EXPECT_EQ(found.GetPathCount(), expected) << style;
    }
    viewpoint->RemoveRep(area);
    area->Destroy();
}

// A rep with a line in the lower left corner and something else in the upper right one, of 10 by 3 at least. On a sheet
// and on one that lies in space.
TEST(PicksInDrawings, CountTextsAndImagesWithTheRestOfTheirReps)
{
    const EnvironmentVariable display("DISPLAY", nullptr);
    auto* const plane = new Zel2DViewpoint;
    auto* const space = new Zel3DViewpoint;
    space->Set({0, 0, 100}, ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    space->SetFocus(100);
    space->SetAngle(12);
    const std::pair<ZelRef<ZelGraphicWindow>, ZelViewpoint*> views[] = {
        {ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(200, 200)), plane},
        {ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(200, 200)), space}};
    for (const auto& [window, viewpoint] : views) {
        window->AddViewpoint(viewpoint, 1);
        window->InitViewpoints();
    }
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(60, 20, ZelPixelImageRGB));
    image->SetXPixelSize(0.25f);
    image->SetYPixelSize(0.25f);
    std::fill_n(image->GetPixelsToModify(), 3 * 60 * 20, static_cast<unsigned char>(0));
    const auto drawing = ZelRef<ZelPixelImage>::Take(image->Duplicate(ZelPixelImageBiLevel));
    const float place[] = {0, 0}, line[] = {-15, -5, -10, -5};
    const float strip[] = {0, 0, 0, 3, 10, 0, 10, 3}, colours[12] = {};
    const unsigned char bits[] = {0xFF, 0xFF, 0xFF};
    const struct {
        const char* name;
        ZelGraphicPrimitive* element;
    } cases[] = {
        {"image", new Zel2DImagePixelGP(place, image.Get(), 0, 0, 0, 0)},
        {"image with a size", new Zel2DImagePixelGP(place, image.Get(), 1, 0, 0, 0)},
        {"black and white", new Zel2DImagePixelGP(place, drawing.Get(), 1, 0, 0, 0)},
        {"bitmap", new Zel2DBitmapGP(0, 0, bits, 8, 3, 0, 2, 1, 0)},
        {"strip", new Zel2DQuadStripGP(strip, 4, colours)},
        {"text", new Zel2DGeometricTextGP(place, "HIHHI", 5, 0, 3, 1, ZelFont::sGetDefaultStrokeFont(), 0, 0, -10000, 1,
                                          0, 0, ZelFont::sGetVisuFontCurrentVersion())},
    };
    for (const auto& c : cases) {
        auto* const rep = new Zel2DCustomRep(c.element, ZelGraphicAttributeSet());
        rep->AddGP(new Zel2DLineGP(line, 2, 1, ZelLineOpen), ZelGraphicAttributeSet());
        rep->SetBoundingElement(Zel2DBoundingBox(-15, 21, -5, 6));
        auto* const sheet = new Zel2DTo3DRep;
        sheet->AddChild(*rep);
        plane->AddRep(rep);
        space->AddRep(sheet);
        for (const auto& view : views) {
            SCOPED_TRACE(testing::Message() << c.name << " " << &view - views);
            const auto pick = [&](int style, float left, float low, float right, float high) {
                const auto& [window, viewpoint] = view;
                const zel::Screen s = window->GetScreen();
                ZelMathPoint2Df from, to;
                viewpoint->ComputePixelFromModel({left, high, 0}, from, s.width, s.height, s.density, s.aspect);
                viewpoint->ComputePixelFromModel({right, low, 0}, to, s.width, s.height, s.density, s.aspect);
                ZelPickPathList found;
                window->Pick(style, (from.x + to.x) / 2, (from.y + to.y) / 2, (to.x - from.x) / 2, (to.y - from.y) / 2,
                             found, nullptr, nullptr, 0, 0);
                return found.GetPathCount() > 0;
            };
            EXPECT_TRUE(pick(ZelPickSimple, 0, 1, 3, 2));
            EXPECT_FALSE(pick(ZelPickSimple, 1, -2, 2, -1));
            EXPECT_TRUE(pick(ZelPickInside, -16, -6, 22, 8));
            EXPECT_FALSE(pick(ZelPickInside, -16, -6, -9, -4)) << "around the line";
            EXPECT_TRUE(pick(ZelPickNoInside, -16, -6, -9, -4));
            EXPECT_FALSE(pick(ZelPickInside, -16, -6, 2, 8)) << "it sticks out";
            EXPECT_TRUE(pick(ZelPickOutside, -16, 10, -9, 12));
        }
        space->RemoveRep(sheet);
        sheet->Destroy();
        plane->RemoveRep(rep);
        rep->Destroy();
    }
}

// The text tells which of its characters lies under the pointer, and the nearest boundary between two of them.
TEST(PicksInDrawings, NameTheCharacterOfATextWithARectangle)
{
    const EnvironmentVariable display("DISPLAY", nullptr);
    const auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(200, 200));
    auto* const viewpoint = new Zel2DViewpoint;
    const float position[] = {-15, 0};
    auto* const text = new Zel2DGeometricTextGP(position, "HIHHI", 5, 0, 3, 1, ZelFont::sGetDefaultStrokeFont(), 0, 0,
                                                -10000, 1, 0, 0, ZelFont::sGetVisuFontCurrentVersion());
    text->SetApplicativePickingRectangle(0, 100, 0, 5);
    auto* const rep = new Zel2DCustomRep(text, ZelGraphicAttributeSet());
    viewpoint->AddRep(rep);
    window->AddViewpoint(viewpoint, 1);
    window->InitViewpoints();

    const auto pick = [&](float x, float y) {
        viewpoint->ComputePixelFromModel(x, y, x, y, 200, 200, window->GetPixelDensity(), window->GetPixelAspect());
        ZelPickPathList found;
        window->Pick(ZelPickSimple, x, y, 1, 1, found, nullptr, nullptr, 0, 0);
        return found.GetPathCount() == 1 ? found.GetPickPathList()[0]->GetId() : -1;
    };
    const auto& rectangle = *text->GetApplicativePickingRectangle();
    ASSERT_EQ(rectangle.last, 4);
    for (int i = 0; i < 5; ++i) {
        const float* const start = rectangle.lines[0].data() + 2 * i;
        const float width = start[2] - start[0], y = (start[1] + rectangle.lines[1][2 * size_t(i) + 1]) / 2;
        EXPECT_EQ(pick(start[0] + 0.2f * width, y), i + (i << 16));
        EXPECT_EQ(pick(start[0] + 0.8f * width, y), i + ((i + 1) << 16));
    }
    EXPECT_EQ(pick(-25, 2), -1);
    EXPECT_EQ(pick(-10, 20), -1);
    viewpoint->RemoveRep(rep);
    rep->Destroy();
}

// A frame with a notch from above, around a bar that reaches out of it on both sides.
TEST(PicksInDrawings, EndAtScissors)
{
    class Frame : public Zel2DBagRep {
    public:
        int IsAScissorRep() const override { return 1; }
        float* GetScissorPolygon() const override { return m_polygon; }

    private:
        mutable float m_polygon[15] = {7, -20, -20, 20, -20, 20, 20, 5, 20, 0, -10, -5, 20, -20, 20};
    };
    const EnvironmentVariable display("DISPLAY", nullptr);
    const auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(200, 200));
    auto* const viewpoint = new Zel2DViewpoint;
    const float corners[] = {-40, -2, 40, -2, 40, 2, -40, 2};
    auto* const frame = new Frame;
    frame->AddChild(*new Zel2DPolygonRep(corners, 4, 1));
    viewpoint->AddRep(frame);
    window->AddViewpoint(viewpoint, 1);
    window->InitViewpoints();

    const auto count = [&](float left, float right, int style) {
        float x1 = 0, x2 = 0, y = 0;
        viewpoint->ComputePixelFromModel(left, 0, x1, y, 200, 200, window->GetPixelDensity(), window->GetPixelAspect());
        viewpoint->ComputePixelFromModel(right, 0, x2, y, 200, 200, window->GetPixelDensity(),
                                         window->GetPixelAspect());
        ZelPickPathList found;
        window->Pick(style, (x1 + x2) / 2, y, (x2 - x1) / 2, 50, found, nullptr, nullptr, 0, 0);
        return found.GetPathCount();
    };
    EXPECT_EQ(count(-11, -9, ZelPickSimple), 1);
    EXPECT_EQ(count(-0.5f, 0.5f, ZelPickSimple), 0);
    EXPECT_EQ(count(29, 31, ZelPickSimple), 0);
    EXPECT_EQ(count(-25, 25, ZelPickInside), 1);
    EXPECT_EQ(count(-0.5f, 0.5f, ZelPickNoOutside), 0);
    EXPECT_EQ(count(25, 45, ZelPickNoOutside), 0);
    viewpoint->RemoveRep(frame);
    frame->Destroy();
}

} // namespace
