#include "tests/laws/Stage.h"

#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/drawing2d/ZelVizBasePathElement2DRep.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Law.h"
#include "tests/monkey/Scene.h"
#include "tests/plugins/opengl/Pictures.h"

#include <algorithm>
#include <cmath>

// --- What drawings and spaces share ---

std::unique_ptr<Stage> Stage::Make(const Scene& scene)
{
    if (scene.isDrawing) return std::make_unique<Sheet>(scene);
    return std::make_unique<Space>(scene);
}

static void AddRep(ZelViewpoint& viewpoint, ZelRep& rep)
{
    if (viewpoint.Is3D())
        static_cast<Zel3DViewpoint&>(viewpoint).AddRep(static_cast<Zel3DRep*>(&rep));
    else
        static_cast<Zel2DViewpoint&>(viewpoint).AddRep(static_cast<Zel2DRep*>(&rep));
}

Stage::Stage(const Scene& scene, ZelViewpoint& viewpoint, ZelRep& root)
    : m_scene(scene), m_viewpoint(&viewpoint), m_root(&root)
{
    AddRep(viewpoint, root);
    viewpoint.SetShowSpace(!(scene.settings & OfHidden));
    const auto make = [](bool isColored) {
        const ZelRef<ZelSupport> support = CreatePictureSupport(Width, Height);
        if (!isColored) return support;
        support->DisableLighting(1);
        support->SetModelCullingSize(0);
        support->SetLevelOfDetailWord(0x81000014); // the finest voxels, which picks take
        return support;
    };
    static const ZelRef<ZelSupport> s_lit = make(false), s_colored = make(true); // slower than all else
    m_support = scene.isColored ? s_colored : s_lit;
}

Stage::~Stage()
{
    m_root->Destroy(); // with all below it
    m_support->RemoveViewpoint(m_viewpoint);
    m_viewpoint->Release();
}

void Stage::Show(ZelSupport& support)
{
    support.AddViewpoint(m_viewpoint, 1);
    const float color = m_scene.isColored ? 0 : 0.2f;
    support.SetBackgroundColor(color, 1.5f * color, 2 * color);
    support.SetViewMode(0xFFFFF, 0);
    support.SetViewMode(int(m_scene.viewMode), 1);
}

void Stage::Leave(ZelSupport& support) { support.RemoveViewpoint(m_viewpoint); }

void Stage::Replace(ZelRep& root)
{
    m_root->Destroy();
    m_root = &root;
    AddRep(*m_viewpoint, root);
}

ZelRep& Stage::GetBag(const Part& part)
{
    const auto bag = std::ranges::find(m_bags, part.inside, &std::pair<int, ZelRep*>::first);
    return bag == m_bags.end() || m_scene.standsApart ? *m_root : *bag->second;
}

void Stage::Add(const Part& part, ZelRep& rep, ZelRep& place)
{
    const auto has = [&](unsigned looks) { return (part.looks & looks) != 0; };
    const uint32_t color = 0x404040 + uint32_t(part.number + 1) * 0x231B2F % 0x7F7F7F;
    if (IsBag(part)) m_bags.emplace_back(part.number, &place);
    if (!IsBag(part)) shown.push_back({&part, &place, &rep, color});
    if (has(Hidden)) place.SetShowMode(1, 0);
    if (m_scene.isColored) {
        if (IsBag(part)) return;
        rep.SetColor(0); // that of selected edges would go before the one from above
        place.SetColorRGBA(color >> 16, color >> 8 & 255, color & 255, 255);
        return place.SetInheritanceMode(ZelInheritColor);
    }
    if (has(Colored)) rep.SetColor(unsigned(Values(part.seed, 1).Color()));
    if (has(Transparent)) rep.SetTransparentMode(1);
    if (has(Thick)) rep.SetThickness(1 + Values(part.seed, 2).OneOf(8));
    if (has(Dashed)) rep.SetLineType(1 + Values(part.seed, 3).OneOf(7));
    if (has(Highlighted)) rep.SetHighlightMode(1, int(Values(part.seed, 4).OneOf(2)));
    if (has(Lowlit)) rep.SetLowlightMode(1);
    if (has(OwnColor)) rep.SetInheritanceMode(ZelInheritOwnColor);
    const float shade[] = {0.8f, Values(part.seed, 5).Between(0, 1), 0.5f};
    if (has(WithMaterial)) rep.SetGraphicMaterial(new ZelGraphicMaterial(shade, shade, shade, 0.5f, 1, 1, 1, 0, 0));
    if (has(OnlyWires)) rep.SetViewMode(2, 1, 0);
    if (has(Wild)) {
        choices.seed(part.seed);
        for (int i = 1 + OneOf(2); i > 0; --i) ChangeAttributes(rep);
        rep.SetFiltered(0); // which files don't keep
    }
    place.SetColor(Values(part.seed, 6).OneOf(230)); // which counts for what lies below only in these modes
    place.SetThickness(1 + Values(part.seed, 7).OneOf(8));
    if (has(ColorFromAbove)) place.SetInheritanceMode(ZelInheritColor);
    if (has(ThickFromAbove)) place.SetInheritanceMode(ZelInheritThickness);
    if (has(GlassFromAbove)) place.SetInheritanceMode(ZelInheritTransparency);
}

