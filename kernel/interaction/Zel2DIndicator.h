#pragma once

#include "kernel/interaction/ZelIndicator.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

class Zel2DIndicator : public ZelIndicator {
    ZEL_CLASS(Zel2DIndicator, ZelIndicator)
    Zel2DIndicator(ZelCommand* father, const ZelString& name, Zel2DViewpoint& viewpoint)
        : ZelIndicator(father, name, viewpoint)
    {
    }
};
