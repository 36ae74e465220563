// Views without hidden lines, as whole frames of the driver.
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DPolyBezierGP.h"
#include "kernel/drawing2d/Zel2DPolygonGP.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/hiddenlines/ZelComputeHRV.h"
#include "kernel/hiddenlines/ZelHLRDisplayList.h"
#include "kernel/hiddenlines/ZelHLROutputMaker.h"
#include "kernel/hiddenlines/ZelHLRPlaneView.h"
#include "kernel/hiddenlines/ZelProtocolHLRPlaneView.h"
#include "kernel/hiddenlines/ZelVisHLRClippingVolumeBy2DProfile.h"
#include "kernel/passes/ZelPassHLR.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/primitives/Zel3DArrowGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCloudOfPointsRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCurvedPipeRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "tests/plugins/opengl/CutBag.h"
#include "tests/plugins/opengl/Pictures.h"
#include "tests/support/CurvedSolids.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <cmath>
#include <cstring>
#include <filesystem>
#include <unordered_map>
#include <vector>

#include <gtest/gtest.h>

using namespace zel;

namespace {
constexpr int Size = 160;

// A square across the line of sight, with its border as edges.
ZelSurfacicRep* MakeSquare(float x, float y, float z, float half, unsigned int color = 0x808080FF)
{
    const float corners[] = {x - half, y - half, z, x + half, y - half, z,
                             x + half, y + half, z, x - half, y + half, z};
    const float normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9}, border[] = {0, 3, 6, 9, 0};
    auto* const face = new Zel3DFaceGP(corners, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
    ZelGraphicAttributeSet surface, edge;
    surface.SetTrueColor(color);
    surface.SetTransparentMode(surface.GetAlpha() < 255);
    surface.SetGeometryKind(ZelKindSkin);
    edge.SetColorRGBA(255, 255, 255, 255);
    edge.SetGeometryKind(ZelKindEdge);
    auto* const rep = new ZelSurfacicRep;
    rep->AddGeomFace(face, new ZelGraphicAttributeSet(surface));
    rep->AddGeomEdge(new Zel3DEdgeGP(face, nullptr, border, 5));
    rep->SetGeomEdgesAttribut(edge);
    rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(x, y, z), 1.5f * half, 0));
    return rep;
}

// The eye looks down the z axis; a unit has 20 pixels.
class HiddenLines : public testing::Test {
protected:
    HiddenLines()
    {
        support = CreatePictureSupport(Size, Size);
        viewpoint->SetAngle(4.5739213f);
        viewpoint->SetMainViewpoint(1);
        support->AddViewpoint(viewpoint, 1);
        support->SetBackgroundColor(0, 0, 0);
        for (ZelSurfacicRep* square : {front, back}) viewpoint->AddRep(square);
    }
    ~HiddenLines() override
    {
        support->RemoveViewpoint(viewpoint);
        viewpoint->Release();
        for (ZelSurfacicRep* square : {front, back}) square->Destroy();
    }
    bool Draw() // whether it took another tree of passes
    {
        const bool rebuilds = support->GetUpdatePassAlgoFlag() || !support->GetPassContainer();
        support->Draw();
        return rebuilds;
    }
    int CountLit(float x0, float y0, float x1, float y1) // pixels within a rectangle of the scene
    {
        const auto image = ZelRef<ZelPixelImage>::Take(support->GrabPixelImage(
            Size / 2 + int(20 * x0), Size / 2 + int(20 * y0), int(20 * (x1 - x0)), int(20 * (y1 - y0)), nullptr, 0));
        int width, height, lit = 0;
        image->GetSize(width, height);
        for (int i = 0; i < width * height; ++i) lit += image->GetPixelsToRead()[i * image->GetbytesPerPixel()] > 100;
        return lit;
    }

    ZelRef<ZelSupport> support;
    Zel3DViewpoint* viewpoint = new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                                   ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50);
    ZelSurfacicRep *front = MakeSquare(0, 0, 2, 1), *back = MakeSquare(1, 0, 0, 1);
};

TEST_F(HiddenLines, FacesHideTheEdgesBehindThem)
{
    support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    EXPECT_TRUE(Draw());
    EXPECT_GT(CountLit(-1.2f, -0.5f, -0.8f, 0.5f), 15) << "the front square's left side";
    EXPECT_GT(CountLit(1.8f, -0.5f, 2.2f, 0.5f), 15) << "the other one's right side";
    EXPECT_EQ(CountLit(-0.2f, -0.5f, 0.2f, 0.5f), 0) << "its left side is hidden";
    EXPECT_EQ(CountLit(0.3f, -0.5f, 0.8f, 0.5f), 0) << "faces";

    viewpoint->SetOrigin(ZelMathPointf(-2, 0, 50));
    EXPECT_FALSE(Draw()) << "the passes stay";
    EXPECT_EQ(CountLit(-1.2f, -0.5f, -0.8f, 0.5f), 0) << "the last picture";
    EXPECT_GT(CountLit(0.8f, -0.5f, 1.2f, 0.5f), 15);

    support->SetViewMode(ZelViewHiddenEdges, 1);
    Draw();
    const int dotted = CountLit(1.8f, -0.5f, 2.2f, 0.5f);
    EXPECT_GT(dotted, 3);
    EXPECT_LT(dotted, 15);
}

