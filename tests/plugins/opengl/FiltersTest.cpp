// Filters in pictures: what they cut away, hide and dim.
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelColorMap.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVis2DModeFilter.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisContextFilter.h"
#include "kernel/filters/ZelVisContextFilterStrategy.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/selection/ZelPathElement.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "tests/plugins/opengl/CutBag.h"
#include "tests/plugins/opengl/FramesOfAScene.h"

#include <map>
#include <memory>
#include <string>

namespace {
using Filters = FramesOfAScene;

// --- Sections ---

// A closed box from -2 to 2.
class Box : public Zel3DRep {
public:
    Box()
    {
        float points[72], normals[72];
        int triangles[36], *index = triangles;
        for (int side = 0; side < 6; ++side)
            for (int corner = 0; corner < 4; ++corner) {
                const int axis = side / 2, sign = side % 2 ? 1 : -1, at = 12 * side + 3 * corner;
                const int u = corner == 1 || corner == 2 ? 1 : -1, v = corner >= 2 ? 1 : -1;
                points[at + axis] = 2.f * float(sign);
                points[at + (axis + 1) % 3] = 2.f * float(u * sign);
                points[at + (axis + 2) % 3] = 2.f * float(v);
                for (int i = 0; i < 3; ++i) normals[at + i] = i == axis ? float(sign) : 0;
                if (corner == 3)
                    for (const int offset : {0, 3, 6, 0, 6, 9}) *index++ = 12 * side + offset;
            }
        m_face = new Zel3DFaceGP(points, 72, normals, 72, triangles, 12, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                 nullptr, 0, 7, nullptr);
        EditAttributes().SetGeometryKind(ZelKindVolume);
        m_bounds = Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 4, 0);
        SetColorRGBA(255, 255, 255, 255);
    }
    ~Box() override { ZelGraphicPrimitive::Destroy(m_face); }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (OkToDraw(render, inside)) m_face->Draw(render);
    }

private:
    Zel3DFaceGP* m_face;
};

TEST_F(Filters, ACutSolidLooksSolid)
{
    Box box;
    Zel3DLightSourceRep light{ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                              ZelMathDirectionf(0, 0, 1), 0};
    auto* const bag = new CutBag;
    bag->AddChild(box);
    m_viewpoint->AddRep(bag);
    m_viewpoint->AddRep(&light);
    m_support->SetGlobalAmbientLight(0, 0, 0);
    Draw();
    const Color front = At(0, 0);
    EXPECT_GT(front[0], 100);
    EXPECT_EQ(At(-1, 1), front);

    // Along a line through the middle, upright and slanted: what lies on one side goes.
    const auto cut = [&](float fromX, float fromZ, float toX, float toZ) {
        bag->CutInstead({fromX, 0, fromZ, toX, 0, toZ});
        Draw();
    };
    cut(0, -10, 0, 10);
    const Color left = At(-1, 0), right = At(1, 0);
    EXPECT_NE(left[0] > 100, right[0] > 100) << "one half is there";

    // Now the front half goes: the cut faces the eye and is as bright as the front was.
    cut(-10, 0, 10, 0);
    if (At(0, 0) != front) cut(10, 0, -10, 0);
    EXPECT_EQ(At(0, 0), front);
    EXPECT_EQ(At(-1.5f, 1.5f), front);

    // Turned by 45 degrees, the cut reflects less of the light.
    cut(-10, -10, 10, 10);
    if (At(-1, 0) == front) cut(10, 10, -10, -10);
    EXPECT_GT(At(-1, 0)[0], 50);
    EXPECT_LT(At(-1, 0)[0], front[0] - 50);
    EXPECT_EQ(At(-0.5f, 1), At(-1, 0));

    // Along a wave of many segments, which cuts every height in the same way.
    std::vector<float> wave;
    for (int i = 0; i <= 100; ++i) {
        const float z = float(i - 50) / 10;
        wave.insert(wave.end(), {0.8f * std::sin(2 * z), 0, z});
    }
    bag->CutInstead(wave);
    Draw();
    EXPECT_NE(At(-1.5f, 0) == front, At(1.5f, 0) == front) << "one side is there";
    for (float x = -1.9f; x < 2; x += 0.2f)
        for (float y = -1.8f; y < 2; y += 0.3f) EXPECT_EQ(At(x, y), At(x, 0)) << x << ' ' << y;

    // Two cuts that each leave the other's half leave nothing.
    cut(0, -10, 0, 10);
    bag->Cut({0, 0, 10, 0, 0, -10});
    Draw();
    for (const float x : {-1.f, 1.f}) EXPECT_EQ(At(x, 0), (Color{0, 0, 0})) << x;

    bag->RemoveChild(box);
    m_viewpoint->RemoveRep(bag);
    m_viewpoint->RemoveRep(&light);
    bag->Destroy();
}

