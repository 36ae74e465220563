// Picks against pictures: scenes drawn with a colour for each rep tell which rep a pick has to find at each pixel.
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/ZelVizVoxelGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/plugins/opengl/Pictures.h"

#include <bit>
#include <functional>
#include <map>
#include <random>

#include <gtest/gtest.h>

using namespace zel;

namespace {
constexpr int Width = 64, Height = 48;

// Faces are drawn a little behind their places, to show the lines on them. Here they have to stay where they are.
class ExactDepths : public Zel3DRep {
public:
    ExactDepths() { m_bounds = Zel3DBoundingSphere({}, 10, 0); }
    void DrawShading(ZelRender& render, int) override { render.SetPolygonOffset(0); }
};

class PicksOfPictures : public testing::Test {
protected:
    PicksOfPictures()
    {
        m_support = CreatePictureSupport(Width, Height);
        m_support->DisableLighting(1); // colours come out as they are
        m_support->SetBackgroundColor(0, 0, 0);
        m_support->SetViewMode(ZelViewEdges, 0);
        constexpr unsigned int isFixed = 1u << 31, showsVoxels = 1u << 24, voxelLevel = 5u << 2;
        m_support->SetLevelOfDetailWord(isFixed | showsVoxels | voxelLevel); // the finest, which picks take
    }
    ~PicksOfPictures() override { Clear(); }

    void Clear()
    {
        if (!m_viewpoint) return;
        m_scene->Destroy();
        m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->Release();
        m_viewpoint = nullptr;
        m_reps.clear();
        m_reach.clear();
    }

    float Random(float from, float to) { return std::uniform_real_distribution<float>(from, to)(m_random); }
    ZelMathPointf RandomPoint(float size) { return {Random(-size, size), Random(-size, size), Random(-size, size)}; }

    // Looks at the origin from anywhere; what lies within 10 units of it fills the picture.
    void Look(ZelProjectionType projection)
    {
        const ZelMathDirectionf sight(ZelMathVectorf(RandomPoint(1) - ZelMathPointf()));
        const ZelMathDirectionf up(sight ^ ZelMathVectorf(0.3f, -0.5f, 0.8f));
        auto* const view = new Zel3DViewpoint(ZelMathPointf() - 40.0f * sight, sight, up, 1, 1000, projection, 40);
        view->SetAngle(14);
        view->SetMainViewpoint(1);
        Show(view, new Zel3DBagRep);
        m_scene->AddChild(*new ExactDepths);
    }
    void LookAtDrawing() // as large as a scene
    {
        Show(new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 3), new Zel2DBagRep);
    }
    template<class Viewpoint> void Show(Viewpoint* viewpoint, ZelRep* scene)
    {
        m_viewpoint = viewpoint;
        m_scene = scene;
        m_support->AddViewpoint(viewpoint, 1);
        viewpoint->GetMainBag()->AddChild(*scene);
    }

