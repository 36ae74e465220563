#include "tests/laws/Changes.h"

#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisAdvancedHighlightData.h"
#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentOverload.h"
#include "kernel/filters/ZelVis2DModeFilter.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisContextFilter.h"
#include "kernel/filters/ZelVisContextFilterStrategy.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/selection/ZelPathElement.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"
#include "tests/support/AllEffects.h"

#include <algorithm>

// --- Filters ---
ZelVisFilter* MakeFilter(FilterKind kind, FilterPlace place, Space& stage, std::mt19937& random)
{
    const auto between = [&](float from, float to) { return from + (to - from) * float(random() % 1000) / 1000; };
    const float x = place == Anywhere ? between(-5, 5) : place == LeftHalf ? 0.0f : -9000;
    const float tilt = place == Anywhere ? between(-1, 1) : 0, size = place == Anywhere ? 6.0f : 9000;
    const ZelMathDirectionf right = stage.viewpoint->GetRightDirection(), up = stage.viewpoint->GetUpDirection();
    switch (kind) {
    case PlaneFilter: {
        const float point[] = {x, 0, 0};
        const ZelMathDirectionf normal(ZelMathVectorf(1, tilt, tilt));
        const int mode = 0;
        return ZelVisClippingFilter::Create(1, point, normal.Data(), &mode, nullptr);
    }
    case SectionFilter: {
        const float line[] = {x - tilt, -900, 0, x + tilt, 0, 0, x, 900, 0};
        auto* const filter = ZelVisClippingSectionsFilter::Create();
        const auto profile = ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, {0, 0, 1}, 1));
        profile->SetPolygon(3, line);
        filter->AddClippingGeom(profile.Get());
        return filter;
    }
    case PolygonFilter: { // in the middle of the scene, towards the eye
        const float points[] = {x, -size, x + 2 * size, -size, x + 2 * size, size, x, size};
        return ZelVisPolygonalScissorFilter::Create(4, points, {}, right, up, {});
    }
    case CircleFilter: {
        const float centre[] = {place == Anywhere ? x : x + 9000, 0};
        return ZelVisCircularScissorFilter::Create(centre, size, {}, right, up, {});
    }
    case LayerFilter: {
        unsigned char visible[1024];
        for (int i = 0, hidden = int(random() % 3); i < 1024; ++i)
            visible[i] = place == Anywhere ? i % 3 != hidden : place == BesideAll || i != 7;
        return ZelVisLayerFilter::Create(visible, ZelVisFilterUnite);
    }
    default: return ZelVis2DModeFilter::Create(ZelMathPlane(), ZelVis2DModeType(1 + random() % 4));
    }
}

namespace {
using Scope = Change::Scope;

Undo Filter(const Scope& s, FilterKind kind, FilterPlace place)
{
    ZelVisFilter* const filter = MakeFilter(kind, place, s.stage, s.random);
    const bool isOutline = kind == PolygonFilter || kind == CircleFilter; // those must stand around cut parts
    const std::vector<Zel3DFilterBagRep*>& places = s.stage.places;
    Zel3DFilterBagRep* const bag =
        isOutline || places.empty() || s.random() % 2 ? s.stage.root : places[s.random() % places.size()];
    bag->AddFilter(filter);
    return [=] {
        bag->RemoveFilter(filter);
        filter->Release();
    };
}

// A path of the model holds the reps themselves.
class Strategy : public ZelVisContextFilterStrategy {
public:
    struct Object : ZelBaseUnknown {
        explicit Object(ZelRep* rep) : rep(rep) {}
        ZelRep* rep;
    };
    void ComputeRepPath(ZelRepPath& result, ZelPathElement* path) override
    {
        std::vector<ZelRep*> reps;
        path->InitToTopElement();
        while (ZelBaseUnknown* object = path->NextChildElement()) reps.push_back(static_cast<Object*>(object)->rep);
        if (std::ranges::any_of(reps, [](const ZelRep* rep) { return rep->GetNbParents() == 0; })) return; // taken out
        for (ZelRep* const rep : reps) result.AddRep(rep, 0);
    }
};
}