TEST_F(HiddenLines, EdgesAreMergedAnewForOneFrameOnly)
{
    support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    Draw();
    ZelVisGPUStorageManager& storages = *support->GetVisuContext()->GetGPUStorageManager();
    storages.SetStatus(1); // as when materials are shown for the first time
    Draw();
    EXPECT_EQ(storages.GetStatus(), 0u);
}

TEST_F(HiddenLines, NoneShowAtTheBorderOfACut)
{
    for (ZelSurfacicRep* square : {front, back}) viewpoint->RemoveRep(square);
    support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    auto* const bag = new CutBag;
    bag->AddChild(*MakeSquare(0, 0, 2, 6)); // its own border lies beside the window
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(255, 255, 255, 255);
    look.SetGeometryKind(ZelKindEdge);
    for (int i = 0; i < 20; ++i) {
        auto* const line = new Zel3DLineRep({0.3f * float(i) - 4, -5, 0}, {0.4f * float(i) - 4, 5, -1});
        look.SetThickness(i % 2 ? 1 : 5);
        line->SetGraphicAttributes(look);
        bag->AddChild(*line);
    }
    viewpoint->AddRep(bag);
    const float outline[] = {-3, -2, 3, -2.5f, 2, 2, -2, 1}, point[] = {0, 0, 0},
                normal[] = {0.8f, 1, 0}; // through the eye
    const int mode = 0;
    const auto detail = ZelRef<ZelVisFilter>::Take(ZelVisPolygonalScissorFilter::Create(
        4, outline, {}, ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 1, 0), {}));
    const auto plane = ZelRef<ZelVisFilter>::Take(ZelVisClippingFilter::Create(1, point, normal, &mode, nullptr));
    for (ZelVisFilter* const filter : {detail.Get(), plane.Get()}) {
        bag->AddFilter(filter);
        Draw();
        EXPECT_EQ(CountLit(-4, -4, 4, 4), 0) << (filter == plane.Get() ? "plane" : "detail");
        bag->RemoveFilter(filter);
    }
    viewpoint->RemoveRep(bag);
    bag->Destroy();
}

TEST_F(HiddenLines, NothingHidesThemThatIsCutAwayUpToItsLastFace)
{
    for (ZelSurfacicRep* square : {front, back}) viewpoint->RemoveRep(square);
    support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    auto* const bag = new CutBag;
    auto* const line = new Zel3DLineRep({-2, -2, -0.5f}, {2, 1, -0.5f});
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(255, 255, 255, 255);
    look.SetGeometryKind(ZelKindEdge);
    line->SetGraphicAttributes(look);
    bag->AddChild(*line);
    auto* const solid = new Zel3DCuboidRep({-2.5f, -2.5f, 0}, {5, 0, 0}, {0, 5, 0}, {0, 0, 2}, ZelColorWhite);
    viewpoint->AddRep(bag);
    const float point[] = {0, 0, 0}, down[] = {0, 0, -1};
    const int mode = 0;
    const auto plane = ZelRef<ZelVisFilter>::Take(ZelVisClippingFilter::Create(1, point, down, &mode, nullptr));
    for (const bool isSection : {false, true}) {
        if (isSection)
            bag->Cut({10, 0, 0, -10, 0, 0});
        else
            bag->AddFilter(plane.Get());
        for (const float tilt : {0.f, 0.1f, 0.23f, 0.37f}) {
            bag->SetMatrix(Zel4x4Matrix({std::cos(tilt), 0, std::sin(tilt)}, {0, 1, 0},
                                        {-std::sin(tilt), 0, std::cos(tilt)}, {0.1f, 0, tilt}));
            Draw();
            const int whole = CountLit(-1.5f, -1.7f, 1.5f, 0.8f);
            bag->AddChild(*solid);
            Draw();
            EXPECT_GT(whole, 40) << tilt;
            EXPECT_EQ(CountLit(-1.5f, -1.7f, 1.5f, 0.8f), whole) << (isSection ? "section, " : "plane, ") << tilt;
            bag->RemoveChild(*solid);
        }
        if (!isSection) bag->RemoveFilter(plane.Get());
    }
    viewpoint->RemoveRep(bag);
    bag->Destroy();
    solid->Destroy();
}

// Such as the rims of a housing that is cut along its joint, or of a slice, also when the eye hardly looks onto them.
TEST_F(HiddenLines, ThoseInACutAreWhole)
{
    for (ZelSurfacicRep* square : {front, back}) viewpoint->RemoveRep(square);
    support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    for (const float height : {1.f, 0.2f}) {
        auto* const bag = new CutBag;
        bag->AddChild(*new Zel3DCuboidRep({-2, -2, -height}, {4, 0, 0}, {0, 4, 0}, {0, 0, height}, ZelColorWhite));
        viewpoint->AddRep(bag);
        const float points[] = {0, 0, 0, 0, 0, -height}, normals[] = {0, 0, -1, 0, 0, 1};
        const int modes[] = {0, 0};
        const auto planes =
            ZelRef<ZelVisFilter>::Take(ZelVisClippingFilter::Create(2, points, normals, modes, nullptr));
        std::vector<int> whole;
        for (const char* const cut : {"", "planes", "sections"}) {
            if (*cut == 'p') bag->AddFilter(planes.Get());
            if (*cut == 's') bag->Cut({10, 0, 0, -10, 0, 0}), bag->Cut({-10, 0, -height, 10, 0, -height});
            size_t view = 0;
            for (const float slope : {0.05f, 0.1f, 0.2f, 1.f})
                for (const ZelMathDirectionf& up : {ZelMathDirectionf(0, 0, 1), ZelMathDirectionf(-0.8f, 0.6f, 1)}) {
                    const ZelMathDirectionf sight(0.6f, 0.8f, -slope);
                    viewpoint->Set(ZelMathPointf(0, 0, 0) - 50 * sight, sight, up);
                    viewpoint->Orthogonalize();
                    Draw();
                    const int lit = CountLit(-4, -4, 4, 4);
                    if (!*cut) whole.push_back(lit);
                    EXPECT_NEAR(lit, whole[view++], 2) << cut << ' ' << slope << ' ' << height;
                }
            if (*cut == 'p') bag->RemoveFilter(planes.Get());
        }
        viewpoint->RemoveRep(bag);
        bag->Destroy();
    }
}

