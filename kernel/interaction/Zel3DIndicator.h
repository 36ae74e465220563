#pragma once

#include "kernel/interaction/ZelIndicator.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

class Zel3DIndicator : public ZelIndicator {
    ZEL_CLASS(Zel3DIndicator, ZelIndicator)
    Zel3DIndicator(ZelCommand* father, const ZelString& name, Zel3DViewpoint& viewpoint)
        : ZelIndicator(father, name, viewpoint, "Zel3DIndicatorMediator")
    {
    }
};
