#pragma once

#include "kernel/reps/WithToleranceScale.h"
#include "kernel/reps/Zel3DBagRep.h"

class Zel3DBagRepWithToleranceScale : public zel::WithToleranceScale<Zel3DBagRep> {
    ZEL_CLASS(Zel3DBagRepWithToleranceScale, Zel3DBagRep)
};