Undo FilterContext(Space& stage, ZelSupport& support, const std::vector<size_t>& parts, int invisible, int dimmed)
{
    auto* const strategy = new Strategy;
    const auto filter = ZelRef<ZelVisContextFilter>::Take(ZelVisContextFilter::Create(strategy, 0));
    strategy->Release();
    for (const size_t i : parts) {
        const auto path = ZelRef<ZelPathElement>::Take(new ZelPathElement);
        for (ZelRep* rep : std::initializer_list<ZelRep*>{stage.places[i], stage.root})
            path->AddFatherElement(ZelRef<Strategy::Object>::Take(new Strategy::Object(rep)).Get());
        filter->AddPath(path.Get(), {invisible, 0, dimmed});
    }
    support.SetViewModeContextualFilter(filter.Get());
    const int had = support.ViewMode(ZelViewContextFilter1);
    support.SetViewMode(ZelViewContextFilter1, 1);
    return [=, &support] {
        if (!had) support.SetViewMode(ZelViewContextFilter1, 0);
        support.SetViewModeContextualFilter(nullptr);
    };
}

// --- Surroundings, effects and parts ---
namespace {
// The ground stays where it is, whatever is shown.
ZelRef<ZelVisInfiniteEnvironment> MakeSurroundings(std::mt19937& random)
{
    auto environment = ZelRef<ZelVisInfiniteEnvironment>::Take(ZelVisInfiniteEnvironment::Create());
    ZelVisBackgroundEnvData background;
    background._color = {int(random() % 256), 120, 160, 255};
    random() % 2 ? environment->AddBasicBackground(background) : environment->AddSky(background, ZelVisSkyEnvData());
    ZelVisLightEnvData light;
    light._direction = {0.2f, -1, -0.4f};
    environment->AddLight(light);
    ZelVisPlaneEnvData plane;
    plane._normal = {0, 1, 0};
    plane._positionMode = ZelVisPlaneEnvData::ZelVisPositionManualWithZBuffer;
    plane._origin = {0, -9, 0};
    plane._radius = 30;
    plane._mirrorCoef = random() % 2 ? 0.5f : 0;
    plane._mirrorBlur = random() % 2 ? 5.0f : 0;
    plane._mirrorBlurNum = 2;
    environment->SetPlane(plane);
    ZelVisSSAOGIEnvData occlusion;
    occlusion._radiusType = ZelVisSSAOGIEnvData::FixedRadius;
    occlusion._radius = 1;
    if (random() % 2) environment->SetGlobalIllumination(ZelVisGlobalIlluminationEnvData(), occlusion);
    ZelVisGlowingData glow;
    glow._activationOnScene = random() % 2;
    environment->SetGlow(glow);
    return environment;
}

Undo AddToScene(const Scope& s, Zel3DRep* rep)
{
    Zel3DBagRep* const root = s.stage.root;
    root->AddChild(*rep);
    return [=] {
        root->RemoveChild(*rep);
        rep->Destroy();
    };
}

Undo AddMirror(const Scope& s)
{
    const float vertices[] = {0.5f, -7, -9, 9, -7, -9, 9, -7, 9, 0.5f, -7, 9}, normal[] = {0, 1, 0};
    const int triangles[] = {0, 6, 3, 0, 9, 6};
    auto* const rep = new Zel3DMirrorRep(vertices, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
    if (s.random() % 2) rep->SetBlurring(1, 2);
    return AddToScene(s, rep);
}

Undo AddTexture(const Scope& s)
{
    if (s.stage.reps.empty()) return [] {};
    Zel3DRep* const rep = s.stage.reps[s.random() % s.stage.reps.size()];
    ZelGraphicMaterial* const old = rep->GetGraphicMaterial();
    if (old) old->AddReference();
    auto* const image = new ZelTexturePixelImage(8, 8, ZelPixelImageRGB);
    std::generate_n(image->GetPixelsToModify(), 8 * 8 * 3, [&] { return (unsigned char)(s.random()); });
    auto* const material = new ZelGraphicMaterial;
    material->SetMaterialPropertiesActivation(1);
    material->SetTextureImage(image);
    material->SetMappingFunction(ZelMappingFunction(s.random() % 4));
    rep->SetGraphicMaterial(material);
    return [=] {
        rep->SetGraphicMaterial(old);
        if (old) old->SubReference();
    };
}

// Bags around what lies in a place, which together leave it where it is.
Undo Deepen(const Scope& s)
{
    if (s.stage.places.empty()) return [] {};
    Zel3DFilterBagRep* const place = s.stage.places[s.random() % s.stage.places.size()];
    const list<ZelRep> children = *place->GetChildren();
    const auto move = [children](Zel3DBagRep& from, Zel3DBagRep& to) {
        for (int i = 0; i < children.Count(); ++i) from.RemoveChild(*children[i]), to.AddChild(*children[i]);
    };
    Zel3DBagRep *const top = new Zel3DBagRep, *bottom = top;
    for (int i = 0, depth = 2 + int(s.random() % 50) * 2; i < depth; ++i) {
        Zel3DBagRep* const bag = i % 3 ? new Zel3DBagRep : new Zel3DFilterBagRep;
        bag->SetMatrix(Zel4x4Matrix(ZelMathVectorf(i % 2 ? 4.0f : -4.0f, 0, 0)));
        bottom->AddChild(*bag);
        bottom = bag;
    }
    move(*place, *bottom);
    place->AddChild(*top);
    return [=] {
        place->RemoveChild(*top);
        move(*bottom, *place);
        top->Destroy();
    };
}

Undo Overload(const Scope& s, unsigned without)
{
    const auto overload =
        ZelRef<ZelVisInfiniteEnvDeactivationOverload>::Take(ZelVisInfiniteEnvDeactivationOverload::Create());
    if (without & 1) overload->DeactivatePlane();
    if (without & 2) overload->DeactivateLighting();
    if (without & 4) overload->DeactivateBackground();
    s.support.PushOverloadInfiniteEnvironment(overload.Get());
    return [overload, &support = s.support] { support.PopOverloadInfiniteEnvironment(overload.Get()); };
}

Undo CutView(const Scope& s, float x)
{
    const float point[] = {x, 0, 0}, normal[] = {1, 0, 0};
    s.support.AddClippingPlane(1, point, normal, 0);
    return [&support = s.support] { support.RemoveClippingPlane(); };
}

// A call with a value, and later with that for off.
template<class Call, class Value> auto Switch(Call call, Value on, Value off)
{
    return [=](const Scope& s) -> Undo {
        call(s.support, on);
        return [=, &support = s.support] { call(support, off); };
    };
}
}

const std::vector<Change>& GetChanges()
{
    using enum Change::Cut;
    constexpr bool Idle = true, OfScene = true;
    const auto filter = [](FilterKind kind, FilterPlace place) {
        return [=](const Scope& s) { return Filter(s, kind, place); };
    };
    const auto context = [](int invisible, int dimmed) {
        return [=](const Scope& s) -> Undo {
            std::vector<size_t> parts;
            for (size_t i = s.random() % 2; i < s.stage.places.size(); i += 2) parts.push_back(i);
            const bool isIdle = !invisible && !dimmed; // but the bit for the filter hides some lines by itself
            if (isIdle && !s.support.ViewMode(ZelViewContextFilter1)) return [] {};
            return FilterContext(s.stage, s.support, parts, invisible, dimmed);
        };
    };
    static const std::vector<Change> changes = {
        {"plane filter", !Idle, OfScene, filter(PlaneFilter, Anywhere), Plane},
        {"section", !Idle, OfScene, filter(SectionFilter, Anywhere), Section},
        {"polygon", !Idle, OfScene, filter(PolygonFilter, Anywhere), Outline},
        {"circle", !Idle, OfScene, filter(CircleFilter, Anywhere), Outline},
        {"layers", !Idle, OfScene, filter(LayerFilter, Anywhere)},
        {"plane mode in a bag", !Idle, OfScene, filter(PlaneModeFilter, Anywhere)},
        {"mirror", !Idle, OfScene, AddMirror},
        {"texture", !Idle, OfScene, AddTexture},
        {"lamp", !Idle, OfScene,
         [](const Scope& s) {
             const ZelMathDirectionf down(ZelMathVectorf(0.2f, -1, -0.5f));
             const auto type = ZelLightSourceType(s.random() % 3);
             return AddToScene(s, new Zel3DLightSourceRep(type, ZelLightSourceMode(1), {0, 9, 9}, down, 40));
         }},
        {"cut of the view", !Idle, !OfScene, [](const Scope& s) { return CutView(s, 1); }, Plane},
        {"context filter that hides", !Idle, !OfScene, context(1, 0), Only},
        {"context filter that dims", !Idle, !OfScene, context(0, 1), Only},
        {"plane mode", !Idle, !OfScene,
         [](const Scope& s) -> Undo {
             ZelMathPlane plane;
             s.support.Set2DMode(ZelVis2DModeType(1 + s.random() % 4));
             s.support.Set2DModePlane(plane);
             return [&support = s.support] { support.Set2DMode(ZelVis2DModeType(0)); };
         }},
        {"see-through", !Idle, !OfScene, // with a view mode of its own
         Switch([](ZelSupport& s, unsigned on) { s.SetSeeThruMode(on); }, 1u, 0u), Only | Plane},
        {"soft shadows", !Idle, !OfScene,
         [](const Scope& s) -> Undo {
             const ZelVisShadowVersion version = s.support.GetShadowVersion();
             const unsigned char on = s.support.GetShadowOnFlag();
             s.support.SetShadowVersion(ZelVisShadowVersion(5));
             s.support.SetShadowOnFlag(1);
             return [=, &support = s.support] {
                 support.SetShadowVersion(version);
                 support.SetShadowOnFlag(on);
             };
         }},
        {"surroundings", !Idle, !OfScene,
         [](const Scope& s) -> Undo {
             s.support.SetInfiniteEnvironment(MakeSurroundings(s.random).Get());
             return [&support = s.support] { support.SetInfiniteEnvironment("None"); };
         }},
        {"predefined surroundings", !Idle, !OfScene,
         [](const Scope& s) -> Undo {
             const char* const names[] = {"Shiny", "Neon", "LightBlue", "Summer"};
             s.support.PushInfiniteEnvironment(names[s.random() % 4]);
             return [&support = s.support] { support.PopInfiniteEnvironment(); };
         }},
        {"less surroundings", !Idle, !OfScene, [](const Scope& s) { return Overload(s, unsigned(s.random())); }},
        {"outlined highlights", !Idle, !OfScene,
         Switch([](ZelSupport& s, unsigned on) { s.ActivateAdvancedHighlight(on, {}); }, 1u, 0u)},
        {"stereo", !Idle, !OfScene, Switch([](ZelSupport& s, int mode) { s.SetStereoMode(mode, 0.5f); }, 2, 0)},
        {"grid", !Idle, !OfScene,
         Switch(
             [](ZelSupport& s, int on) {
                 s.ActivateGridPlane(on, {0, 1, 0}, {1, 0, 0});
             },
             1, 0)},

        {"plane beside all", Idle, OfScene, filter(PlaneFilter, BesideAll), Plane},
        {"section beside all", Idle, OfScene, filter(SectionFilter, BesideAll), Section},
        {"polygon around all", Idle, OfScene, filter(PolygonFilter, BesideAll), Outline},
        {"circle around all", Idle, OfScene, filter(CircleFilter, BesideAll), Outline},
        {"all layers", Idle, OfScene, filter(LayerFilter, BesideAll)},
        {"empty bag", Idle, OfScene, [](const Scope& s) { return AddToScene(s, new Zel3DBagRep); }},
        {"depth", Idle, OfScene, Deepen},
        {"view cut beside all", Idle, !OfScene, [](const Scope& s) { return CutView(s, -800); }, Plane},
        {"context filter of nothing", Idle, !OfScene, context(0, 0), Only},
        {"all surroundings", Idle, !OfScene, [](const Scope& s) { return Overload(s, 0); }},
    };
    return changes;
}

bool Change::CanMeet(unsigned cut, unsigned others)
{
    const auto meet = [&](unsigned a, unsigned b) { return (cut & a && others & b) || (cut & b && others & a); };
    return !meet(Plane, Plane) && !meet(Only, Only); // some take one another's place
}

bool Change::IsFree() const
{
    constexpr std::string_view others = "layers, plane mode in a bag, predefined surroundings, grid";
    return !cut && others.find(name) == others.npos;
}

void KeepChanges(Scene& scene, const std::function<bool(const Change&)>& isWanted)
{
    for (unsigned i = 0; i < GetChanges().size(); ++i)
        if (scene.changes >> i & 1 && !isWanted(GetChanges()[i])) scene.changes &= ~(1u << i);
}

void InstallEffects(bool on)
{
    ZelSupport::SetAlgoFactory(
        ZelRef<ZelSupportAlgoFactory>::Take(on ? new AllEffects : new ZelSupportAlgoFactory).Get());
}

Changed::Changed(const Scene& scene, Stage& any, ZelSupport& support, bool withScene)
{
    if (scene.isDrawing) return;
    auto& stage = static_cast<Space&>(any);
    for (size_t i = 0; i < scene.parts.size() && withScene; ++i)
        stage.reps[i]->SetLayerNumber(int(scene.parts[i].seed % 3));
    if (scene.settings & CutByPlane) cuts |= Change::Plane;
    const std::vector<Change>& changes = GetChanges();
    for (size_t i = 0; i < changes.size(); ++i) {
        std::mt19937 random(scene.seed * 64 + unsigned(i));
        if (!(scene.changes >> i & 1) || !Change::CanMeet(changes[i].cut, cuts)) continue;
        cuts |= changes[i].cut;
        if (withScene || !changes[i].isOfScene) m_undo.push_back(changes[i].make({stage, support, random}));
    }
}

Changed::~Changed()
{
    for (; !m_undo.empty(); m_undo.pop_back()) m_undo.back()();
}
