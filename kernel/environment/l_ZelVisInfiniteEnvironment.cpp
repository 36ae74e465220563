#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"

#include "kernel/effects/ZelVisGlowing.h"
#include "kernel/effects/ZelVisSSAO.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/primitives/Zel3DLightSourceGP.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <utility>

using Data = ZelVisInfiniteEnvironmentExtendedData;
using Background = ZelVisBackgroundEnvData;
using Light = ZelVisLightEnvData;

namespace {
void Blend(ZelVisColorf& color, const ZelVisColorf& above) { color = above * above.alpha + color * (1 - above.alpha); }

ZelVisColorf GetBackgroundColor(const Data& data)
{
    ZelVisColorf color(0, 0, 0, 0);
    for (const ZelVisBackgroundEnvExtendedData& background : data._backgrounds)
        Blend(color, background.GetSkyData() ? background.GetSkyData()->_skyLineCol : background._color);
    return color;
}

template<class T> void ReleaseAll(list<T>& items)
{
    for (int i = 0; i < items.Count(); ++i) items[i]->Release();
    items.Empty();
}
}

// --- Building ---

l_ZelVisInfiniteEnvironment* l_ZelVisInfiniteEnvironment::Create(const Data& data, ZelSupport& support,
                                                                 l_ZelVisInfiniteEnvironment* previous,
                                                                 unsigned int& flags)
{
    auto environment = ZelRef<l_ZelVisInfiniteEnvironment>::Take(new l_ZelVisInfiniteEnvironment);
    environment->m_overloadLights = data._overloadLights;
    if (data._overloadProjection) environment->m_view.projection = data._projection;
    if (data._overloadGravity) {
        const ZelMathDirectionf direction = data._plane._activation ? data._plane._normal : ZelMathDirectionf(0, 0, 1);
        environment->m_view.gravity = Gravity{data._gravity ? ZelGravityInSteps : ZelNoGravity, direction};
    }

    // Each step needs what the ones before it have made.
    environment->MakeLights(data, false);
    const ZelVisColorf ambient = environment->MakeAmbient(data, support);
    environment->MakePlanes(data, ambient, previous, flags);
    environment->MakeFacticeLights(data, ambient);
    environment->MakeLights(data, true);
    environment->MakeBackgrounds(data);
    if (data._glow._activationOnScene || data._glow._activationOnBackground)
        environment->m_glowing = ZelRef<ZelVisGlowing>::Take(ZelVisGlowing::Create(data._glow));
    const ZelVisSSAOGIEnvData* const occlusion = data._globalIllumination.GetSSAOData();
    if (data._globalIllumination._activation && data._globalIllumination._coef > 0 && occlusion)
        environment->m_occlusion = ZelRef<ZelVisSSAO>::Take(ZelVisSSAO::Create(*occlusion));
    return environment.Detach();
}

l_ZelVisInfiniteEnvironment::~l_ZelVisInfiniteEnvironment()
{
    ReleaseAll(m_backgrounds);
    for (ZelVisInfinitePlane* plane : {m_plane, m_gridPlane})
        if (plane) plane->Destroy();
    ReleaseAll(m_lights);
}

void l_ZelVisInfiniteEnvironment::AddLight(const ZelVisLightEnvExtendedData& light, const ZelVisPlaneEnvData& plane,
                                           int inScene)
{
    auto made = ZelRef<ZelVisInfiniteLight>::Take(ZelVisInfiniteLight::Create(light, plane, m_lightBag, inScene));
    m_lights.Append(made.Get());
    made.Detach();
}

void l_ZelVisInfiniteEnvironment::MakeLights(const Data& data, bool atEye)
{
    for (const ZelVisLightEnvExtendedData& light : data._lights)
        if ((light.GetType() == Light::ZelVisMinerLamp) == atEye) AddLight(light, data._plane, !atEye);
}

