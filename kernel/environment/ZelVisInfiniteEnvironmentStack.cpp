#include "kernel/environment/ZelVisInfiniteEnvironmentStack.h"

#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <memory>

using Environment = ZelRef<ZelVisInfiniteEnvironment>;

namespace {
// Shows nothing: the support keeps its own colour, lights and material.
Environment MakeNeutral()
{
    auto environment = Environment::Take(ZelVisInfiniteEnvironment::Create());
    ZelVisPlaneEnvData plane;
    plane._activation = 0;
    plane._colorMode = ZelVisPlaneEnvData::ZelVisColorAutomatic;
    environment->SetPlane(plane);
    environment->ActivateGlobalIllumination(0);
    environment->SetOverloadBg(0);
    environment->SetOverloadLights(0);
    return environment;
}

// A grid below the scene, in colours that suit the background.
Environment MakeGrid()
{
    Environment environment = MakeNeutral();
    ZelVisPlaneEnvData plane;
    plane._fadingStrength = 1;
    plane._backgroundGeneration = 0;
    plane._gridNum = 30;
    plane._subGridNum = 3;
    plane._positionMode = ZelVisPlaneEnvData::ZelVisPositionAutomatic;
    plane._colorMode = ZelVisPlaneEnvData::ZelVisColorAutomatic;
    environment->SetPlane(plane);

    ZelVisLightEnvData shadows; // lights nothing
    shadows._geometryActivation = 0;
    environment->AddLight(shadows);
    return environment;
}

template<class T> auto Find(std::vector<ZelRef<T>>& items, const T* wanted)
{
    return std::find_if(items.begin(), items.end(), [&](const ZelRef<T>& item) { return item.Get() == wanted; });
}
}

ZelVisInfiniteEnvironmentStack::ZelVisInfiniteEnvironmentStack(ZelSupport& support, Viewpoints borrowed,
                                                               ZelVisInfiniteEnvironmentStack& source)
    : ZelVisInfiniteEnvironmentStack(support, std::move(borrowed))
{
    TakeOver(source);
    for (const auto& overload : source.m_overloads) PushOverload(overload.Get());
    Generate(1);
}

ZelVisInfiniteEnvironmentStack::~ZelVisInfiniteEnvironmentStack()
{
    if (m_top) m_top->Detach(this);
    for (const auto& overload : m_overloads) overload->Detach(this);
    if (m_letter) m_letter->Detach(m_support);
}

void ZelVisInfiniteEnvironmentStack::TakeOver(const ZelVisInfiniteEnvironmentStack& source)
{
    while (!m_overloads.empty()) PopOverload(nullptr);
    m_groundLocks = source.m_groundLocks;
    m_showsGrid = source.m_showsGrid;
    m_grid = source.m_grid ? Environment::Take(source.m_grid->Clone()) : Environment();
    m_root = source.m_root;
    m_pushed = source.m_pushed;
    ChooseTop();
}

// --- Environments ---

void ZelVisInfiniteEnvironmentStack::ChooseTop()
{
    if (m_top) m_top->Detach(this);
    m_top = !m_pushed.empty() ? m_pushed.back() : m_root ? m_root : m_showsGrid ? m_grid : Environment();
    if (m_top) m_top->Attach(this);
    SetModify();
}

void ZelVisInfiniteEnvironmentStack::SetRoot(ZelVisInfiniteEnvironment* environment)
{
    m_root = Environment::Share(environment);
    ChooseTop();
}

void ZelVisInfiniteEnvironmentStack::SetRoot(const ZelString& name)
{
    m_root = Environment::Take(ZelVisInfiniteEnvironment::Create(name));
    ChooseTop();
}

void ZelVisInfiniteEnvironmentStack::Push(ZelVisInfiniteEnvironment* environment)
{
    if (environment && Find(m_pushed, environment) != m_pushed.end()) return;
    m_pushed.push_back(environment ? Environment::Share(environment) : MakeNeutral());
    ChooseTop();
}

void ZelVisInfiniteEnvironmentStack::Push(const ZelString& name)
{
    Push(Environment::Take(ZelVisInfiniteEnvironment::Create(name)).Get());
}

void ZelVisInfiniteEnvironmentStack::Pop()
{
    if (m_pushed.empty()) return;
    m_pushed.pop_back();
    ChooseTop();
}

void ZelVisInfiniteEnvironmentStack::PushOverload(ZelVisInfiniteEnvironmentOverload* overload)
{
    if (!overload || Find(m_overloads, overload) != m_overloads.end()) return;
    m_overloads.push_back(ZelRef<ZelVisInfiniteEnvironmentOverload>::Share(overload));
    overload->Attach(this);
    SetModify();
}

