#include "kernel/reps/Zel3DCurveRep.h"

#include "kernel/render/ZelRepRender.h"
#include "kernel/vertexbuffers/ZelVolatileGP.h"

using namespace zel;

void Zel3DCurveRep::AddWireframeLOD(int level, Zel3DPolylineGP* gp, float sag)
{
    if (!gp) return;
    if (level < 0 || level >= GetNbWireframeLODs()) {
        m_levels.reserve(m_levels.size() + 1); // both grow, or neither does
        m_sags.reserve(m_sags.size() + 1);
        m_levels.emplace_back(gp);
        m_sags.push_back(sag);
        return;
    }
    if (m_levels[size_t(level)].get() != gp) m_levels[size_t(level)].reset(gp);
    m_sags[size_t(level)] = sag;
}

void Zel3DCurveRep::GetWireframeLOD(int level, Zel3DPolylineGP*& gp, float& sag) const
{
    const bool exists = level >= 0 && level < GetNbWireframeLODs();
    gp = exists ? m_levels[size_t(level)].get() : nullptr;
    sag = exists ? m_sags[size_t(level)] : 0;
}

void Zel3DCurveRep::DrawShading(ZelRender& render, int)
{
    if (m_levels.empty() || !IsDrawableIn(render)) return;
    const int level = render.Get3DLODNumber(GetBoundingElement(), GetNbWireframeLODs(), m_sags.data());
    if (level < 0 || level >= GetNbWireframeLODs()) return;
    Zel3DPolylineGP& line = *m_levels[size_t(level)];
    if (ZelRepRender::GetBoxRender(&render) && !render.IsInside(GetBoundingElement()) && !line.DetailCulling(&render))
        return;
    const VolatileGPScope scope;
    line.Draw(render);
}