// A cuboid's faces have no normals at their vertices, only the sense of their triangles. A mirroring matrix turns both.
TEST_F(Filters, AMirroredCutSolidLooksSolid)
{
    Zel3DLightSourceRep light{ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                              ZelMathDirectionf(0, 0, 1), 0};
    m_viewpoint->AddRep(&light);
    m_support->SetGlobalAmbientLight(0, 0, 0);
    auto* const mirrored = new Zel3DBagRep;
    Zel3DRep* const solids[] = {new Zel3DCuboidRep({-2, -2, -2}, {4, 0, 0}, {0, 4, 0}, {0, 0, 4}, ZelColorWhite),
                                new Box};
    mirrored->AddChild(*solids[0]);
    auto* const bag = new CutBag;
    bag->AddChild(*mirrored);
    m_viewpoint->AddRep(bag);
    Draw();
    const Color front = At(0, 0);
    EXPECT_GT(front[0], 100);

    // The cut is slanted: it reflects less than the back of the cuboid, which faces the eye.
    bag->Cut({10, 0, 10, -10, 0, -10});
    for (Zel3DRep* const solid : solids) {
        if (solid != solids[0]) {
            mirrored->RemoveChild(*solids[0]);
            mirrored->AddChild(*solid);
        }
        for (const float height : {1.0f, -1.0f}) {
            mirrored->SetMatrix(Zel4x4Matrix({1, 0, 0}, {0, height, 0}, {0, 0, 1}, {0, 0, 0}));
            Draw();
            EXPECT_GT(At(-1, 0)[0], 50) << height;
            EXPECT_LT(At(-1, 0)[0], front[0] - 50) << height;
        }
    }

    m_viewpoint->RemoveRep(bag);
    m_viewpoint->RemoveRep(&light);
    solids[0]->Destroy();
    bag->Destroy();
}

TEST_F(Filters, ACutHidesWhatLiesInTheSolid)
{
    Zel3DLightSourceRep light{ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                              ZelMathDirectionf(0, 0, 1), 0};
    m_viewpoint->AddRep(&light);
    m_support->SetGlobalAmbientLight(0, 0, 0);
    auto* const line = new Zel3DLineRep(ZelMathPointf(-3, 0, -1), ZelMathPointf(3, 0, -1));
    line->SetColorRGBA(255, 0, 0, 255);
    ZelGraphicAttributeSet edge = line->GetGraphicAttributes();
    edge.SetGeometryKind(ZelKindEdge);
    line->SetGraphicAttributes(edge);
    auto* const bag = new CutBag;
    bag->AddChild(*new Zel3DCuboidRep({-2, -2, -2}, {4, 0, 0}, {0, 4, 0}, {0, 0, 4}, ZelColorWhite));
    bag->AddChild(*line);
    m_viewpoint->AddRep(bag);

    // The front goes, then the back, too: what is left of the solid has no face that looks along the sight.
    const std::vector<float> cuts[] = {{10, 0, 0, -10, 0, 0}, {-10, 0, -1.5f, 10, 0, -1.5f}};
    for (const std::vector<float>& cut : cuts) {
        bag->Cut(cut);
        for (const bool onlyLines : {false, true})
            for (const auto projection : {ZelPerspective, ZelParallel}) {
                m_support->SetViewMode(0xFFFF, 0);
                m_support->SetViewMode(onlyLines ? ZelViewDefault | ZelViewHiddenLineCulling : ZelViewDefault, 1);
                m_viewpoint->SetProjectionType(projection);
                Draw();
                int red = 0;
                for (const float y : {-0.05f, 0.f}) {
                    red += At(2.5f, y) == Color{255, 0, 0};
                    for (const float x : {-1.f, 0.f, 1.f}) {
                        EXPECT_EQ(At(x, y), At(x, 1)) << onlyLines << projection;
                        EXPECT_EQ(At(x, y)[1] > 100, !onlyLines) << onlyLines << projection;
                    }
                }
                EXPECT_GT(red, 0) << "beside the solid " << onlyLines << projection;
            }
    }
    m_viewpoint->RemoveRep(bag);
    m_viewpoint->RemoveRep(&light);
    bag->Destroy();
}