// Half a tube along the x axis. Its borders are edges, which often lie on the contour.
ZelSurfacicRep* MakeGutter()
{
    constexpr int facets = 20;
    std::vector<float> points;
    std::vector<int> triangles, border;
    for (int i = 0; i <= facets; ++i) {
        const float angle = float(ZelPI) * float(i) / facets;
        for (const float x : {-1.5f, 1.5f}) points.insert(points.end(), {x, std::cos(angle), std::sin(angle)});
        const int a = 6 * i, b = a + 3;
        if (i < facets) triangles.insert(triangles.end(), {a, b, b + 3, a + 6, b, b + 6});
        border.push_back(a);
        border.insert(border.begin(), b);
    }
    border.push_back(border.front());
    auto* const face = new Zel3DFaceGP(points.data(), int(points.size()), nullptr, 0, triangles.data(), 2 * facets,
                                       nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, ZelCopyVertices, nullptr);
    auto* const rep = new ZelSurfacicRep;
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(255, 255, 255, 255);
    look.SetGeometryKind(ZelKindSkin);
    rep->AddGeomFace(face, new ZelGraphicAttributeSet(look));
    rep->AddGeomEdge(new Zel3DEdgeGP(face, nullptr, border.data(), int(border.size())));
    look.SetGeometryKind(ZelKindEdge);
    rep->SetGeomEdgesAttribut(look);
    rep->ComputeBoundingElement(1);
    return rep;
}

TEST_F(HiddenLines, ContoursOfRoundPartsSurroundWhatTheirFacesCover)
{
    for (ZelSurfacicRep* square : {front, back}) viewpoint->RemoveRep(square);
    support->DisableLighting(1);
    const auto draw = [this](int viewMode) { // the lit pixels
        support->SetViewMode(0xFFFF, 0);
        support->SetViewMode(viewMode, 1);
        Draw();
        const auto picture = ZelRef<ZelPixelImage>::Take(support->GrabPixelImage(0, 0, Size, Size, nullptr, 0));
        std::vector<bool> lit;
        for (int i = 0; i < Size * Size; ++i)
            lit.push_back(picture->GetPixelsToRead()[i * picture->GetbytesPerPixel()] > 100);
        return lit;
    };
    // Whether any, or each, pixel up to a distance is lit.
    const auto count = [](const std::vector<bool>& lit, int x, int y, int reach) {
        int found = 0;
        for (int j = std::max(y - reach, 0); j <= std::min(y + reach, Size - 1); ++j)
            for (int i = std::max(x - reach, 0); i <= std::min(x + reach, Size - 1); ++i)
                found += lit[size_t(j * Size + i)];
        return found;
    };

    Zel3DRep* const tubes[] = {new Zel3DCylinderRep({-1.5f, 0, 0}, {1.5f, 0, 0}, 1, nullptr), MakeBend(0.7f),
                               MakeGutter()};
    for (Zel3DRep* tube : tubes) {
        tube->SetColorRGBA(255, 255, 255, 255);
        viewpoint->AddRep(tube);
        for (int side = 0; side < 40; ++side) {
            const ZelMathDirectionf sight(std::sin(float(side) * 1.3f), std::cos(float(side) * 1.3f),
                                          0.9f * std::sin(float(side) * 0.7f + 1));
            const ZelMathDirectionf tilted(0.1f, 0.2f, 1), axis(1, 0, 0); // upright, whole sides lie in one column
            viewpoint->Set(ZelMathPointf(0.3f, 0.3f, 0) - 50 * sight, sight, side % 2 ? axis : tilted);
            viewpoint->Orthogonalize();
            const std::vector<bool> faces = draw(ZelViewFaces), lines = draw(ZelViewHiddenLineRemoval);
            int open = 0, outside = 0, covered = 0;
            for (int y = 0; y < Size; ++y)
                for (int x = 0; x < Size; ++x) {
                    const bool isCovered = faces[size_t(y * Size + x)];
                    covered += isCovered;
                    open += isCovered && count(faces, x, y, 1) < 9 && count(lines, x, y, 2) == 0;
                    outside += lines[size_t(y * Size + x)] && count(faces, x, y, 2) == 0;
                }
            EXPECT_GT(covered, 500);
            EXPECT_EQ(open, 0) << side;
            EXPECT_TRUE(outside == 0 || tube == tubes[2]) << side; // whose faces are seen edge-on
        }
        viewpoint->RemoveRep(tube);
        tube->Destroy();
    }
}

