#include "kernel/supports/SupportEffects.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/effects/Zel3DMirroring.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentStack.h"
#include "kernel/filters/ZelVisContextFilter.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <bit>
#include <utility>

using namespace zel;

namespace {
// A rep above a scene lets it go before it ends itself.
template<class Rep> void End(ZelOwned<Rep>& rep)
{
    if (rep) rep->Empty();
    rep = nullptr;
}

bool LiesAbove(Zel3DBagRep* rep, const ZelRep* scene)
{
    return rep ? (*rep->GetChildren())[0] == scene : scene == nullptr;
}
}

SupportEffects::SupportEffects(ZelSupport& support) : m_support(support) {}

SupportEffects::~SupportEffects()
{
    End(m_casters);
    End(m_mirrors);
    ResetSprites();
    while (const int count = m_shadowData.Count()) m_shadowData.RemoveAt(count - 1)->Release();
}

void SupportEffects::TakeOver(const SupportEffects& source)
{
    m_shadows = source.m_shadows;
    m_selection = source.m_selection;
    m_spritesOn = source.m_spritesOn;
    m_spritesOutdated = m_spritesOn != 0; // it has kept none yet
    m_support.SetShadowOnFlag(source.m_shadowsOn);
    for (int i = 0; i < source.m_shadowData.Count(); ++i) {
        ZelDataShadowMapping& from = *source.m_shadowData[i];
        Zel3DLightSourceRep* const light = from.GetLightSource();
        if (!light) continue; // it has ended
        AddLight(light);
        ZelDataShadowMapping& data = *m_shadowData[m_shadowData.Count() - 1];
        data.SetNear(from.GetNear());
        data.SetShadowColor(from.GetShadowColor());
    }
    SwitchMirrors(source.m_mirrorsOn);
    if (source.m_highlight) SwitchHighlight(&source.m_highlight->GetData());
    const list<ZelViewpoint>& viewpoints = m_support.GetViewpoints();
    for (int i = 0; i < viewpoints.Count(); ++i) m_borrowed.push_back(viewpoints[i]);
    if (!source.m_environments) return;
    m_environments = std::make_unique<ZelVisInfiniteEnvironmentStack>(m_support, m_borrowed, *source.m_environments);
    UpdateEnvironment();
}

void SupportEffects::FollowMainViewpoint()
{
    Zel3DViewpoint* const viewpoint = m_support.GetMain3DViewpoint();
    Zel3DBagRep* const scene = viewpoint ? viewpoint->GetMainBag() : nullptr;
    if (!LiesAbove(m_casters.get(), m_shadowsOn ? scene : nullptr)) {
        End(m_casters);
        ForgetShadowMaps();
        if (m_shadowsOn && scene) m_casters.reset(new Zel3DBagRepWithBox), m_casters->AddChild(*scene);
    }
    using Stack = ZelVisInfiniteEnvironmentStack;
    const int effects = m_environments ? m_environments->IsActivated(Stack::ZelVisEffectMask) : 0;
    if (std::exchange(m_environmentEffects, effects) != effects) m_support.SetUpdatePassAlgoFlag(1);
    const bool isMirrored = m_mirrorsOn || (m_environments && m_environments->IsActivated(Stack::ZelVisMirroring));
    if (!LiesAbove(m_mirrors.get(), isMirrored ? scene : nullptr)) {
        const bool hadMirrors = m_mirrors != nullptr;
        End(m_mirrors);
        if (isMirrored) m_mirrors.reset(Zel3DMirroring::Create(viewpoint));
        if (hadMirrors != (m_mirrors != nullptr)) m_support.SetUpdatePassAlgoFlag(1); // they have a pass
    }
    if (m_mirrors) m_mirrors->SetFastUpdateMode(!m_mirrorsOn);
}

// What decides, beside the reps, which faces are seen: one number, which changes with any of it.
uint64_t SupportEffects::GetSelection(const Zel3DViewpoint& viewpoint) const
{
    uint64_t selection = 1;
    const auto add = [&](auto... values) {
        for (const double value : {double(values)...}) {
            selection = (selection ^ std::bit_cast<uint64_t>(value)) * 0x9E3779B97F4A7C15;
            selection ^= selection >> 32;
        }
    };
    const auto addPlane = [&](const auto& origin, const auto& normal) {
        add(origin.x, origin.y, origin.z, normal.x, normal.y, normal.z);
    };
    add(viewpoint.IsShowSpace(), m_support.ViewMode(ZelViewAnyFilter), m_support.GetAttributeResetMode(),
        m_support.GetLevelOfDetailWord(), m_support.GetSeeThruMode(), ZelGraphicMaterial::GetCoverChangeCount());
    if (const ZelGraphicMaterial* const material = m_support.GetGraphicMaterial()) add(int(material->GetCover()));
    if (const ZelVisContextFilter* const filter = m_support.GetViewModeContextualFilter()) add(filter->GetChange());
    add(m_support.Get2DMode());
    if (const ZelMathPlane* const plane = m_support.Get2DModePlane()) addPlane(plane->GetOrigin(), plane->GetNormal());
    const ZelMathPlane* const seenThrough = m_support.GetSeeThruMode() ? m_support.GetSeeThruPlane() : nullptr;
    if (seenThrough) addPlane(seenThrough->GetOrigin(), seenThrough->GetNormal());
    for (int i = 0; i < m_support.GetBoxPlaneCount(); ++i)
        addPlane(m_support.GetBoxPoints()[i], m_support.GetBoxNormals()[i]);
    return selection;
}