const Stage::Shown* Stage::GetShown(uint32_t color) const
{
    const auto found = std::ranges::find(shown, color, &Shown::color);
    return found == shown.end() ? nullptr : &*found;
}

const Stage::Shown* Stage::GetShown(const ZelRepPath* path) const
{
    for (int i = path ? path->Size() : 0; i-- > 0;)
        for (const Shown& each : shown)
            if (each.place == (*path)[i]) return &each;
    return nullptr;
}

void Stage::Walk(ZelPickingRender& render)
{
    render.SetContentLevel(-1);
    ZelSupport& support = *render.GetSupport();
    render.SetViewModeWord(unsigned(support.GetViewMode())); // only what is drawn
    support.DrawWithRender(render, support.GetViewpoints());
}

void Stage::Pick(const ZelSupport& support, float x, float y, float reach, ZelPickPathList& found)
{
    ZelPickingRender render(support, x, y, reach, reach, found);
    Walk(render);
    found.SortGraphicAttributeSet(ZelPickByDepth);
}

bool Stage::Finds(const Shown& part, float x, float y, float reach)
{
    ZelPickPathList found;
    Pick(x, y, reach, found);
    for (int i = 0; i < found.GetPathCount(); ++i)
        if (GetShown(found.GetPickPathList()[i]) == &part) return true;
    return false;
}

// --- Space ---

namespace {
Zel3DViewpoint* MakeCamera(const Scene& scene, const Zel4x4Matrix& world, float scale)
{
    const auto has = [&](unsigned setting) { return scene.settings & setting && !scene.standsApart; };
    const Zel4x4Matrix turn(has(FromAnywhere) ? Values(scene.seed, 1).Vector(3) : ZelMathVectorf(), ZelMathPointf());
    const ZelMathVectorf sight = turn * ZelMathVectorf(0, 0, -1), up = turn * ZelMathVectorf(0, 1, 0);
    auto* const camera = new Zel3DViewpoint(world * (ZelMathPointf() - 50.0f * sight), world * ZelMathDirectionf(sight),
                                            world * ZelMathDirectionf(up), scale, 1000 * scale,
                                            has(InPerspective) ? ZelPerspective : ZelParallel, 50 * scale);
    if (has(Slanted)) {
        camera->SetProjectionDirection(world * ZelMathDirectionf(sight + 0.3f * up));
        camera->SetOrigin(world * ZelMathPointf() - 50 * scale * camera->GetSightDirection());
    }
    camera->SetAngle(10.204f); // ten pixels a unit
    camera->SetMainViewpoint(1);
    camera->SetClippingValue(5 * scale, 200 * scale);
    return camera;
}

Zel3DRep& MakeRepInSpace(const Part& part)
{
    ZelRep* const rep = MakeRep(part);
    if (rep->IsA3DRep()) {
        auto& made = static_cast<Zel3DRep&>(*rep); // some leave their bounds to whoever makes them
        if (!IsBag(part) && part.name != "Zel3DCustomRep" && !made.GetBoundingElement().IsFinite())
            made.SetBoundingElement({{1, 2, 1.5f}, 4, 0});
        return made;
    }
    if (part.name == "Zel2DCustomRep") static_cast<Zel2DRep*>(rep)->SetBoundingElement({-100, 100, -100, 100});
    auto* const drawing = new Zel2DBagRep;
    drawing->AddChild(*rep);
    return *new Zel2DTo3DRep(drawing, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
}
}

namespace {
// Through the part, but not through its middle, where single points are.
ZelRef<ZelVisFilter> MakeCut(const Part& part, const Zel3DBoundingSphere& bounds, bool isOfAnyKind)
{
    Values values(part.seed, 10);
    const ZelMathDirectionf across(values.Vector(1)), along(across ^ ZelMathVectorf(0.3f, -0.5f, 0.8f)),
        aside(across ^ along);
    const float size = bounds.radius;
    const ZelMathPointf middle = bounds.center + (0.23f * size + 0.1f) * across;
    constexpr int noMode = 0;
    const auto make = [&]() -> ZelVisFilter* {
        switch (isOfAnyKind ? values.OneOf(4) : 0) {
        case 1: {
            const float outline[] = {-0.9f * size, -0.7f * size, size, -0.6f * size, 0.7f * size, 0.9f * size, 0,
                                     0.3f * size,  -0.6f * size, size};
            return ZelVisPolygonalScissorFilter::Create(5, outline, middle, along, aside, {});
        }
        case 2: {
            const float centre[] = {0.2f * size, 0};
            return ZelVisCircularScissorFilter::Create(centre, 0.7f * size, middle, along, aside, {});
        }
        case 3: {
            const auto profile = ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create(middle, across, 1));
            const ZelMathPointf ends[] = {middle - 20 * size * along, middle + 0.3f * size * aside,
                                          middle + 20 * size * along};
            profile->SetPolygon(3, ends[0].Data());
            auto* const sections = ZelVisClippingSectionsFilter::Create();
            sections->AddClippingGeom(profile.Get());
            return sections;
        }
        default: return ZelVisClippingFilter::Create(1, middle.Data(), across.Data(), &noMode, nullptr);
        }
    };
    return ZelRef<ZelVisFilter>::Take(make());
}
}

