#pragma once

#include <cstddef>

namespace zel {
// Fresh memory that was touched before it is used. The system clears a page when it is first touched, which can take
// longer than all that is then done with it. Here other threads touch it, in large pages, nearly as fast as one that
// fills it can follow.
class ReadyMemory {
public:
    // From now on, what the heap grows by is made ready, if those who take much of it say so now and then.
    static void WatchHeap();
    static void LookAtHeap() noexcept;

    // To be filled from its front. It stays as long as the process; null when memory is short.
    static void* NewBlock(size_t size) noexcept;
};
}
