#include "kernel/core/ZelVizAllocator.h"

#include <cstdlib>
#include <new>

void* const ZelVizAllocator::_volatilePool = ZelSysCreatePool(0x400040, 0, "ZelVizAllocatorVolatile");
void* const ZelVizAllocator::_permanentPool = ZelSysCreatePool(0x400048, 0, "ZelVizAllocatorPermanent");

namespace {
constexpr unsigned int largestPooled = 1000, largestVolatilePooled = 300;
}

void* ZelVizAllocator::AllocateObject(size_t size)
{
    if (void* block = ZelSpecializedNew(size, _permanentPool, nullptr, 0, PermanentFlags)) return block;
    throw std::bad_alloc();
}

void* ZelVizArrayPool::AllocateArray(unsigned int size)
{
    if (size == 0) return nullptr;
    if (size > largestPooled) return ::operator new(size, std::nothrow);
    return ZelSpecializedNew(size, ZelVizAllocator::_permanentPool, nullptr, 0, ZelVizAllocator::PermanentFlags);
}

void ZelVizArrayPool::FreeArray(unsigned int size, void* array)
{
    if (size == 0 || !array) return;
    if (size > largestPooled) return ::operator delete(array);
    ZelSpecializedDelete(array, ZelVizAllocator::_permanentPool, ZelVizAllocator::PermanentFlags);
}

void* ZelVizArrayPool::AllocateVolatileArray(unsigned int size)
{
    if (size > largestVolatilePooled) return std::malloc(size);
    return ZelSpecializedNew(size, ZelVizAllocator::_volatilePool, nullptr, 0, ZelVizAllocator::VolatileFlags);
}

void ZelVizArrayPool::FreeVolatileArray(unsigned int size, void* array)
{
    if (!array) return;
    if (size > largestVolatilePooled) return std::free(array);
    ZelSpecializedDelete(array, ZelVizAllocator::_volatilePool, ZelVizAllocator::VolatileFlags);
}