Space::Space(const Scene& scene, const Zel4x4Matrix& world, float scale)
    : Stage(scene, *MakeCamera(scene, world, scale), *new Zel3DFilterBagRep),
      viewpoint(static_cast<Zel3DViewpoint*>(&GetViewpoint())), root(static_cast<Zel3DFilterBagRep*>(&GetRoot())),
      m_world(world), m_light(new Zel3DLightSourceRep(ZelDirectionalLight, ZelLightAtEye, {},
                                                      ZelMathDirectionf(ZelMathVectorf(0.3f, 0.5f, 1)), 30))
{
    root->SetMatrix(world);
    for (const Part& part : m_scene.parts) {
        reps.push_back(&MakeRepInSpace(part));
        places.push_back(&AddPlace(part, *reps.back(), 11));
        Add(part, *reps.back(), *places.back());
        if (part.looks & Twice && !scene.standsApart) AddPlace(part, *reps.back(), 12);
    }
    viewpoint->AddRep(m_light);
    Show(GetSupport());
}

Space::~Space()
{
    Leave(GetSupport());
    viewpoint->RemoveRep(m_light);
    m_light->Destroy();
}

// The middle of the rep comes there, about two units large. Bags move what lies in them.
Zel3DFilterBagRep& Space::AddPlace(const Part& part, Zel3DRep& rep, unsigned purpose)
{
    const auto has = [&](unsigned looks) { return (part.looks & looks) != 0; };
    const bool keepsSize = IsBag(part) || m_scene.isAssembly;
    const Zel3DBoundingSphere bounds = keepsSize ? Zel3DBoundingSphere({0, 0, 0}, 2, 0) : rep.GetBoundingElement();
    Values values(part.seed, purpose);
    const float size = bounds.IsFinite() && bounds.radius > 0 ? 2 / bounds.radius : 1;
    Zel4x4Matrix matrix(bounds.IsFinite() ? ZelMathPointf() - bounds.center : ZelMathVectorf());
    matrix *= Zel4x4Matrix({has(Mirrored) ? -size : size, 0, 0}, {0, has(Stretched) ? size / 2 : size, 0}, {0, 0, size},
                           {0, 0, 0});
    if (has(Turned)) matrix *= Zel4x4Matrix(values.Vector(2), ZelMathPointf());
    const ZelMathVectorf apart(float(part.number % 4) * 6 - 9, float(part.number / 4) * 6 - 6,
                               float(part.seed % 5) - 2);
    const ZelMathVectorf beside(float(part.number % 3) * 4 - 4, float(part.number / 3 % 2) * 4 - 2, 0);
    matrix *= Zel4x4Matrix(m_scene.standsApart                  ? apart
                           : m_scene.isAssembly && !IsBag(part) ? beside
                                                                : values.Vector(IsBag(part) ? 3 : 6));

    auto* const place = new Zel3DFilterBagRep;
    if (has(Cut)) place->AddFilter(MakeCut(part, bounds, m_scene.isColored).Get());
    place->SetMatrix(matrix);
    place->AddChild(rep);
    GetBag(part).AddChild(*place);
    return *place;
}

