#include "platform/framework/ZelShortMemory.h"

namespace {
thread_local bool s_wasShort = false;
}

void ZelTellShortMemory() { s_wasShort = true; }

ZelShortMemoryWatch::ZelShortMemoryWatch() : m_former(std::exchange(s_wasShort, false)) {}
ZelShortMemoryWatch::~ZelShortMemoryWatch() { s_wasShort |= m_former; }
bool ZelShortMemoryWatch::HasSeenAny() const { return s_wasShort; }