ZelVisColorf l_ZelVisInfiniteEnvironment::MakeAmbient(const Data& data, const ZelSupport& support)
{
    const ZelVisGIEnvExtendedData& illumination = data._globalIllumination;
    if (!illumination._activation || !illumination.GetType()) return support.GetOwnAmbientLight();

    ZelVisColorf ambient(0, 0, 0, 1);
    if (illumination._coef > 0 && !illumination._automaticColor) {
        ambient = ZelVisColorf(illumination._color) * illumination._coef;
    } else if (illumination._coef > 0) {
        float light = 0;
        for (int i = 0; i < m_lights.Count(); ++i)
            light += ZelVisColorf(m_lights[i]->_color).Luminance() * 0.5f * m_lights[i]->_planeInfluence;
        ambient = (ZelVisColorf(0.3f, 0.3f, 0.3f, 1) + GetBackgroundColor(data)) * (light * illumination._coef);
    }
    m_ambient = ambient;
    return ambient;
}

void l_ZelVisInfiniteEnvironment::MakePlanes(const Data& data, const ZelVisColorf& ambient,
                                             l_ZelVisInfiniteEnvironment* previous, unsigned int& flags)
{
    const ZelVisPlaneEnvExtendedData& plane = data._plane;
    const ZelVisSSAOGIEnvData* const occlusion = data._globalIllumination.GetSSAOData();
    const bool isOccluding = data._globalIllumination._activation && occlusion && occlusion->_usePlane;
    if (plane._activation)
        m_plane = ZelVisInfinitePlane::Create(plane, m_lights, ambient, isOccluding, m_planeBag,
                                              previous ? previous->m_plane : nullptr, flags);
    if (plane.IsGridOverload() && plane.GetGridOverload()->_activation)
        m_gridPlane =
            ZelVisInfinitePlane::Create(*plane.GetGridOverload(), m_lights, ambient, 0, m_planeBag, nullptr, flags);
}

void l_ZelVisInfiniteEnvironment::MakeFacticeLights(const Data& data, const ZelVisColorf& ambient)
{
    const ZelVisGIEnvExtendedData& illumination = data._globalIllumination;
    const ZelVisFacticeLightsGIEnvData* const factice = illumination.GetFacticeLightsData();
    if (!illumination._activation || !(illumination._coef > 0) || !factice) return;

    Light light;
    light._influencedByPlane = light._shadowActivation = 0;
    light._kSpec = 0;
    light._kDiff = 1;
    if (factice->_kAmbLight > 0 && m_lights.Count()) {
        ZelMathVectorf sum;
        for (int i = 0; i < m_lights.Count(); ++i) sum += m_lights[i]->_direction * m_lights[i]->_intensity;
        light._direction = ZelMathDirectionf(-sum);
        light._color = ambient * factice->_kAmbLight;
        AddLight({light, Light::ZelVisBasicLight}, data._plane, 1);
    }
    if (factice->_kAmbEye > 0) {
        light._direction = ZelMathDirectionf(0, 0, -1);
        light._color = ambient * factice->_kAmbEye;
        AddLight({light, Light::ZelVisBasicLight}, data._plane, 0);
    }
    m_ambient = ambient * factice->_kAmb;
}

void l_ZelVisInfiniteEnvironment::AddBackground(ZelVisInfiniteBackground* background, unsigned int priority)
{
    auto made = ZelRef<ZelVisInfiniteBackground>::Take(background);
    if (!background) return;
    background->SetPriority(priority);
    int at = m_backgrounds.Count();
    while (at > 0 && m_backgrounds[at - 1]->_priority > priority) --at;
    m_backgrounds.Insert(at, background);
    made.Detach();
}

void l_ZelVisInfiniteEnvironment::MakeBackgrounds(const Data& data)
{
    for (const ZelVisBackgroundEnvExtendedData& background : data._backgrounds) {
        const auto add = [&](ZelVisInfiniteBackground* made) { AddBackground(made, background.GetPriority()); };
        switch (background.GetType()) {
        case Background::ZelVisBasicBackground: add(ZelVisInfiniteBgBasic::Create(background)); break;
        case Background::ZelVisSkyBackground: add(ZelVisInfiniteBgWithShaderForSky::Create(background)); break;
        case Background::ZelVisCubeMapBackground:
        case Background::ZelVisTexturedBackground: add(ZelVisInfiniteBgWithTextures::Create(background)); break;
        case Background::ZelVisShaderBackground: add(ZelVisInfiniteBgWithCustomShader::Create(background)); break;
        case Background::ZelVisTextured2DBackground: add(ZelVisInfiniteBg2DTexture::Create(background)); break;
        }
    }
    for (const ZelVisLightEnvExtendedData& light : data._lights)
        AddBackground(ZelVisInfiniteBgWithShaderForSun::Create(light, data._plane), 1);

    ZelVisColorf color = GetBackgroundColor(data);
    if (m_plane && data._plane._backgroundGeneration) {
        AddBackground(ZelVisInfiniteBgForPlane::Create(*m_plane, data._plane), 3);
        Blend(color, m_plane->_horizonColor);
    }
    if (data._overloadBackground) m_background = color;
}

