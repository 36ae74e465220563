#pragma once

#include "kernel/core/ZelSymbolType.h"
#include "kernel/reps/Zel3DPrimitiveRep.h"

// Many points, drawn with the same marker.
class Zel3DCloudOfPointsRep : public Zel3DPrimitiveRep {
    ZEL_CLASS(Zel3DCloudOfPointsRep, Zel3DRep)
    Zel3DCloudOfPointsRep() = default; // draws nothing
    Zel3DCloudOfPointsRep(const float* points, const int count, ZelSymbolType symbol) { Build(points, count, symbol); }
    Zel3DCloudOfPointsRep(const float* points, const int count, ZelSymbolType symbol, ZelModelIdentificator& id,
                          void* controller)
        : Zel3DPrimitiveRep(id, controller)
    {
        Build(points, count, symbol);
    }
    void SetSymbolType(ZelSymbolType symbol);
    void DrawShading(ZelRender& render, int inside) override;

private:
    void Build(const float* points, int count, ZelSymbolType symbol);
};
