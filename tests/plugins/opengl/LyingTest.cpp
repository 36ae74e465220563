// Lines and symbols that lie on parts: seen whole where nothing stands before their middle, and not at all elsewhere.
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/drawing2d/Zel2DImagePixelRep.h"
#include "kernel/drawing2d/Zel2DQuadStripGP.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/uv/ZelUVCircle.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "tests/plugins/opengl/FramesOfAScene.h"
#include "tests/support/CurvedSolids.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numbers>
#include <utility>
#include <vector>

namespace {
struct Look {
    const char* name;
    unsigned thickness; // 0: a symbol
};
constexpr Look looks[] = {{"line", 1}, {"thick line", 3}, {"thicker line", 8}, {"symbol", 0}};

// Marks are red, all else is black. A unit has 20 pixels.
class Lying : public FramesOfAScene {
protected:
    void See(ZelProjectionType type, const ZelMathDirectionf& sight)
    {
        m_viewpoint->SetProjectionType(type);
        m_viewpoint->Set(ZelMathPointf(0, 0, 0) - 50 * ZelMathVectorf(sight), sight, ZelMathDirectionf(0, 1, 0));
        m_viewpoint->SetFocus(50);
        m_viewpoint->SetZoom(20.0f / (Height / 2));
    }
    static Zel3DRep* MakeMark(const Look& look, float z, unsigned red = 255, ZelGeometryKind kind = ZelKindEdge)
    {
        const float points[] = {-3, 0.02f, z, 3, 0.52f, z};
        ZelGraphicAttributeSet set;
        set.SetGeometryKind(kind);
        set.SetColorRGBA(red, 0, 0, 255);
        set.SetThickness(std::max(look.thickness, 1u));
        ZelGraphicPrimitive* const mark =
            look.thickness ? static_cast<ZelGraphicPrimitive*>(new Zel3DLineGP(points, 2, 1, ZelLineOpen))
                           : new Zel3DMarkerGP(points, 2, FULLCIRCLE, 1);
        auto* const rep = new Zel3DCustomRep(mark, set);
        rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, z}, 4, 0));
        return rep;
    }
    static Zel3DRep* MakePlate(float thickness) // below the plane z = 0
    {
        auto* const plate = new Zel3DCuboidRep({-3.5f, -2, -thickness}, {7, 0, 0}, {0, 4, 0}, {0, 0, thickness}, 0);
        plate->SetColorRGBA(0, 0, 0, 255);
        return plate;
    }
    // Black ones with red edges, each so far behind the last one and a little more than a pixel higher
    static Zel3DRep* MakeSquares(float z, unsigned thickness, int count = 1, float apart = 0, float half = 1)
    {
        ZelGraphicAttributeSet black, red;
        black.SetColorRGBA(0, 0, 0, 255);
        black.SetGeometryKind(ZelKindSkin);
        red.SetColorRGBA(255, 0, 0, 255);
        red.SetGeometryKind(ZelKindEdge);
        red.SetThickness(thickness);
        auto* const rep = new ZelSurfacicRep;
        for (int i = 0; i < count; ++i) {
            const float y = 0.0515f * float(i), behind = z - apart * float(i);
            const float corners[] = {-2, y - half, behind, 2,  y - half, behind,
                                     2,  y + half, behind, -2, y + half, behind};
            const int triangles[] = {0, 3, 6, 0, 6, 9}, around[] = {0, 3, 6, 9, 0};
            auto* const face = new Zel3DFaceGP(corners, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                               nullptr, nullptr, 0, ZelCopyVertices, nullptr);
            rep->AddGeomFace(face, new ZelGraphicAttributeSet(black));
            rep->AddGeomEdge(new Zel3DEdgeGP(face, nullptr, around, 5));
        }
        rep->SetGeomEdgesAttribut(red);
        rep->ComputeBoundingElement(1);
        return rep;
    }
    static Zel3DRep* MakePlan(float z, unsigned priority = 15) // black, in a drawing
    {
        constexpr float corners[] = {-3.1f, -1.3f, 3.3f, -1.7f, 3, 1.9f, -3.2f, 1.4f};
        ZelGraphicAttributeSet black;
        black.SetColorRGBA(0, 0, 0, 255);
        black.SetGeometryKind(ZelKindSkin);
        black.SetPriority(priority);
        auto* const plan = new Zel2DPolygonRep(corners, 4, 1);
        plan->SetGraphicAttributes(black);
        auto* const drawing = new Zel2DBagRep;
        drawing->AddChild(*plan);
        return new Zel2DTo3DRep(drawing, {0, 0, z}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    }
    int DrawAndCountRed()
    {
        Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        const unsigned char* const pixels = image->GetPixelsToRead();
        int count = 0;
        for (size_t i = 0; i < size_t(Width) * Height; ++i) count += pixels[4 * i] > 200;
        return count;
    }
    // With these reps, which end
    int CountRed(std::initializer_list<Zel3DRep*> scene, Zel3DRep* furtive = nullptr)
    {
        for (Zel3DRep* const rep : scene)
            if (rep) m_viewpoint->AddRep(rep);
        if (furtive) m_viewpoint->AddFurtiveRep(furtive);
        const int count = DrawAndCountRed();
        if (furtive) {
            m_viewpoint->RemoveFurtiveRep(furtive);
            furtive->Destroy();
        }
        for (Zel3DRep* const rep : scene) {
            if (!rep) continue;
            m_viewpoint->RemoveRep(rep);
            rep->Destroy();
        }
        return count;
    }
};

TEST_F(Lying, IsHiddenBehindThinSheets)
{
    constexpr float pixel = 0.05f;
    for (const unsigned mode : {unsigned(ZelViewDefault), ZelViewDefault | ZelViewOutlines})
        for (const ZelProjectionType type : {ZelParallel, ZelPerspective})
            for (const Look& look : looks) {
                m_support->SetViewMode(mode, 1);
                See(type, {0, 0, -1});
                for (const float thickness : {pixel, 0.01f * pixel})
                    EXPECT_EQ(CountRed({MakePlate(thickness), MakeMark(look, -thickness)}), 0)
                        << look.name << type << mode << ' ' << thickness;
                EXPECT_GT(CountRed({MakeMark(look, -pixel)}), 50) << look.name;
                See(type, {0, 1, -1});
                EXPECT_EQ(CountRed({MakePlate(3 * pixel), MakeMark(look, -3 * pixel)}), 0) << look.name << type << mode;
            }
}

TEST_F(Lying, IsWholeHoweverSlantedItsPart)
{
    for (const float slant : {0.0f, 1.0f, 4.0f})
        for (const ZelProjectionType type : {ZelParallel, ZelPerspective})
            for (const ZelGeometryKind kind : {ZelKindEdge, ZelKindSkin, ZelKindVolume})
                for (const Look& look : looks) {
                    See(type, {0, slant, -1});
                    const int whole = CountRed({MakeMark(look, 0, 255, kind)});
                    EXPECT_NEAR(CountRed({MakePlate(1), MakeMark(look, 0, 255, kind)}), whole, 0.01 * whole)
                        << look.name << type << slant << kind;
                }
}