// --- The support ---

// Environments that hold viewpoints at present
std::vector<l_ZelVisInfiniteEnvironment*>& l_ZelVisInfiniteEnvironment::GetAttached()
{
    static auto* const attached = new std::vector<l_ZelVisInfiniteEnvironment*>;
    return *attached;
}

l_ZelVisInfiniteEnvironment::View::View(const Zel3DViewpoint& viewpoint)
    : projection(viewpoint.GetProjectionType()),
      gravity(Gravity{viewpoint.GetGravityMode(), viewpoint.GetGravityDirection()})
{
}

void l_ZelVisInfiniteEnvironment::View::Impose(Zel3DViewpoint& viewpoint) const
{
    const bool isSeen = Changes(viewpoint);
    if (isSeen) { // who listens hears of all at once
        viewpoint.BeginModification();
        const int mode = viewpoint.GetClippingMode(); // stays, with its distances
        float nearDistance, farDistance;
        viewpoint.GetClippingValue(&nearDistance, &farDistance);
        viewpoint.SetProjectionType(*projection);
        viewpoint.SetClippingMode(mode);
        viewpoint.SetClippingValue(nearDistance, farDistance);
    }
    if (gravity) {
        viewpoint.SetGravityMode(gravity->mode);
        viewpoint.SetGravityDirection(gravity->direction);
    }
    if (isSeen) viewpoint.EndModification(1);
}

bool l_ZelVisInfiniteEnvironment::View::Changes(const Zel3DViewpoint& viewpoint) const
{
    return projection && *projection != viewpoint.GetProjectionType();
}

l_ZelVisInfiniteEnvironment::View l_ZelVisInfiniteEnvironment::View::GetSameParts(const Zel3DViewpoint& viewpoint) const
{
    View view(viewpoint);
    if (!projection) view.projection.reset();
    if (!gravity) view.gravity.reset();
    return view;
}

std::vector<Zel3DViewpoint*> l_ZelVisInfiniteEnvironment::GetMainViewpoints(const ZelSupport& support)
{
    std::vector<Zel3DViewpoint*> found;
    const list<ZelViewpoint>& viewpoints = support.GetViewpoints();
    for (int i = 0; i < viewpoints.Count(); ++i) {
        auto* const viewpoint = viewpoints[i]->Is3D() ? static_cast<Zel3DViewpoint*>(viewpoints[i]) : nullptr;
        if (viewpoint && viewpoint->IsMainViewpoint()) found.push_back(viewpoint);
    }
    return found;
}

std::vector<ZelRef<Zel3DViewpoint>> l_ZelVisInfiniteEnvironment::HoldMainViewpoints(const ZelSupport& support)
{
    std::vector<ZelRef<Zel3DViewpoint>> held;
    for (Zel3DViewpoint* const viewpoint : GetMainViewpoints(support))
        held.push_back(ZelRef<Zel3DViewpoint>::Share(viewpoint));
    return held;
}

l_ZelVisInfiniteEnvironment::Held* l_ZelVisInfiniteEnvironment::Find(const Zel3DViewpoint* viewpoint)
{
    const auto found = std::ranges::find(m_held, viewpoint, &Held::viewpoint);
    return found == m_held.end() ? nullptr : &*found;
}

