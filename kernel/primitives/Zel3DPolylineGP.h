#pragma once

#include "kernel/primitives/Zel3DLineGP.h"

// An open line. A file gives it back as a Zel3DLineGP.
class Zel3DPolylineGP : public Zel3DLineGP {
    ZEL_CLASS(Zel3DPolylineGP, Zel3DLineGP)
    Zel3DPolylineGP() = default;
    Zel3DPolylineGP(const float* points, int count, int allocationMode)
        : Zel3DLineGP(points, count, allocationMode, ZelLineOpen)
    {
    }
};
