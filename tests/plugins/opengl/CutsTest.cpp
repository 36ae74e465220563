// Cuts at the sizes and places of real parts.
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/clipping/ZelVisClippingTrihedron.h"
#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingZoneRender.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/reps/Zel3DCloudOfPointsRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/Zel3DPlanRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "tests/plugins/opengl/CutBag.h"
#include "tests/plugins/opengl/FramesOfAScene.h"
#include "tests/support/CurvedSolids.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <initializer_list>
#include <iterator>
#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

namespace {
constexpr int Width = 400, Height = 320;

// A box of four units, whose middle lies somewhere on the x axis, cut by a corner, a bent surface and a plane. It
// stands over the ground, which it shades, and beside a mirror.
std::vector<unsigned char> DrawCutBox(float unit, float place)
{
    const auto at = [&](float x, float y, float z) { return ZelMathPointf(place + x * unit, y * unit, z * unit); };
    const auto filter = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
    const auto corner = ZelRef<ZelVisClippingGeom>::Take(ZelVisClippingTrihedron::Create(
        at(0.3f, -0.2f, 0.1f), ZelMathDirectionf(-0.81f, -0.093f, 0.579f), ZelMathDirectionf(-0.0441f, 0.9942f, 0.098f),
        ZelMathDirectionf(-0.5848f, 0.0538f, -0.8094f), 1));
    const auto bend = ZelRef<ZelVisClippingProfile>::Take(
        ZelVisClippingProfile::Create({}, ZelMathDirectionf(0.9458f, 0.2072f, -0.2499f), 1));
    const ZelMathPointf ends[] = {at(0.8f, 0.3f, 0), at(2.3f, -1.2f, 4.5f)};
    const float line[] = {ends[0].x, ends[0].y, ends[0].z, ends[1].x, ends[1].y, ends[1].z};
    bend->SetPolygon(2, line);
    const auto slope =
        ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, ZelMathDirectionf(0.1f, 1, 0.2f), 1));
    const ZelMathPointf sides[] = {at(-9, 0, 1.2f), at(9, 0, 1.6f)};
    const float side[] = {sides[0].x, sides[0].y, sides[0].z, sides[1].x, sides[1].y, sides[1].z};
    slope->SetPolygon(2, side);
    for (ZelVisClippingGeom* const cut :
         std::initializer_list<ZelVisClippingGeom*>{corner.Get(), bend.Get(), slope.Get()})
        filter->AddClippingGeom(cut);

    auto* const bag = new Zel3DFilterBagRep;
    bag->AddFilter(filter.Get());
    bag->AddChild(
        *new Zel3DCuboidRep(at(-2, -2, -2), {4 * unit, 0, 0}, {0, 4 * unit, 0}, {0, 0, 4 * unit}, ZelColorWhite));
    auto* const ground =
        new Zel3DCuboidRep(at(-9, -9, -4), {18 * unit, 0, 0}, {0, 18 * unit, 0}, {0, 0, unit}, ZelColorWhite);
    ground->SetColorRGBA(60, 120, 160, 255);
    const ZelMathPointf glass[] = {at(-6.3f, -0.8f, -2.4f), at(-2.5f, 3.8f, -2.4f), at(-3.7f, 4.8f, 2.4f),
                                   at(-7.5f, 0.2f, 2.4f)};
    const float toBox[] = {1.3f, -1.1f, 0.6f};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    auto* const mirror =
        new Zel3DMirrorRep(glass[0].Data(), 12, toBox, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    auto* const view = new Zel3DViewpoint(at(14, -35, 30), ZelMathDirectionf(-14, 35, -30), ZelMathDirectionf(0, 0, 1),
                                          unit, 1000 * unit, ZelPerspective, 48 * unit);
    view->SetAngle(9);
    view->SetMainViewpoint(1);
    auto* const light = new Zel3DLightSourceRep(ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                                                ZelMathDirectionf(0.2f, 0.3f, 1), 0);
    Zel3DRep* const reps[] = {light, bag, ground, mirror};
    for (Zel3DRep* const rep : reps) view->AddRep(rep);
    const auto support = CreatePictureSupport(Width, Height);
    support->AddViewpoint(view, 1);
    support->SetBackgroundColor(0, 0, 0);
    support->ActivateMirroring(1);
    support->SetShadowingLight(light);
    support->SetShadowOnFlag(1);
    support->Draw();
    const auto image = ZelRef<ZelPixelImage>::Take(support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
    const std::vector<unsigned char> pixels(image->GetPixelsToRead(), image->GetPixelsToRead() + 4 * Width * Height);
    support->RemoveShadowingLight(light);
    support->RemoveViewpoint(view);
    for (Zel3DRep* const rep : reps) {
        view->RemoveRep(rep);
        rep->Destroy();
    }
    view->Release();
    return pixels;
}

int CountDifferences(const std::vector<unsigned char>& a, const std::vector<unsigned char>& b)
{
    int count = 0;
    for (size_t i = 0; i < a.size(); i += 4) {
        int most = 0;
        for (size_t c = i; c < i + 3; ++c) most = std::max(most, std::abs(a[c] - b[c]));
        count += most > 8;
    }
    return count;
}

TEST(Cuts, AreCleanAtAnySizeAndPlace)
{
    const std::vector<unsigned char> expected = DrawCutBox(100, 0);
    const struct {
        float unit, place;
    } cases[] = {{10, 5000}, {100, 30000}, {0.1f, 0}, {0.01f, 0}, {1, 0}, {10, 30000}};
    for (const auto& [unit, place] : cases)
        EXPECT_LT(CountDifferences(DrawCutBox(unit, place), expected), 10) << unit << " at " << place;
}

using CutsOfAScene = FramesOfAScene;

TEST_F(CutsOfAScene, HoldWithinEachOther)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    const auto makeBox = [](float x) {
        return new Zel3DCuboidRep({x - 1, -2, -1}, {2, 0, 0}, {0, 4, 0}, {0, 0, 2}, ZelColorWhite);
    };
    auto *const outer = new CutBag, *const inner = new CutBag;
    outer->AddChild(*inner);
    outer->AddChild(*makeBox(2));
    inner->AddChild(*makeBox(-2));
    m_viewpoint->AddRep(outer);
    const auto getPicture = [&] {
        Draw();
        std::string seen;
        for (const float x : {-2.5f, -1.5f, 1.5f, 2.5f}) seen += At(x, 0)[0] > 100 ? '#' : '-';
        return seen;
    };
    EXPECT_EQ(getPicture(), "####");
    outer->Cut({-2, 0, -10, -2, 0, 10}); // along x = -2
    const std::string cut = getPicture();
    EXPECT_TRUE(cut == "-###" || cut == "#---") << cut;
    inner->Cut({9, 0, -10, 9, 0, 10}); // beside everything, and the other way round
    const std::string missed = getPicture();
    inner->CutInstead({9, 0, 10, 9, 0, -10});
    const std::string others = getPicture();
    EXPECT_TRUE(missed == cut || others == cut) << missed << ' ' << others;
    m_viewpoint->RemoveRep(outer);
    outer->Destroy();
}