void l_ZelVisInfiniteEnvironment::Attach(ZelSupport& support, const std::vector<const ZelViewpoint*>& borrowed,
                                         l_ZelVisInfiniteEnvironment* previous)
{
    if (m_plane) m_plane->Attach(support);
    support.ImposeLook(m_background, m_ambient, m_overloadLights);
    GetAttached().push_back(this);
    const auto isWanted = [&](const auto& viewpoint) { // still, by whoever has heard of its change
        return std::ranges::find(GetAttached(), this) != GetAttached().end() &&
               support.GetViewpoints().Locate(viewpoint.Get()) >= 0;
    };
    for (const auto& viewpoint : HoldMainViewpoints(support)) {
        if (std::ranges::find(borrowed, viewpoint.Get()) != borrowed.end()) continue;
        // A change of colours, say, leaves the user's view alone.
        const Held* const before = previous && previous->m_view == m_view ? previous->Find(viewpoint.Get()) : nullptr;
        const View& view = before ? before->left : m_view;
        if (view.Changes(*viewpoint)) viewpoint->Arrive();
        if (!isWanted(viewpoint)) continue;
        m_held.push_back({viewpoint.Get(), m_view.GetSameParts(*viewpoint), {}});
        view.Impose(*viewpoint);
        if (!isWanted(viewpoint)) continue;
        viewpoint->SetAddToDialogFlag(1);
        viewpoint->AddRep(&m_planeBag);
        viewpoint->SetAddToDialogFlag(0);
    }
}

void l_ZelVisInfiniteEnvironment::Detach(ZelSupport& support)
{
    const struct Leaving { // also when memory is short
        l_ZelVisInfiniteEnvironment* environment;
        ~Leaving() { std::erase(GetAttached(), environment); }
    } leaving{this};
    support.ImposeLook({}, {}, false);
    for (const auto& viewpoint : HoldMainViewpoints(support)) LetGo(*viewpoint);
}

void l_ZelVisInfiniteEnvironment::Detach(Zel3DViewpoint& viewpoint)
{
    const auto alive = ZelRef<l_ZelVisInfiniteEnvironment>::Share(this);
    LetGo(viewpoint);
    std::erase_if(m_held, [&](const Held& held) { return held.viewpoint == &viewpoint; });
}

// Each one imposes its view on what lies below it. Where that isn't what is seen, the user has asked for it since.
void l_ZelVisInfiniteEnvironment::FreeWhatWasAsked(const Zel3DViewpoint& viewpoint)
{
    View seen(viewpoint);
    const auto& all = GetAttached();
    for (auto each = all.rbegin(); each != all.rend(); ++each) {
        Held* const held = (*each)->Find(&viewpoint);
        const auto lift = [&](auto part) {
            if (!held || !(held->own.*part)) return;
            if (seen.*part != (*each)->m_view.*part) (held->own.*part).reset();
            seen.*part = held->own.*part; // none: those below have lost it, too
        };
        lift(&View::projection);
        lift(&View::gravity);
    }
}

void l_ZelVisInfiniteEnvironment::LetGo(Zel3DViewpoint& viewpoint)
{
    Held* const found = Find(&viewpoint);
    if (!found || found->isDetached) return;
    Held& held = *found;
    FreeWhatWasAsked(viewpoint);
    held.left = m_view.GetSameParts(viewpoint);
    const auto& all = GetAttached();
    const auto give = [&](auto part) { // to another window that holds the viewpoint by now, over this one
        for (auto each = std::ranges::find(all, this); each != all.end(); ++each) {
            Held* const later = *each == this ? nullptr : (*each)->Find(&viewpoint);
            if (!later || !(later->own.*part)) continue;
            if (held.own.*part) later->own.*part = std::exchange(held.own.*part, {});
            held.left.*part = m_view.*part; // what is seen is the other one's
            return;
        }
    };
    give(&View::projection);
    give(&View::gravity);
    if (held.own.Changes(viewpoint)) viewpoint.Arrive();
    // Who hears of it asks what is still held, and may let go of it, too.
    Held* const still = Find(&viewpoint);
    if (still && !std::exchange(still->isDetached, true)) std::exchange(still->own, {}).Impose(viewpoint);
    viewpoint.SetAddToDialogFlag(1);
    viewpoint.RemoveRep(&m_planeBag);
    viewpoint.SetAddToDialogFlag(0);
}

