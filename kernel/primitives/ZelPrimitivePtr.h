#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"

#include <memory>

namespace zel {
struct PrimitiveDeleter {
    void operator()(ZelGraphicPrimitive* primitive) const { ZelGraphicPrimitive::Destroy(primitive); }
};
}

// Holds a primitive that has one owner. Frames that may still draw it keep it until they have ended.
template<class T = ZelGraphicPrimitive> using ZelPrimitivePtr = std::unique_ptr<T, zel::PrimitiveDeleter>;
