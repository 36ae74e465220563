#include "kernel/effects/ZelDataShadowMapping.h"

#include "kernel/reps/Zel3DBagRep.h"

#include <tuple>

namespace {
auto GetPlace(const Zel3DLightSourceRep& rep)
{
    const Zel3DLightSourceGP::Light& l = rep.GetLightSourceGP()->GetLight();
    const ZelMathPointf& p = l.position;
    const ZelMathDirectionf& d = l.direction;
    return std::make_tuple(l.type, l.mode, p.x, p.y, p.z, d.x, d.y, d.z, l.cutOff, l.exponent);
}
}

ZelDataShadowMapping::ZelDataShadowMapping(Zel3DLightSourceRep* light) : m_light(light) {}

ZelDataShadowMapping::~ZelDataShadowMapping() = default;

void ZelDataShadowMapping::SetLightSource(Zel3DLightSourceRep* light)
{
    if (light) m_light = light;
}

Zel3DLightSourceRep* ZelDataShadowMapping::GetLightSource()
{
    ZelRep* const rep = m_light.GiveRep();
    return rep && rep->IsAKindOf(Zel3DLightSourceRep::MetaObject()) ? static_cast<Zel3DLightSourceRep*>(rep) : nullptr;
}

void ZelDataShadowMapping::RecordLightPosition()
{
    if (const Zel3DLightSourceRep* const light = GetLightSource()) m_recordedLight = *light;
}

int ZelDataShadowMapping::GetLightModificationFlag()
{
    const Zel3DLightSourceRep* const light = GetLightSource();
    return light && GetPlace(*light) != GetPlace(m_recordedLight);
}

ZelDataShadowMapping& ZelDataShadowMapping::GetForView(int view)
{
    Zel3DLightSourceRep* const light = GetLightSource();
    if (view <= 0 || !light || light->GetLightSourceGP()->GetLight().mode != ZelLightAtEye) return *this;
    while (int(m_otherViews.size()) < view)
        m_otherViews.push_back(ZelRef<ZelDataShadowMapping>::Take(new ZelDataShadowMapping(light)));
    ZelDataShadowMapping& other = *m_otherViews[size_t(view) - 1];
    other.m_near = m_near;
    other.m_fitting = m_fitting;
    return other;
}

void ZelDataShadowMapping::SetShadowTexture(ZelVisuTexture* texture)
{
    m_shadowTexture = ZelRef<ZelVisuTexture>::Share(texture);
    m_otherViews.clear();
}

void ZelDataShadowMapping::CreateShadowMappingDebugRep() { m_debugRep.reset(new Zel3DBagRep); }