void l_ZelVisInfiniteEnvironment::GiveOwnView(const Zel3DViewpoint& viewpoint, Zel3DViewpoint& copy)
{
    FreeWhatWasAsked(viewpoint);
    View own;
    for (l_ZelVisInfiniteEnvironment* const each : GetAttached()) {
        const Held* const held = each->Find(&viewpoint);
        if (held && !own.projection) own.projection = held->own.projection;
        if (held && !own.gravity) own.gravity = held->own.gravity;
    }
    own.Impose(copy);
}

void l_ZelVisInfiniteEnvironment::ShowOwnView(const Zel3DViewpoint& view, Zel3DViewpoint& viewpoint)
{
    FreeWhatWasAsked(viewpoint);
    viewpoint = view;
    View seen(viewpoint);
    for (l_ZelVisInfiniteEnvironment* const each : GetAttached()) {
        Held* const held = each->Find(&viewpoint);
        const auto cover = [&](auto part) {
            if (held && held->own.*part) held->own.*part = std::exchange(seen.*part, each->m_view.*part);
        };
        cover(&View::projection);
        cover(&View::gravity);
    }
    seen.Impose(viewpoint);
}

void l_ZelVisInfiniteEnvironment::ShowBorrowed(const Zel3DViewpoint& viewpoint, Zel3DViewpoint& copy,
                                               l_ZelVisInfiniteEnvironment* environment)
{
    const auto& all = GetAttached();
    const auto last = std::find_if(all.rbegin(), all.rend(), [&](auto* each) { return each->Find(&viewpoint); });
    const View wanted = environment ? environment->m_view : View(),
               shown = last != all.rend() ? (*last)->m_view : View();
    if (wanted != shown) { // else it stays as the other support shows it
        GiveOwnView(viewpoint, copy);
        wanted.Impose(copy);
    }
    if (!environment) return;
    copy.SetAddToDialogFlag(1);
    copy.AddRep(&environment->m_planeBag);
    copy.SetAddToDialogFlag(0);
}

// --- Frames ---

void l_ZelVisInfiniteEnvironment::InitFrameData(const ZelFrameData& frame, ZelVisInfiniteEnvUpdateData& data)
{
    if (m_plane) m_plane->InitFrameData(frame, data._plane);
    const list<Zel3DViewpoint>& viewpoints = frame.Get3DViewpointWithEffectList();
    if (m_occlusion && viewpoints.Count()) data._sceneSize = viewpoints[0]->GetBoundingSphere().radius;
}

void l_ZelVisInfiniteEnvironment::UpdateFrameData(const ZelFrameData& frame, ZelVisInfiniteEnvUpdateData& data)
{
    const list<Zel3DViewpoint>& viewpoints = frame.Get3DViewpointWithEffectList();
    for (int i = 0; i < viewpoints.Count(); ++i) viewpoints[i]->AddRep(&m_lightBag); // of this frame alone
    if (m_plane) m_plane->ComputePosition(data._plane);
}

void l_ZelVisInfiniteEnvironment::UpdateFromFrameData(const ZelVisInfiniteEnvUpdateData& data)
{
    if (m_plane) m_plane->UpdatePosition(data._plane);
    if (!m_occlusion) return;
    const float aboveGround = m_plane ? m_plane->_sceneRadius : 0; // the view's bounds may include the ground
    m_occlusion->SetSceneSize(aboveGround > 0 ? aboveGround : data._sceneSize);
}

void l_ZelVisInfiniteEnvironment::InvalidPosition()
{
    if (m_plane) m_plane->Invalid(1, 1);
}

void l_ZelVisInfiniteEnvironment::InvalidShadows()
{
    if (m_plane) m_plane->Invalid(0, 1);
}

void l_ZelVisInfiniteEnvironment::LockAutoGroundUpdate(int lock)
{
    if (!m_plane) return;
    m_plane->LockAutoPositionUpdate(lock);
    m_plane->LockAutoShadowUpdate(lock);
}

void l_ZelVisInfiniteEnvironment::CleanAfterDraw()
{
    if (m_glowing) m_glowing->CleanAfterDraw();
    if (m_occlusion) m_occlusion->CleanAfterDraw();
}

int l_ZelVisInfiniteEnvironment::IsOverloadedLight(const Zel3DLightSourceGP& light) const
{
    return m_beingDrawn && m_overloadLights && light.GetApplicativeMode() == 1;
}
