#pragma once

#include <atomic>
#include <cstddef>

namespace zel {
// Indices as float offsets of four bytes, for callers that take no other form. They are made when somebody first asks,
// beside the stored ones, which other threads may be reading.
class OffsetArray {
public:
    OffsetArray() = default;
    OffsetArray(const OffsetArray&) {} // copies make their own
    OffsetArray& operator=(const OffsetArray&) = delete;
    ~OffsetArray() { Clear(); }

    template<class Fill> unsigned int* Get(size_t count, Fill fill) // calls fill(offsets)
    {
        unsigned int* block = m_block.load(std::memory_order_acquire);
        if (!block) {
            auto* made = new unsigned int[1 + count];
            made[0] = UpToDate;
            fill(made + 1);
            if (m_block.compare_exchange_strong(block, made, std::memory_order_acq_rel)) return made + 1;
            delete[] made; // another thread was faster
        } else if (std::atomic_ref<unsigned int>(block[0]).exchange(UpToDate) == Outdated) {
            fill(block + 1);
        }
        return block + 1;
    }
    void Clear() // when their number changes
    {
        if (m_block.load(std::memory_order_relaxed)) delete[] m_block.exchange(nullptr);
    }
    // When stored ones may change, and their number doesn't: who has the offsets may still read them.
    void Outdate()
    {
        if (unsigned int* const block = m_block.load(std::memory_order_relaxed)) block[0] = Outdated;
    }

private:
    enum : unsigned int { UpToDate, Outdated }; // the first word of the block
    std::atomic<unsigned int*> m_block = nullptr;
};
}