void ZelVisInfiniteEnvironmentStack::PopOverload(ZelVisInfiniteEnvironmentOverload* overload)
{
    const auto found = overload ? Find(m_overloads, overload) : m_overloads.end() - !m_overloads.empty();
    if (found == m_overloads.end()) return;
    (*found)->Detach(this);
    m_overloads.erase(found);
    SetModify();
}

ZelVisInfiniteEnvironment& ZelVisInfiniteEnvironmentStack::GetGrid()
{
    if (!m_grid) m_grid = MakeGrid();
    return *m_grid;
}

void ZelVisInfiniteEnvironmentStack::ActivateDefaultGrid(int on, const ZelMathDirectionf& normal,
                                                         const ZelMathDirectionf& direction)
{
    m_showsGrid = on != 0;
    ZelVisPlaneEnvData plane;
    GetGrid().GetPlaneData(plane);
    plane._activation = m_showsGrid;
    plane._normal = normal;
    plane._direction = direction;
    GetGrid().SetPlane(plane);
    ChooseTop();
}

void ZelVisInfiniteEnvironmentStack::ModifyDefaultGrid(int automatic, const ZelMathPointf& origin, float radius)
{
    ZelVisPlaneEnvData plane;
    GetGrid().GetPlaneData(plane);
    plane._positionMode =
        automatic ? ZelVisPlaneEnvData::ZelVisPositionAutomatic : ZelVisPlaneEnvData::ZelVisPositionManual;
    plane._origin = origin;
    plane._radius = radius;
    GetGrid().SetPlane(plane); // tells this stack while it is on top
}

// --- What is in force ---

ZelString ZelVisInfiniteEnvironmentStack::GetRootName() const { return m_root ? m_root->GetName() : ZelString(); }

int ZelVisInfiniteEnvironmentStack::IsActivated(ZelVisInfEnvProperty property)
{
    Generate(0);
    if (property == ZelVisAnyEnv) return m_top || !m_overloads.empty();
    if (property == ZelVisPushedEnv) return int(m_pushed.size());

    const ZelVisInfiniteEnvironment* const environment = m_effective.Get();
    if (!environment) return property >= ZelVisDefaultBackground && property <= ZelVisDefaultGravity;
    ZelVisSSAOGIEnvData occlusion;
    switch (property) {
    case ZelVisDefaultBackground: return environment->IsDefaultBackgroundActivated();
    case ZelVisDefaultLights: return environment->IsDefaultLightsActivated();
    case ZelVisDefaultProjection: return !environment->IsDefaultProjectionActivated();
    case ZelVisDefaultGravity: return !environment->IsDefaultGravityActivated();
    case ZelVisMirroring: return environment->IsMirroringActivated();
    case ZelVisGlow: return environment->IsGlowingActivated();
    case ZelVisSSAO:
        return environment->IsGlobalIlluminationActivated() && environment->GetSSAOGIData(occlusion) == S_OK;
    case ZelVisEffectMask:
        return 1 + 2 * (IsActivated(ZelVisMirroring) != 0) + 4 * (IsActivated(ZelVisGlow) != 0) +
               8 * (IsActivated(ZelVisSSAO) != 0);
    default: return 0;
    }
}

ZelVisInfiniteEnvironment* ZelVisInfiniteEnvironmentStack::CloneCurrentEnvironment()
{
    Generate(0);
    return m_effective ? m_effective->Clone() : nullptr;
}

void ZelVisInfiniteEnvironmentStack::GetGlowData(ZelVisGlowingData& glow)
{
    Generate(0);
    if (m_effective) m_effective->GetGlow(glow);
}

int ZelVisInfiniteEnvironmentStack::IsUpdated() const
{
    return !m_letter || !m_letter->GetPlane() || m_letter->GetPlane()->IsUpdated();
}

// --- Frames ---

void ZelVisInfiniteEnvironmentStack::SetModify()
{
    m_modified = true;
    Draw();
}

void ZelVisInfiniteEnvironmentStack::Draw()
{
    if (m_support.IsAKindOf(ZelGraphicWindow::MetaObject()))
        ZelVisualizationScheduler::GetInstance()->DrawRequest(static_cast<ZelGraphicWindow*>(&m_support));
}

bool ZelVisInfiniteEnvironmentStack::Generate(int withLetter)
{
    if (m_modified) {
        m_effective = m_top;
        if (!m_overloads.empty()) {
            m_effective = m_top ? Environment::Take(m_top->CloneForFrames()) : MakeNeutral();
            for (const auto& overload : m_overloads) m_effective->ApplicateOverload(*overload);
        }
        m_modified = false;
        m_regenerated = true;
    }
    if (!withLetter || !m_regenerated) return false;
    GenerateLetter();
    return true;
}