// The middle of its pixels shows the one face or the other.
TEST_F(Lying, IsWholeWhereASteepFaceMeetsAnother)
{
    See(ZelParallel, {0, 0, -1});
    const auto makeFace = [](float side, float rise) { // from the mark on
        const ZelMathVectorf across(0, side, rise);
        return new Plate(ZelMathPointf(0, 0.27f, 0) + across, {3.6f, 0.3f, 0}, across, {0, 0, 0});
    };
    for (const Look& look : {looks[1], looks[2]})
        for (const float rise : {-1.0f, 3.0f}) {
            const int whole = CountRed({MakeMark(look, 0)});
            EXPECT_NEAR(CountRed({makeFace(-1, 7), makeFace(1, rise), MakeMark(look, 0)}), whole, 0.01 * whole)
                << look.name << rise;
        }
}

// The foot of a part whose chamfer is a pixel or two wide, seen along its floor
TEST_F(Lying, ShowsTheEdgeWhereANarrowFaceMeetsItsFloor)
{
    m_support->DisableLighting(1);
    See(ZelParallel, {0, 0, -1});
    m_viewpoint->SetUpDirection({0.08f, 1, 0}); // so that the edge has steps
    const ZelMathPointf foot(0, -1, 0);
    const ZelMathVectorf along(3, 0, 0), fall(0, -1, 7), rise(0, 2, 0);
    for (const float width : {0.05f, 0.1f})
        for (const float slope : {2.0f, 3.0f}) {
            const ZelMathVectorf half(0, width / 2, slope * width / 2);
            auto* const floor = new Plate(foot + fall, along, fall, {0, 0, 0});
            auto* const chamfer = new Plate(foot + half, along, half, {0, 0, 0});
            auto* const wall = new Plate(foot + 2 * half + rise, along, rise, {0, 0, 0});
            EXPECT_NEAR(CountRed({floor, chamfer, wall, MakeSquares(0, 1)}), 80, 1) << width << ' ' << slope;
        }
}

// Such as the far edge inside of a part that is cut open
TEST_F(Lying, IsWholeBehindAFaceThatIsHardlySeen)
{
    m_support->DisableLighting(1);
    const ZelMathVectorf along(3, 0.25f, 0);
    for (const float depth : {0.05f, 0.3f, 0.5f})
        for (const ZelProjectionType type : {ZelParallel, ZelPerspective}) {
            See(type, {0, 0.02f, -1});
            const int whole = CountRed({MakeMark(looks[0], 0)});
            auto* const face = new Plate({0, 0.27f, depth / 2}, along, {0, 0, depth / 2}, {0, 0, 0});
            auto* const wall = new Plate({0, -0.73f, 0}, along, {0, 1, 0}, {0, 0, 0});
            EXPECT_NEAR(CountRed({face, wall, MakeMark(looks[0], 0)}), whole, 0.02 * whole) << type << ' ' << depth;
        }
}

// What is laid on a round part has other facets than that, and runs below some of them. An even sheet hides it.
TEST_F(Lying, IsSeenJustBelowAFacetOfARoundPart)
{
    constexpr float pixel = 0.05f;
    const auto makeFacet = [](float side) { // the middle one at z = 0
        const ZelMathVectorf across(0, 0.7f * std::cos(0.26f * side), -0.7f * std::sin(0.26f * side));
        return new Plate(ZelMathPointf(0, 0.3f + 0.7f * side, 0) + side * across, {3.5f, 0, 0}, across, {0, 0, 0});
    };
    for (const float slant : {0.0f, 0.1f, 0.3f})
        for (const ZelProjectionType type : {ZelParallel, ZelPerspective})
            for (const Look& look : looks) {
                See(type, {0, slant, -1});
                const int whole = CountRed({MakeMark(look, -0.6f * pixel)});
                EXPECT_NEAR(CountRed({makeFacet(-1), makeFacet(0), makeFacet(1), MakeMark(look, -0.6f * pixel)}), whole,
                            0.01 * whole)
                    << look.name << type << slant;
                EXPECT_EQ(CountRed({MakePlate(0.6f * pixel), MakeMark(look, -0.6f * pixel)}), 0)
                    << look.name << type << slant;
            }
}

// Refined edges look like those of a fine solid, whatever was drawn before.
TEST_F(Lying, IsSeenOnARefinedEdge)
{
    See(ZelParallel, {0, 0.3f, -1});
    const auto countEdges = [&](int segments) {
        ZelVizUV3DRep* const pipe = MakeCoarsePipe(2, 2, segments);
        pipe->FindPrimitiveSet(ZelGeomBorderEdges)->GetGraphicAttributeSet()->SetColorRGBA(255, 0, 0, 255);
        return CountRed({pipe});
    };
    const int whole = countEdges(64);
    for (Zel3DRep* const before : {MakeSquares(0, 1), MakeMark(looks[0], 0)}) {
        CountRed({before});
        EXPECT_NEAR(countEdges(8), whole, 0.02 * whole);
    }
}

// Whichever of them is refined
TEST_F(Lying, IsSeenBeforeTheEdgeOfARoundPart)
{
    constexpr float radius = 2, height = 1, quality = 0.2f;
    const auto makeRim = [&](int segments) {
        std::vector<float> points;
        for (int i = 0; i <= segments; ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * float(i) / float(segments);
            points.insert(points.end(), {radius * std::cos(angle), radius * std::sin(angle), height});
        }
        auto* const line = new ZelVizUV3DCanonicalLine(points.data(), unsigned(segments + 1), ZelLineOpen, 1, 0);
        line->SetGeometry(ZelRef<ZelUVCircle>::Take(new ZelUVCircle({0, 0, height}, {0, 0, 1}, radius)).Get());
        ZelGraphicAttributeSet red;
        red.SetGeometryKind(ZelKindEdge);
        red.SetColorRGBA(255, 0, 0, 255);
        auto* const rep = new ZelVizMonoWireRep;
        rep->SetWireEdge(line, red);
        rep->SetMesh0Quality(quality);
        rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, height}, radius, 0));
        return rep;
    };
    See(ZelParallel, {0.5f, 1, -0.3f});
    for (const auto& [ofPipe, ofRim] : {std::pair(8, 256), std::pair(256, 8)}) {
        const int whole = CountRed({makeRim(ofRim)});
        ZelVizUV3DRep* const pipe = MakeCoarsePipe(radius, 2 * height, ofPipe);
        pipe->FindPrimitiveSet(ZelGeomFaces)->GetGraphicAttributeSet()->SetGeometryKind(ZelKindVolume);
        EXPECT_NEAR(CountRed({pipe, makeRim(ofRim)}), whole, 0.01 * whole) << ofPipe;
    }
}

