#pragma once

#include "kernel/reps/Zel3DRep.h"
#include "platform/framework/ZelRef.h"

class Zel3DLineGP;

// One straight segment.
class Zel3DLineRep : public Zel3DRep {
    ZEL_CLASS(Zel3DLineRep, Zel3DRep)
    Zel3DLineRep();
    Zel3DLineRep(ZelModelIdentificator& id, void* controller);
    explicit Zel3DLineRep(const float* ends); // six floats
    Zel3DLineRep(const ZelMathPointf& first, const ZelMathPointf& second);
    Zel3DLineRep(const ZelMathPointf& first, const ZelMathPointf& second, ZelModelIdentificator& id, void* controller);
    ~Zel3DLineRep() override;

    void BuildLine(const ZelMathPointf& first, const ZelMathPointf& second);
    void Modify(const float* ends);
    void Modify(const ZelMathPointf& first, const ZelMathPointf& second) { BuildLine(first, second); }
    void Get(float* ends) const; // zeros without a line
    void Get(ZelMathPointf& first, ZelMathPointf& second) const;
    ZelGraphicPrimitive* GetGeomElement(int index) override;
    void DrawShading(ZelRender& render, int inside) override;

private:
    ZelRef<Zel3DLineGP> m_line;
};
