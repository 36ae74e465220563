#pragma once

#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelWithToleranceScale.h"

class Zel3DBagRepWithToleranceScale : public ZelWithToleranceScale<Zel3DBagRep> {
    ZEL_CLASS(Zel3DBagRepWithToleranceScale, Zel3DBagRep)
};