// Surfaces count as moved back so that their own edges are seen, and by more the more they slant.
TEST_F(Lying, LeavesOutEdgesRightBehindAThinSheet)
{
    constexpr float pixel = 0.05f;
    for (const float slant : {0.5f, 1.0f, 2.0f})
        for (const ZelProjectionType type : {ZelParallel, ZelPerspective})
            for (const unsigned thickness : {1u, 3u}) {
                See(type, {0.3f * slant, slant, -1});
                EXPECT_EQ(CountRed({MakePlate(0.5f * pixel), MakeSquares(-0.5f * pixel, thickness, 12)}), 0)
                    << type << slant << ' ' << thickness;
                const int whole = CountRed({MakeSquares(0, thickness)});
                EXPECT_NEAR(CountRed({MakePlate(0.5f * pixel), MakeSquares(0, thickness)}), whole, 0.01 * whole)
                    << type << slant << ' ' << thickness;
            }
}

// Two pixels from there another part stands before the sheet.
TEST_F(Lying, LeavesOutEdgesRightBehindASheetBesideItsBorder)
{
    constexpr float pixel = 0.05f;
    m_support->DisableLighting(1);
    for (const float slant : {0.6f, 1.0f, 1.5f})
        for (const float aside : {1.4f, 1.7f, 2.0f}) {
            See(ZelParallel, {0, slant, -1});
            const float border = aside * pixel * std::hypot(1.0f, slant) - slant; // as seen from there
            auto* const rib = new Zel3DCuboidRep(0x1FF);
            rib->Modify({-2, 0, -0.5f - 0.3f * pixel}, {4, 0, 0}, {0, 0.001f, 0}, {0, 0, 0.5f});
            rib->SetColorRGBA(255, 0, 0, 255);
            EXPECT_EQ(CountRed({new Plate({0, 0, 0}, {3, 0, 0}, {0, 2, 0}, {0, 0, 0}), rib,
                                new Plate({0, border + 0.5f, 1}, {3, 0, 0}, {0, 0.5f, 0}, {0, 0, 0})}),
                      0)
                << slant << ' ' << aside;
        }
}

// It runs less than a pixel inside the upper one.
TEST_F(Lying, LeavesOutTheLowerRimOfAPlateFromStraightAbove)
{
    See(ZelPerspective, {0, 0, -1});
    const int upper = CountRed({MakeSquares(0.25f, 1)});
    EXPECT_EQ(CountRed({MakeSquares(0.25f, 1), MakeSquares(-0.1f, 1)}), upper);
}

// The stringers of a hull lie below the folds between its plates. An edge on such a fold is seen.
TEST_F(Lying, LeavesOutEdgesRightBelowAGentleFold)
{
    constexpr float pixel = 0.05f;
    m_support->DisableLighting(1);
    const auto countEdges = [&](float fold, float behind, unsigned thickness) {
        const auto makeSide = [fold](float side) {
            const ZelMathVectorf across(0, 1.5f * side, -1.5f * fold);
            return new Plate(ZelMathPointf(0, 0, 0) + across, {3.5f, 0, 0}, across, {0, 0, 0});
        };
        auto* const stringer = new Zel3DCuboidRep(0x1FF);
        stringer->Modify({-2, 0, -0.5f - behind}, {4, 0, 0}, {0, 0.001f, 0}, {0, 0, 0.5f});
        stringer->SetColorRGBA(255, 0, 0, 255);
        stringer->SetThickness(thickness);
        return CountRed({makeSide(-1), makeSide(1), stringer});
    };
    for (const float fold : {-0.12f, -0.05f, 0.02f, 0.08f}) // to each side
        for (const float slant : {0.0f, 0.3f, 0.6f})
            for (const ZelProjectionType type : {ZelParallel, ZelPerspective})
                for (const unsigned thickness : {1u, 3u}) {
                    See(type, {0.3f * slant, slant, -1});
                    EXPECT_EQ(countEdges(fold, 0.2f * pixel, thickness), 0)
                        << fold << ' ' << slant << type << thickness;
                    EXPECT_GT(countEdges(fold, 0, thickness), 60 * int(thickness)) << fold << ' ' << slant << type;
                }
}

// Bars a pixel wide, each far behind the last one, look like a steep face.
TEST_F(Lying, IsSeenOnTheFirstOfManyNarrowBars)
{
    constexpr float pixel = 0.05f;
    m_support->DisableLighting(1);
    See(ZelParallel, {0, 0, -1});
    m_viewpoint->SetUpDirection({0.08f, 1, 0}); // so that the edges have steps
    const auto makeBar = [] { return MakeSquares(0, 1, 1, 0, pixel / 2); };
    const auto makePlate = [](float y, float z, float half) {
        return new Plate({0, y, z}, {3, 0, 0}, {0, half, 0}, {0, 0, 0});
    };
    const int whole = CountRed({makeBar()});
    EXPECT_NEAR(CountRed({makePlate(-1.02f * pixel - 1, 1.5f, 1), makeBar(), makePlate(pixel, -1, pixel / 2),
                          makePlate(2 * pixel, -2, pixel / 2), makePlate(3 * pixel, -3, pixel / 2)}),
                whole, 1);
}

// There the next pixels show something else than the sheet.
TEST_F(Lying, LeavesOutEdgesBehindThePlaceWhereAPartStands)
{
    constexpr float pixel = 0.05f;
    See(ZelParallel, {0.1f, 0.3f, -1});
    for (const unsigned mode : {unsigned(ZelViewDefault), ZelViewDefault | ZelViewOutlines})
        for (const unsigned thickness : {1u, 3u})
            for (const float aside : {-0.6f, -0.2f, 0.6f}) {
                m_support->SetViewMode(mode, 1);
                const float begin = aside * pixel - 1; // an edge lies at -1
                auto* const part = new Zel3DCuboidRep({-3, begin, 0}, {6, 0, 0}, {0, 1, 0}, {0, 0, 1}, 0);
                part->SetColorRGBA(0, 0, 0, 255);
                EXPECT_EQ(CountRed({MakePlate(2 * pixel), part, MakeSquares(-2 * pixel, thickness)}), 0)
                    << mode << ' ' << thickness << ' ' << aside;
            }
}

// The views of a window share its depths, and a deep one needs their digits.
TEST_F(Lying, LeavesOutEdgesThereWhateverElseTheWindowShows)
{
    if (!HasFineDepths(*m_support)) GTEST_SKIP();
    constexpr float pixel = 0.05f, nearest = 1e-4f;
    for (const bool isBelow : {false, true}) {
        const auto other = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
        other->SetProjectionType(ZelParallel);
        if (!isBelow) other->SetStretchRectangle({0, 0, 20, 20});
        m_support->AddViewpoint(other.Get(), 0);
        See(ZelPerspective, {0, 0, -1});
        m_viewpoint->SetClippingMode(1);
        m_viewpoint->SetClippingValue(nearest, 0);
        m_viewpoint->SetMinimumNear(nearest);
        EXPECT_EQ(CountRed({MakePlate(pixel), MakeSquares(-pixel, 1)}), 0) << isBelow;
        EXPECT_GT(CountRed({MakePlate(pixel), MakeSquares(0, 1)}), 200) << isBelow;
        m_support->RemoveViewpoint(other.Get());
    }
}