// Whatever look they have taken from each other, and also when they are selected.
TEST_F(HiddenLines, SurfacesOnlyHideAndLinesAreOnlyHidden)
{
    for (ZelSurfacicRep* square : {front, back}) viewpoint->RemoveRep(square);
    Zel3DCuboidRep solid({-1, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, ZelColorWhite);
    Zel3DLineRep line({-3, 0.4f, -4}, {3, 0.4f, -4});
    line.SetGraphicAttributes(solid.GetGraphicAttributes());
    viewpoint->AddRep(&line);

    ZelGraphicAttributeSet unlit;
    unlit.SetColorRGBA(255, 255, 255, 255);
    unlit.SetGeometryKind(ZelKindEdge);
    auto* const unlitSolid = new Zel3DCuboidRep(solid.GetCorner(), {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, ZelColorWhite);
    unlitSolid->SetGraphicAttributes(unlit);
    ZelSurfacicRep* const unlitSquare = MakeSquare(0, 0, 0, 1);
    unlitSquare->SetGeomFaceAttribut(0, unlit);
    ZelVizUV3DRep* const sphere = MakeCoarseSphere(1, 16); // which has no attributes at all
    const float corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    auto* const mirror =
        new Zel3DMirrorRep(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);

    // An application's own
    struct Area : ZelDynamicGP {
        void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override
        {
            float corners[][3] = {{-1.1f, -1.1f, 0}, {1.1f, -1.1f, 0}, {0, 4, 0}};
            render.ImmediateDrawTriangle(corners[0], corners[1], corners[2]);
        }
    };
    auto* const area = new Zel3DCustomRep(new Area, solid.GetGraphicAttributes());
    area->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 4, 0));

    const auto countFilled = [this] { // in the middle, where there are no edges
        return CountLit(-0.5f, -0.5f, 0.5f, 0.5f);
    };
    for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{&solid, unlitSolid, unlitSquare, sphere, mirror, area}) {
        viewpoint->AddRep(rep);
        const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
        path->AddRep(rep, 0);
        ZelVizBasePathElementRep selection(path.Get(), 1);
        for (const int mode : {ZelViewHiddenLineRemoval, ZelViewHiddenLineCulling}) {
            support->SetViewMode(0xFFFF, 0);
            support->SetViewMode(mode, 1);
            Draw();
            EXPECT_EQ(countFilled(), 0) << rep->IsA();
            EXPECT_GT(CountLit(1.5f, 0.2f, 2.5f, 0.6f), 15) << rep->IsA() << ": the line beside it";
            viewpoint->AddRepForHighlight(&selection);
            Draw();
            EXPECT_EQ(countFilled(), 0) << rep->IsA() << " selected by its path";
            viewpoint->RemoveRepFromHighlight(&selection);
            rep->SetHighlightMode(1, 0);
            Draw();
            EXPECT_EQ(countFilled(), 0) << rep->IsA() << " selected by its mode";
            EXPECT_GT(CountLit(-1.2f, -1.2f, 1.2f, 1.2f), 15) << rep->IsA() << ": its border";
            rep->SetHighlightMode(0, 0);
        }
        viewpoint->RemoveRep(rep);
        if (rep != &solid) rep->Destroy();
    }
    viewpoint->RemoveRep(&line);
}

// Each element of the drawing has a row of its own, and leads behind a square.
TEST_F(HiddenLines, SignsInSpaceShowTheirLinesAndTextsButNoFaces)
{
    for (ZelSurfacicRep* square : {front, back}) viewpoint->RemoveRep(square);
    ZelSurfacicRep* const cover = MakeSquare(1, 0, 2, 3);
    viewpoint->AddRep(cover);
    support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    const float line[] = {-4, 2.5f, 4, 2.5f}, place[] = {-4, -0.2f}, face[] = {-4, -2.8f, 4, -2.8f, 4, -2.2f};
    const float curve[] = {-4, 3.5f, -1, 3.5f, 1, 3.5f, 4, 3.5f};
    const int corners = 3;
    ZelGraphicAttributeSet ink;
    ink.SetColorRGBA(255, 255, 255, 255);
    for (const ZelGeometryKind kind : {ZelKindSkin, ZelKindVolume}) {
        ink.SetGeometryKind(kind);
        auto* const elements = new Zel2DCustomRep;
        elements->AddGP(new Zel2DLineGP(line, 2, 1, 0), ink);
        elements->AddGP(new Zel2DArcEllipseGP(ZelMathPoint2Df(0, 0.8f), 4, 0.4, 0, 6, 0, 0, 0), ink);
        elements->AddGP(new Zel2DGeometricTextGP(place, "This way out", 1, 0, 0, 0, nullptr, 0, 0, 0, 1, 0, 0, 0), ink);
        elements->AddGP(new Zel2DPolyBezierGP(curve, 4, 1), ink);
        elements->AddGP(new Zel2DPolygonGP(face, corners, 1), ink);
        elements->AddGP(new Zel2DPolyPolygonGP(face, 1, &corners, 1, 0), ink);
        auto* const drawing = new Zel2DBagRep;
        drawing->AddChild(*elements);
        auto* const sign = new Zel2DTo3DRep(drawing, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
        auto* const ring =
            new Zel3DCustomRep(new Zel3DArcEllipseGP({0, -3.5f, 0}, {0, 0, 1}, 4, 0.2f, {1, 0, 0}, 0, 6, 1), ink);
        ring->SetBoundingElement(Zel3DBoundingSphere({0, -3.5f, 0}, 4, 0));
        for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{sign, ring}) viewpoint->AddRep(rep);
        Draw();
        EXPECT_GT(CountLit(-3.9f, -3.9f, -2.4f, -3.1f), 15) << "arc without a drawing";
        EXPECT_GT(CountLit(-3.9f, 3.2f, -2.4f, 3.8f), 15) << "curve";
        EXPECT_GT(CountLit(-3.9f, 2, -2.4f, 3), 15) << "line";
        EXPECT_GT(CountLit(-3.9f, 0.2f, -2.4f, 1.4f), 15) << "arc";
        EXPECT_GT(CountLit(-3.9f, -1.4f, -2.4f, 0), 15) << "text";
        EXPECT_EQ(CountLit(-3.9f, -3, -2.4f, -2), 0) << "faces";
        EXPECT_EQ(CountLit(-1.8f, -2.8f, 3.9f, 2.8f), 0) << "behind the square";
        for (Zel3DRep* rep : std::initializer_list<Zel3DRep*>{sign, ring}) {
            viewpoint->RemoveRep(rep);
            rep->Destroy();
        }
    }
    viewpoint->RemoveRep(cover);
    cover->Destroy();
}