// --- Planes and outlines ---

TEST_F(Filters, FiltersCutWhatLiesBelowThem)
{
    Plate red(ZelMathPointf(0, 0, 0), ZelMathVectorf(3, 0, 0), ZelMathVectorf(0, 3, 0), {255, 0, 0});
    Plate green(ZelMathPointf(0, 0, -1), ZelMathVectorf(4, 0, 0), ZelMathVectorf(0, 4, 0), {0, 255, 0}); // behind it
    Zel3DFilterBagRep bag;
    bag.AddChild(red);
    m_viewpoint->AddRep(&bag);
    m_viewpoint->AddRep(&green);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    const auto shows = [&](float x, float y) {
        const bool isRed = At(x, y)[0] > 100;
        ZelPickPathList found;
        ZelPickingRender render(*m_support, Width / 2 + 20 * x, Height / 2 - 20 * y, 1, 1, found);
        m_support->DrawWithRender(render, m_support->GetViewpoints());
        found.SortGraphicAttributeSet(ZelPickByDepth);
        const ZelPickPath* const first = found.GetPickPathList()[0];
        EXPECT_EQ(first && (*first)[first->Size() - 1] == &red, isRed) << "picked at " << x << ", " << y;
        return isRed ? 'r' : 'g';
    };
    const auto getPicture = [&] {
        Draw();
        return std::string{shows(-2, 1.5f),  shows(0, 1.5f),  shows(2, 1.5f),
                           shows(-2, -1.5f), shows(0, -1.5f), shows(2, -1.5f)};
    };
    EXPECT_EQ(getPicture(), "rrrrrr");

    // The right half, then its upper part: each plane keeps the side of its normal.
    const float points[] = {-1, 0, 0, 0, 0, 0}, normals[] = {1, 0, 0, 0, 1, 0};
    const int modes[] = {0, 0};
    auto* const planes = new ZelVisClippingFilter(1, points, normals, modes, nullptr);
    bag.AddFilter(planes);
    EXPECT_EQ(getPicture(), "grrgrr");
    planes->SetClippingPlane(2, points, normals, modes, nullptr);
    EXPECT_EQ(getPicture(), "grrggg");

    // A circle around the right end, within the planes
    const float centre[] = {2, 0};
    ZelGraphicAttributeSet outline;
    auto* const circle = new ZelVisCircularScissorFilter(
        centre, 1.8f, ZelMathPointf(0, 0, 0), ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 1, 0), outline);
    bag.AddFilter(circle);
    EXPECT_EQ(getPicture(), "ggrggg");
    planes->SetClippingPlane(0, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(getPicture(), "ggrggr");

    // A polygon says the same in a file.
    const float square[] = {-3, -3, 1, -3, 1, 3, -3, 3};
    auto* const polygon = new ZelVisPolygonalScissorFilter(
        4, square, ZelMathPointf(0, 0, 0), ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 1, 0), outline);
    ZelStreamer file;
    EXPECT_EQ(polygon->Stream(file, 0), S_OK);
    file.Reset();
    circle->UnStream(file);
    EXPECT_EQ(getPicture(), "rrgrrg");

    // Both may go elsewhere, also on another plane.
    const ZelMathDirectionf right(1, 0, 0), up(0, 1, 0);
    circle->SetCircleAndPlane(centre, 1.8f, {-4, 0, 0}, right, up, outline);
    EXPECT_EQ(getPicture(), "rggrgg");
    bag.RemoveFilter(circle);
    bag.AddFilter(polygon);
    EXPECT_EQ(getPicture(), "rrgrrg");
    polygon->SetPolygonAndPlane(4, square, {0, 0, 0}, up, right, outline);
    EXPECT_EQ(getPicture(), "gggrrr");

    m_viewpoint->RemoveRep(&bag);
    bag.EmptyFilters();
    for (ZelVisFilter* filter : std::initializer_list<ZelVisFilter*>{planes, circle}) { filter->Release(); }
    polygon->Release();
}