TEST_F(CutsOfAScene, CoverOtherSolidsBehindThem)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    auto* const whole = new Zel3DCuboidRep({-1, -1, -3}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, ZelColorWhite);
    whole->SetColorRGBA(0, 255, 0, 255);
    m_viewpoint->AddRep(whole);
    auto* const bag = new CutBag;
    auto* const solid = new Zel3DCuboidRep({-2, -2, -4}, {4, 0, 0}, {0, 4, 0}, {0, 0, 8}, ZelColorWhite);
    solid->SetColorRGBA(255, 0, 0, 255);
    bag->AddChild(*solid);
    m_viewpoint->AddRep(bag);
    for (const float side : {1.f, -1.f}) {
        bag->CutInstead({-10 * side, 0, 0, 10 * side, 0, 0}); // the front half goes, or the back
        Draw();
        EXPECT_GT(At(0, 0)[0], 100) << side;
        EXPECT_EQ(At(0, 0)[1], 0) << side;
    }
    for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{whole, bag}) {
        m_viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
}

TEST_F(CutsOfAScene, LookLikeTheSolidAroundThem)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->SetViewMode(ZelViewMaterials, 1);
    const Color red{255, 0, 0}, green{0, 255, 0}, blue{0, 0, 255};
    const unsigned char texel[] = {0, 255, 0};
    const auto addBox = [](Zel3DBagRep& bag, float side, float low, float high, const Color& color) {
        auto* const box = new Zel3DCuboidRep({-side / 2, -side / 2, low}, {side, 0, 0}, {0, side, 0},
                                             {0, 0, high - low}, ZelColorWhite);
        box->SetColorRGBA(unsigned(color[0]), unsigned(color[1]), unsigned(color[2]), 255);
        bag.AddChild(*box);
        return box;
    };
    auto* const bag = new CutBag;
    m_viewpoint->AddRep(bag);
    Zel3DCuboidRep* const block = addBox(*bag, 6, -5, 5, red);
    block->SetGraphicMaterial(new ZelGraphicMaterial(
        new ZelTexturePixelImage(1, 1, ZelPixelImageRGB, texel), ZelTextureDecal, ZelTextureNearest, ZelTextureNearest,
        ZelMappingPlanar, ZelTextureRepeat, ZelTextureRepeat, nullptr, nullptr));
    block->SetMaterialInheritance(1);
    Draw();
    EXPECT_EQ(At(0, 0), green);
    bag->Cut({-10, 0, 0, 10, 0, 0}); // along z = 0
    Draw();
    if (At(0, 0) == green) bag->CutInstead({10, 0, 0, -10, 0, 0});
    const auto expect = [&](const char* what, const Color& inside) {
        Draw();
        EXPECT_EQ(At(2, 0), red) << what;
        EXPECT_EQ(At(0.2f, 0), inside) << what;
    };
    expect("alone", red);
    addBox(*bag, 2, -2, -1, green);
    expect("a solid lies behind the cut", red);
    addBox(*bag, 3, -4, 4, blue);
    expect("it lies in two others", blue);
    addBox(*bag, 3.5f, -4.5f, 4.5f, {255, 255, 0});
    expect("it lies in three others", blue);

    m_viewpoint->RemoveRep(bag);
    bag->Destroy();
}