TEST_F(HiddenLines, MirrorsReflectLines)
{
    const float corners[] = {-2, -3, 5, 2, -3, 5, 2, -3, -5, -2, -3, -5}, normal[] = {0, 1, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    auto* const mirror =
        new Zel3DMirrorRep(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    viewpoint->AddRep(mirror);
    viewpoint->Set(ZelMathPointf(0, 30, 40), ZelMathDirectionf(0, -0.6f, -0.8f), ZelMathDirectionf(0, 1, 0));
    support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    Draw();
    const int border = CountLit(-4, -4, 4, 4);
    support->ActivateMirroring(1);
    Draw();
    EXPECT_GT(CountLit(-4, -4, 4, 4), border + 40);
    viewpoint->RemoveRep(mirror);
    mirror->Destroy();
}

// --- An engine of somebody else's ---

// A square that only an engine draws.
class ExactSquare : public Zel3DRep {
    ZEL_CLASS(ExactSquare, Zel3DRep)
    ExactSquare()
    {
        EditAttributes().SetColorRGBA(255, 255, 255, 255);
        EditAttributes().SetGeometryKind(ZelKindEdge);
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 1.5f, 0);
    }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (OkToDraw(render, inside) && render.IsDrawable(GetGraphicAttributes())) render.AddInstance(this);
    }
};

// Takes the borders of exact squares as visible, and leaves all else to the pass.
class Engine : public ZelHLRPlaneView {
public:
    enum Form { InSpace, OnPlane, AsCurve };
    static inline Form s_form = InSpace;
    static inline int s_instances = 0, s_views = 0;

protected:
    void ComputeView() override
    {
        ++s_views;
        m_outputMaker->SetDisplayList(m_displayList);
        const auto& instances = m_displayList->GetInstances();
        s_instances = int(instances.size());
        for (size_t i = 0; i < instances.size(); ++i) {
            if (!instances[i]->rep->IsAKindOf(ExactSquare::MetaObject())) {
                m_outputMaker->AddNonHandledRep(int(i));
                continue;
            }
            const ZelMathPlane plane({1, 2, 0}, {0, 1, 0}, {-1, 0, 0});
            float border[15], flat[10];
            for (int corner = 0; corner < 5; ++corner) {
                const ZelMathPointf point(corner == 1 || corner == 2 ? 1 : -1, corner % 4 < 2 ? -1 : 1, 0);
                const ZelMathPointf placed = instances[i]->matrix * point;
                double u, v;
                plane.Project(ZelMathPoint(placed), u, v);
                std::copy_n(placed.Data(), 3, border + 3 * corner);
                flat[2 * corner] = float(u);
                flat[2 * corner + 1] = float(v);
            }
            const ZelGraphicAttributeSet& look = instances[i]->attributes;
            float knots[] = {0, 0, 1, 2, 3, 4, 4}, weights[] = {1, 1, 1, 1, 1};
            m_outputMaker->StartNewResult();
            if (s_form == InSpace) m_outputMaker->CreateOutputVectors(0, 4, border, look, 2, ZelTessPlain);
            if (s_form == OnPlane) m_outputMaker->CreateOutput2DVectors(0, 4, flat, look, plane, 2, ZelTessPlain);
            if (s_form == AsCurve)
                m_outputMaker->CreateOutputNurbs(0, 2, flat, 5, knots, 7, 0, 4, weights, nullptr, 0, plane, look);
            m_outputMaker->StopCurrentResult();
        }
    }
};

class EngineLibrary : public ZelProtocolHLRPlaneView {
public:
    static ZelVizBaseCodeExtension* Create() { return new EngineLibrary; }
    ZelHLRPlaneView* CreateHLRPlaneView() override
    {
        const bool isWanted = !s_only || GetImpl() == static_cast<ZelBaseUnknown*>(s_only);
        return isWanted ? new Engine : nullptr;
    }
    static inline ExactSquare* s_only = nullptr; // the one rep that there is an engine for; null: all
};

