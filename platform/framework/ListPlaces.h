#pragma once

#include <atomic>
#include <mutex>
#include <utility>
#include <vector>

namespace zel {
// Where the elements of a long list are, while many of them leave it one by one and others join it behind. What they
// leave open is closed at once when somebody looks at the list again; then the places are no longer known.
class ListPlaces {
public:
    static constexpr int Worthwhile = 1000; // elements
    static constexpr long Patience = 32;    // searches through the whole list

    // Whether the searches since the last time have cost as much as to know all places.
    bool IsWorthKnowing(int steps, int count) { return (m_steps += steps) > m_patience * count; }
    template<class GetItem> void Know(int count, const GetItem& getItem)
    {
        std::vector<std::pair<const void*, int>> places;
        places.reserve(size_t(count));
        for (int i = 0; i < count; ++i) places.emplace_back(getItem(i), i);
        Take(std::move(places));
    }
    bool AreKnown() const { return !m_places.empty(); }
    int Find(const void* item) const; // -1 when absent; it may have left since
    int GetKnown() const { return int(m_places.size()); }
    int GetExtent() const { return m_extent; } // with the gaps, and with what came after the places were learned
    void Extend() { ++m_extent; }
    void LeaveGap()
    {
        ++m_finds;
        m_hasGaps.store(true, std::memory_order_relaxed);
    }

    template<class Work> void Close(const Work& work) // calls it with the former number of elements, if there are gaps
    {
        if (!m_hasGaps.load(std::memory_order_acquire)) return;
        const std::scoped_lock lock(m_mutex);
        if (!m_hasGaps.load(std::memory_order_relaxed)) return;
        work(m_extent);
        Forget();
        m_hasGaps.store(false, std::memory_order_release);
    }
    void Forget();

private:
    void Take(std::vector<std::pair<const void*, int>>&& places);

    std::vector<std::pair<const void*, int>> m_places; // sorted
    std::atomic<bool> m_hasGaps = false;
    std::mutex m_mutex; // of those who close them
    int m_extent = 0, m_finds = 0;
    long m_steps = 0, m_patience = Patience;
};
}