    // Every colour is used once.
    ZelGraphicAttributeSet NextLook(ZelRep* rep, ZelGeometryKind kind)
    {
        m_color = uint32_t(m_reps.size() + 1) * 37 % 256 + 256 * uint32_t(m_reps.size() + 1);
        m_reps[m_color] = rep;
        ZelGraphicAttributeSet look;
        look.SetColorRGBA(int(m_color >> 16 & 255), int(m_color >> 8 & 255), int(m_color & 255), 255);
        look.SetGeometryKind(kind);
        return look;
    }
    void AddSomewhere(Zel3DRep* rep)
    {
        auto* bag = new Zel3DBagRep;
        const float scale = Random(0.5f, 1.5f);
        const ZelMathVectorf turn(ZelMathVectorf(RandomPoint(2) - ZelMathPointf()));
        Zel4x4Matrix matrix(turn, ZelMathPointf());
        matrix *=
            Zel4x4Matrix({scale, 0, 0}, {0, scale, 0}, {0, 0, scale}, ZelMathVectorf(RandomPoint(6) - ZelMathPointf()));
        bag->SetMatrix(matrix);
        bag->AddChild(*rep);
        m_scene->AddChild(*bag);
    }
    // A bag that is seen within an outline alone.
    ZelRep* AddOutline(bool isCircle)
    {
        auto* const bag = new Zel3DFilterBagRep;
        const float radius = Random(3, 6), centre[] = {Random(-2, 2), Random(-2, 2)};
        const float corners[] = {-6, -5, 7, Random(-4, -2), 5, 6, Random(-3, 2), 2, -4, 7};
        const ZelMathDirectionf x(RandomPoint(1) - ZelMathPointf()), y(x ^ ZelMathVectorf(0.3f, -0.5f, 0.8f));
        const auto filter = ZelRef<ZelVisFilter>::Take(
            isCircle ? static_cast<ZelVisFilter*>(ZelVisCircularScissorFilter::Create(centre, radius, {}, x, y, {}))
                     : ZelVisPolygonalScissorFilter::Create(5, corners, {}, x, y, {}));
        bag->AddFilter(filter.Get());
        bag->SetMatrix(Zel4x4Matrix(ZelMathVectorf(Random(-1, 1), Random(-1, 1), Random(-1, 1))));
        m_scene->AddChild(*bag);
        return bag;
    }
    void AddBox()
    {
        auto* rep = new ZelSurfacicRep;
        const ZelGraphicAttributeSet look = NextLook(rep, ZelKindVolume);
        const float half[] = {Random(0.5f, 4), Random(0.5f, 4), Random(0.5f, 4)};
        for (int side = 0; side < 6; ++side) {
            const int axis = side / 2, sign = side % 2 ? 1 : -1;
            float corners[12], normal[3] = {0, 0, 0};
            normal[axis] = float(sign);
            for (int corner = 0; corner < 4; ++corner) {
                const int u = corner == 1 || corner == 2 ? 1 : -1, v = corner > 1 ? 1 : -1;
                corners[3 * corner + axis] = float(sign) * half[axis];
                corners[3 * corner + (axis + 1) % 3] = float(u * sign) * half[(axis + 1) % 3];
                corners[3 * corner + (axis + 2) % 3] = float(v) * half[(axis + 2) % 3];
            }
            const int triangles[] = {0, 3, 6, 0, 6, 9};
            rep->AddGeomFace(new Zel3DFaceGP(corners, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                             nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr),
                             new ZelGraphicAttributeSet(look));
        }
        rep->SetBoundingElement(Zel3DBoundingSphere({}, ZelMathVectorf(half[0], half[1], half[2]).Norm(), 0));
        AddSomewhere(rep);
    }
    void AddCylinder()
    {
        auto* rep = new Zel3DCylinderRep(RandomPoint(3), RandomPoint(3), Random(0.5f, 2), nullptr);
        rep->SetGraphicAttributes(NextLook(rep, ZelKindVolume));
        AddSomewhere(rep);
    }
    void AddVoxels()
    {
        std::vector<VizVoxelLevel> levels(3);
        for (size_t level = 0, cells = 1; level < levels.size(); ++level) {
            size_t children = 0;
            for (size_t i = 0; i < cells; ++i) {
                levels[level].masks.push_back(uint8_t(1 + m_random() % 255));
                children += size_t(std::popcount(levels[level].masks.back()));
            }
            cells = children;
        }
        auto* rep = new Zel3DCustomRep;
        rep->AddGP(new ZelVizVoxelGP({1, 0, 0}, 2.5f, std::move(levels)), NextLook(rep, ZelKindVolume));
        rep->SetBoundingElement(Zel3DBoundingSphere({1, 0, 0}, 4.5f, 0));
        AddSomewhere(rep);
    }
    void AddLine()
    {
        auto* rep = new Zel3DLineRep(RandomPoint(8), RandomPoint(8));
        rep->SetGraphicAttributes(NextLook(rep, ZelKindEdge));
        m_reach[rep] = 1;
        AddSomewhere(rep);
    }