// Faces alone keep their places: trees on a map don't sink into the land, and no wall comes out of its roof.
TEST_F(Lying, MovesNoSteepFaces)
{
    m_support->DisableLighting(1);
    for (const ZelProjectionType type : {ZelParallel, ZelPerspective}) {
        See(type, {0, 0, -1});
        const auto makeTree = [] { return new Plate({0, 0, 1}, {0.5f, 0, 0}, {0, 0.05f, 1}, {255, 0, 0}); };
        const int whole = CountRed({makeTree(), MakeMark(looks[0], 0, 0)});
        EXPECT_GT(whole, 30);
        EXPECT_EQ(CountRed({MakePlate(1), makeTree(), MakeMark(looks[0], 0, 0)}), whole) << type;

        See(type, {0, 1, -0.1f});
        const auto makeWall = [] { return new Plate({0, 0, -0.27f}, {2, 0, 0}, {0, 0, 0.25f}, {255, 0, 0}); };
        EXPECT_GT(CountRed({makeWall()}), 500);
        auto* const roof = new Plate({0, 0, 0}, {3.5f, 0, 0}, {0, 7, 0}, {0, 0, 0});
        EXPECT_EQ(CountRed({roof, makeWall(), MakeMark(looks[0], 0, 0)}), 0) << type;
    }
}

// A red rib below a black plate
TEST_F(Lying, LeavesOutEdgesOfBlocksThere)
{
    constexpr float behind = -0.025f; // half a pixel
    m_support->DisableLighting(1);
    for (const float slant : {0.5f, 1.0f, 2.0f})
        for (const ZelProjectionType type : {ZelParallel, ZelPerspective}) {
            See(type, {0.3f * slant, slant, -1});
            auto* const rib = new Zel3DCuboidRep(0x1FF);
            rib->Modify({-2, 0, behind}, {4, 0, 0}, {0, 0.5f, 0}, {0, 0, -0.5f});
            rib->SetColorRGBA(255, 0, 0, 255);
            EXPECT_LT(CountRed({MakePlate(-behind), rib}), 10) << type << slant;
        }
}

// The black rim of a tank below a red roof, which has finer facets: between its corners the rim lies behind them.
TEST_F(Lying, IsSeenWholeWhereATankMeetsItsRoof)
{
    constexpr int sides = 64;
    constexpr float radius = 4, height = 1;
    std::vector<float> points = {0, 0, height};
    std::vector<int> triangles;
    for (int i = 0; i < sides; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / sides;
        points.insert(points.end(), {radius * std::cos(angle), radius * std::sin(angle), 0});
        triangles.insert(triangles.end(), {0, 3 + 3 * i, 3 + 3 * ((i + 1) % sides)});
    }
    const auto makeRoof = [&] {
        ZelGraphicAttributeSet red;
        red.SetGeometryKind(ZelKindSkin);
        red.SetColorRGBA(255, 0, 0, 255);
        auto* const face = new Zel3DFaceGP(points.data(), int(points.size()), nullptr, 0, triangles.data(), sides,
                                           nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 7, nullptr);
        auto* const rep = new Zel3DCustomRep(face, red);
        rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, radius, 0));
        return rep;
    };
    m_support->DisableLighting(1);
    See(ZelParallel, {0, 0, -1});
    auto* const tank = new Zel3DCylinderRep({0, 0, -2}, {0, 0, 0}, radius, nullptr);
    EXPECT_LT(CountRed({makeRoof(), tank}), CountRed({makeRoof()}) - 700);
}

// A red frame around a black block, whichever is drawn first. The outline, which is black, hides no edges either.
TEST_F(Lying, IsSeenBeforeTheEdgesAndTheOutlineOfABlock)
{
    m_support->DisableLighting(1);
    See(ZelPerspective, {0.3f, 1, -1});
    const auto makeBlock = [](int mask, unsigned red, unsigned thickness) {
        auto* const block = new Zel3DCuboidRep(mask);
        block->Modify({-2, -1, -1}, {4, 0, 0}, {0, 2, 0}, {0, 0, 1});
        block->SetColorRGBA(red, 0, 0, 255);
        block->SetThickness(thickness);
        return block;
    };
    constexpr int frame = 0x1C0, all = 0x1FF;
    const int alone = CountRed({makeBlock(all, 255, 8)});
    for (const unsigned mode : {unsigned(ZelViewDefault), ZelViewDefault | ZelViewOutlines}) {
        m_support->SetViewMode(mode, 1);
        const int whole = CountRed({makeBlock(all, 0, 1), makeBlock(frame, 255, 1)});
        EXPECT_GT(whole, 200);
        EXPECT_EQ(CountRed({makeBlock(frame, 255, 1), makeBlock(all, 0, 1)}), whole) << mode;
        EXPECT_EQ(CountRed({makeBlock(all, 255, 8)}), alone) << mode;
        // And its own edges before those of other solids
        EXPECT_LT(CountRed({makeBlock(all, 0, 1), MakeSquares(0, 1)}), 10) << mode;
        EXPECT_LT(CountRed({MakeSquares(0, 1), makeBlock(all, 0, 1)}), 10) << mode;
    }
}

// What an application draws along the edge of a block, or two pixels before it
TEST_F(Lying, IsSeenBeforeEdgesWhateverItsKind)
{
    const auto makeBlock = [] {
        auto* const block = new Zel3DCuboidRep(0x1FF);
        block->Modify({-3, 0.02f, 0}, {6, 0.5f, 0}, {0, 1, 0}, {0, 0, -1});
        block->SetColorRGBA(0, 0, 0, 255);
        return block;
    };
    for (const ZelGeometryKind kind : {ZelKindEdge, ZelKindSkin, ZelKindVolume})
        for (const float slant : {0.0f, 1.0f}) {
            See(ZelParallel, {0, slant, -1});
            const int whole = CountRed({MakeMark(looks[0], 0, 255, kind)});
            EXPECT_EQ(CountRed({makeBlock(), MakeMark(looks[0], 0, 255, kind)}), whole) << kind << slant;
            if (slant > 0) continue;
            EXPECT_EQ(CountRed({makeBlock(), MakeMark(looks[0], 0.1f, 255, kind)}), whole) << kind;
            EXPECT_EQ(CountRed({makeBlock(), MakeMark(looks[0], -0.3f, 255, kind)}), 0) << kind;
        }
}

