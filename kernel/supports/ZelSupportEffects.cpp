// Materials and shadows of a support.
#include "kernel/effects/ZelVisuTexture.h"
#include "kernel/frames/ZelVisuContext.h"
#include "kernel/frames/ZelVisuStateMachine.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/supports/ZelDriverGateway.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

// --- Materials ---

namespace {
void Hold(ZelGraphicMaterial*& held, ZelGraphicMaterial* material)
{
    if (held == material) return;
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
    if (!texture || !SetContext()) return;
    texture->Bind(GetVisuContext());
    texture->CopyDepthFromFrameBuffer(x, y, width, height);
    texture->UnBind(GetVisuContext());
    UnsetContext();
}

// --- Shadows ---

int ZelSupport::IsShadowMappingPossible() { return IsShadowMappingPossible(ZelVisShadowVersion{3}); }

int ZelSupport::IsShadowMappingPossible(ZelVisShadowVersion version) { return GetShadowMappingAbilityFlag(version); }

void ZelSupport::SetShadowMode(const ZelVisShadowMode mode)
{
    SetShadowOnFlag(mode != 0);
    SetShadowVersion(ZelVisShadowVersion(mode >= 1 && mode <= 4 ? mode - 1 : 3));
}

ZelVisShadowMode ZelSupport::GetShadowMode() const
{
    return ZelVisShadowMode(m_shadowOn && m_shadowVersion >= 0 && m_shadowVersion <= 3 ? m_shadowVersion + 1 : 0);
}

void ZelSupport::SetShadowVersion(const ZelVisShadowVersion version)
{
    if (version == m_shadowVersion || !IsShadowMappingPossible(version)) return;
    const unsigned char on = m_shadowOn;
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
        if (m_shadowingRep) {
            m_shadowingRep->Empty(); // the scene itself stays
            m_shadowingRep->Destroy();
            m_shadowingRep = nullptr;
        }
        SetDefaultFxMaterial(nullptr);
    } else if (Zel3DViewpoint* viewpoint = m_shadowingRep ? nullptr : GetMain3DViewpoint()) {
        m_shadowingRep = new Zel3DBagRepWithBox;
        if (m_shadowingRep) m_shadowingRep->AddChild(*viewpoint->GetMainBag());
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