    void Draw()
    {
        m_picture = DrawPicture(*m_support, m_sections.Get());
        m_viewpoint->ResetFilledDisplayLists();
    }
    ZelRep* Shown(int column, int row) const // null: the background
    {
        if (column < 0 || column >= Width || row < 0 || row >= Height) return nullptr;
        const unsigned char* const pixel = m_picture->GetPixelsToRead() + 4 * ((Height - 1 - row) * Width + column);
        const auto found = m_reps.find(uint32_t(pixel[0] << 16 | pixel[1] << 8 | pixel[2]));
        return found == m_reps.end() ? nullptr : found->second;
    }
    ZelRep* Pick(float x, float y)
    {
        ZelPickPathList found;
        ZelPickingRender render(*m_support, x, y, 0.5f, 0.5f, found);
        render.SetViewModeWord(unsigned(m_support->GetViewMode())); // only what is drawn
        if (m_sections) render.AddFilterForMainViewpoints(m_sections.Get());
        list<ZelViewpoint> here; // as windows choose them
        for (int i = 0; i < m_support->GetViewpoints().Count(); ++i) {
            ZelViewpoint* const viewpoint = m_support->GetViewpoints()[i];
            const Screen own = viewpoint->GetScreen(m_support->GetScreen());
            if (own.Clamp({x, y}) == ZelMathPoint2Df(x, y)) here.Append(viewpoint);
        }
        m_support->DrawWithRender(render, here);
        found.SortGraphicAttributeSet(ZelPickByDepth);
        const ZelPickPath* const first = found.GetPickPathList()[0];
        return first ? (*first)[first->Size() - 1] : nullptr;
    }
    // Lines are picked anywhere in a pixel, texts in the whole of their boxes.
    bool IsShownNear(ZelRep* rep, int column, int row) const
    {
        const auto found = m_reach.find(rep);
        const int reach = found == m_reach.end() ? -1 : found->second;
        for (int x = column - reach; x <= column + reach; ++x)
            for (int y = row - reach; y <= row + reach; ++y)
                if (Shown(x, y) == rep) return true;
        return false;
    }
    // Pixels are decided at their middle; where that lies on a border, rounding may tell either side.
    // Lines are found anywhere in a pixel, also where they end or hide behind something there.
    void Compare(const char* what, int allowed = 0)
    {
        Draw();
        int wrong = 0, shown = 0;
        for (int row = 0; row < Height; ++row)
            for (int column = 0; column < Width; ++column) {
                ZelRep* const wanted = Shown(column, row);
                shown += wanted != nullptr;
                const float x = float(column) + 0.5f, y = float(row) + 0.5f,
                            slip = m_reach.contains(wanted) ? 0.5f : 0.02f;
                ZelRep* const picked = Pick(x, y);
                if (picked == wanted || IsShownNear(picked, column, row) || Pick(x - slip, y) == wanted ||
                    Pick(x + slip, y) == wanted || Pick(x, y - slip) == wanted || Pick(x, y + slip) == wanted)
                    continue;
                if (++wrong > allowed && wrong < allowed + 5)
                    ADD_FAILURE() << what << ": at " << column << ", " << row << (wanted ? "" : " (nothing)");
            }
        EXPECT_LE(wrong, allowed) << what;
        EXPECT_GT(shown, 0) << what;
    }

    std::mt19937 m_random{20};
    ZelRef<ZelSupport> m_support;
    ZelRef<ZelPixelImage> m_picture;
    ZelViewpoint* m_viewpoint = nullptr;
    ZelRep* m_scene = nullptr;
    uint32_t m_color = 0;               // the latest
    std::map<uint32_t, ZelRep*> m_reps; // by colour
    std::map<ZelRep*, int> m_reach;     // how far from its pixels a rep may be found; without one: nowhere
    ZelRef<ZelVisClippingSectionsFilter> m_sections;
};

TEST_F(PicksOfPictures, SolidsAreFoundWhereTheyAreSeen)
{
    for (int scene = 0; scene < 2; ++scene) {
        Look(scene % 2 ? ZelParallel : ZelPerspective);
        for (int i = 0; i < 8; ++i) AddBox();
        for (int i = 0; i < 4; ++i) AddCylinder();
        AddVoxels();
        Compare("whole");

        const float points[] = {0, 0, 0, 1, 2, 3}, normals[] = {0.3f, 1, -0.2f, -0.7f, 0.1f, 1};
        m_support->AddClippingPlane(1 + scene % 2, points, normals, 0);
        Compare("cut by planes");
        m_support->RemoveClippingPlane();

        const auto profile =
            ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, ZelMathDirectionf(0.2f, 0.3f, 1), 1));
        const float line[] = {-9, 2, 0, 1, 1, 0, 3, -8, 0};
        profile->SetPolygon(3, line);
        m_sections = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
        m_sections->AddClippingGeom(profile.Get());
        Compare("cut by a profile");
        m_sections = {};
        Clear();
    }
}