// Where both are seen in one row of pixels, such as at the foot of a pin that stands right behind a block.
TEST_F(Lying, CoversNoNearerEdgeAsTheRimOfAPin)
{
    constexpr float pixel = 0.05f;
    See(ZelParallel, {0, 0, -1});
    const auto makeBlock = [] {
        auto* const block = new Zel3DCuboidRep(0x1FF);
        block->Modify({-1, 0, 0}, {2, 0, 0}, {0, 1, 0}, {0, 0, -1});
        block->SetColorRGBA(255, 0, 0, 255);
        return block;
    };
    const int whole = CountRed({makeBlock()});
    auto* const pin = new Zel3DCylinderRep({0, 0, -40 - 1.5f * pixel}, {0, 1, -40 - 1.5f * pixel}, 40, nullptr);
    pin->SetColorRGBA(0, 0, 0, 255);
    EXPECT_NEAR(CountRed({makeBlock(), pin}), whole, 3); // but for its corners
}

// On a pane that is a pixel thick, both of its edges lie below the line, and one is nearer.
TEST_F(Lying, IsSeenBeforeTheEdgesOfAPaneBelowIt)
{
    const auto makePane = [] {
        auto* const pane = new Zel3DCuboidRep(0x1FF);
        pane->Modify({-3.6f, -0.07f, 0}, {7.2f, 0.6f, 0}, {0, 0.08f, 0}, {0, 0, -2});
        pane->SetColorRGBA(0, 0, 0, 255);
        return pane;
    };
    for (const float slant : {-1.0f, 0.3f, 1.0f})
        for (const Look& look : {looks[1], looks[2]}) {
            See(ZelPerspective, {0, slant, -1});
            const int whole = CountRed({MakeMark(look, 0)});
            for (const ZelGeometryKind kind : {ZelKindEdge, ZelKindSkin})
                EXPECT_EQ(CountRed({makePane(), MakeMark(look, 0, 255, kind)}), whole) << look.name << slant << kind;
        }
}

// Its highlight comes later, as a line.
TEST_F(Lying, LightsUpWhateverItsKind)
{
    See(ZelParallel, {0, 1, -1});
    const float points[] = {-3, 0.02f, 0, 3, 0.52f, 0};
    const unsigned indices[] = {0, 3};
    for (const ZelGeometryKind kind : {ZelKindEdge, ZelKindSkin, ZelKindVolume})
        for (const bool isIndexed : {false, true}) {
            ZelGraphicAttributeSet black;
            black.SetGeometryKind(kind);
            black.SetColorRGBA(0, 0, 0, 255);
            ZelGraphicPrimitive* const line = isIndexed ? static_cast<ZelGraphicPrimitive*>(new Zel3DIndexedLineGP(
                                                              points, 2, 2, indices, 1, ZelLineOpen, 1))
                                                        : new Zel3DLineGP(points, 2, 1, ZelLineOpen);
            auto* const route = new Zel3DCustomRep(line, black);
            route->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 4, 0));
            ZelRepPath path;
            path.AddRep(route, 0);
            auto* const highlight = new ZelVizBasePathElementRep(&path, 1);
            highlight->SetHighlightMode(1, 0);
            m_viewpoint->AddRepForHighlight(highlight);
            EXPECT_GT(CountRed({route}), 100) << kind << isIndexed;
            m_viewpoint->EmptyHighlightBag();
            highlight->Destroy();
        }
}

TEST_F(Lying, IsSeenOverEarlierLinesWhateverTheirKind)
{
    See(ZelParallel, {0, 1, -1});
    for (const Look& look : looks) {
        const int whole = CountRed({MakeMark(look, 0)});
        for (const ZelGeometryKind kind : {ZelKindEdge, ZelKindSkin, ZelKindVolume})
            for (const bool isOnPlate : {false, true})
                EXPECT_EQ(CountRed({isOnPlate ? MakePlate(1) : nullptr, MakeMark(look, 0, 0, kind), MakeMark(look, 0)}),
                          whole)
                    << look.name << kind << isOnPlate;
    }
}

// As the light line of a road lies on its dark one, also where both alternate a hundred times
TEST_F(Lying, IsSeenOverWiderLinesOfItsKind)
{
    for (const ZelMathDirectionf& sight : {ZelMathDirectionf(0.3f, 1, -1), ZelMathDirectionf(-0.5f, 1, -0.4f)}) {
        See(ZelPerspective, sight);
        for (const ZelGeometryKind kind : {ZelKindEdge, ZelKindSkin, ZelKindVolume}) {
            const int whole = CountRed({MakeMark({"road", 2}, 0, 255, kind)});
            auto* const roads = new Zel3DBagRep;
            for (int i = 0; i < 200; ++i)
                roads->AddChild(*MakeMark({"road", i % 2 ? 2u : 6u}, 0, i % 2 ? 255 : 0, kind));
            EXPECT_EQ(CountRed({MakePlate(1), roads}), whole) << kind;
        }
    }
}

// A wide line along its lower rim reaches as far up as the upper one.
TEST_F(Lying, CoversNoEdgeOfAPlateThatHidesIt)
{
    See(ZelParallel, {0, -0.3f, -1});
    for (const ZelGeometryKind kind : {ZelKindEdge, ZelKindSkin, ZelKindVolume}) {
        auto* const plate = new Zel3DCuboidRep(0x1FF);
        plate->Modify({-3.6f, -0.03f, 0}, {7.2f, 0.6f, 0}, {0, 0.11f, 0}, {0, 0, 2});
        plate->SetColorRGBA(0, 0, 0, 255);
        EXPECT_EQ(CountRed({plate, MakeMark({"wide line", 5}, 0, 255, kind)}), 0) << kind;
    }
}

// Such as those of a grille. They are drawn among glass, and a line elsewhere changes nothing.
TEST_F(Lying, ShowsTheEdgesOfPicturesWithHoles)
{
    m_support->SetViewMode(ZelViewMaterials, 1);
    See(ZelPerspective, {0.3f, 1, -1});
    const auto makePicture = [] {
        auto* const image = new ZelTexturePixelImage(2, 2, ZelPixelImageRGBA);
        for (int i = 0; i < 16; ++i) image->GetPixelsToModify()[i] = i % 4 == 3 && i > 3 ? 255 : 0;
        Zel3DRep* const picture = MakeSquares(0, 1);
        picture->SetGraphicMaterial(new ZelGraphicMaterial(image, ZelTextureReplace, ZelTextureNearest,
                                                           ZelTextureNearest, ZelMappingPlanar, ZelTextureClamp,
                                                           ZelTextureClamp, nullptr, nullptr));
        picture->SetMaterialInheritance(1);
        return picture;
    };
    const int whole = CountRed({makePicture()});
    EXPECT_GT(whole, 200);
    EXPECT_EQ(CountRed({makePicture(), MakeMark(looks[0], -9, 0, ZelKindSkin)}), whole);

    // Nor where each one lies in an outline of its own
    const auto makeCutPicture = [&](float place) {
        const float outline[] = {-3, -1.5f, 3, -1.5f, 3, 1.5f, -3, 1.5f};
        const auto filter = ZelRef<ZelVisFilter>::Take(
            ZelVisPolygonalScissorFilter::Create(4, outline, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {}));
        auto* const bag = new Zel3DFilterBagRep;
        bag->SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, place, 0)));
        bag->AddFilter(filter.Get());
        bag->AddChild(*makePicture());
        return bag;
    };
    const int both = CountRed({makeCutPicture(-1.6f), makeCutPicture(1.6f)});
    EXPECT_GT(both, whole);
    EXPECT_EQ(CountRed({makeCutPicture(-1.6f), makeCutPicture(1.6f), MakeMark(looks[0], -9, 0, ZelKindSkin)}), both);
}

