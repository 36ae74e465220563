/*
 * Remembers the driver's answers in a table of atomics, and asks for other codes only once a full
 * driver has answered code 0.
 */
#include "kernel/gpu/ZelDriverCapabilities.h"

#include "kernel/gpu/ZelDriverGateway.h"

#include <array>
#include <atomic>
#include <cstdint>

namespace {
constexpr int codeCount = 151;

// Answers are kept plus 1, so that the zeros of a fresh table mean "unknown".
constinit std::array<std::atomic<int64_t>, codeCount> s_answers{};

int Ask(int code)
{
    const int answer = DrawMenb(code);
    s_answers[code].store(int64_t(answer) + 1, std::memory_order_relaxed);
    return answer;
}
}

int GetDriverCapability(int code)
{
    if (code < 0 || code >= codeCount) return -1;
    const int known = int(s_answers[code].load(std::memory_order_relaxed) - 1);
    // Stored 0 and 1 mean unknown and "not full", so both ask again; stored 2 means 1 and is
    // final.
    if (code == ZelDriverIsFull) return known < 1 ? Ask(code) : known;
    if (known != -1) return known;
    return GetDriverCapability(ZelDriverIsFull) == 1 ? Ask(code) : -1;
}

void ResetDriverCapabilities()
{
    for (auto& answer : s_answers) answer = 0;
}