TEST_F(PicksOfPictures, WhatStandsAroundTheEyeDoesntHideOthers)
{
    m_support->DisableLighting(0);
    m_support->SetGlobalAmbientLight(1, 1, 1);
    m_support->SetDefaultCoefficients(1, 0, 0);
    for (int scene = 0; scene < 4; ++scene) {
        SCOPED_TRACE(scene);
        Look(ZelPerspective);
        for (int i = 0; i < 12; ++i) i % 4 ? AddBox() : AddCylinder();
        auto& viewpoint = static_cast<Zel3DViewpoint&>(*m_viewpoint);
        viewpoint.SetOrigin(RandomPoint(1) - 4.0f * viewpoint.GetSightDirection());
        Compare("from within", 2);
        Clear();
    }
}

// In the light the surfaces of cuts hide what lies in the solids or behind them.
TEST_F(PicksOfPictures, CutSolidsAreFoundWhereTheyLookSolid)
{
    m_support->DisableLighting(0);
    m_support->SetGlobalAmbientLight(1, 1, 1); // so that they show their colours as they are
    m_support->SetDefaultCoefficients(1, 0, 0);
    for (int scene = 0; scene < 8; ++scene) {
        SCOPED_TRACE(scene);
        Look(scene % 2 ? ZelParallel : ZelPerspective);
        for (int i = 0; i < 27; ++i) { // each in a place of its own
            i % 3 ? AddBox() : AddCylinder();
            const ZelMathVectorf turn(ZelMathVectorf(RandomPoint(2) - ZelMathPointf()));
            constexpr float scale = 0.35f, step = 5;
            Zel4x4Matrix matrix(turn, ZelMathPointf());
            matrix *= Zel4x4Matrix({scale, 0, 0}, {0, scale, 0}, {0, 0, scale},
                                   {step * float(i % 3 - 1), step * float(i / 3 % 3 - 1), step * float(i / 9 - 1)});
            const list<ZelRep>& children = *m_scene->GetChildren();
            static_cast<Zel3DBagRep*>(children[children.Count() - 1])->SetMatrix(matrix);
        }
        m_sections = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
        const auto profile = ZelRef<ZelVisClippingProfile>::Take(
            ZelVisClippingProfile::Create({}, ZelMathDirectionf(Random(-0.3f, 0.3f), Random(-0.3f, 0.3f), 1), 1));
        const float line[] = {-9, Random(-3, 3), 0, 1, Random(-3, 3), 0, Random(-3, 9), -8, 0};
        profile->SetPolygon(3, line);
        m_sections->AddClippingGeom(profile.Get());
        Compare("cut", 2);
        m_sections = {};
        Clear();
    }
}