TEST_F(HiddenLines, AnEngineFindsTheLinesOfTheRepsThatItKnows)
{
    const ZelVizBaseCodeExtensionID record("EngineLibrary", "ExactSquare", "ZelProtocolHLRPlaneView",
                                           EngineLibrary::Create);
    auto* const square = new ExactSquare;
    auto *const left = new Zel3DBagRep, *const twice = new Zel3DBagRep, *const scene = new Zel3DBagRep;
    const Zel4x4Matrix place(ZelMathVectorf(-2, 0, 0));
    for (Zel3DBagRep* bag : {left, twice}) {
        bag->SetMatrix(place);
        bag->AddChild(*square);
        scene->AddChild(*bag);
    }
    viewpoint->AddRep(scene);
    viewpoint->RemoveRep(front);
    const float point[] = {0, 2, 0}, normal[] = {0, -1, 0}; // keeps what lies below y = 2
    support->AddClippingPlane(1, point, normal, 0);
    support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    for (const Engine::Form form : {Engine::InSpace, Engine::OnPlane, Engine::AsCurve}) {
        SCOPED_TRACE(form);
        Engine::s_form = form;
        Engine::s_views = 0;
        for (int frame = 0; frame < 2; ++frame) Draw();
        EXPECT_EQ(Engine::s_views, 2) << "one a frame";
        EXPECT_EQ(Engine::s_instances, 2) << "the same place counts once";
        EXPECT_GT(CountLit(-3.2f, -0.5f, -2.8f, 0.5f), 15);
        EXPECT_EQ(CountLit(-2.8f, -0.8f, -1.2f, 0.8f), 0);
        EXPECT_GT(CountLit(1.8f, -0.5f, 2.2f, 0.5f), 15) << "a rep that the engine leaves to others";
    }
    EXPECT_EQ(back->GetParents()->Count(), 1);
    EXPECT_EQ(support->GetClippingPlaneCount(), 1);

    support->RemoveClippingPlane();
    viewpoint->AddRep(front);
    viewpoint->RemoveRep(scene);
    scene->Destroy();
}

// Also one that isn't for all reps of its class. What it leaves to the pass looks as it does without an engine.
TEST_F(HiddenLines, AnEngineThatDeclinesLeavesTheLinesOfAllOthers)
{
    const ZelVizBaseCodeExtensionID record("EngineLibrary", "ExactSquare", "ZelProtocolHLRPlaneView",
                                           EngineLibrary::Create);
    auto *const declined = new ExactSquare, *const known = new ExactSquare;
    Zel3DBagRep scene;
    scene.AddChild(*declined);
    scene.AddChild(*known);
    EngineLibrary::s_only = known;
    EXPECT_TRUE(std::unique_ptr<ZelHLRPlaneView>(ZelPassHLR::GetHLRPlaneView(&scene)));
    EngineLibrary::s_only = nullptr;
    known->SetShowMode(1, 0);

    auto* const light = new ZelVizSurfacicRepProxy;
    ZelSurfacicRep* const square = MakeSquare(0, 0, 0, 1);
    square->SetEditMode(0);
    light->BuildFrom(square, 1);
    square->Destroy();
    viewpoint->RemoveRep(front);
    viewpoint->RemoveRep(back);
    support->SetViewMode(ZelViewHiddenLineRemoval, 1);
    for (Zel3DRep* const rep :
         {static_cast<Zel3DRep*>(light),
          static_cast<Zel3DRep*>(new Zel3DCuboidRep({-1, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, ZelColorWhite))}) {
        viewpoint->AddRep(rep);
        Draw();
        const int expected = CountLit(-3, -3, 3, 3);
        EXPECT_GT(expected, 100) << rep->IsA();
        viewpoint->AddRep(known);
        Draw();
        const int found = CountLit(-3, -3, 3, 3); // its hidden lines, too
        EXPECT_TRUE(found > 0.8 * expected && found < 1.5 * expected) << rep->IsA() << found << " " << expected;
        viewpoint->RemoveRep(known);
        viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
    scene.Empty();
    declined->Destroy();
    known->Destroy();
    viewpoint->AddRep(front);
    viewpoint->AddRep(back);
}

// --- What is seen, by identifying colours ---

using Colors = std::unordered_map<ZelRep*, unsigned int>;

template<class Primitive, class Face>
unsigned int Identify(ZelRep* rep, Primitive* primitive, Zel4x4Matrix*, void* colors)
{
    return dynamic_cast<Face*>(primitive) ? static_cast<Colors*>(colors)->at(rep)
                                          : ZelHardHLRCullingRender::NotRecorded;
}
constexpr auto identify = Identify<ZelGraphicPrimitive, Zel3DFaceGP>;
constexpr auto identifyCompact = Identify<ZelVizPrimitive, ZelViz3DFace>;

TEST_F(HiddenLines, IdentifyingColorsTellWhatThePictureShows)
{
    for (ZelSurfacicRep* square : {front, back}) viewpoint->RemoveRep(square);
    Colors colors;
    unsigned int random = 1;
    const auto next = [&](float range) {
        random = random * 1664525 + 1013904223;
        return (float(random >> 8) / float(1 << 24) - 0.5f) * range;
    };
    for (unsigned int i = 1; i <= 300; ++i) {
        const unsigned int color = (i * 0x010305u) << 8 | 0xFF;
        ZelSurfacicRep* const square = MakeSquare(next(7), next(7), next(9), 0.2f + std::abs(next(1)), color);
        Zel3DRep* rep = square;
        if (i % 3 == 0) {
            auto* const compact = new ZelVizSurfacicRepProxy;
            square->SetEditMode(0);
            compact->BuildFrom(square, 1);
            square->Destroy();
            rep = compact;
        }
        viewpoint->AddRep(rep);
        colors[rep] = color;
    }
    support->SetViewMode(ZelViewEdges, 0);
    support->DisableLighting(1);
    Draw();
    const auto picture = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(Size, Size, ZelPixelImageRGBA));
    ASSERT_TRUE(support->ReadPixelImage(0, 0, Size, Size, picture.Get(), 0));

    struct Computation : ZelComputeHRV {
        using ZelComputeHRV::ZelComputeHRV;
        void ComputeWith(ZelSupport& other) { VisibilityComputation::Compute(other, 1, 0, identify, {}, 0); }
    } computation(viewpoint, support.Get(), &colors, nullptr);
    computation.Compute(1, 0, identify, identifyCompact);
    float* depths;
    unsigned char* seen;
    void** entries;
    int *opcodes, count, wrong = 0, covered = 0;
    computation.GetResult(&depths, &seen, &entries, &opcodes, &count);
    ASSERT_TRUE(depths && seen);
    for (int i = 0; i < Size * Size; ++i) {
        wrong += std::memcmp(seen + 4 * i, picture->GetPixelsToRead() + 4 * i, 3) != 0;
        covered += depths[i] < 1;
        wrong += (depths[i] < 1) != (seen[4 * i] + seen[4 * i + 1] + seen[4 * i + 2] > 0);
    }
    EXPECT_EQ(wrong, 0);
    EXPECT_GT(covered, Size * Size / 2);
    EXPECT_EQ(count, 0) << "no edges";

    const float corners[] = {-1, -1, 9, 1, -1, 9, 1, 1, 9, -1, 1, 9}, normal[] = {0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    auto* const mirror =
        new Zel3DMirrorRep(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    viewpoint->AddRep(mirror);
    colors[mirror] = 0xABCDEFFF;
    ZelVizUV3DRep* const sphere = MakeCoarseSphere(0.5f, 24);
    Zel3DBagRep nearer;
    nearer.SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, 12)));
    nearer.AddChild(*sphere);
    colors[sphere] = 0x123456FF;
    for (const bool hasSphere : {false, true}) {
        if (hasSphere) viewpoint->AddRep(&nearer);
        computation.Compute(1, 0, identify, identifyCompact);
        computation.GetResult(&depths, &seen, &entries, &opcodes, &count);
        ASSERT_TRUE(seen);
        const unsigned char* const middle = seen + 4 * (Size / 2 * Size + Size / 2);
        EXPECT_EQ(middle[0] << 16 | middle[1] << 8 | middle[2], hasSphere ? 0x123456 : 0xABCDEF);
    }
    viewpoint->RemoveRep(&nearer);

    // Pictures for developers go into a folder where others may have left links.
    const TemporaryFolder folder;
    const std::string precious = folder.Write("precious", "mine");
    std::filesystem::create_symlink(precious, folder / "cbuffer.tif");
    const EnvironmentVariable variable("HVL_WKT_TMP", folder.Path().c_str());
    computation.EnableTifImagesForDebug(1);
    computation.Compute(1, 0, identify, identifyCompact);
    EXPECT_EQ(std::filesystem::file_size(precious), 4u);
    EXPECT_TRUE(std::filesystem::is_regular_file(std::filesystem::symlink_status(folder / "cbuffer.tif")));

    // A support without a context gives no picture, not the one before.
    ZelSupport without(Size, Size, nullptr);
    computation.ComputeWith(without);
    computation.GetResult(&depths, &seen, &entries, &opcodes, &count);
    EXPECT_FALSE(depths || seen);
    for (const auto& [rep, color] : colors) rep->Destroy();
}