// Side by side, and one row behind the other.
TEST_F(CutsOfAScene, HaveSurfacesHoweverManyThereAre)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    auto* const cut = new CutBag;
    cut->AddChild(*new Zel3DCuboidRep({-0.6f, -0.6f, -0.6f}, {1.2f, 0, 0}, {0, 1.2f, 0}, {0, 0, 1.2f}, ZelColorWhite));
    auto* const all = new Zel3DBagRep;
    for (int i = 0; i < 40; ++i) {
        auto* const place = new Zel3DBagRep;
        place->SetMatrix(Zel4x4Matrix(ZelMathVectorf(float(i % 5) * 1.6f - 3.2f, float(i / 5) - 3.5f, -float(i / 5))));
        place->AddChild(*cut);
        all->AddChild(*place);
    }
    m_viewpoint->AddRep(all);
    for (const float side : {10.f, -10.f}) {
        cut->CutInstead({-side, 0, 0, side, 0, 0}); // along z = 0
        Draw();
        int shown = 0;
        for (int i = 0; i < 40; ++i) shown += At(float(i % 5) * 1.6f - 3.2f, float(i / 5) - 3.5f)[0] > 100;
        EXPECT_EQ(shown, 40) << side;
    }
    m_viewpoint->RemoveRep(all);
    all->Destroy();
}

TEST_F(CutsOfAScene, HaveSurfacesBehindAnyNumberOfSteps)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    std::vector<float> comb;
    for (float z = 0; z > -20; z -= 2) comb.insert(comb.end(), {-2, 0, z, 2, 0, z, 2, 0, z - 1, -2, 0, z - 1});
    std::vector<float> back;
    for (size_t i = comb.size(); i > 0; i -= 3) back.insert(back.end(), {comb[i - 3], comb[i - 2], comb[i - 1]});
    auto* const bag = new CutBag;
    m_viewpoint->AddRep(bag);
    for (int tooth = 0; tooth < 10; ++tooth) {
        auto* const solid =
            new Zel3DCuboidRep({-1, -1, -2.f * float(tooth) - 0.5f}, {2, 0, 0}, {0, 2, 0}, {0, 0, 1}, ZelColorWhite);
        bag->AddChild(*solid);
        for (const auto* const line : {&comb, &back}) {
            bag->CutInstead(*line);
            Draw();
            EXPECT_GT(At(0, 0)[0], 100) << "in tooth " << tooth;
        }
        bag->RemoveChild(*solid);
        solid->Destroy();
    }
    m_viewpoint->RemoveRep(bag);
    bag->Destroy();
}

// Boxes within boxes, of which the innermost one leaves the right half.
TEST_F(CutsOfAScene, ByPlanesHoldHoweverDeepTheyLie)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    Zel3DRep* all = new Zel3DCuboidRep({-3, -3, -1}, {6, 0, 0}, {0, 6, 0}, {0, 0, 2}, ZelColorWhite);
    for (int depth = 0; depth < 5; ++depth) {
        float points[18] = {}, normals[18] = {};
        for (int i = 0; i < 6; ++i) {
            const bool isLast = depth == 0 && i == 5;
            normals[3 * i + (isLast ? 0 : i % 3)] = i < 3 || isLast ? 1 : -1;
            points[3 * i + i % 3] = isLast ? 0 : i < 3 ? -9 : 9;
        }
        constexpr int noModes[6] = {};
        const auto filter =
            ZelRef<ZelVisClippingFilter>::Take(ZelVisClippingFilter::Create(6, points, normals, noModes, nullptr));
        auto* const bag = new Zel3DFilterBagRep;
        bag->AddFilter(filter.Get());
        bag->AddChild(*all);
        all = bag;
    }
    m_viewpoint->AddRep(all);
    Draw();
    EXPECT_GT(At(2, 0)[0], 100);
    EXPECT_EQ(At(-2, 0)[0], 0);
    m_viewpoint->RemoveRep(all);
    all->Destroy();
}

TEST_F(CutsOfAScene, LieBehindFacesInThem)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    auto* const scene = new Zel3DBagRep;
    auto* const bag = new CutBag;
    auto* const solid = new Zel3DCuboidRep({-2, -2, -2}, {4, 0, 0}, {0, 4, 0}, {0, 0, 4}, ZelColorWhite);
    auto* const plate = new Plate({}, {3, 0, 0}, {0, 3, 0}, {0, 255, 0});
    auto* const glass = new Plate({}, {3, 0, 0}, {0, 3, 0}, {0, 255, 0});
    solid->SetColorRGBA(255, 0, 0, 255);
    glass->SetColorRGBA(0, 255, 0, 100);
    glass->SetTransparentMode(1);
    bag->AddChild(*solid);
    scene->AddChild(*bag);
    m_viewpoint->AddRep(scene);
    for (Zel3DRep* const pane : {plate, glass}) {
        scene->AddChild(*pane);
        for (const float tilt : {0.f, 0.2f, 0.7f, 1.1f}) {
            scene->SetMatrix(Zel4x4Matrix({std::cos(tilt), 0, std::sin(tilt)}, {0, 1, 0},
                                          {-std::sin(tilt), 0, std::cos(tilt)}, {0, 0, 0.3f + tilt}));
            const auto countHidden = [&](float side) {
                bag->CutInstead({-10 * side, 0, 0, 10 * side, 0, 0});
                Draw();
                int hidden = 0;
                for (float x = -0.7f; x < 0.8f; x += 0.1f)
                    for (float y = -1.5f; y < 1.6f; y += 0.1f) hidden += At(x, y)[1] < 50;
                return hidden;
            };
            const int hidden = std::min(countHidden(1), countHidden(-1)); // the other half stands before them
            EXPECT_EQ(hidden, 0) << (pane == glass ? "glass, " : "") << tilt;
        }
        scene->RemoveChild(*pane);
        pane->Destroy();
    }
    m_viewpoint->RemoveRep(scene);
    scene->Destroy();
}

constexpr const char* edgeKinds[] = {"edges",       "a set of edges",     "dashed edges", "a light solid",
                                     "exact edges", "dashed exact edges", "a cylinder"};