TEST_F(Filters, AScissorCutsSolidsAlsoWhenItIsSeenFromBehind)
{
    Box box;
    Zel3DFilterBagRep bag;
    bag.AddChild(box);
    m_viewpoint->AddRep(&bag);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    const float centre[] = {0, 0};
    for (const float up : {1.0f, -1.0f}) {
        const auto circle = ZelRef<ZelVisCircularScissorFilter>::Take(ZelVisCircularScissorFilter::Create(
            centre, 1, ZelMathPointf(0, 0, 0), ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, up, 0), {}));
        bag.AddFilter(circle.Get());
        Draw();
        EXPECT_GT(At(0, 0)[0], 100) << up;
        EXPECT_EQ(At(1.5f, 0)[0], 0) << up;
        bag.RemoveFilter(circle.Get());
    }
    m_viewpoint->RemoveRep(&bag);
}

TEST_F(Filters, AScissorCutsLinesOfEachKind)
{
    Zel3DLineRep line({-3, 0, 0}, {3, 0, 0});
    Zel3DFilterBagRep bag;
    bag.AddChild(line);
    m_viewpoint->AddRep(&bag);
    const float centre[] = {0, 0};
    const auto circle = ZelRef<ZelVisCircularScissorFilter>::Take(ZelVisCircularScissorFilter::Create(
        centre, 1, ZelMathPointf(0, 0, 0), ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 1, 0), {}));
    bag.AddFilter(circle.Get());
    ZelGraphicAttributeSet look;
    look.SetColorRGBA(255, 255, 255, 255);
    look.SetThickness(4);
    for (const ZelGeometryKind kind : {ZelKindNone, ZelKindEdge, ZelKindSkin, ZelKindVolume}) {
        look.SetGeometryKind(kind);
        line.SetGraphicAttributes(look);
        Draw();
        EXPECT_EQ(At(0, 0)[0], 255) << kind;
        EXPECT_EQ(At(2, 0)[0], 0) << kind;
    }
    m_viewpoint->RemoveRep(&bag);
}

TEST_F(Filters, TheOutlineOfAScissorIsSeenWhateverItHolds)
{
    Plate red(ZelMathPointf(400, 0, 0), ZelMathVectorf(3, 0, 0), ZelMathVectorf(0, 3, 0), {255, 0, 0}); // out of sight
    Zel3DBagRep scene;
    Zel3DFilterBagRep bag;
    bag.SetMatrix(Zel4x4Matrix(ZelMathVectorf(1, 0, 0)));
    bag.AddChild(red);
    scene.AddChild(bag);
    m_viewpoint->AddRep(&scene);
    ZelGraphicAttributeSet white;
    white.SetColorRGBA(255, 255, 255, 255);
    const float square[] = {-2, 0, 2, 0, 2, 4, -2, 4}, centre[] = {0, 2};
    const ZelMathPointf origin(1, 0, 0);
    const ZelMathDirectionf first(0, 1, 0), second(-1, 0, 0);
    const auto polygon = ZelRef<ZelVisPolygonalScissorFilter>::Take(
        ZelVisPolygonalScissorFilter::Create(4, square, origin, first, second, white));
    const auto circle = ZelRef<ZelVisCircularScissorFilter>::Take(
        ZelVisCircularScissorFilter::Create(centre, 2, origin, first, second, white));
    const auto isSeen = [&] { // its left end
        Draw();
        return At(-2, 0)[0] + At(-1.95f, 0)[0] + At(-2.05f, 0)[0] > 0;
    };
    for (ZelVisScissorFilter* filter : std::initializer_list<ZelVisScissorFilter*>{polygon.Get(), circle.Get()}) {
        bag.AddFilter(filter);
        for (const bool visible : {false, true, false, true}) {
            filter->SetBoundariesVisible(visible);
            EXPECT_EQ(isSeen(), visible);
        }
        for (const bool isPart : {true, false}) { // only who chooses all that it surrounds means the outline, too
            const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
            path->AddRep(&scene, 1);
            path->AddRep(&bag, 1);
            if (isPart) path->AddRep(&red, 1);
            auto* const highlight = new ZelVizBasePathElementRep(path.Get(), 1);
            highlight->SetHighlightMode(1, 1);
            m_viewpoint->AddRepForHighlight(highlight);
            EXPECT_TRUE(isSeen());
            EXPECT_EQ(At(-2, 0)[2] + At(-1.95f, 0)[2] + At(-2.05f, 0)[2] > 0, isPart) << "white, not orange";
            m_viewpoint->EmptyHighlightBag();
            highlight->Destroy();
        }
        bag.RemoveFilter(filter);
        EXPECT_FALSE(isSeen());
    }
    m_viewpoint->RemoveRep(&scene);
}