TEST_F(PicksOfPictures, TextsAndImagesAreFoundInTheirWholeBox)
{
    using Drawing = std::function<void(ZelRender&)>;
    class Primitive : public ZelDynamicGP {
    public:
        explicit Primitive(Drawing draw) : m_draw(std::move(draw)) {}
        void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override { m_draw(render); }

    private:
        Drawing m_draw;
    };
    class Label : public Zel3DRep {
    public:
        Label(const ZelMathPointf& place, Drawing draw) : m_primitive(std::move(draw))
        {
            m_bounds = Zel3DBoundingSphere(place, 0, 100);
        }
        void DrawShading(ZelRender& render, int inside) override
        {
            if (OkToDraw(render, inside)) m_primitive.Draw(render);
        }

    private:
        Primitive m_primitive;
    };
    const ZelUnicodeString text("HEH");
    std::vector<ZelRef<ZelPixelImage>> images;
    for (int scene = 0; scene < 8; ++scene) {
        SCOPED_TRACE(scene);
        Look(scene % 2 ? ZelParallel : ZelPerspective);
        for (int i = 0; i < 3; ++i) AddBox();
        ZelRep* const whole = m_scene;
        if (scene >= 4) m_scene = AddOutline(scene < 6);
        for (int i = 0; i < 9; ++i) {
            images.push_back(ZelRef<ZelPixelImage>::Take(new ZelPixelImage(12, 7, ZelPixelImageRGB)));
            ZelPixelImage* const image = images.back().Get();
            const bool isText = i % 3;
            const ZelMathPointf place = RandomPoint(7);
            auto* const label = new Label(place, [&, place, image, isText, i](ZelRender& render) {
                if (isText)
                    render.ImmediateDraw3DAnnotationText(place.Data(), text, ZelAnchorPoint(i), 0, 0);
                else
                    render.ImmediateDraw3DImagePixel(place.Data(), image, i, -i, 0);
            });
            label->SetGraphicAttributes(NextLook(label, ZelKindEdge));
            for (int byte = 0; byte < 3 * 12 * 7; ++byte)
                image->GetPixelsToModify()[byte] = uint8_t(m_color >> (16 - 8 * (byte % 3)));
            if (isText) m_reach[label] = 5;
            m_scene->AddChild(*label);
        }
        m_scene = whole;
        constexpr int behindOthers = 30; // where letters are hidden that would show the box of their text
        Compare("boxes", behindOthers);
        const float point[] = {0, 0, 0}, normal[] = {0.3f, 1, -0.2f};
        m_support->AddClippingPlane(1, point, normal, 0); // takes them whole or not at all
        Compare("boxes at a plane", behindOthers);
        m_support->RemoveClippingPlane();
        Clear();
    }
}

TEST_F(PicksOfPictures, LinesAreFoundWithinAPixel)
{
    for (int scene = 0; scene < 4; ++scene) {
        Look(scene % 2 ? ZelParallel : ZelPerspective);
        for (int i = 0; i < 4; ++i) AddBox();
        for (int i = 0; i < 12; ++i) AddLine();
        Compare("lines", 3);
        Clear();
    }
}

TEST_F(PicksOfPictures, BoxesAreFoundByTheirLinesWhereNothingElseIsShown)
{
    m_support->SetViewMode(ZelViewEdges, 1);
    m_support->SetViewMode(ZelViewFaces, 0);
    for (int scene = 0; scene < 4; ++scene) {
        Look(scene % 2 ? ZelParallel : ZelPerspective);
        for (int i = 0; i < 4; ++i) {
            const float x = Random(2, 7), y = Random(2, 7), z = Random(2, 7);
            auto* const box = new Zel3DCuboidRep({}, {x, 0, 0}, {0, y, 0}, {0, 0, z}, 0);
            box->SetGraphicAttributes(NextLook(box, ZelKindVolume));
            m_reach[box] = 1;
            AddSomewhere(box);
        }
        Compare("whole", 3);
        const float point[] = {0, 0, 0}, normal[] = {0.3f, 1, -0.2f};
        m_support->AddClippingPlane(1, point, normal, 0);
        Compare("open", 3);
        m_support->RemoveClippingPlane();
        Clear();
    }
}