// A solid that stands on the plane z = 0, or its bottom alone
Zel3DRep* MakeStanding(float half, const std::string& edges)
{
    if (edges == "a cylinder") {
        auto* const pin = new Zel3DCylinderRep({0, 0, 0}, {0, 0, 2}, half, nullptr);
        pin->SetColorRGBA(255, 0, 0, 255);
        return pin;
    }
    const bool areDashed = edges.starts_with("dashed");
    if (edges.ends_with("exact edges")) {
        ZelVizUV3DRep* const pipe = MakeCoarsePipe(half, 2, 24);
        for (ZelVizPrimitiveSet* const set : pipe->GetPrimitiveSets()) {
            ZelGraphicAttributeSet& look = *set->GetGraphicAttributeSet();
            look.SetColorRGBA(255, 0, 0, 255);
            if (set->GetKind() != ZelGeomFaces) {
                if (areDashed) look.SetLineType(2);
                continue;
            }
            look.SetGeometryKind(ZelKindVolume);
            pipe->SetGraphicAttributes(look);
        }
        auto* const standing = new Zel3DBagRep;
        standing->SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, 1)));
        standing->AddChild(*pipe);
        return standing;
    }
    const float corners[] = {-half, -half, 0, -half, half, 0, half, half, 0, half, -half, 0}, down[] = {0, 0, -1};
    const int triangles[] = {0, 3, 6, 0, 6, 9}, border[] = {0, 3, 6, 9, 0};
    auto* const face = new Zel3DFaceGP(corners, 12, down, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                       nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(255, 0, 0, 255);
    look.SetGeometryKind(ZelKindVolume);
    auto* const rep = new ZelSurfacicRep;
    rep->AddGeomFace(face, new ZelGraphicAttributeSet(look));
    rep->SetGraphicAttributes(look);
    look.SetGeometryKind(ZelKindEdge);
    if (areDashed) look.SetLineType(2);
    auto* const edge = new Zel3DEdgeGP(face, nullptr, border, 5);
    if (edges == "a set of edges")
        rep->AddGeomElt(ZelGeomBorderEdges, edge, new ZelGraphicAttributeSet(look));
    else
        rep->AddGeomEdge(edge);
    rep->SetGeomEdgesAttribut(look);
    rep->SetBoundingElement(Zel3DBoundingSphere({}, 2 * half, 0));
    if (edges != "a light solid") return rep;
    rep->StripGeometry();
    auto* const proxy = new ZelVizSurfacicRepProxy;
    proxy->BuildFrom(rep, 1);
    rep->Destroy();
    return proxy;
}

