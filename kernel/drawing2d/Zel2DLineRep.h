#pragma once

#include "kernel/core/TessFlag.h"
#include "kernel/drawing2d/Zel2DPrimitiveRep.h"

class Zel2DLineGP;

class Zel2DLineRep : public Zel2DPrimitiveRep {
    ZEL_CLASS(Zel2DLineRep, Zel2DRep)
    Zel2DLineRep() = default;
    explicit Zel2DLineRep(const float* twoPoints);
    Zel2DLineRep(const ZelMathPoint2Df& p1, const ZelMathPoint2Df& p2);
    // copy and mode as for Zel2DLineGP.
    Zel2DLineRep(const float* points, const int count, const int copy, const int mode, const TessFlag status);

    void BuildLine(const ZelMathPoint2Df& p1, const ZelMathPoint2Df& p2);
    void Modify(const float* twoPoints);
    void Modify(const ZelMathPoint2Df& p1, const ZelMathPoint2Df& p2) { BuildLine(p1, p2); }
    virtual void ReverseLineRoute();
    Zel2DLineGP* GetLine() const; // null before anything was built

    void DrawShading(ZelRender& render, int inside) override;

protected:
    void SetLine(Zel2DLineGP* line, TessFlag status);
};

// A line that knows the directions at its ends: x and y of the first, then of the last.
class Zel2DLineGeometryRep : public Zel2DLineRep {
    ZEL_CLASS(Zel2DLineGeometryRep, Zel2DLineRep)
    Zel2DLineGeometryRep() = default;
    Zel2DLineGeometryRep(const float* points, const int count, const float* tangents, const int copy, const int mode,
                         const TessFlag status);
};