TEST_F(Filters, AFrameOnItsWayKeepsThem)
{
    Plate red(ZelMathPointf(0, 0, 0), ZelMathVectorf(3, 0, 0), ZelMathVectorf(0, 3, 0), {255, 0, 0});
    Zel3DFilterBagRep outer, inner;
    outer.AddChild(inner);
    inner.AddChild(red);
    m_viewpoint->AddRep(&outer);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    const float origin[] = {0, 0, 0}, right[] = {1, 0, 0}, centre[] = {0, 0};
    const int mode = 0;
    auto* const plane = ZelVisClippingFilter::Create(1, origin, right, &mode, nullptr);
    auto* const circle = ZelVisCircularScissorFilter::Create(
        centre, 2, ZelMathPointf(0, 0, 0), ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 1, 0), {});
    outer.AddFilter(plane);
    inner.AddFilter(circle);

    // All of them end between the two halves of a frame.
    ZelVisualizationScheduler::LockCachedDestructions();
    const std::unique_ptr<ZelCullingRender> culling(m_support->CreateCullingRender());
    m_support->DrawWithRender(*culling, m_support->GetViewpoints());
    for (Zel3DFilterBagRep* const bag : {&outer, &inner}) bag->EmptyFilters();
    plane->Release();
    circle->Release();
    m_support->Clear();
    const std::unique_ptr<ZelDrawRender> drawing(m_support->CreateDrawingRender());
    m_support->DrawWithRender(*drawing, m_support->GetViewpoints());
    m_viewpoint->ResetFilledDisplayLists();
    ZelVisualizationScheduler::UnlockCachedDestructions();
    const auto isRed = [this](float x, float y) { return At(x, y)[0] > 100; };
    EXPECT_TRUE(isRed(1, 0));
    EXPECT_FALSE(isRed(-1, 0));
    EXPECT_FALSE(isRed(2.5f, 0));
    Draw();
    EXPECT_TRUE(isRed(-1, 0) && isRed(2.5f, 0));
    m_viewpoint->RemoveRep(&outer);
}

// --- Drawings on a plane of the scene ---

class Drawings : public FramesOfAScene {
protected:
    // A filled square around the origin of its drawing.
    static Zel2DPolygonRep* MakeSquare(float half, const Color& color, unsigned int order)
    {
        const float corners[] = {-half, -half, half, -half, half, half, -half, half};
        auto* const square = new Zel2DPolygonRep(corners, 4, 1);
        ZelGraphicAttributeSet look;
        look.SetColorRGBA(unsigned(color[0]), unsigned(color[1]), unsigned(color[2]), 255);
        look.SetPriority(order);
        square->SetGraphicAttributes(look);
        return square;
    }
    static Zel2DTo3DRep* Place(Zel2DBagRep* bag, float z)
    {
        return new Zel2DTo3DRep(bag, ZelMathPointf(0, 0, z), ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 1, 0),
                                Zel2DTo3DRep::Fixed);
    }
    static constexpr Color black{0, 0, 0}, red{255, 0, 0}, green{0, 255, 0};
};

TEST_F(Drawings, ADetailEndsAtItsOutline)
{
    const float triangle[] = {0, 0, 3, 0, 0, 3}, square[] = {-1, -1, 1, -1, 1, 1, -1, 1};
    auto* const detail = new Zel2DScissorBagRep(3, triangle, 0);
    detail->SetMatrix(Zel3x3Matrix(ZelMathVector2Df(-1, -1))); // moves what it holds, not the outline
    detail->AddChild(*MakeSquare(2, red, 8));
    Zel2DTo3DRep* const drawing = Place(detail, 0);
    m_viewpoint->AddRep(drawing);
    const auto expect = [this](const char* step, const Color& within, const Color& right, const Color& left) {
        Draw();
        EXPECT_EQ(At(0.5f, 0.5f), within) << step;
        EXPECT_EQ(At(0.8f, -0.5f), right) << step;
        EXPECT_EQ(At(-2.5f, -0.5f), left) << step;
    };
    expect("first it isn't active", red, red, red);
    detail->ActivateScissor(1);
    expect("a triangle", red, black, black);
    detail->SetPolygon(4, square, 0);
    expect("a square", red, red, black);
    detail->SetPolygon(0, nullptr, 0);
    expect("no outline", red, red, red);
    m_viewpoint->RemoveRep(drawing);
    drawing->Destroy();
}

