#pragma once

#include "kernel/primitives/Zel3DPolylineGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DRep.h"

#include <vector>

// A curve as polylines, from fine to coarse. The rep owns them; its maker gives the sags in ascending order, and sets
// the bounds: without them nothing is drawn.
class Zel3DCurveRep : public Zel3DRep {
    ZEL_CLASS(Zel3DCurveRep, Zel3DRep)
    Zel3DCurveRep() = default;
    Zel3DCurveRep(ZelModelIdentificator& id, void* controller) : Zel3DRep(id, controller) {}

    virtual void AddWireframeLOD(int level, Zel3DPolylineGP* gp, float sag); // replaces a level, or adds one at the end
    int GetNbWireframeLODs() const { return int(m_levels.size()); }
    void GetWireframeLOD(int level, Zel3DPolylineGP*& gp, float& sag) const; // null and 0 outside

    void DrawShading(ZelRender& render, int inside) override;

private:
    std::vector<ZelPrimitivePtr<Zel3DPolylineGP>> m_levels;
    std::vector<float> m_sags;
};
