#pragma once

#include "platform/memory/ZelMemory.h"

// The pools of the viz primitives and of their small arrays.
class ZelVizAllocator {
public:
    static constexpr unsigned int PermanentFlags = 0x400008, VolatileFlags = 0x400048;
    static void* const _volatilePool;
    static void* const _permanentPool;
    static void* AllocateObject(size_t size); // from the permanent pool; throws std::bad_alloc when memory is short
};

// Storage of a class from the permanent pool.
#define ZEL_VIZ_POOL_STORAGE                                                                                           \
public:                                                                                                                \
    static void* operator new(size_t size) { return ZelVizAllocator::AllocateObject(size); }                           \
    static void operator delete(void* block)                                                                           \
    {                                                                                                                  \
        ZelSpecializedDelete(block, ZelVizAllocator::_permanentPool, ZelVizAllocator::PermanentFlags);                 \
    }

// Index, parameter and tangent arrays. The size decides which allocator an array belongs to: free it with the size that
// it was asked for, and in the same family.
class ZelVizArrayPool {
public:
    static void* AllocateArray(unsigned int size); // null for 0 bytes
    static void FreeArray(unsigned int size, void* array);
    static void* AllocateVolatileArray(unsigned int size);
    static void FreeVolatileArray(unsigned int size, void* array);
};