// Designers cut along joints and axes: then rounding must not tell what is there.
TEST_F(CutsOfAScene, ShowWhatLiesInThemAndNothingOfWhatIsGone)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->SetViewMode(ZelViewEdges, 1);
    std::mt19937 random;
    const auto any = [&] { return float(random() % 2001) / 1000 - 1; };
    for (int turn = 0; turn < 2 * int(std::size(edgeKinds)); ++turn) {
        SCOPED_TRACE(edgeKinds[turn / 2]);
        const ZelMathDirectionf normal(any(), any(), 1.2f), u(normal ^ ZelMathVectorf(any(), 1, 0)), v(normal ^ u);
        const ZelMathPointf joint(any() / 3, any() / 3, any() / 3);
        const ZelMathVectorf across = 4.f * u, up = 4.f * v, deep = 2.f * normal;
        auto* const bag = new Zel3DFilterBagRep;
        auto* const gone = new Zel3DCuboidRep(joint - 0.5f * (across + up), across, up, deep, ZelColorWhite);
        auto* const left = new Zel3DCuboidRep(joint - 0.5f * (across + up), across, up, -deep, ZelColorWhite);
        auto* const line = new Zel3DLineRep(joint - across, joint + across);
        auto* const standing = new Zel3DBagRep; // gone as well, with its edges
        standing->SetMatrix(Zel4x4Matrix(turn % 2 ? u : -u, v, normal, ZelMathVectorf(joint))); // or mirrored
        standing->AddChild(*MakeStanding(1.8f, edgeKinds[turn / 2]));
        gone->SetColorRGBA(255, 0, 0, turn % 3 ? 255 : 150);
        gone->SetTransparentMode(turn % 3 == 0);
        left->SetColorRGBA(0, 255, 0, 255);
        line->SetColorRGBA(0, 0, 255, 255);
        for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{left, gone, line, standing}) bag->AddChild(*rep);
        m_viewpoint->AddRep(bag);

        const ZelMathVectorf along = 50.f * u, kept = -normal;
        const ZelMathPointf polygon[] = {joint - along, joint + along};
        const auto profile = ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create(joint, v, -1));
        profile->SetPolygon(2, polygon[0].Data());
        const auto section = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
        section->AddClippingGeom(profile.Get());
        const int mode = 0;
        const auto plane = ZelRef<ZelVisClippingFilter>::Take(
            ZelVisClippingFilter::Create(1, joint.Data(), kept.Data(), &mode, nullptr));
        for (ZelVisFilter* const filter : std::initializer_list<ZelVisFilter*>{section.Get(), plane.Get()}) {
            bag->AddFilter(filter);
            Draw();
            const auto countRed = [&] {
                int count = 0;
                const auto image =
                    ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
                for (int i = 0; i < Width * Height; ++i) count += image->GetPixelsToRead()[4 * i] > 0;
                return count;
            };
            int wrong = countRed(), missing = 0, picks = 0;
            const auto pick = [&](float x, float y, float reach) {
                ZelPickPathList found;
                ZelPickingRender render(*m_support, Width / 2 + 20 * x, Height / 2 - 20 * y, reach, reach, found);
                m_support->DrawWithRender(render, m_support->GetViewpoints());
                found.SortGraphicAttributeSet(ZelPickByDepth);
                const ZelRepPath* const first = found.GetPathCount() ? found.GetPickPathList()[0] : nullptr;
                return first ? (*first)[first->Size() - 1] : nullptr;
            };
            for (float x = -0.8f; x < 0.9f; x += 0.2f) {
                for (float y = -0.8f; y < 0.9f; y += 0.2f) {
                    wrong += At(x, y)[0] > 0 || At(x, y)[1] + At(x, y)[2] < 200;
                    picks += pick(x, y, 0.5f) == gone;
                }
                const ZelMathPointf on = joint + x * u;
                const float seenX = on.x * 50 / (50 - on.z), seenY = on.y * 50 / (50 - on.z);
                int blue = 0;
                for (const float dx : {-0.05f, 0.f, 0.05f})
                    for (const float dy : {-0.05f, 0.f, 0.05f}) blue += At(seenX + dx, seenY + dy)[2] > 200;
                missing += blue < 2;
                picks += pick(seenX, seenY, 3) != line;
            }
            for (const ZelMathPointf& corner : {joint + 0.5f * (across + up), joint + 0.5f * (across - up)})
                picks += pick(corner.x * 50 / (50 - corner.z), corner.y * 50 / (50 - corner.z), 2) == gone;
            EXPECT_EQ(wrong + missing + picks, 0) << turn << ": " << wrong << ", " << missing << ", " << picks;
            ZelVisGPUStorageManager& storages = *m_support->GetVisuContext()->GetGPUStorageManager();
            storages.DestroyAllStorages();
            const uint32_t memory = storages.GetFreeMemory();
            storages.SetFreeMemory(0); // then all is sent with each frame
            Draw();
            EXPECT_LT(countRed(), 3) << turn << ", without memory";
            storages.DestroyAllStorages();
            storages.SetFreeMemory(memory);
            ZelPickPathList chosen;
            ZelPickingInsideRender rectangle(*m_support, Width / 2, Height / 2, Width / 2, Height / 2, chosen);
            m_support->DrawWithRender(rectangle, m_support->GetViewpoints());
            EXPECT_EQ(chosen.GetPathCount(), 2) << turn;

            const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
            for (ZelRep* const rep :
                 std::initializer_list<ZelRep*>{bag, turn % 2 ? static_cast<ZelRep*>(standing) : gone})
                path->AddRep(rep, 1);
            auto* const frame = new ZelVizBasePathElementRep(path.Get(), 1);
            const int shown = m_support->GetViewMode();
            for (const bool isLit : {false, true})
                for (const bool isLineDrawing : {false, true}) {
                    if (isLineDrawing && turn / 2 == 1) continue; // outlines don't know edges in sets
                    if (isLit) m_viewpoint->AddRepForHighlight(frame);
                    m_support->SetViewMode(ZelViewHiddenLineRemoval, isLineDrawing);
                    Draw();
                    EXPECT_LT(countRed(), 3) << turn << (isLit ? ", lit" : "") << (isLineDrawing ? ", in lines" : "");
                    m_viewpoint->EmptyHighlightBag();
                    m_support->SetViewMode(~shown, 0);
                    m_support->SetViewMode(shown, 1);
                }
            frame->Destroy();
            bag->RemoveFilter(filter);
        }
        m_viewpoint->RemoveRep(bag);
        bag->Destroy();
    }
}

TEST_F(CutsOfAScene, LeaveNoOutlineOfWhatIsGone)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    Zel3DRep* const plate = new Zel3DCuboidRep({-3, -3, -1}, {6, 0, 0}, {0, 6, 0}, {0, 0, 1}, ZelColorWhite);
    Zel3DRep* const gone[] = {new Zel3DCuboidRep({-2, -2, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 2}, ZelColorWhite),
                              new Zel3DCylinderRep({0, 0, 0}, {0, 0, 2}, 2, nullptr)};
    const float joint[] = {0, 0, 0}, kept[] = {0, 0, -1};
    m_support->AddClippingPlane(1, joint, kept, 0);
    m_viewpoint->AddRep(plate);
    m_viewpoint->Set({10, 20, 50}, ZelMathDirectionf(-10, -20, -50), ZelMathDirectionf(0, 1, 0));
    m_support->SetViewMode(int(ZelViewOutlines), 1);
    const auto countDark = [&] {
        Draw();
        int dark = 0;
        for (float at = -2.5f; at < 2.5f; at += 0.05f) dark += (At(at, 0)[1] < 200) + (At(0, at)[1] < 200);
        return dark;
    };
    const int ofPlate = countDark();
    for (Zel3DRep* const rep : gone) {
        m_viewpoint->AddRep(rep);
        EXPECT_EQ(countDark(), ofPlate) << (rep == gone[0] ? "cuboid" : "cylinder");
        rep->Destroy();
    }
    plate->Destroy();
}

TEST_F(CutsOfAScene, ByTheNearPlaneLeadIntoAllSolids)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    Zel3DRep* const block = new Zel3DCuboidRep({-3, -3, -3}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}, ZelColorWhite);
    m_viewpoint->AddRep(block);
    m_viewpoint->SetClippingMode(1);
    m_viewpoint->SetClippingValue(50, 100); // at z = 0
    Draw();
    EXPECT_GT(At(0, 0)[1], 200) << "its far side";
    block->Destroy();
}

