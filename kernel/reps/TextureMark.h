#pragma once

#include <atomic>

namespace zel {
// When texture coordinates were made, and when something last changed that they follow from, by one count for the
// process: coordinates with a lower number than a change above them are out of date. A rep that is seen in several
// places has one set of coordinates, that of the latest change.
class TextureMark {
public:
    static unsigned int GetNextChange() { return s_latest + 1; }

    void SetChanged() { m_change = GetNextChange(); }
    unsigned int GetChange() const { return m_change.load(std::memory_order_relaxed); }
    void SetMade(unsigned int change) // for what was changed up to then
    {
        for (unsigned int latest = s_latest; latest < change && !s_latest.compare_exchange_weak(latest, change);) {}
        m_made = s_latest.load();
    }
    // True: the coordinates may be read, too, whichever thread has made them.
    bool IsMadeFor(unsigned int change) const { return m_made.load(std::memory_order_acquire) >= change; }

private:
    static inline constinit std::atomic<unsigned int> s_latest = 0; // with which any were made
    std::atomic<unsigned int> m_change = 1, m_made = 0;
};
}