void ZelVisInfiniteEnvironmentStack::GenerateLetter()
{
    // What the old letter uses stays until the new one has taken it.
    const auto unlock = [](ZelVisInfiniteEnvMaterialsManager* materials) {
        materials->Clean();
        materials->UnlockClean();
    };
    const std::unique_ptr<ZelVisInfiniteEnvMaterialsManager, decltype(unlock)> materials(
        ZelVisInfiniteEnvMaterialsManager::Get(), unlock);
    if (materials) materials->LockClean();

    ZelRef<l_ZelVisInfiniteEnvironment> fresh;
    unsigned int changed = 0;
    if (m_effective)
        fresh = ZelRef<l_ZelVisInfiniteEnvironment>::Take(m_effective->Generate(m_support, m_letter.Get(), changed));
    m_mirrorsChanged |= changed & 1;
    m_viewpoints = l_ZelVisInfiniteEnvironment::GetMainViewpoints(m_support);
    m_regenerated = false; // first: who hears that the user's view changes may draw it
    try {
        Replace(fresh);
    } catch (...) { // memory is short: the next frame tries again
        m_regenerated = true;
        throw;
    }
}

void ZelVisInfiniteEnvironmentStack::Replace(const ZelRef<l_ZelVisInfiniteEnvironment>& fresh)
{
    const ZelRef<l_ZelVisInfiniteEnvironment> old = m_letter;
    if (old) old->Detach(m_support);
    if (m_letter.Get() != old.Get()) return; // who has heard of the user's view has set other ones
    m_letter = fresh;
    if (!fresh) return;
    fresh->Attach(m_support, m_borrowed, old.Get());
    fresh->LockAutoGroundUpdate(m_groundLocks);
}

void ZelVisInfiniteEnvironmentStack::InitFrameData(ZelFrameData& frame, unsigned int& changed)
{
    m_regenerated |= m_letter && m_viewpoints != l_ZelVisInfiniteEnvironment::GetMainViewpoints(m_support);
    Generate(1);
    if (!m_letter) return;
    frame.SetInfiniteEnvironment(m_letter.Get());
    changed = std::exchange(m_mirrorsChanged, false);
}

void ZelVisInfiniteEnvironmentStack::ShowBorrowed(ZelFrameData& frame)
{
    const auto shown = l_ZelVisInfiniteEnvironment::GetMainViewpoints(m_support);
    const list<Zel3DViewpoint>& copies = frame.Get3DViewpointWithEffectList();
    for (int i = 0; i < std::min(copies.Count(), int(shown.size())); ++i)
        if (std::ranges::find(m_borrowed, shown[size_t(i)]) != m_borrowed.end())
            l_ZelVisInfiniteEnvironment::ShowBorrowed(*shown[size_t(i)], *copies[i], m_letter.Get());
}

void ZelVisInfiniteEnvironmentStack::LockAutoGroundUpdate(int lock)
{
    m_groundLocks = std::max(0, m_groundLocks + (lock ? 1 : -1));
    if (m_letter) m_letter->LockAutoGroundUpdate(m_groundLocks);
    if (m_groundLocks == 0) Draw();
}

void ZelVisInfiniteEnvironmentStack::Leave(Zel3DViewpoint& viewpoint)
{
    if (m_letter) m_letter->Detach(viewpoint);
}

void ZelVisInfiniteEnvironmentStack::InvalidPosition()
{
    if (m_letter) m_letter->InvalidPosition();
}

void ZelVisInfiniteEnvironmentStack::InvalidShadows()
{
    if (m_letter) m_letter->InvalidShadows();
}

void ZelVisInfiniteEnvironmentStack::InvalidClipping(int count, const float* points, const float* normals)
{
    const bool same =
        count == m_support.GetClippingPlaneCount() &&
        (count == 0 || (points && normals && std::equal(points, points + 3 * count, m_support.GetClippingPoints()) &&
                        std::equal(normals, normals + 3 * count, m_support.GetClippingNormals())));
    if (!same) InvalidShadows();
}

// --- The support's own look ---

int ZelVisInfiniteEnvironmentStack::SetBackgroundColor(float red, float green, float blue)
{
    return m_support.SetBackgroundColor(red, green, blue), 1;
}

int ZelVisInfiniteEnvironmentStack::SetGlobalAmbientLight(float red, float green, float blue)
{
    return m_support.SetGlobalAmbientLight(red, green, blue), 1;
}

int ZelVisInfiniteEnvironmentStack::SetAmbientActivation(unsigned int on)
{
    return m_support.SetAmbientActivation(on), 1;
}

int ZelVisInfiniteEnvironmentStack::SetSupportMaterial(ZelGraphicMaterial* material)
{
    return m_support.SetGraphicMaterial(material), 1;
}
