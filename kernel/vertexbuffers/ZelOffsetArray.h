#pragma once

#include <atomic>
#include <cstddef>

// Indices as float offsets of four bytes, for callers that take no other form. They are made when somebody first asks,
// beside the stored ones, which other threads may be reading.
class ZelOffsetArray {
public:
    ZelOffsetArray() = default;
    ZelOffsetArray(const ZelOffsetArray&) = delete;
    ZelOffsetArray& operator=(const ZelOffsetArray&) = delete;
    ~ZelOffsetArray() { Clear(); }

    template<class Fill> unsigned int* Get(size_t count, Fill fill) // calls fill(offsets)
    {
        unsigned int* offsets = m_offsets.load(std::memory_order_acquire);
        if (offsets) return offsets;
        auto* made = new unsigned int[count];
        fill(made);
        if (m_offsets.compare_exchange_strong(offsets, made, std::memory_order_acq_rel)) return made;
        delete[] made; // another thread was faster
        return offsets;
    }
    void Clear() // when the stored ones change
    {
        if (m_offsets.load(std::memory_order_relaxed)) delete[] m_offsets.exchange(nullptr);
    }

private:
    std::atomic<unsigned int*> m_offsets = nullptr;
};