// People cut through the plane that their notes lie in.
TEST_F(CutsOfAScene, LeaveNotesInThemToClicks)
{
    std::mt19937 random;
    const auto any = [&] { return float(random() % 2001) / 1000 - 1; };
    const auto pick = [&](float x, float y) {
        ZelPickPathList found;
        ZelPickingRender render(*m_support, Width / 2 + 20 * x, Height / 2 - 20 * y, 2, 2, found);
        m_support->DrawWithRender(render, m_support->GetViewpoints());
        found.SortGraphicAttributeSet(ZelPickByDepth);
        return found.GetPathCount() ? ZelRef<ZelPickPath>::Share(found.GetPickPathList()[0]) : ZelRef<ZelPickPath>();
    };
    int count = 0;
    for (int turn = 0; turn < 20; ++turn) {
        const ZelMathDirectionf normal(any(), any(), 1.2f), u(normal ^ ZelMathVectorf(any(), 1, 0)), v(normal ^ u);
        const ZelMathPointf joint(any() / 3, any() / 3, any() / 3);
        auto* const bag = new Zel3DFilterBagRep;
        const ZelMathVectorf across = 4.f * u, up = 4.f * v, deep = 4.f * normal;
        bag->AddChild(*new Zel3DCuboidRep(joint - 0.5f * (across + up + deep), across, up, deep, ZelColorWhite));
        const float place[] = {0, 0};
        auto* const drawing = new Zel2DBagRep;
        auto* const note =
            new Zel2DAnnotationTextRep(place, ZelUnicodeString("HEX"), ZelAnchorBottomCenter, 3, 0, nullptr, nullptr);
        drawing->AddChild(*note);
        bag->AddChild(*new Zel2DTo3DRep(drawing, joint, u, v, 0));
        const ZelMathPointf polygon[] = {joint - 50.f * u, joint + 50.f * u};
        const auto profile = ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create(joint, v, -1));
        profile->SetPolygon(2, polygon[0].Data());
        const auto section = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
        section->AddClippingGeom(profile.Get());
        bag->AddFilter(section.Get());
        m_viewpoint->AddRep(bag);
        const auto found = pick(joint.x * 50 / (50 - joint.z), joint.y * 50 / (50 - joint.z));
        count += found && (*found)[found->Size() - 1] == note;
        m_viewpoint->RemoveRep(bag);
        bag->Destroy();
    }
    EXPECT_EQ(count, 20);

    // Who measures wants the very ends of lines.
    Zel3DLineRep line({-3, 0, 0}, {3, 0, 0});
    m_viewpoint->AddRep(&line);
    const float far[] = {0, 0, -500}, up[] = {0, 0, 1};
    m_support->AddClippingPlane(1, far, up, 0);
    const auto end = pick(3, 0);
    ASSERT_TRUE(end);
    EXPECT_EQ(end->GetGlobalIntersection().x, 3);
    m_support->RemoveClippingPlane();
    m_viewpoint->RemoveRep(&line);
}

// What one has taken away to see what lies behind it shows its lines, and its notes.
TEST_F(CutsOfAScene, ByASeeThroughPlaneLeaveWhatLiesBehindToClicks)
{
    auto* const housing = new Zel3DCuboidRep({-3, -3, 4}, {6, 0, 0}, {0, 6, 0}, {0, 0, 2}, ZelColorWhite);
    auto* const engine = new Zel3DCuboidRep({-2, -2, -2}, {4, 0, 0}, {0, 4, 0}, {0, 0, 2}, ZelColorCyan);
    auto* const note = new Zel3DPointRep(ZelMathPointf(1, 1, 6), FULLSQUARE);
    Zel3DRep* const reps[] = {housing, engine, note};
    for (Zel3DRep* const rep : reps) m_viewpoint->AddRep(rep);
    const auto pick = [&](float x, float y) {
        ZelPickPathList found;
        ZelPickingRender render(*m_support, Width / 2 + 20 * x, Height / 2 - 20 * y, 2, 2, found);
        m_support->DrawWithRender(render, m_support->GetViewpoints());
        found.SortGraphicAttributeSet(ZelPickByDepth);
        return found.GetPathCount() ? (*found.GetPickPathList()[0])[found.GetPickPathList()[0]->Size() - 1] : nullptr;
    };
    const auto countLit = [&] {
        Draw();
        int lit = 0;
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        for (const unsigned char* p = image->GetPixelsToRead(); p < image->GetPixelsToRead() + 4 * Width * Height;
             p += 4)
            lit += p[0] > 200 && p[2] < 50;
        return lit;
    };
    EXPECT_EQ(pick(0, 0), housing);
    ZelMathPlane plane({0, 0, 2}, {0, 1, 0}, {1, 0, 0}); // keeps what lies behind it
    m_support->SetSeeThruPlane(&plane);
    m_support->SetSeeThruMode(1);
    EXPECT_EQ(pick(0, 0), engine);
    EXPECT_EQ(pick(1.13f, 1.13f), note);
    EXPECT_EQ(countLit(), 0);
    const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
    path->AddRep(engine, 1);
    auto* const frame = new ZelVizBasePathElementRep(path.Get(), 1);
    frame->SetHighlightMode(1, 1);
    m_viewpoint->AddRepForHighlight(frame);
    EXPECT_GT(countLit(), 200);
    m_viewpoint->EmptyHighlightBag();
    m_support->SetSeeThruMode(0);
    frame->Destroy();
    for (Zel3DRep* const rep : reps) {
        m_viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
}

TEST_F(CutsOfAScene, FillSolidsNotSheetsBehindGlass)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    for (const ZelGeometryKind kind : {ZelKindVolume, ZelKindSkin}) {
        auto* const room = new ZelSurfacicRep;
        for (const float z : {-2.f, 2.f}) { // a floor and a glass ceiling
            const float corners[] = {-2, -2, z, 2, -2, z, 2, 2, z, -2, 2, z}, outward[] = {0, 0, z / 2};
            const int triangles[] = {0, 3, 6, 0, 6, 9}, turned[] = {0, 6, 3, 0, 9, 6};
            auto* const look = new ZelGraphicAttributeSet;
            look->SetColorRGBA(0, 255, 0, z > 0 ? 100 : 255);
            look->SetTransparentMode(z > 0);
            look->SetGeometryKind(kind);
            room->AddGeomFace(new Zel3DFaceGP(corners, 12, outward, 3, z > 0 ? triangles : turned, 2, nullptr, 0,
                                              nullptr, nullptr, 0, nullptr, nullptr, 0,
                                              ZelCopyVertices | ZelCopyNormals, nullptr),
                              look);
        }
        room->ComputeBoundingElement(1);
        auto* const cuts = new CutBag;
        cuts->AddChild(*room);
        Plate inside({0, 0, -1}, {1, 0, 0}, {0, 1, 0}, {255, 0, 0});
        for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{cuts, &inside}) m_viewpoint->AddRep(rep);
        int seen = 0;
        for (const float side : {10.f, -10.f}) { // one of them leaves the floor
            cuts->CutInstead({-side, 0, 0, side, 0, 0});
            Draw();
            seen += At(0.5f, 0.5f)[1] == 0;
        }
        EXPECT_EQ(seen, kind == ZelKindSkin) << kind;
        for (Zel3DRep* const rep : std::initializer_list<Zel3DRep*>{cuts, &inside}) m_viewpoint->RemoveRep(rep);
        cuts->Destroy();
    }
}

