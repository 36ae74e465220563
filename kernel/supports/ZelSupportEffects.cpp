// Materials and shadows of a support.
#include "kernel/effects/Zel3DMirroring.h"
#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

// --- Materials ---

namespace {
// Swaps a counted reference in one of the material slots; a null material just empties the slot.
void Hold(ZelGraphicMaterial*& held, ZelGraphicMaterial* material)
{
    // Setting the held material again leaves its count alone, so repeated calls do not pile up
    // references.
    if (held == material) return;
    // The new material gains its reference before the old one is let go, in case the old one was
    // what kept it alive.
    if (material) material->AddReference();
    if (held) {
        held->SubReference();
        held->Destroy();
    }
    held = material;
}
}

void ZelSupport::SetGraphicMaterial(ZelGraphicMaterial* material) { Hold(m_material, material); }

void ZelSupport::ResetGraphicMaterial() { Hold(m_material, nullptr); }

void ZelSupport::SetDefaultFxMaterial(ZelGraphicMaterial* material) { Hold(m_defaultFxMaterial, material); }

void ZelSupport::SetDynamicRenderingQuality(const ZelVisDynamicRenderingQualityData& quality)
{
    m_letter->SetDynamicRenderingQuality(quality);
}

// --- In the GL context ---

void ZelSupport::EnableStencil()
{
    // Without a context or state machine the call is silently dropped; unlike GrabZToTexture, it
    // does not call SetContext itself.
    ZelVisuContext* const context = GetVisuContext();
    if (context && context->GetVisuStateMachine()) context->GetVisuStateMachine()->SetStencilTest(1);
}

void ZelSupport::DisableStencil()
{
    ZelVisuContext* const context = GetVisuContext();
    if (context && context->GetVisuStateMachine()) context->GetVisuStateMachine()->SetStencilTest(0);
}

void ZelSupport::GrabZToTexture(int x, int y, int width, int height, ZelVisuTexture* texture)
{
    // A null texture is refused before SetContext, so each successful SetContext is matched by the
    // UnsetContext below.
    if (!texture || !SetContext()) return;
    texture->Bind(GetVisuContext());
    texture->CopyDepthFromFrameBuffer(x, y, width, height);
    texture->UnBind(GetVisuContext());
    UnsetContext();
}

// --- Shadows ---

int ZelSupport::IsShadowMappingPossible() { return IsShadowMappingPossible(ZelVisShadowVersion{3}); }

int ZelSupport::IsShadowMappingPossible(ZelVisShadowVersion version) { return GetShadowMappingAbilityFlag(version); }

// Mode 0 means off and modes 1 to 4 stand for versions 0 to 3, so mode 2 turns shadows on with
// version 1. Other values fall back to version 3.
void ZelSupport::SetShadowMode(const ZelVisShadowMode mode)
{
    SetShadowOnFlag(mode != 0);
    SetShadowVersion(ZelVisShadowVersion(mode >= 1 && mode <= 4 ? mode - 1 : 3));
}

// Reverses the mapping of SetShadowMode: version 1 reads as mode 2 while shadows are on, and as 0
// while they are off.
ZelVisShadowMode ZelSupport::GetShadowMode() const
{
    return ZelVisShadowMode(m_shadowOn && m_shadowVersion >= 0 && m_shadowVersion <= 3 ? m_shadowVersion + 1 : 0);
}

void ZelSupport::SetShadowVersion(const ZelVisShadowVersion version)
{
    if (version == m_shadowVersion || !IsShadowMappingPossible(version)) return;
    const unsigned char on = m_shadowOn;
    // What was built for the old version is torn down before the number changes, then built anew
    // below. With shadows off, both calls return at once and only the version is stored.
    SetShadowOnFlag(0);
    m_shadowVersion = version;
    SetShadowOnFlag(on);
}

void ZelSupport::SetShadowOnFlag(unsigned char on)
{
    if (on == m_shadowOn || !IsShadowMappingPossible(m_shadowVersion)) return;
    SetUpdatePassAlgoFlag(1);
    m_shadowOn = on;

    if (!on) {
        // Only the textures go; the entries stay listed, so turning shadows on again finds the
        // same lights.
        for (int i = 0; i < m_shadowData.Count(); ++i) m_shadowData[i]->SetShadowTexture(nullptr);
        if (m_shadowingRep) {
            m_shadowingRep->Empty(); // the scene itself stays
            m_shadowingRep->Destroy();
            m_shadowingRep = nullptr;
        }
        SetDefaultFxMaterial(nullptr);
    } else if (Zel3DViewpoint* viewpoint = m_shadowingRep ? nullptr : GetMain3DViewpoint()) {
        // The bag wraps the main viewpoint's own bag as a child rather than a copy. Without a
        // viewpoint the flag is still on, but no bag exists.
        m_shadowingRep = new Zel3DBagRepWithBox;
        if (m_shadowingRep) m_shadowingRep->AddChild(*viewpoint->GetMainBag());
    }
}