// Fins of a cooler, steps, gratings: they look like a slanting face, which hides what lies right behind it. But for a
// few rows they are told from that.
TEST_F(Lying, ShowsEdgesOfPartsAPixelApart)
{
    constexpr float pixel = 0.05f;
    See(ZelParallel, {0, 0, -1});
    for (const unsigned thickness : {1u, 3u}) {
        const int whole = CountRed({MakeSquares(0, thickness, 50, 20 * pixel)});
        EXPECT_GT(whole, 3000);
        for (const float apart : {1.5f, 3.0f, 6.0f})
            EXPECT_NEAR(CountRed({MakeSquares(0, thickness, 50, apart * pixel)}), whole, 0.2 * whole) << apart;
    }
}

// Parts on one floor have their lower edges in one place when they are seen from the side.
TEST_F(Lying, IsSeenBeforeEdgesFarBehindIt)
{
    m_support->SetViewMode(ZelViewOutlines, 1);
    See(ZelParallel, {0, 0, -1});
    m_viewpoint->Set({0.005f, 0.005f, 50}, {0, 0, -1}, {0, 1, 0}); // edges run right beside the border of pixels
    ZelGraphicAttributeSet black;
    black.SetColorRGBA(0, 0, 0, 255);
    black.SetGeometryKind(ZelKindEdge);
    for (const unsigned thickness : {1u, 3u}) {
        auto* const behind = static_cast<ZelSurfacicRep*>(MakeSquares(-5, 1));
        behind->SetGeomEdgesAttribut(black);
        const int whole = CountRed({MakeSquares(0, thickness)});
        EXPECT_EQ(CountRed({MakeSquares(0, thickness), behind}), whole) << thickness;
    }
}

// Then most steps of the depth buffer lie close to the eye.
TEST_F(Lying, IsSeenOnASolidHoweverLargeTheScene)
{
    m_support->DisableLighting(1);
    See(ZelPerspective, {0, 0, -1});
    const auto makeSheet = [] { return new Plate({0, 0, 0}, {2, 0, 0}, {0.1f, 1.5f, 0}, {255, 0, 0}); };
    const int whole = CountRed({makeSheet()});
    EXPECT_GT(whole, 4000);
    auto* const ground = new Plate({0, 0, -1e5f}, {1e5f, 0, 0}, {0, 1e5f, 0}, {0, 0, 0});
    EXPECT_EQ(CountRed({MakePlate(1), ground, makeSheet()}), whole);
}

// Ribs don't shine through their plating, nor does a plan hide the mats on it, also from within a large scene.
TEST_F(Lying, IsToldFromWhatLiesRightBehindIt)
{
    if (!HasFineDepths(*m_support)) GTEST_SKIP();
    m_support->DisableLighting(1);
    See(ZelPerspective, {0, 0, -1});
    for (const float thickness : {0.005f, 0.02f}) { // of a pixel's 0.05
        const auto makeGround = [] { return new Plate({0, 0, -1e3f}, {1e3f, 0, 0}, {0, 1e3f, 0}, {0, 0, 0}); };
        const auto makeMat = [=] {
            auto* const mat = new Zel3DCuboidRep({-1, -1, 0}, {2, 0, 0}, {0, 2, 0}, {0, 0, thickness}, 0);
            mat->SetColorRGBA(255, 0, 0, 255);
            return mat;
        };
        EXPECT_EQ(CountRed({makeGround(), MakePlate(thickness), MakeSquares(-thickness, 1)}), 0) << thickness;
        EXPECT_EQ(CountRed({makeGround(), MakePlan(0, 9), makeMat()}), CountRed({makeMat()})) << thickness;
    }
}

// A thick line along the foot of a block, seen from above: the block covers as much of it as lies under the block.
TEST_F(Lying, EndsAtWhatStandsBesideIt)
{
    constexpr unsigned thickness = 8;
    constexpr int length = 120;
    for (const ZelProjectionType type : {ZelParallel, ZelPerspective})
        for (const float height : {0.5f, 2.0f})
            for (const int aside : {-2, 0, 2}) { // in pixels
                See(type, {0, 0, -1});
                const float y = float(aside) / 20, points[] = {-3, y, 0, 3, y, 0};
                ZelGraphicAttributeSet set;
                set.SetGeometryKind(ZelKindEdge);
                set.SetColorRGBA(255, 0, 0, 255);
                set.SetThickness(thickness);
                auto* const line = new Zel3DCustomRep(new Zel3DLineGP(points, 2, 1, ZelLineOpen), set);
                line->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 4, 0));
                auto* const block = new Zel3DCuboidRep({-3.5f, -2, 0}, {7, 0, 0}, {0, 2, 0}, {0, 0, height}, 0);
                block->SetColorRGBA(0, 0, 0, 255);
                EXPECT_NEAR(CountRed({MakePlate(1), block, line}), length * (int(thickness) / 2 + aside), length * 1.1)
                    << type << ' ' << height << ' ' << aside;
            }
}

// Feedback is often drawn in the place of what it stands for.
TEST_F(Lying, IsSeenOverItsLikeWhenItIsFurtive)
{
    for (const Look& below : looks)
        for (const Look& above : looks) {
            if (!below.thickness != !above.thickness) continue;
            See(ZelParallel, {0.3f, 1, -1});
            const int whole = CountRed({MakeMark(above, 0)});
            for (const bool isOnPlate : {false, true})
                EXPECT_EQ(CountRed({isOnPlate ? MakePlate(1) : nullptr, MakeMark(below, 0, 0)}, MakeMark(above, 0)),
                          whole)
                    << above.name << " over " << below.name << isOnPlate;
        }
}

// Its sides run along the line of sight or aren't there at all, so nothing but its border tells where it ends.
TEST_F(Lying, ShowsTheBorderOfASheetFromStraightAbove)
{
    const auto makeBorder = [] {
        const float corners[] = {-2, -1, 0, 2, -1, 0, 2, 1, 0, -2, 1, 0};
        const unsigned int indices[] = {0, 1, 2, 3};
        ZelGraphicAttributeSet set;
        set.SetGeometryKind(ZelKindEdge);
        set.SetColorRGBA(255, 0, 0, 255);
        auto* const rep = new Zel3DCustomRep(new Zel3DIndexedLineGP(corners, 4, 4, indices, 1, ZelLineClosed, 1), set);
        rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 3, 0));
        return rep;
    };
    for (const ZelProjectionType type : {ZelParallel, ZelPerspective}) {
        See(type, {0, 0, -1});
        const int whole = CountRed({makeBorder()});
        EXPECT_GT(whole, 200);
        EXPECT_EQ(CountRed({new Plate({0, 0, 0}, {2, 0, 0}, {0, 1, 0}, {0, 0, 0}), makeBorder()}), whole) << type;
    }
}