TEST_F(Drawings, AFrameIsSeenWhateverItHolds)
{
    const float corners[] = {-2, -2, 2, -2, 2, 2, -2, 2};
    auto* const frame = new Zel2DScissorBagRep(4, corners, 1);
    frame->SetColorRGBA(255, 0, 0, 255);
    frame->SetMatrix(Zel3x3Matrix(ZelMathVector2Df(400, 0))); // what it holds lies out of sight
    frame->AddChild(*MakeSquare(1, green, 8));
    auto* const sheet = new Zel2DBagRep;
    sheet->AddChild(*frame);
    const auto viewpoint = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 0.25f));
    viewpoint->SetZoomType(ZelZoomHalfHeight);
    Zel2DTo3DRep* const drawing = Place(sheet, 0);
    const auto expect = [&](const char* where, int active, int visible) {
        frame->ActivateScissor(active);
        frame->SetBorderVisible(visible);
        Draw();
        const bool isSeen = At(-2, 0) == red || At(-2.05f, 0) == red; // on the border of two pixels
        EXPECT_EQ(isSeen, active && visible) << where << active << visible;
    };
    for (const bool isInSpace : {false, true}) {
        if (isInSpace)
            m_viewpoint->AddRep(drawing);
        else {
            viewpoint->AddRep(sheet);
            m_support->AddViewpoint(viewpoint.Get(), 1);
        }
        for (const int active : {0, 1})
            for (const int visible : {0, 1, 0}) expect(isInSpace ? "in space " : "flat ", active, visible);
        if (isInSpace)
            m_viewpoint->RemoveRep(drawing);
        else {
            m_support->RemoveViewpoint(viewpoint.Get());
            viewpoint->RemoveRep(sheet);
        }
    }
    drawing->Destroy();
}

TEST_F(Drawings, CoverEachOtherByTheirOrder)
{
    Zel2DTo3DRep* drawings[2];
    for (const bool near : {false, true}) { // the nearer one has the lower order
        auto* const bag = new Zel2DBagRep;
        bag->AddChild(*MakeSquare(near ? 2 : 1, near ? red : green, near ? 3 : 5));
        drawings[near] = Place(bag, near);
        drawings[near]->SetOrdered(1, 0);
        m_viewpoint->AddRep(drawings[near]);
    }
    Draw();
    EXPECT_EQ(At(0, 0), green);
    for (Zel2DTo3DRep* const drawing : drawings) {
        m_viewpoint->RemoveRep(drawing);
        drawing->Destroy();
    }
}

// Materials win over colours, but not where a filter dims.
void GiveMaterial(Zel3DRep& rep)
{
    const float red[] = {1, 0, 0}, black[] = {0, 0, 0};
    auto* const material = new ZelGraphicMaterial(red, black, black, 0, 1, 0, 0, 0, 0);
    material->SetMaterialPropertiesActivation(1);
    rep.SetGraphicMaterial(material);
    rep.SetMaterialInheritance(1);
}

// --- The 2D mode of a support ---

