// How views look: what surrounds the scene, effects, filters and cuts.
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/clipping/ZelVisClippingTrihedron.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/core/ZelVisAdvancedHighlightData.h"
#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentFactory.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentOverload.h"
#include "kernel/filters/ZelVis2DModeFilter.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisContextFilter.h"
#include "kernel/filters/ZelVisContextFilterStrategy.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/selection/ZelPathElement.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "tests/monkey/Operations.h"
#include "tests/monkey/Scene.h"
#include "tests/monkey/Views.h"
#include "tests/support/AllEffects.h"

namespace {
ZelVisColor Color() { return {OneOf(256), OneOf(256), OneOf(256), OneOf(256)}; }

ZelRef<ZelVisInfiniteEnvironment> MakeEnvironment()
{
    auto environment = ZelRef<ZelVisInfiniteEnvironment>::Take(ZelVisInfiniteEnvironment::Create());
    ZelVisBackgroundEnvData background;
    background._color = Color();
    if (Maybe(50))
        environment->AddBasicBackground(background);
    else
        environment->AddSky(background, ZelVisSkyEnvData());
    for (int i = 0, n = OneOf(4); i < n; ++i) {
        ZelVisLightEnvData light;
        light._direction = Direction();
        light._shadowMapSize = unsigned(OneOf(3));
        light._shadowBlurType = unsigned(OneOf(4));
        if (Maybe(50))
            environment->AddSun(light, ZelVisSunEnvData());
        else
            environment->AddLight(light);
    }
    ZelVisPlaneEnvData plane;
    plane._positionMode = ZelVisPlaneEnvData::ZelVisPositionMode(OneOf(5));
    plane._normal = Direction();
    plane._mirrorCoef = Maybe(50) ? Between(0, 1) : 0;
    plane._mirrorBlur = Maybe(50) ? Between(0, 100) : 0;
    plane._mirrorBlurNum = unsigned(OneOf(5));
    if (Maybe(80)) environment->SetPlane(plane);
    if (Maybe(50)) {
        ZelVisSSAOGIEnvData occlusion;
        occlusion._samplingQuality = unsigned(OneOf(4));
        occlusion._randomQuality = unsigned(OneOf(4));
        occlusion._blur = unsigned(OneOf(2));
        environment->SetGlobalIllumination(ZelVisGlobalIlluminationEnvData(), occlusion);
    }
    ZelVisGlowingData glow;
    glow._activationOnScene = unsigned(OneOf(2));
    glow._activationOnBackground = unsigned(OneOf(2));
    glow._numPassOnScene = unsigned(OneOf(6));
    environment->SetGlow(glow);
    environment->SetType(ZelVisInfiniteEnvironment::ZelVisInfiniteEnvType(OneOf(3)));
    return environment;
}

ZelString AnyEnvironment()
{
    const ZelListValZelString& names = ZelVisInfiniteEnvironmentFactory::GetPredefinedList("All");
    return names[1 + OneOf(names.Size())];
}

ZelVisInfiniteEnvironmentOverload* MakeOverload()
{
    switch (OneOf(5)) {
    case 0: {
        auto* overload = ZelVisInfiniteEnvDeactivationOverload::Create();
        if (Maybe(50)) overload->DeactivatePlane();
        if (Maybe(50)) overload->DeactivateLighting();
        if (Maybe(50)) overload->DeactivateBackground();
        return overload;
    }
    case 1:
        return ZelVisInfiniteEnvGridOverload::Create(Point(), ZelMathDirectionf(0, 0, 1), ZelMathDirectionf(1, 0, 0),
                                                     Between(0, 100), unsigned(OneOf(2)));
    case 2: return ZelVisInfiniteEnvNoShowSpaceOverload::Create();
    case 3: {
        auto* overload = ZelVisInfiniteEnvPrintOverload::Create();
        if (Maybe(50)) overload->SetWhiteBackgroundMode();
        if (Maybe(50)) overload->SetTileMode(64, 300, 200);
        return overload;
    }
    default: return ZelVisInfiniteEnvRenderingQualityOverload::CreateDynamicQualityOverload();
    }
}

void ChangeSurroundings(View& view)
{
    ZelViz3DViewer& viewer = *view.viewer;
    ZelGraphicWindow& window = *viewer.GetSupport();
    switch (OneOf(12)) {
    case 0: viewer.SetInfiniteEnvironment(AnyEnvironment()); break;
    case 1: viewer.SetInfiniteEnvironment(MakeEnvironment().Get()); break;
    case 2:
    case 3: viewer.SetInfiniteEnvironment("None"); break; // frames are slow while there is one
    case 4: viewer.PushInfiniteEnvironment(AnyEnvironment()); break;
    case 5: viewer.PopInfiniteEnvironment(); break;
    case 6: {
        const auto overload = ZelRef<ZelVisInfiniteEnvironmentOverload>::Take(MakeOverload());
        viewer.PushOverloadInfiniteEnvironment(overload.Get());
        break;
    }
    case 7: viewer.PopOverloadInfiniteEnvironment(nullptr); break;
    case 8: window.ActivateGridPlane(OneOf(2), Direction(), Direction()); break;
    case 9: window.ModifyGridPlane(OneOf(2), Point(), Between(0, 100)); break;
    case 10: viewer.LockInfiniteEnvGroundUpdate(OneOf(2)); break;
    case 11:
        if (View* other = AnyView(); other && other->viewer->GetSupport() && other != &view)
            window.CloneInfiniteEnvironment(*other->viewer->GetSupport());
        break;
    }
}

void ChangeEffects(ZelGraphicWindow& window)
{
    switch (OneOf(6)) {
    case 0: window.SetShadowVersion(ZelVisShadowVersion(OneOf(6))); break;
    case 1: window.SetShadowOnFlag((unsigned char)OneOf(2)); break;
    case 2: window.SetShadowMapSize(16 << OneOf(7)); break;
    case 3: window.SetShadowPolygonOffset(OneOf(5), OneOf(5)); break;
    case 4: window.SetShadowingLight(lights.Any()); break;
    case 5: {
        ZelVisAdvancedHighlightData data;
        data._numPass = OneOf(4);
        data._keepsMainHighlight = unsigned(OneOf(2));
        data._firstWidth = Between(0, 8);
        window.ActivateAdvancedHighlight(unsigned(Maybe(80)), data);
        break;
    }
    }
}

// Paths of the model hold the reps themselves here.
class Strategy : public ZelVisContextFilterStrategy {
    void ComputeRepPath(ZelRepPath& result, ZelPathElement* path) override
    {
        path->InitToTopElement();
        while (ZelBaseUnknown* object = path->NextChildElement())
            if (ZelRep* rep = static_cast<Object*>(object)->rep.GiveRep()) result.AddRep(rep, 0);
    }

public:
    struct Object : ZelBaseUnknown {
        explicit Object(ZelRep* rep) : rep(rep) {}
        ZelRep_WR rep;
    };
};

ZelRef<ZelVisContextFilter> MakeContextFilter()
{
    auto* const strategy = new Strategy;
    auto filter = ZelRef<ZelVisContextFilter>::Take(ZelVisContextFilter::Create(strategy, unsigned(OneOf(2))));
    strategy->Release();
    for (int i = 0, n = OneOf(4); i < n; ++i) {
        Zel3DRep* rep = reps.Any();
        if (!rep) continue;
        const auto path = ZelRef<ZelPathElement>::Take(new ZelPathElement);
        for (ZelRep* r = rep; r; r = r->GetRepParents(0))
            path->AddFatherElement(ZelRef<Strategy::Object>::Take(new Strategy::Object(r)).Get());
        filter->AddPath(path.Get(), ZelVisContextFilterValue(OneOf(2), OneOf(2), OneOf(2)));
    }
    return filter;
}

ZelVisFilter* MakeFilter()
{
    const ZelMathDirectionf u(1, 0, 0), v(0, 1, 0);
    const ZelMathPointf origin = Point(20);
    switch (OneOf(6)) {
    case 0: {
        const float points[] = {0, 0, 0, origin.x, origin.y, origin.z}, normals[] = {1, 0, 0, 0, 0, 1};
        const int modes[] = {OneOf(3), OneOf(3)};
        return ZelVisClippingFilter::Create(1 + OneOf(2), points, normals, modes, nullptr);
    }
    case 1: {
        const float points[] = {-20, -20, 20, -20, Between(0, 40), Between(0, 40)};
        auto* filter = ZelVisPolygonalScissorFilter::Create(3, points, origin, u, v, ZelGraphicAttributeSet());
        filter->SetBoundariesVisible(unsigned(OneOf(2)));
        return filter;
    }
    case 2: {
        const float centre[] = {0, 0};
        return ZelVisCircularScissorFilter::Create(centre, Between(1, 40), origin, u, v, ZelGraphicAttributeSet());
    }
    case 3: return ZelVis2DModeFilter::Create(ZelMathPlane(), ZelVis2DModeType(OneOf(5)));
    case 4: {
        auto* filter = ZelVisClippingSectionsFilter::Create();
        const auto corner = ZelRef<ZelVisClippingTrihedron>::Take(
            ZelVisClippingTrihedron::Create(origin, u, v, ZelMathDirectionf(0, 0, 1), OneOf(2)));
        filter->AddClippingGeom(corner.Get());
        return filter;
    }
    default: return MakeContextFilter().Detach();
    }
}
}