// A red sign, its name, or a scale of colours, on a black ground. All have corners of their own, so that rounding
// differs.
TEST_F(Lying, IsSeenByPriorityInADrawing)
{
    m_support->DisableLighting(1);
    const auto makeLook = [](unsigned red, ZelGeometryKind kind, unsigned priority) {
        ZelGraphicAttributeSet look;
        look.SetColorRGBA(red, 0, 0, 255);
        look.SetGeometryKind(kind);
        look.SetPriority(priority);
        return look;
    };
    enum Shape { Sign, Name, Scale };
    const auto makeSign = [](const ZelGraphicAttributeSet& look, Shape shape) {
        const float corners[] = {-2, -1, 2, -0.7f, 1.8f, 1, -2, 0.9f}, middle[] = {0, 0};
        const float strip[] = {-2, -1, -2, 0.9f, 2, -0.7f, 1.8f, 1}, reds[] = {1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0};
        Zel2DRep* sign = nullptr;
        if (shape == Sign)
            sign = new Zel2DPolygonRep(corners, 4, 1);
        else if (shape == Name)
            sign = new Zel2DCustomRep(new Zel2DGeometricTextGP(middle, "HxH", 2, 1, 2, 1,
                                                               ZelFont::sGetFont("DejaVuSans.ttf", 0), 0, 0, -10000, 1,
                                                               0, 0, ZelFont::sGetVisuFontCurrentVersion()),
                                      look);
        else
            sign = new Zel2DCustomRep(new Zel2DQuadStripGP(strip, 4, reds), look);
        sign->SetGraphicAttributes(look);
        return sign;
    };
    const auto makeGround = [](const ZelGraphicAttributeSet& look) {
        const float corners[] = {-3.1f, -1.3f, 3.3f, -1.7f, 3, 1.9f, -3.2f, 1.4f};
        auto* const ground = new Zel2DPolygonRep(corners, 4, 1);
        ground->SetGraphicAttributes(look);
        return ground;
    };
    const auto place = [](std::initializer_list<Zel2DRep*> elements, float z) {
        auto* const drawing = new Zel2DBagRep;
        for (Zel2DRep* const element : elements) drawing->AddChild(*element);
        return new Zel2DTo3DRep(drawing, {0, 0, z}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    };
    for (const float slant : {0.3f, 1.0f, 4.0f})
        for (const ZelProjectionType type : {ZelParallel, ZelPerspective})
            for (const ZelGeometryKind kind : {ZelKindEdge, ZelKindSkin, ZelKindVolume})
                for (const Shape shape : {Sign, Name, Scale}) {
                    if (shape == Name && slant > 1) continue; // letters as low as that are lines
                    See(type, {0.2f, slant, -1});
                    const ZelGraphicAttributeSet look = makeLook(255, kind, shape == Name ? 5 : 6);
                    Zel2DRep* const ground = makeGround(makeLook(0, kind, 5));
                    const int whole = CountRed({place({makeSign(look, shape)}, 0)});
                    EXPECT_GT(whole, 100);
                    EXPECT_EQ(CountRed({place({ground, makeSign(look, shape)}, 0)}), whole)
                        << slant << type << kind << shape;
                }
    // Nor do they tear in a parallel view whose eye is far before or behind them, as after a look at the whole site.
    for (const float slant : {0.0f, 0.3f, 1.0f})
        for (const float distance : {20000.0f, -20000.0f}) {
            See(ZelParallel, {0.2f, slant, -1});
            m_viewpoint->SetOrigin(ZelMathPointf(0, 0, 0) -
                                   distance * ZelMathVectorf(m_viewpoint->GetSightDirection()));
            m_viewpoint->SetZoom(200.0f / (Height / 2));
            const ZelGraphicAttributeSet field = makeLook(255, ZelKindSkin, 6);
            const int whole = CountRed({place({makeSign(field, Sign)}, 0)});
            EXPECT_GT(whole, 100);
            EXPECT_EQ(CountRed({place({makeGround(makeLook(0, ZelKindSkin, 5)), makeSign(field, Sign)}, 0)}), whole)
                << slant << ' ' << distance;
        }
    // Nor when one looks at something ten times as near, in a scene all around.
    See(ZelPerspective, {0.2f, 1, -1});
    m_viewpoint->SetFocus(5);
    m_viewpoint->SetZoom(200.0f / (Height / 2));
    const ZelMathPointf behind = m_viewpoint->GetOrigin() - 2 * ZelMathVectorf(m_viewpoint->GetSightDirection());
    const auto count = [&](std::initializer_list<Zel2DRep*> elements) {
        return CountRed({place(elements, 0), new Zel3DCuboidRep(behind, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 0)});
    };
    for (const unsigned priority : {4, 14}) {
        Zel2DRep* const ground = makeGround(makeLook(0, ZelKindSkin, priority));
        const ZelGraphicAttributeSet above = makeLook(255, ZelKindSkin, priority + 1);
        const int whole = count({makeSign(above, Sign)});
        EXPECT_GT(whole, 100);
        EXPECT_EQ(count({ground, makeSign(above, Sign)}), whole) << priority;
    }
    // Nor do names show through what has a higher one.
    const ZelGraphicAttributeSet above = makeLook(255, ZelKindSkin, 5);
    const int whole = count({makeSign(above, Sign)});
    EXPECT_EQ(count({makeSign(makeLook(0, ZelKindSkin, 4), Name), makeSign(above, Sign)}), whole);
    // Nor do names on a sign of the same one tear, seen from the other end of a building.
    constexpr float far = 200;
    m_viewpoint->SetOrigin(ZelMathPointf(0, 0, 0) - far * ZelMathVectorf(m_viewpoint->GetSightDirection()));
    m_viewpoint->SetFocus(far);
    m_viewpoint->SetZoom(20.0f / (Height / 2));
    const auto countInBuilding = [&](std::initializer_list<Zel2DRep*> elements) {
        return CountRed(
            {place(elements, 0), new Zel3DCuboidRep({-300, -300, 300}, {600, 0, 0}, {0, 600, 0}, {0, 0, 3}, 0)});
    };
    const ZelGraphicAttributeSet usual = makeLook(255, ZelKindSkin, 4);
    const int name = countInBuilding({makeSign(usual, Name)});
    EXPECT_GT(name, 100);
    EXPECT_NEAR(countInBuilding({makeGround(makeLook(0, ZelKindSkin, 4)), makeSign(usual, Name)}), name, 0.1 * name);
    // Nor do those without a kind where solids hide all elements.
    ZelSetAllZBufferElementMode(1);
    See(ZelPerspective, {0.2f, 1, -1});
    const ZelGraphicAttributeSet without = makeLook(255, ZelKindNone, 6);
    EXPECT_EQ(CountRed({place({makeGround(makeLook(0, ZelKindNone, 5)), makeSign(without, Sign)}, 0)}),
              CountRed({place({makeSign(without, Sign)}, 0)}));
    ZelSetAllZBufferElementMode(0);
    // The highest one doesn't shine through a thin sheet.
    constexpr float pixel = 0.05f;
    See(ZelPerspective, {0, 0, -1});
    EXPECT_EQ(CountRed({place({makeSign(makeLook(255, ZelKindSkin, 15), Sign)}, -pixel), MakePlate(pixel)}), 0);
}

// Marks and feedback on a plan, in a scene all around the eye, as a building is. Walls hide them as without it.
TEST_F(Lying, IsSeenOnADrawingOfTheHighestPriority)
{
    constexpr float wall = 0.075f; // one and a half pixels
    See(ZelPerspective, {0, 0, -1});
    const auto makeBuilding = [&] {
        const ZelMathPointf behind = m_viewpoint->GetOrigin() + ZelMathVectorf(0, 0, 2);
        return new Zel3DCuboidRep(behind, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 0);
    };
    for (const ZelGeometryKind kind : {ZelKindEdge, ZelKindSkin})
        for (const Look& look : looks) {
            const auto makeMark = [&](float z) { return MakeMark(look, z, 255, kind); };
            const int whole = CountRed({makeMark(0)});
            EXPECT_EQ(CountRed({makeMark(0), MakePlan(0), makeBuilding()}), whole) << look.name << kind;
            EXPECT_EQ(CountRed({MakePlan(0), makeBuilding()}, makeMark(0)), whole) << look.name << kind;
            EXPECT_EQ(CountRed({makeMark(0.0001f), MakePlan(0), makeBuilding()}), whole) << look.name << kind;
            if (kind == ZelKindEdge)
                EXPECT_EQ(CountRed({makeMark(-wall), MakePlate(wall), MakePlan(-1), makeBuilding()}),
                          CountRed({makeMark(-wall), MakePlate(wall), makeBuilding()}))
                    << look.name;
        }
    // However many plans there are
    auto* const plans = new Zel3DBagRep;
    for (float z = -5; z <= 0; z += 0.125f) plans->AddChild(*MakePlan(z));
    EXPECT_EQ(CountRed({MakeMark(looks[0], 0), plans, makeBuilding()}), CountRed({MakeMark(looks[0], 0)}));
    // Nor do any that have moved over a kept picture bring out what lies behind a wall.
    constexpr float thicker = 0.25f;
    auto* const moving = new Zel3DBagRep;
    moving->AddChild(*MakeMark(looks[0], -thicker));
    for (unsigned priority = 5; priority < 16; ++priority)
        moving->AddChild(*MakePlan(-0.5f * float(priority), priority));
    moving->SetCollectPath(1);
    Zel3DRep* const scene[] = {MakePlate(thicker), makeBuilding(), moving};
    for (Zel3DRep* const rep : scene) m_viewpoint->AddRep(rep);
    m_support->ActivateSprites(1);
    m_support->SetUpdateSpritesMapsFlag(1);
    for (const float way : {0.0f, 0.1f, 0.2f, 0.3f, 0.0f}) {
        moving->SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, -way)));
        EXPECT_EQ(DrawAndCountRed(), 0) << way;
    }
    m_support->ActivateSprites(0);
    for (Zel3DRep* const rep : scene) {
        m_viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
}