// --- Mirrors ---

void ZelSupport::ActivateMirroring(int on)
{
    if (on == m_mirroringOn) return;
    m_mirroringOn = on;
    UpdateMirroring();
}

// Brings the mirroring object in line with the flag: it is created or destroyed only when the two
// disagree, so extra calls cost nothing.
void ZelSupport::UpdateMirroring()
{
    if ((m_mirroringOn != 0) == (m_mirroring != nullptr)) return;
    if (m_mirroring) {
        // The member is cleared first, so anything that Destroy reaches already sees no mirroring.
        std::exchange(m_mirroring, nullptr)->Destroy();
    } else {
        m_mirroring = Zel3DMirroring::Create(GetMain3DViewpoint());
        // The flag stays on after a failed creation, so a later UpdateMirroring tries again.
        if (!m_mirroring) return;
    }
    SetUpdatePassAlgoFlag(1);
}

// --- Lights that cast shadows ---

void ZelSupport::AddShadowingLight(Zel3DLightSourceRep* light)
{
    if (!light) return;
    for (int i = 0; i < m_shadowData.Count(); ++i)
        if (m_shadowData[i]->GetLightSource() == light) return;
    if (m_shadowOn) SetUpdatePassAlgoFlag(1); // each has a pass
    // The list owns the reference that comes with new; whoever takes an entry out must release it.
    m_shadowData.Append(new ZelDataShadowMapping(light));
}

void ZelSupport::RemoveShadowingLight(Zel3DLightSourceRep* light)
{
    // Walking backwards keeps the indexes still to be visited valid after a removal.
    for (int i = m_shadowData.Count() - 1; i >= 0; --i) {
        if (m_shadowData[i]->GetLightSource() != light) continue;
        m_shadowData.RemoveAt(i)->Release();
        if (m_shadowOn) SetUpdatePassAlgoFlag(1);
    }
}

void ZelSupport::SetShadowingLight(Zel3DLightSourceRep* light)
{
    if (!light) return;
    for (int i = 0; i < m_shadowData.Count(); ++i)
        if (m_shadowData[i]->GetLightSource() == light) return;
    while (const int count = m_shadowData.Count()) m_shadowData.RemoveAt(count - 1)->Release();
    // The list is empty by now, so this light becomes the only entry; with shadows on, this call
    // also requests the pass update for the entries removed.
    AddShadowingLight(light);
}

Zel3DLightSourceRep* ZelSupport::GetShadowingLight(int index)
{
    ZelDataShadowMapping* const data = GetShadowMappingData(index);
    return data ? data->GetLightSource() : nullptr;
}

ZelDataShadowMapping* ZelSupport::GetShadowMappingData(int index)
{
    return index >= 0 && index < m_shadowData.Count() ? m_shadowData[index] : nullptr;
}

// Puts data in the place of the entry with the same light. If B in A, B, C shares its light, the
// list becomes A, data, C. With no such entry, data is not added.
void ZelSupport::UpdateLightShadowData(ZelDataShadowMapping* data)
{
    if (!data) return;
    for (int i = 0; i < m_shadowData.Count(); ++i) {
        if (m_shadowData[i] == data || m_shadowData[i]->GetLightSource() != data->GetLightSource()) continue;
        m_shadowData.RemoveAt(i)->Release();
        if (m_shadowData.Locate(data) < 0) {
            // The list takes its own reference; the caller keeps theirs.
            data->AddRef();
            m_shadowData.Insert(i, data); // frames find it by its place
        } else {
            // Data is already listed, so the duplicate just goes; stepping back makes the loop
            // examine the entry that slid into this index.
            --i;
        }
    }
}

void ZelSupport::SetShadowPolygonOffset(int factor, int units)
{
    m_shadowOffsetFactor = factor;
    m_shadowOffsetUnits = units;
}

void ZelSupport::GetShadowPolygonOffset(int& factor, int& units) const
{
    factor = m_shadowOffsetFactor;
    units = m_shadowOffsetUnits;
}
