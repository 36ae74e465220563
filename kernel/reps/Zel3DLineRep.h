#pragma once

#include "kernel/reps/Zel3DPrimitiveRep.h"

// A straight segment. From a million units on it counts as endless, as construction lines are: Reframe leaves it out.
// Lines on round parts run below some of their facets, and are still seen there. Seen aslant, lines show through sheets
// that are thinner than two pixels.
class Zel3DLineRep : public Zel3DPrimitiveRep {
    ZEL_CLASS(Zel3DLineRep, Zel3DRep)
    Zel3DLineRep() = default; // draws nothing
    Zel3DLineRep(ZelModelIdentificator& id, void* controller) : Zel3DPrimitiveRep(id, controller) {}
    explicit Zel3DLineRep(const float* coordinates) { Modify(coordinates); }
    Zel3DLineRep(const ZelMathPointf& from, const ZelMathPointf& to) { BuildLine(from, to); }
    Zel3DLineRep(const ZelMathPointf& from, const ZelMathPointf& to, ZelModelIdentificator& id, void* controller)
        : Zel3DPrimitiveRep(id, controller)
    {
        BuildLine(from, to);
    }

    // Both ends. As coordinates, three for each; zeros when there is no line.
    void BuildLine(const ZelMathPointf& from, const ZelMathPointf& to);
    void Modify(const ZelMathPointf& from, const ZelMathPointf& to) { BuildLine(from, to); }
    void Modify(const float* coordinates);
    void Get(ZelMathPointf& from, ZelMathPointf& to) const;
    void Get(float* coordinates) const;
    ZelGraphicPrimitive* GetGeomElement(int index) override { return index == 0 ? GetPrimitive() : nullptr; }
};