void Space::Show(ZelSupport& support)
{
    Stage::Show(support);
    const auto has = [&](unsigned setting) { return (m_scene.settings & setting) != 0; };
    support.SetNbJitteringSamples(has(WithSamples) ? 4 : 0);
    support.SetShadowOnFlag(has(WithShadows));
    if (has(WithShadows)) support.SetShadowingLight(m_light);
    support.ActivateMirroring(has(WithMirrors));
    if (has(InSurroundings)) support.SetInfiniteEnvironment("LightBlue");
    Values values(m_scene.seed, 2);
    ZelMathVectorf place = values.Vector(2), across = values.Vector(1);
    if (m_scene.isAssembly) { // along its faces, at times in a joint
        place = {std::round(2 * place.x) / 2, std::round(2 * place.y) / 2, std::round(2 * place.z) / 2};
        across = {float(m_scene.seed % 3 == 0), float(m_scene.seed % 3 == 1), float(m_scene.seed % 3 == 2)};
    }
    const ZelMathPointf point = m_world * (ZelMathPointf() + place);
    const ZelMathDirectionf normal = m_world * ZelMathDirectionf(across);
    if (has(CutByPlane)) support.AddClippingPlane(1, point.Data(), normal.Data(), 0);
}

void Space::Leave(ZelSupport& support)
{
    if (m_scene.settings & InSurroundings) support.SetInfiniteEnvironment("None");
    support.RemoveShadowingLight(m_light);
    support.RemoveClippingPlane();
    Stage::Leave(support);
}

Picture Space::DrawWith(ZelVisFilter& filter, Zel3DFilterBagRep& bag)
{
    bag.AddFilter(&filter);
    const Picture picture = Draw();
    bag.RemoveFilter(&filter);
    return picture;
}

template<class Viewpoint, class Highlight>
static Picture DrawWithHighlight(Stage& stage, Viewpoint& viewpoint, Highlight* highlight)
{
    highlight->SetHighlightMode(1, 0);
    viewpoint.AddRepForHighlight(highlight);
    const Picture picture = stage.Draw();
    viewpoint.EmptyHighlightBag();
    highlight->Destroy();
    return picture;
}

Picture Space::DrawHighlighted(ZelRepPath& path)
{
    return DrawWithHighlight(*this, *viewpoint, new ZelVizBasePathElementRep(&path, 1));
}

// --- Drawings ---

Sheet::Sheet(const Scene& scene, const ZelMathPoint2Df& origin)
    : Stage(scene, *new Zel2DViewpoint(origin, 6.0f / 90), *new Zel2DScissorBagRep),
      viewpoint(static_cast<Zel2DViewpoint*>(&GetViewpoint())), root(static_cast<Zel2DScissorBagRep*>(&GetRoot()))
{
    viewpoint->SetZoomType(ZelZoomHalfHeight);
    root->SetMatrix(Zel3x3Matrix(ZelMathVector2Df(origin.x, origin.y)));
    for (const Part& part : m_scene.parts) {
        auto& rep = static_cast<Zel2DRep&>(*MakeRep(part));
        if (part.name == "Zel2DCustomRep") rep.SetBoundingElement({-100, 100, -100, 100});
        const auto has = [&](unsigned looks) { return (part.looks & looks) != 0; };
        Values values(part.seed, 11);
        const float turn = has(Turned) ? values.Between(0, 6) : 0, c = std::cos(turn), s = std::sin(turn),
                    size = IsWild(part) ? 0.15f : 1, x = has(Mirrored) ? -size : size,
                    y = has(Stretched) ? size / 2 : size;
        const ZelMathPoint2Df apart(float(part.number % 4) * 10 - 15, float(part.number / 4) * 10 - 10),
            to(values.Between(-12, 12), values.Between(-9, 9));
        const float outline[] = {-4, -3, 5, -4, 3, 4, -2, 5};
        auto* const place = new Zel2DScissorBagRep(4, outline, !scene.isColored);
        place->ActivateScissor(has(Cut));
        place->SetMatrix(Zel3x3Matrix({x * c, x * s}, {-y * s, y * c}, scene.standsApart ? apart : to));
        place->AddChild(rep);
        GetBag(part).AddChild(*place);
        Add(part, rep, *place);
        if (has(WithOrder))
            for (ZelRep* const each : std::initializer_list<ZelRep*>{place, &rep}) {
                ZelGraphicAttributeSet look = each->GetGraphicAttributes();
                look.SetPriority(values.OneOf(8));
                each->SetGraphicAttributes(look);
            }
    }
    Show(GetSupport());
    GetSupport().SetNbJitteringSamples(0);
}

Picture Sheet::DrawHighlighted(ZelRepPath& path)
{
    return DrawWithHighlight(*this, *viewpoint, new ZelVizBasePathElement2DRep(&path));
}
