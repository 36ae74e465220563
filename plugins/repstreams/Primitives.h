// The graphic primitives that files carry.
#pragma once

#include "kernel/primitives/ZelPrimitivePtr.h"

class ZelStreamer;

bool HasForm(const ZelGraphicPrimitive& primitive);
ZelPrimitivePtr<> UnStreamPrimitive(ZelStreamer& stream, unsigned char tag); // null for none, and for an unknown tag
