#include "platform/commands/ZelApplicationTypes.h"

#include <chrono>

int64_t gethrtime()
{
    using namespace std::chrono;
    return duration_cast<nanoseconds>(steady_clock::now().time_since_epoch()).count();
}
