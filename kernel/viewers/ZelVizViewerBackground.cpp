// What lies behind the scene, and the light on it.
#include "kernel/core/ZelColorMap.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelNeonMap.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ViewerBackground.h"
#include "kernel/viewers/ZelVizViewer.h"

#include <algorithm>
#include <array>

namespace {
int (*s_getDialogLook)(int*);
}

int ZelSetDialogLookPtrFunc(int (*getLook)(int*))
{
    s_getDialogLook = getLook;
    return 0;
}

int ZelVizViewer::GetDialogLook(int* look) const
{
    if (s_getDialogLook) return s_getDialogLook(look);
    constexpr int usual = 2;
    if (look) *look = usual;
    return usual;
}

// --- Background ---

void ZelVizViewer::SetBackgroundColor(const float r, const float g, const float b, const int save)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    if (save) SetSaveBackgroundColor(r, g, b);
    const auto getColor = [this] {
        std::array<float, 3> color{};
        GetBackgroundColor(&color[0], &color[1], &color[2]);
        return color;
    };
    const std::array before = getColor();
    if (_window) _window->SetBackgroundColor(r, g, b);
    _background->Update();
    DispatchChange(VIEWER_BACKGROUND_CHANGED(), before != getColor()); // surroundings may have one of their own
}

void ZelVizViewer::GetBackgroundColor(float* r, float* g, float* b) const
{
    if (_window) _window->GetBackgroundColor(r, g, b);
}

void ZelVizViewer::SetSaveBackgroundColor(const float r, const float g, const float b)
{
    _savedBackgroundColor[0] = r;
    _savedBackgroundColor[1] = g;
    _savedBackgroundColor[2] = b;
}

void ZelVizViewer::GetSaveBackgroundColor(float* r, float* g, float* b) const
{
    *r = _savedBackgroundColor[0];
    *g = _savedBackgroundColor[1];
    *b = _savedBackgroundColor[2];
}

void ZelVizViewer::SetGraduatedBackground(const int on) { _background->Show(on); }
int ZelVizViewer::IsBackgroundGraduated() const { return _background->IsShown(); }
Zel2DBagRep* ZelVizViewer::GetbackgroundBag() const { return _background->GetBag(); }

ZelColorMap* ZelVizViewer::GetZelColormap() const
{
    static auto* const shared = new ZelColorMap;
    return _window && _window->GetColorMap() ? _window->GetColorMap() : shared;
}

// --- Environment ---

void ZelVizViewer::UpdateEnvironment()
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    _background->Update();
    Dispatch(VIEWER_BACKGROUND_CHANGED());
}

void ZelVizViewer::SetInfiniteEnvironment(const ZelString& name)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    const ZelString before = GetInfiniteEnvironmentRootName();
    if (_window) _window->SetInfiniteEnvironment(name);
    _background->Update();
    DispatchChange(VIEWER_BACKGROUND_CHANGED(), !(before == GetInfiniteEnvironmentRootName()));
}

void ZelVizViewer::SetInfiniteEnvironment(ZelVisInfiniteEnvironment* environment)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    const ZelString before = GetInfiniteEnvironmentRootName();
    if (_window) _window->SetInfiniteEnvironment(environment);
    _background->Update();
    DispatchChange(VIEWER_BACKGROUND_CHANGED(), !(before == GetInfiniteEnvironmentRootName()));
}

void ZelVizViewer::PushInfiniteEnvironment(const ZelString& name)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    if (_window) _window->PushInfiniteEnvironment(name);
    UpdateEnvironment();
}

void ZelVizViewer::PopInfiniteEnvironment()
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    if (_window) _window->PopInfiniteEnvironment();
    UpdateEnvironment();
}

void ZelVizViewer::PushOverloadInfiniteEnvironment(ZelVisInfiniteEnvironmentOverload* overload)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    if (_window) _window->PushOverloadInfiniteEnvironment(overload);
    UpdateEnvironment();
}

void ZelVizViewer::PopOverloadInfiniteEnvironment(ZelVisInfiniteEnvironmentOverload* overload)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    if (_window) _window->PopOverloadInfiniteEnvironment(overload);
    UpdateEnvironment();
}

ZelString ZelVizViewer::GetInfiniteEnvironmentRootName() const
{
    return _window ? _window->GetInfiniteEnvironmentRootName() : ZelString();
}

ZelVisInfiniteEnvironment* ZelVizViewer::GetCloneOfInfiniteEnvironment()
{
    return _window ? _window->GetCloneOfInfiniteEnvironment() : nullptr;
}

void ZelVizViewer::LockInfiniteEnvGroundUpdate(int lock)
{
    if (_window) _window->LockInfiniteEnvGroundUpdate(lock);
}

// --- Light ---

void ZelVizViewer::SetGlobalAmbientLight(const float r, const float g, const float b)
{
    if (_window) _window->SetGlobalAmbientLight(r, g, b);
}

void ZelVizViewer::GetGlobalAmbientLight(float* r, float* g, float* b) const
{
    if (!_window || !r || !g || !b) return;
    const float* light = _window->GetGlobalAmbientLight();
    const float share = _window->GetAmbientActivation() ? 1 : 0;
    *r = light[0] * share;
    *g = light[1] * share;
    *b = light[2] * share;
}

void ZelVizViewer::SetAmbientActivation(unsigned int on)
{
    if (_window) _window->SetAmbientActivation(on);
}

void ZelVizViewer::SetDefaultMaterialProperties(float diffuse, float specular, float shininess)
{
    if (_window) _window->SetDefaultCoefficients(diffuse, specular, shininess);
}

void ZelVizViewer::SetLightSourceTexture()
{
    auto* const lamps = new ZelNeonMap;
    if (_window) {
        for (const int coefficient : {1, 0})
            lamps->SetCoefficient(ZelCoefficientType(coefficient), _window->GetDefaultCoefficients()[0]);
        _window->SetGraphicMaterial(lamps);
    }
    SetLightSourceReps(new Zel3DLightSourceRep(ZelDirectionalLight, {}, {0, 0, 0}, lamps->GetDirection(), 180),
                       nullptr);
    lamps->Destroy(); // unless the window holds them
}
