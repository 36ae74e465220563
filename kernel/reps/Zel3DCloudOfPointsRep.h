#pragma once

#include "kernel/core/ZelSymbolType.h"
#include "kernel/reps/Zel3DRep.h"
#include "platform/framework/ZelRef.h"

class Zel3DMarkerGP;

// The same symbol at many points.
class Zel3DCloudOfPointsRep : public Zel3DRep {
    ZEL_CLASS(Zel3DCloudOfPointsRep, Zel3DRep)
    Zel3DCloudOfPointsRep();
    Zel3DCloudOfPointsRep(float* points, const int count, ZelSymbolType symbol); // copied
    Zel3DCloudOfPointsRep(float* points, const int count, ZelSymbolType symbol, ZelModelIdentificator& id,
                          void* controller);
    ~Zel3DCloudOfPointsRep() override;

    void SetSymbolType(ZelSymbolType symbol);
    void DrawShading(ZelRender& render, int inside) override;

private:
    void Build(const float* points, int count, ZelSymbolType symbol);

    ZelRef<Zel3DMarkerGP> m_markers;
};