// A mat, in a parallel view of large grounds
TEST_F(Lying, IsSeenOnADrawingWhoseOriginIsFarAway)
{
    m_support->DisableLighting(1);
    See(ZelParallel, {0, 0, -1});
    constexpr float away = 5000, thickness = 0.015f;
    const auto count = [&](Zel3DRep* plan) {
        return CountRed({new Zel3DCuboidRep({-1, -1, 0}, {2, 0, 0}, {0, 2, 0}, {0, 0, thickness}, ZelColorRed),
                         new Zel3DCuboidRep({-300, -300, -300}, {600, 0, 0}, {0, 600, 0}, {0, 0, 3}, 0), plan});
    };
    constexpr float corners[] = {away - 3, -2, away + 3, -2, away + 3, 2, away - 3, 2};
    ZelGraphicAttributeSet black;
    black.SetColorRGBA(0, 0, 0, 255);
    black.SetGeometryKind(ZelKindSkin);
    black.SetPriority(15);
    auto* const ground = new Zel2DPolygonRep(corners, 4, 1);
    ground->SetGraphicAttributes(black);
    auto* const drawing = new Zel2DBagRep;
    drawing->AddChild(*ground);
    const int whole = count(nullptr);
    EXPECT_GT(whole, 1000);
    EXPECT_EQ(count(new Zel2DTo3DRep(drawing, {-away, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed)), whole);
}

// Edges in the plane of a black sign are seen, such as those of a box on a plan. Ribs don't shine through their
// plating.
TEST_F(Lying, IsSeenOnlyInThePlaneOfADrawing)
{
    constexpr float pixel = 0.05f;
    for (const ZelProjectionType type : {ZelParallel, ZelPerspective}) {
        See(type, {0, 0, -1});
        for (const float thickness : {0.02f * pixel, 0.3f * pixel})
            EXPECT_EQ(CountRed({MakePlate(thickness), MakeSquares(-thickness, 1), MakePlan(0, 5)}), 0)
                << type << thickness;
        const int whole = CountRed({MakeSquares(0, 1)});
        EXPECT_EQ(CountRed({MakeSquares(0, 1), MakePlan(0, 5)}), whole) << type;
    }
}

// A name on a picture, also where there are several.
TEST_F(Lying, IsSeenOnThePictureOfEachLabel)
{
    m_support->DisableLighting(1);
    See(ZelPerspective, {0, 0, -1});
    ZelGraphicAttributeSet red;
    red.SetColorRGBA(255, 0, 0, 255);
    red.SetGeometryKind(ZelKindSkin);
    const auto makeLabel = [&](float x) {
        const float corner[] = {0, 0}, middle[] = {1, 1};
        const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(40, 40, ZelPixelImageRGB));
        auto* const name =
            new Zel2DCustomRep(new Zel2DGeometricTextGP(middle, "H", 1, 1, 2, 1, ZelFont::sGetFont("DejaVuSans.ttf", 0),
                                                        0, 0, -10000, 1, 0, 0, ZelFont::sGetVisuFontCurrentVersion()),
                               red);
        name->SetBoundingElement({0, 2, 0, 2});
        auto* const drawing = new Zel2DBagRep;
        auto* const ground = new Zel2DImagePixelRep(corner, image.Get(), 1, 0, 0, 0);
        ground->SetGraphicAttributes(red);
        drawing->AddChild(*ground);
        drawing->AddChild(*name);
        return new Zel2DTo3DRep(drawing, {x, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    };
    const int alone = CountRed({makeLabel(-3)});
    EXPECT_GT(alone, 50);
    EXPECT_EQ(CountRed({makeLabel(-3), makeLabel(0)}), 2 * alone);
}
}
