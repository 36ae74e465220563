// What a pick found, as objects that path elements can hold.
#pragma once

#include "platform/framework/ZelBaseUnknown.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelGraphicElementIntersection : public ZelBaseUnknown {
    ZEL_CLASS(ZelGraphicElementIntersection, ZelBaseUnknown)
    explicit ZelGraphicElementIntersection(ZelMathPoint point) : point(point) {}
    ZelMathPoint point;
    int value = 0; // the application's
};

class ZelGraphicElementNormale : public ZelBaseUnknown {
    ZEL_CLASS(ZelGraphicElementNormale, ZelBaseUnknown)
    explicit ZelGraphicElementNormale(ZelMathDirection normal) : normal(normal) {}
    ZelMathDirection normal;
};

class ZelGraphicElementGlobalNormale : public ZelGraphicElementNormale {
    ZEL_CLASS(ZelGraphicElementGlobalNormale, ZelGraphicElementNormale)
    explicit ZelGraphicElementGlobalNormale(ZelMathDirection normal)
        : ZelGraphicElementNormale(normal), globalNormal(normal)
    {
    }
    ZelMathDirection globalNormal;
};
