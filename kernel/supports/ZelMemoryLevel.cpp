#include "kernel/supports/ZelMemoryLevel.h"

#include <atomic>
#include <cstdio>
#include <memory>

#include <unistd.h>

namespace {
constexpr int largeSize = 65536;
std::atomic<int> s_level{0};
std::atomic<int> s_callsToNextMeasurement{0};

// Whether the last measurement still holds for this call.
bool CountDown()
{
    int calls = s_callsToNextMeasurement.load();
    while (calls > 0 && !s_callsToNextMeasurement.compare_exchange_weak(calls, calls - 1)) {}
    return calls > 0;
}

// What programs could still have. The system keeps files in memory, which it gives back when somebody needs that.
long GetAvailablePages()
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen("/proc/meminfo", "r"), std::fclose);
    char line[128];
    while (file && std::fgets(line, sizeof line, file.get())) {
        long kilobytes = 0;
        if (std::sscanf(line, "MemAvailable: %ld", &kilobytes) == 1) return kilobytes / (sysconf(_SC_PAGESIZE) / 1024);
    }
    return sysconf(_SC_AVPHYS_PAGES);
}

void Measure()
{
    static const long total = sysconf(_SC_PHYS_PAGES);
    const long free = GetAvailablePages();
    const int level = free > total / 2 ? 0 : free > total / 4 ? 1 : free > total / 8 ? 2 : 3;
    constexpr int calls[] = {1000, 100, 10, 10};
    s_level = level;
    s_callsToNextMeasurement = calls[level];
}
}

int CheckMemSUN(const int size)
{
    if (size > largeSize || !CountDown()) Measure();
    return s_level;
}

int CheckMem()
{
    CountDown();
    return s_level;
}

int CheckMemAvail() { return 0; }
int GetProcSize() { return 0; }
int GetMaxProcSize() { return 0; }
