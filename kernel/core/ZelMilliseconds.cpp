#include "kernel/core/ZelMilliseconds.h"

#include <chrono>

int GetTimeInMilliseconds()
{
    using namespace std::chrono;
    return int(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}