// Filled shapes and lines in all orders, their own and those of the bags above them.
TEST_F(PicksOfPictures, DrawingsAreFoundInTheirOrderAndWithinTheirScissors)
{
    for (int scene = 0; scene < 12; ++scene) {
        SCOPED_TRACE(scene);
        LookAtDrawing();
        std::vector<ZelRep*> places{m_scene};
        for (int i = 0; i < 30; ++i) {
            const auto corner = [&](float x, float y) { return ZelMathPoint2Df(x + Random(-2, 2), y + Random(-2, 2)); };
            const ZelMathPoint2Df corners[] = {corner(-3, -3), corner(3, -3), corner(3, 3), corner(-3, 3)};
            float outline[8];
            for (int k = 0; k < 8; ++k) outline[k] = (&corners[k / 2].x)[k % 2];
            ZelRep* rep = nullptr;
            if (i % 5 == 0 && scene % 4) {
                const bool isScissor = scene % 2;
                if (isScissor)
                    for (float& x : outline) x *= 2.5f;
                auto* const bag = isScissor ? new Zel2DScissorBagRep(4, outline, 0) : new Zel2DBagRep;
                if (isScissor) static_cast<Zel2DScissorBagRep*>(bag)->ActivateScissor(1);
                const float angle = Random(0, 6), c = std::cos(angle), s = std::sin(angle);
                bag->SetMatrix(Zel3x3Matrix({c, s}, {-s, c}, {Random(-2, 2), Random(-2, 2)}));
                places.push_back(rep = bag);
            } else if (i % 3) {
                rep = new Zel2DPolygonRep(outline, 4, 1);
                rep->SetGraphicAttributes(NextLook(rep, ZelKindNone));
            } else {
                rep = new Zel2DLineRep(outline);
                rep->SetGraphicAttributes(NextLook(rep, ZelKindNone));
            }
            m_reach[rep] = 1; // surfaces, too, are found at their borders
            ZelGraphicAttributeSet look = rep->GetGraphicAttributes();
            if (scene > 3) look.SetPriority(unsigned(Random(2, 7)));
            rep->SetGraphicAttributes(look);
            ZelRep* place = places[size_t(Random(0, float(places.size())))];
            auto* const moved = new Zel2DBagRep;
            moved->SetMatrix(Zel3x3Matrix({1, 0}, {0, 1}, {Random(-6, 6), Random(-5, 5)}));
            moved->AddChild(*rep);
            (place == rep ? m_scene : place)->AddChild(*moved);
        }
        Compare("drawing", 3);
        Clear();
    }
}

TEST_F(PicksOfPictures, DrawingsLieUnderTheSceneOrOverIt)
{
    for (const ZelVPPriority priority : {ZelVPBottom, ZelVPTop}) {
        SCOPED_TRACE(priority);
        Look(ZelPerspective);
        for (int i = 0; i < 6; ++i) AddBox();
        AddLine();
        const auto sheet = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 3));
        sheet->SetPriority(priority);
        m_support->AddViewpoint(sheet.Get(), 1);
        const float corners[] = {-8, -6, 4, -7, 2, 5};
        auto* const polygon = new Zel2DPolygonRep(corners, 3, 1);
        polygon->SetGraphicAttributes(NextLook(polygon, ZelKindNone));
        m_reach[polygon] = 1;
        sheet->AddRep(polygon);
        Compare("with a drawing", 2);
        m_support->RemoveViewpoint(sheet.Get());
        polygon->Destroy();
        Clear();
    }
}

TEST_F(PicksOfPictures, OverviewsLieOverTheSceneBehindThem)
{
    const struct {
        ZelVPPriority priority;
        bool isPart, isMain;
    } places[] = {
        {ZelVPNormal, true, true}, {ZelVPTop, false, false}, {ZelVPTop, false, true}, {ZelVPBottom, false, false}};
    for (const auto& place : places) {
        SCOPED_TRACE(&place - places);
        Look(ZelPerspective);
        for (int i = 0; i < 6; ++i) AddBox();
        auto& near = static_cast<Zel3DViewpoint&>(*m_viewpoint);
        const auto overview = ZelRef<Zel3DViewpoint>::Take(near.Clone());
        overview->SetOrigin(ZelMathPointf() - 60 * near.GetSightDirection());
        overview->SetPriority(place.priority);
        overview->SetMainViewpoint(place.isMain);
        m_support->AddViewpoint(overview.Get(), 1);
        if (place.isPart) overview->SetStretchRectangle({20, 6, 40, 34});
        overview->GetMainBag()->AddChild(*m_scene);
        Compare("with an overview");
        m_support->RemoveViewpoint(overview.Get());
        Clear();
    }
}

TEST_F(PicksOfPictures, SolidsEndAtScissors)
{
    for (int scene = 0; scene < 8; ++scene) {
        SCOPED_TRACE(scene);
        Look(scene % 2 ? ZelParallel : ZelPerspective);
        ZelRep* const whole = std::exchange(m_scene, AddOutline(scene % 4 < 2));
        for (int i = 0; i < 8; ++i) AddBox();
        m_scene = whole;
        for (int i = 0; i < 2; ++i) AddBox();
        Compare("within an outline", 2);
        Clear();
    }
}

} // namespace
