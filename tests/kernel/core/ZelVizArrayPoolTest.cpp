#include "kernel/core/ZelVizAllocator.h"

#include <cstring>
#include <gtest/gtest.h>

// The address sanitizer tells when an array goes back to an allocator that it doesn't come from.
TEST(ZelVizArrayPool, ArraysOfEverySizeGoBackWhereTheyCameFrom)
{
    for (unsigned int size : {1u, 300u, 301u, 1000u, 1001u, 100000u}) {
        void* array = ZelVizArrayPool::AllocateArray(size);
        void* shortLived = ZelVizArrayPool::AllocateVolatileArray(size);
        std::memset(array, 1, size);
        std::memset(shortLived, 1, size);
        ZelVizArrayPool::FreeArray(size, array);
        ZelVizArrayPool::FreeVolatileArray(size, shortLived);
    }

    EXPECT_EQ(ZelVizArrayPool::AllocateArray(0), nullptr);
    ZelVizArrayPool::FreeVolatileArray(0, ZelVizArrayPool::AllocateVolatileArray(0));
    for (unsigned int size : {0u, 5u, 5000u}) {
        ZelVizArrayPool::FreeArray(size, nullptr);
        ZelVizArrayPool::FreeVolatileArray(size, nullptr);
    }
}