// Solids show their backs when they are cut, not when others are.
TEST_F(CutsOfAScene, LeaveGlassClearBesideThem)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    auto* const bag = new CutBag;
    auto* const glass = new Zel3DCuboidRep({-1, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, ZelColorWhite);
    glass->SetColorRGBA(200, 200, 200, 255);
    glass->SetTransparentMode(1);
    bag->AddChild(*glass);
    m_viewpoint->AddRep(bag);
    Draw();
    const int clear = At(0, 0)[0];
    EXPECT_GT(clear, 50);
    EXPECT_LT(clear, 150);
    const auto cut = [&](float x) {
        int most = 0; // the other side is empty
        for (const float up : {10.f, -10.f}) {
            bag->CutInstead({x, 0, -up, x, 0, up});
            Draw();
            most = std::max<int>(most, At(0, 0)[0]);
        }
        return most;
    };
    EXPECT_EQ(cut(3), clear);
    EXPECT_GT(cut(0.9f), clear);
    bag->CutInstead({99, 0, -10, 99, 0, 10});
    m_viewpoint->RemoveRep(bag);
    bag->Destroy();
}

TEST_F(CutsOfAScene, TakeAwayEverythingOnTheirSide)
{
    const ZelMathPointf corners[] = {{2, 0, 0}, {2, 1, 0}};
    const float square[] = {1, -1, 2, -1, 2, 1, 1, 1}, place[] = {2, 0};
    auto* const drawing = new Zel2DBagRep;
    drawing->AddChild(*new Zel2DPolygonRep(square, 4, 1));
    drawing->AddChild(*new Zel2DSymbolRep({3, 0}, 5, FULLSQUARE, 0));
    drawing->AddChild(
        *new Zel2DAnnotationTextRep(place, ZelUnicodeString("HE"), ZelAnchorPoint(0), 0, 0, nullptr, nullptr));
    Zel3DRep* const reps[] = {new Zel3DLineRep({2, -1, 0}, {2, 1, 0}), new Zel3DPointRep({2, 0, 0}, FULLSQUARE),
                              new Zel3DPlanRep({2, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10),
                              new Zel3DCloudOfPointsRep(corners[0].Data(), 2, FULLSQUARE),
                              new Zel2DTo3DRep(drawing, {}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed)};
    const auto count = [&] {
        Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        int shown = 0;
        for (int i = 0; i < Width * Height; ++i) shown += image->GetPixelsToRead()[4 * i] > 50;
        return shown;
    };
    for (Zel3DRep* const rep : reps) {
        rep->SetColorRGBA(255, 255, 255, 255);
        auto* const bag = new CutBag;
        bag->AddChild(*rep);
        m_viewpoint->AddRep(bag);
        const int whole = count();
        EXPECT_GT(whole, 0) << rep->IsA();
        bag->Cut({0, 0, -10, 0, 0, 10});
        const int one = count();
        bag->CutInstead({0, 0, 10, 0, 0, -10});
        EXPECT_EQ(std::min(one, count()), 0) << rep->IsA();
        EXPECT_EQ(std::max(one, count()), whole) << rep->IsA();
        m_viewpoint->RemoveRep(bag);
        bag->Destroy();
    }
}

// An outline cuts along the lines of sight, wherever it lies and whatever is cut beside it.
TEST_F(CutsOfAScene, LeaveOutlinesWhole)
{
    m_support->SetGlobalAmbientLight(1, 1, 1);
    auto* const plate = new Plate({0, 0, -2}, {3, 0, 0}, {0, 3, 0}, {255, 255, 255});
    auto* const cuts = new CutBag;
    auto* const bag = new Zel3DFilterBagRep;
    bag->AddChild(*plate);
    cuts->AddChild(*bag);
    m_viewpoint->AddRep(cuts);
    const auto getPicture = [&] {
        Draw();
        std::string seen;
        for (const float x : {-2.5f, -1.f, 0.f, 1.f, 2.5f}) seen += At(x, 0)[0] > 100 ? '#' : '-';
        return seen;
    };
    EXPECT_EQ(getPicture(), "#####");
    const float centre[] = {0, 0};
    for (const float z : {-3.f, 1.f, 10.f}) { // behind the plate, before it, and before all that is shown
        const auto circle = ZelRef<ZelVisCircularScissorFilter>::Take(
            ZelVisCircularScissorFilter::Create(centre, 1.8f, {0, 0, z}, {1, 0, 0}, {0, 1, 0}, {}));
        bag->AddFilter(circle.Get());
        EXPECT_EQ(getPicture(), "-###-") << z;
        cuts->Cut({-10, 0, 0, 10, 0, 0}); // along z = 0
        const std::string one = getPicture();
        cuts->CutInstead({10, 0, 0, -10, 0, 0});
        EXPECT_EQ(std::max(one, getPicture()), "-----") << z;
        EXPECT_EQ(std::min(one, getPicture()), "-###-") << z;
        cuts->CutInstead({-10, 0, -99, 10, 0, -99});
        bag->RemoveFilter(circle.Get());
    }
    m_viewpoint->RemoveRep(cuts);
    cuts->Destroy();
}

TEST_F(CutsOfAScene, ShowWhatTheSolidWouldHide)
{
    auto *const cuts = new CutBag, *const bag = new CutBag;
    cuts->AddChild(*new Zel3DCuboidRep({-5, -4, -1}, {10, 0, 0}, {0, 8, 0}, {0, 0, 2}, ZelColorWhite));
    bag->AddChild(*cuts);
    Zel3DRep* const reps[] = {new Plate({-2, 0, -3}, {1, 0, 0}, {0, 1, 0}, {0, 255, 0}),
                              new Plate({2, 0, -3}, {1, 0, 0}, {0, 1, 0}, {0, 255, 0}), bag};
    for (Zel3DRep* const rep : reps) m_viewpoint->AddRep(rep);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->SetOcclusionMode(1);
    const auto countGreen = [&] {
        Draw();
        return (At(-2, 0)[0] < At(-2, 0)[1]) + (At(2, 0)[0] < At(2, 0)[1]);
    };
    EXPECT_EQ(countGreen(), 0);
    cuts->Cut({0, 0, -10, 0, 0, 10}); // along x = 0
    EXPECT_EQ(countGreen(), 1);
    cuts->CutInstead({99, 0, -10, 99, 0, 10});
    const float point[] = {0, 0, 0}, centre[] = {0, 0}, toRight[] = {1, 0, 0};
    constexpr int noMode = 0;
    const ZelRef<ZelVisFilter> filters[] = {
        ZelRef<ZelVisFilter>::Take(ZelVisClippingFilter::Create(1, point, toRight, &noMode, nullptr)),
        ZelRef<ZelVisFilter>::Take(ZelVisCircularScissorFilter::Create(centre, 1, {}, {1, 0, 0}, {0, 1, 0}, {}))};
    for (const int i : {0, 1}) {
        bag->AddFilter(filters[i].Get());
        EXPECT_EQ(countGreen(), 1 + i);
        bag->RemoveFilter(filters[i].Get());
    }
    m_support->SetOcclusionMode(0);
    for (Zel3DRep* const rep : reps) {
        m_viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
}

TEST_F(CutsOfAScene, LetNoLightThroughTheFloorOfAnOpenSolid)
{
    auto* const light = new Zel3DLightSourceRep(ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                                                ZelMathDirectionf(ZelMathVectorf(1, 0, 1)), 0);
    auto* const bag = new Zel3DFilterBagRep;
    bag->AddChild(*new Zel3DCuboidRep({0, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 3}, ZelColorWhite));
    Zel3DRep* const reps[] = {light, bag, new Plate({0, 0, -3}, {5, 0, 0}, {0, 4, 0}, {255, 255, 255})};
    for (Zel3DRep* const rep : reps) m_viewpoint->AddRep(rep);
    m_support->SetShadowingLight(light);
    m_support->SetShadowOnFlag(1);
    const float point[] = {0, 0, -0.5f}, down[] = {0, 0, -1};
    for (const int version : {1, 5}) {
        m_support->SetShadowVersion(ZelVisShadowVersion(version));
        Draw();
        const Color shaded = At(-1, 0);
        EXPECT_LT(shaded[0], At(4, 0)[0]) << version;
        m_support->AddClippingPlane(1, point, down, 0);
        Draw();
        EXPECT_EQ(At(-1, 0), shaded) << version;
        m_support->RemoveClippingPlane();
        bag->SetMatrix(Zel4x4Matrix({1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, 0}));
        Draw();
        EXPECT_EQ(At(-1, 0), shaded) << "mirrored, " << version;
        bag->SetMatrix({});
    }
    m_support->SetShadowOnFlag(0);
    m_support->RemoveShadowingLight(light);
    for (Zel3DRep* const rep : reps) {
        m_viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
}
}
