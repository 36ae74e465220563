#pragma once

#include "kernel/reps/WithToleranceScale.h"
#include "kernel/reps/Zel3DFilterBagRep.h"

class Zel3DFilterBagRepWithToleranceScale : public zel::WithToleranceScale<Zel3DFilterBagRep> {
    ZEL_CLASS(Zel3DFilterBagRepWithToleranceScale, Zel3DFilterBagRep)
};
