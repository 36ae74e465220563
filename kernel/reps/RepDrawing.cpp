#include "kernel/reps/RepDrawing.h"

#include "platform/threads/ZelMutex.h"

#include <cstddef>
#include <cstdint>

using namespace zel;

ZelMutex& RepDrawing::GetLock(const ZelRep& rep)
{
    constexpr size_t count = 61, size = 256; // few threads, so that two of them rarely meet
    static constinit ZelMutex locks[count];
    return locks[reinterpret_cast<uintptr_t>(&rep) / size % count];
}
