#include "platform/memory/ReadyMemory.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <cstdlib>
#include <exception>
#include <malloc.h>
#include <mutex>
#include <sys/mman.h>
#include <system_error>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

using namespace zel;

namespace {
constexpr uintptr_t largePage = 2 << 20;
void* At(uintptr_t address) { return reinterpret_cast<void*>(address); }

class Toucher {
public:
    static Toucher& Get()
    {
        static auto* const toucher = new Toucher; // its threads run until the process ends
        return *toucher;
    }
    void Add(uintptr_t from, uintptr_t to)
    {
        if (!m_hasThreads) return;
        const std::lock_guard lock(m_mutex);
        m_ranges.push_back({from / largePage * largePage, to, true});
        m_added.notify_all();
    }

private:
    struct Range {
        uintptr_t next, end;
        bool isNew;
    };

    Toucher()
    {
        constexpr unsigned int most = 2; // they can't do more than memory does
        try {
            for (unsigned int i = 0; i < std::min(std::thread::hardware_concurrency() / 2, most); ++i) {
                std::thread([this] { Run(); }).detach();
                m_hasThreads = true;
            }
        } catch (const std::system_error&) { // those that have started use this object
        }
    }

    [[noreturn]] void Run()
    {
        for (std::unique_lock lock(m_mutex);;) {
            m_added.wait(lock, [this] { return !m_ranges.empty(); });
            Range& newest = m_ranges.back(); // which is wanted first
            const Range range = newest;
            newest = {range.next + largePage, range.end, false};
            if (newest.next >= newest.end) m_ranges.pop_back();

            lock.unlock();
            if (range.isNew) madvise(At(range.next), range.end - range.next, MADV_HUGEPAGE);
            madvise(At(range.next), std::min(largePage, range.end - range.next), MADV_POPULATE_WRITE);
            lock.lock();
        }
    }

    std::mutex m_mutex;
    std::condition_variable m_added;
    std::vector<Range> m_ranges;
    bool m_hasThreads = false;
};

void MakeReady(uintptr_t from, uintptr_t to) noexcept
{
    try {
        Toucher::Get().Add(from, to);
    } catch (const std::exception&) { // short of memory or threads: the first to use it touches it
    }
}

std::atomic<uintptr_t> s_heapEnd{0}; // when it was last looked at; 0: it isn't watched
uintptr_t GetHeapEnd() { return reinterpret_cast<uintptr_t>(sbrk(0)); }

// By as much as there is, so that small scenes stay small. Answers by how much.
size_t LetHeapGrow()
{
    constexpr size_t most = 64 << 20, keptForFrames = 64 << 20;
    const size_t growth = std::min(mallinfo2().arena, most);
    mallopt(M_TOP_PAD, int(growth));
    mallopt(M_TRIM_THRESHOLD, int(growth + keptForFrames)); // else each frame would give back what the next one needs
    return growth;
}
}

void ReadyMemory::WatchHeap()
{
    s_heapEnd = GetHeapEnd();
    void* volatile room = std::malloc(LetHeapGrow() / 4); // volatile: compilers leave out what is given back at once
    std::free(room);
    LookAtHeap();
}

void ReadyMemory::LookAtHeap() noexcept
{
    const uintptr_t end = GetHeapEnd();
    uintptr_t before = s_heapEnd;
    if (before == 0 || before == end || !s_heapEnd.compare_exchange_strong(before, end) || end < before) return;
    LetHeapGrow();
    MakeReady(before, end);
}

// Addresses for many blocks are taken at once: that has to wait while memory is made ready.
void* ReadyMemory::NewBlock(size_t size) noexcept
{
    constexpr size_t reserve = size_t(256) << 20, alignment = 64;
    static std::mutex mutex;
    static uintptr_t next = 0, end = 0;
    LookAtHeap();
    const std::lock_guard lock(mutex);
    size = (size + alignment - 1) / alignment * alignment;
    if (size > reserve) return nullptr;
    if (size > end - next) {
        void* const taken = mmap(nullptr, reserve + largePage, PROT_READ | PROT_WRITE,
                                 MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (taken == MAP_FAILED) return nullptr;
        next = (reinterpret_cast<uintptr_t>(taken) + largePage - 1) / largePage * largePage;
        end = next + reserve;
    }
    const uintptr_t block = std::exchange(next, next + size);
    MakeReady(block, next);
    return At(block);
}
