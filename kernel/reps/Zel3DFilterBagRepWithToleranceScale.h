#pragma once

#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/ZelWithToleranceScale.h"

class Zel3DFilterBagRepWithToleranceScale : public ZelWithToleranceScale<Zel3DFilterBagRep> {
    ZEL_CLASS(Zel3DFilterBagRepWithToleranceScale, Zel3DFilterBagRep)
};