std::vector<Operation> MakeLookOperations()
{
    const auto passes = ZelRef<AllEffects>::Take(new AllEffects);
    ZelSupport::SetAlgoFactory(passes.Get());
    return {
        {"surroundings", 8, [] { WITH_VIEW ChangeSurroundings(*v); }},
        {"effects", 10, [] { WITH_VIEW ChangeEffects(w); }},
        {"hidden lines", 3,
         [] {
             WITH_VIEW
             viewer->SetHLR(Maybe(60));
             viewer->SetViewMode(ZelViewHiddenEdges, OneOf(2));
         }},
        {"filters", 5,
         [] {
             Zel3DFilterBagRep* const bag = filterBags.Any();
             if (!bag) return;
             const auto filter = ZelRef<ZelVisFilter>::Take(MakeFilter());
             bag->AddFilter(filter.Get());
             if (bag->GetFilters().size() > 3) bag->RemoveFilter(bag->GetFilters().front().Get());
         }},
        {"context", 2,
         [] {
             WITH_VIEW
             w.SetViewModeContextualFilter(Maybe(70) ? MakeContextFilter().Get() : nullptr);
             w.SetViewMode(ZelViewContextFilter1 << OneOf(3), OneOf(2));
         }},
        {"plane", 2,
         [] {
             WITH_VIEW
             ZelMathPlane plane;
             if (Maybe(50)) {
                 w.Set2DMode(ZelVis2DModeType(OneOf(5)));
                 w.Set2DModePlane(plane);
             } else
                 w.SetSeeThruPlane(&plane);
         }},
    };
}