class TwoDMode : public FramesOfAScene {
protected:
    // Upright lines beside each other, in the plane z = 1 or not, and a plate and a drawing that lies in it.
    TwoDMode()
    {
        m_support->SetGlobalAmbientLight(1, 1, 1);
        m_support->GetColorMap()->SetColor(ZelColorLowlight, 0.2f, 0.4f, 0.6f);
        // What the bag turns into the plane lies outside of it in the bag.
        m_bag.SetMatrix(Zel4x4Matrix({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {0, 0, 1}));
        Add('i', new Zel3DLineRep(ZelMathPointf(-3, -2, 1), ZelMathPointf(-3, 2, 1)));
        Add('o', new Zel3DLineRep(ZelMathPointf(-2, -2, 1), ZelMathPointf(-2, 2, 1.5f)));
        Add('b', new Zel3DLineRep(ZelMathPointf(-1, 0, -2), ZelMathPointf(-1, 0, 2)), &m_bag);
        Add('c', new Zel3DLineRep(ZelMathPointf(0, 1, -2), ZelMathPointf(0, 1, 2)), &m_bag);
        Add('p', new Plate(ZelMathPointf(1, 0, 1), ZelMathVectorf(0.3f, 0, 0), ZelMathVectorf(0, 2, 0), {0, 0, 0}));
        Add('t', new Zel3DPointRep(ZelMathPointf(2, 0, 1), FULLSQUARE));
        m_viewpoint->AddRep(&m_bag);
    }
    ~TwoDMode() override
    {
        for (const auto& [name, rep] : m_reps) rep->Destroy();
        m_viewpoint->RemoveRep(&m_bag);
    }
    void Add(char name, Zel3DRep* rep, Zel3DBagRep* bag = nullptr)
    {
        rep->SetColorRGBA(255, 250, unsigned(name), 255);
        m_reps[name] = rep;
        if (name == 'p') GiveMaterial(*rep);
        bag ? void(bag->AddChild(*rep)) : m_viewpoint->AddRep(rep);
    }
    // The reps that are seen in their own colour; those in the weak one as capital letters.
    std::string GetPicture()
    {
        Draw();
        const auto image = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        std::string seen;
        for (const auto& [name, rep] : m_reps) {
            const int column = GetColumn(name);
            bool own = false, weak = false;
            for (int x = column - 4; x <= column + 4; ++x) {
                const unsigned char* const pixel = image->GetPixelsToRead() + 4 * (Height / 2 * Width + x);
                own |= pixel[0] == 255 && pixel[2] == name;
                weak |= pixel[0] == 51 && pixel[1] == 102 && pixel[2] == 153;
            }
            if (own || weak) seen += char(own ? name : name - 32);
        }
        return seen;
    }
    std::string GetPicks()
    {
        std::string picked;
        for (const auto& [name, rep] : m_reps) {
            ZelPickPathList found;
            ZelPickingRender render(*m_support, float(GetColumn(name)), Height / 2.f, 4, 4, found);
            m_support->DrawWithRender(render, m_support->GetViewpoints());
            const ZelPickPath* const first = found.GetPickPathList()[0];
            if (first && (*first)[first->Size() - 1] == rep) picked += name;
        }
        return picked;
    }
    static int GetColumn(char name) { return Width / 2 - 60 + 20 * int(std::string("iobcpt").find(name)); }

    Zel3DBagRep m_bag;
    std::map<char, Zel3DRep*> m_reps;
};

TEST_F(TwoDMode, ShowsAndPicksWhatLiesInThePlane)
{
    const struct {
        ZelVis2DModeType type;
        const char *seen, *picked;
    } cases[] = {{ZelVis2DModeHide, "bit", "bit"},
                 {ZelVis2DModeDim, "bCiOPt", "bciopt"},
                 {ZelVis2DModeDontPick, "bciopt", "bit"},
                 {ZelVis2DModeDimDontPick, "bCiOPt", "bit"},
                 {ZelVis2DModeOff, "bciopt", "bciopt"}};
    for (const auto& [type, seen, picked] : cases) {
        ZelMathPlane plane(ZelMathPoint(7, 8, 1), ZelMathVector(0, 0, 1));
        m_support->Set2DModePlane(plane);
        m_support->Set2DMode(type);
        EXPECT_EQ(GetPicture(), seen) << type;
        EXPECT_EQ(GetPicks(), picked) << type;
    }
}

TEST_F(TwoDMode, GoesOnBehindABagWithPlanesOfItsOwn)
{
    Zel3DFilterBagRep bag;
    ZelRef<ZelVis2DModeFilter> last;
    for (const ZelMathVector& normal : {ZelMathVector(0, 0, 1), ZelMathVector(1, 0, 0)}) {
        const ZelMathPlane plane(ZelMathPoint(-3, 0, 1), normal);
        last = ZelRef<ZelVis2DModeFilter>::Take(ZelVis2DModeFilter::Create(plane, ZelVis2DModeHide));
        bag.AddFilter(last.Get());
    }
    for (const char name : {'i', 'o'}) m_viewpoint->RemoveRep(m_reps[name]);
    bag.AddChild(*m_reps['i']);
    m_viewpoint->AddRep(&bag);
    m_viewpoint->AddRep(m_reps['o']);

    ZelMathPlane plane(ZelMathPoint(7, 8, 1), ZelMathVector(0, 0, 1));
    m_support->Set2DModePlane(plane);
    m_support->Set2DMode(ZelVis2DModeHide);
    EXPECT_EQ(GetPicture(), "bit");
    last->SetPlane(ZelMathPlane(ZelMathPoint(-2, 0, 1), ZelMathVector(1, 0, 0)));
    EXPECT_EQ(GetPicture(), "bt");
    m_viewpoint->RemoveRep(&bag);
}

// --- The context of a support ---

// Each object of the model is shown by one rep, wherever that stands below the scene.
class WhereverTheyAre : public ZelVisContextFilterStrategy {
public:
    void ComputeRepPath(ZelRepPath& reps, ZelPathElement* path) override
    {
        path->InitToLeafElement();
        std::vector<ZelRep*> chain;
        for (ZelRep* rep = shown[path->NextFatherElement()]; rep && rep->GetNbParents() > 0;
             rep = rep->GetRepParents(0))
            chain.push_back(rep);
        while (!chain.empty()) {
            reps.AddRep(chain.back(), 0);
            chain.pop_back();
        }
    }
    std::map<const ZelBaseUnknown*, ZelRep*> shown;
};

TEST_F(Filters, TheNeighboursOfAContextAreDimmed)
{
    Plate plates[] = {{ZelMathPointf(-3, 0, 0), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {255, 0, 0}},
                      {ZelMathPointf(0, 0, 0), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {0, 255, 0}},
                      {ZelMathPointf(3, 0, 0), ZelMathVectorf(1, 0, 0), ZelMathVectorf(0, 1, 0), {0, 0, 255}}};
    ZelBaseUnknown objects[3];
    Zel3DBagRep assembly, other;
    const auto strategy = ZelRef<WhereverTheyAre>::Take(new WhereverTheyAre);
    GiveMaterial(plates[0]);
    m_support->SetViewMode(ZelViewMaterials, 1);
    for (int i = 0; i < 3; ++i) {
        assembly.AddChild(plates[i]);
        strategy->shown[&objects[i]] = &plates[i];
    }
    m_viewpoint->AddRep(&assembly);
    m_viewpoint->AddRep(&other);
    m_support->SetGlobalAmbientLight(1, 1, 1);

    const auto filter = ZelRef<ZelVisContextFilter>::Take(ZelVisContextFilter::Create(strategy.Get(), 0));
    for (const int neighbour : {0, 2}) {
        const auto path = ZelRef<ZelPathElement>::Take(new ZelPathElement(&objects[neighbour]));
        filter->AddPath(path.Get(), {0, 0, 1});
    }
    m_support->SetViewModeContextualFilter(filter.Get());
    const auto getPicture = [this] {
        Draw();
        std::string seen;
        for (const float x : {-3.f, 0.f, 3.f}) {
            const Color pixel = At(x, 0);
            const int strongest = *std::max_element(pixel.begin(), pixel.end());
            seen += strongest - *std::min_element(pixel.begin(), pixel.end()) < 200 ? '-'
                    : pixel[0] == strongest                                         ? 'r'
                    : pixel[1] == strongest                                         ? 'g'
                                                                                    : 'b';
        }
        return seen;
    };
    EXPECT_EQ(getPicture(), "rgb"); // the view mode has to ask for it
    m_support->SetViewMode(ZelViewContextFilter1, 1);
    EXPECT_EQ(getPicture(), "-g-");

    // Frames follow reps that go elsewhere, also in another viewpoint.
    assembly.RemoveChild(plates[2]);
    other.AddChild(plates[2]);
    EXPECT_EQ(getPicture(), "-g-");
    ShowInAnotherViewpoint();
    EXPECT_EQ(getPicture(), "-g-");
    other.RemoveChild(plates[2]);
    assembly.AddChild(plates[2]);
    EXPECT_EQ(getPicture(), "-g-");
    m_support->SetViewModeContextualFilter(nullptr);
    EXPECT_EQ(getPicture(), "rgb");

    m_viewpoint->RemoveRep(&assembly);
    m_viewpoint->RemoveRep(&other);
}
}
