/*
 * A flag per thread: a watch clears it for its own span and at its end merges the former value
 * back.
 */
#include "platform/framework/ZelShortMemory.h"

using namespace zel;

namespace {
thread_local bool s_wasShort = false;
}

void ZelTellShortMemory() { s_wasShort = true; }

ShortMemoryWatch::ShortMemoryWatch() : m_former(std::exchange(s_wasShort, false)) {}
ShortMemoryWatch::~ShortMemoryWatch() { s_wasShort |= m_former; }
bool ShortMemoryWatch::HasSeenAny() const { return s_wasShort; }