// Depths are those of what lies behind them, unless they count as others do.
TEST_F(HiddenLines, TransparentFacesHideNoLines)
{
    ZelSurfacicRep* const glass = MakeSquare(0, 0, 9, 1, 0x80808080);
    glass->SetEditMode(0);
    auto* const compact = new ZelVizSurfacicRepProxy;
    compact->BuildFrom(glass, 1);
    Colors colors{{front, 1}, {back, 2}, {glass, 3}, {compact, 3}};
    ZelComputeHRV computation(viewpoint, support.Get(), &colors, nullptr);
    for (Zel3DRep* const rep : {static_cast<Zel3DRep*>(glass), static_cast<Zel3DRep*>(compact)}) {
        viewpoint->AddRep(rep);
        float found[2] = {};
        for (const int mode : {0, 1}) {
            computation.SetTransparencyMode(mode);
            computation.Compute(1, 0, identify, identifyCompact);
            float* depths;
            unsigned char* seen;
            void** entries;
            int *opcodes, count;
            computation.GetResult(&depths, &seen, &entries, &opcodes, &count);
            ASSERT_TRUE(depths);
            found[mode] = depths[Size / 2 * Size + Size / 2];
        }
        EXPECT_GT(found[1], found[0] + 0.1f) << rep->IsA();
        viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
}

TEST_F(HiddenLines, SilhouettesAreIdentifiedLikeOtherLines)
{
    for (ZelSurfacicRep* square : {front, back}) viewpoint->RemoveRep(square);
    Zel3DCylinderRep cylinder({-1.5f, 0, 0}, {1.5f, 0, 0}, 1, nullptr);
    viewpoint->AddRep(&cylinder);
    ZelComputeHRV computation(viewpoint, support.Get(), nullptr, nullptr);
    const auto countLinePixels = [&](int outlines) {
        computation.Compute(
            1, outlines, +[](ZelRep*, ZelGraphicPrimitive* primitive, Zel4x4Matrix*, void*) {
                return primitive->IsAKindOf(Zel3DLineGP::MetaObject()) ? 0x00FF00FFu : 0xFF0000FFu;
            });
        float* depths;
        unsigned char* seen;
        void** entries;
        int *opcodes, count, lines = 0;
        computation.GetResult(&depths, &seen, &entries, &opcodes, &count);
        for (int i = 0; seen && i < Size * Size; ++i) lines += seen[4 * i + 1] == 255;
        return lines;
    };
    const int rings = countLinePixels(0);
    EXPECT_GT(rings, 40);
    EXPECT_GT(countLinePixels(1), rings + 100) << "both long sides";
    viewpoint->RemoveRep(&cylinder);
}

TEST_F(HiddenLines, InstancesBehindOthersAreLeftOut)
{
    const ZelGraphicAttributeSet look;
    ZelSurfacicRep *const wall = MakeSquare(0, 0, 5, 2), *const aside = MakeSquare(-4, 0, 0, 1);
    const struct {
        unsigned int size;
        ZelViewpoint::Rectangle part; // of the window that the view has
    } pictures[] = {{0, {}}, {100, {}}, {40, {Size / 2, Size / 2, Size / 2, Size / 2}}};
    for (const auto& [size, part] : pictures) {
        viewpoint->SetStretchRectangle(part);
        ZelHLRDisplayList instances;
        for (ZelSurfacicRep* square : {wall, front, back, aside})
            instances.AddInstance(square, {}, look, 0, nullptr, 0);
        const Zel4x4Matrix right(ZelMathVectorf(3, 0, 0));
        instances.AddInstance(front, right, look, 0, nullptr, 0);
        EXPECT_EQ(instances.RunOcclusionMap(support.Get(), viewpoint, size), S_OK);
        ASSERT_EQ(instances.GetInstances().size(), 3u) << size;
        EXPECT_EQ(instances.GetInstances()[0]->rep, wall);
        EXPECT_EQ(instances.GetInstances()[1]->rep, aside);
        EXPECT_EQ(instances.GetInstances()[2]->rep, front) << "in its second place";
    }
    EXPECT_EQ(wall->GetParents()->Count(), 0);
    wall->Destroy();
    aside->Destroy();
}

// A scene that fills a wide view of a tall window
TEST_F(HiddenLines, InstancesNearTheEyeStay)
{
    const auto tall = CreatePictureSupport(60, 120);
    viewpoint->SetOrigin({0.5f, 0, 4.2f});
    viewpoint->SetAngle(65);
    ZelHLRDisplayList instances;
    for (ZelSurfacicRep* square : {front, back}) instances.AddInstance(square, {}, {}, 0, nullptr, 0);
    EXPECT_EQ(instances.RunOcclusionMap(tall.Get(), viewpoint, 0), S_OK);
    EXPECT_EQ(instances.GetInstances().size(), 2u);
}

TEST_F(HiddenLines, InstancesThatCanBeSeenStay)
{
    const float corners[] = {-3, -1, 0, -1, -1, 0, -1, 1, 0, -3, 1, 0}, normal[] = {0, 0, 1}, place[] = {-2, 0, 0};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    auto* const arrow = new Zel3DCustomRep(new Zel3DArrowGP({-2, -1, 0}, {0, 1, 0}, 2, 0, 0), ZelGraphicAttributeSet());
    arrow->SetBoundingElement(Zel3DBoundingSphere({-2, 0, 0}, 1.5f, 0));
    Zel3DRep* const reps[] = {
        new Zel3DMirrorRep(corners, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr),
        new Zel3DCloudOfPointsRep(place, 1, FULLSQUARE), new Zel3DPointRep({-2, 0, 0}, FULLSQUARE),
        new Zel3DLineRep({-3, 0, 0}, {-1, 0, 0}), arrow};
    const ZelGraphicAttributeSet look;
    ZelSurfacicRep *const wall = MakeSquare(-2, 0, 5, 2), *const aside = MakeSquare(2, 0, 5, 1);
    for (Zel3DRep* const rep : reps) {
        for (ZelSurfacicRep* const other : {aside, wall}) {
            ZelHLRDisplayList instances;
            instances.AddInstance(other, {}, look, 0, nullptr, 0);
            instances.AddInstance(rep, {}, look, 0, nullptr, 0);
            EXPECT_EQ(instances.RunOcclusionMap(support.Get(), viewpoint, 0), S_OK);
            EXPECT_EQ(instances.GetInstances().size(), other == wall ? 1u : 2u) << rep->IsA();
        }
        rep->Destroy();
    }

    // What is seen beside an outline that cuts the wall, too.
    const float square[] = {-9, -9, -2, -9, -2, 9, -9, 9}; // the left half of the wall
    ZelHLRDisplayList instances;
    instances.BeginVolume(ZelRef<ZelVisHLRClippingVolume>::Take(
        new ZelVisHLRClippingVolumeBy2DProfile(4, square, {}, wall->GetBoundingElement(), *viewpoint)));
    instances.AddInstance(wall, {}, look, 0, nullptr, 0);
    instances.EndVolume();
    ZelSurfacicRep *const behindLeft = MakeSquare(-3, 0, 0, 0.5f), *const behindRight = MakeSquare(-1, 0, 0, 0.5f);
    for (ZelSurfacicRep* const behind : {behindLeft, behindRight})
        instances.AddInstance(behind, {}, look, 0, nullptr, 0);
    EXPECT_EQ(instances.RunOcclusionMap(support.Get(), viewpoint, 0), S_OK);
    ASSERT_EQ(instances.GetInstances().size(), 2u);
    EXPECT_EQ(instances.GetInstances()[1]->rep, behindRight);
    for (ZelSurfacicRep* const rep : {wall, aside, behindLeft, behindRight}) rep->Destroy();
}
}
