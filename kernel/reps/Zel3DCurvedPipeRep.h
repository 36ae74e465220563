#pragma once

#include "kernel/reps/ZelTubeRep.h"

// A tube along a polyline. Whoever makes the rep adds a primitive for each sag that it asks for, a Zel3DCurvedPipeGP
// for all but the last, which is a line, and sets the bounds.
class Zel3DCurvedPipeRep : public ZelTubeRep {
    ZEL_CLASS(Zel3DCurvedPipeRep, Zel3DRep)
    Zel3DCurvedPipeRep() = default; // without levels
    Zel3DCurvedPipeRep(float radius, float sag) { ComputeSag(sag, radius); }
    ZelGraphicPrimitive* GetLOD(int level) const { return GetLevel(level); }
    void AddLOD(int level, ZelGraphicPrimitive* gp); // taken over; in the place of what was there

private:
    EndRings GetEndRings(int level) const override;
};