void SupportEffects::FollowSelection()
{
    Zel3DViewpoint* const viewpoint = m_support.GetMain3DViewpoint();
    if (!viewpoint) return;
    const uint64_t selection = GetSelection(*viewpoint);
    const uint64_t before = std::exchange(m_selection, selection);
    if (before != selection && before != 0) viewpoint->GetMainBag()->SetInvalid(); // whoever lies above it hears
}

// --- Environments ---

ZelVisInfiniteEnvironmentStack& SupportEffects::UseEnvironments()
{
    if (!m_environments) m_environments = std::make_unique<ZelVisInfiniteEnvironmentStack>(m_support, m_borrowed);
    return *m_environments;
}

void SupportEffects::UpdateEnvironment()
{
    if (!m_environments) return;
    const auto alive = ZelRef<ZelSupport>::Share(&m_support);
    // Another frame: who has heard that the view changes may have drawn what was there before.
    if (m_environments->Generate(1)) m_environments->Draw();
    FollowMainViewpoint();
}

// --- Shadows ---

void SupportEffects::SwitchShadows(unsigned char on)
{
    m_shadowsOn = on;
    FollowMainViewpoint();
}

void SupportEffects::ForgetShadowMaps()
{
    for (int i = 0; i < m_shadowData.Count(); ++i) {
        m_shadowData[i]->SetShadowTexture(nullptr);
        m_shadowData[i]->SetNothingInLightFlag(0);
    }
}

bool SupportEffects::HasLight(const Zel3DLightSourceRep* light) const
{
    for (int i = 0; i < m_shadowData.Count(); ++i)
        if (m_shadowData[i]->GetLightSource() == light) return true;
    return false;
}

void SupportEffects::AddLight(Zel3DLightSourceRep* light)
{
    if (!light || HasLight(light)) return;
    if (m_shadowsOn) m_support.SetUpdatePassAlgoFlag(1); // each has a pass
    m_shadowData.Append(new ZelDataShadowMapping(light));
}

void SupportEffects::RemoveLight(Zel3DLightSourceRep* light)
{
    for (int i = m_shadowData.Count() - 1; i >= 0; --i) {
        if (m_shadowData[i]->GetLightSource() != light) continue;
        m_shadowData.RemoveAt(i)->Release();
        if (m_shadowsOn) m_support.SetUpdatePassAlgoFlag(1);
    }
}

void SupportEffects::SetOnlyLight(Zel3DLightSourceRep* light)
{
    if (!light || HasLight(light)) return;
    while (const int count = m_shadowData.Count()) m_shadowData.RemoveAt(count - 1)->Release();
    AddLight(light);
}

ZelDataShadowMapping* SupportEffects::GetShadowData(int index) const
{
    return index >= 0 && index < m_shadowData.Count() ? m_shadowData[index] : nullptr;
}

void SupportEffects::ReplaceShadowData(ZelDataShadowMapping* data)
{
    if (!data) return;
    for (int i = 0; i < m_shadowData.Count(); ++i) {
        if (m_shadowData[i] == data || m_shadowData[i]->GetLightSource() != data->GetLightSource()) continue;
        m_shadowData.RemoveAt(i)->Release();
        if (m_shadowData.Locate(data) < 0) {
            data->AddRef();
            m_shadowData.Insert(i, data); // frames find it by its place
        } else {
            --i;
        }
    }
}

// --- Mirrors ---

void SupportEffects::SwitchMirrors(bool on)
{
    m_mirrorsOn = on;
    FollowMainViewpoint();
}

// --- Outlines of highlighted reps ---

void SupportEffects::SwitchHighlight(const ZelVisAdvancedHighlightData* data)
{
    if (data && m_highlight)
        m_highlight->SetData(*data);
    else
        m_highlight = ZelRef<ZelVisAdvancedHighlight>::Take(data ? ZelVisAdvancedHighlight::Create(*data) : nullptr);
    m_support.SetUpdatePassAlgoFlag(1); // a tree may have a pass for them
}

// --- Sprites ---

bool SupportEffects::ActivateSprites(int on)
{
    if (on == m_spritesOn) return false;
    m_spritesOn = on;
    SetSpritesOutdated(1);
    return true;
}

void SupportEffects::SetSpritesOutdated(short on)
{
    m_spritesOutdated = on;
    if (on) ForgetShadowMaps();
}

void SupportEffects::ResetSprites()
{
    for (int i = 0; i < m_sprites.Count(); ++i) m_sprites[i]->Release();
    m_sprites.Empty();
}
