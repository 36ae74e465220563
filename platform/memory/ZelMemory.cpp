#include "platform/memory/ZelMemory.h"

#include "platform/memory/ReadyMemory.h"

#include <cstdlib>
#include <malloc.h>
#include <new>
#include <string>

using namespace zel;

void* ZelUnsecuredMemAlloc(size_t size) noexcept { return std::malloc(size); }
void* ZelUnsecuredMemRealloc(void* block, size_t size) noexcept { return std::realloc(block, size); }

// The C library takes blocks back from any thread without being told their size, so a pool is only a name.
void* ZelSysCreatePool(unsigned int, int, const char* name) { return new (std::nothrow) std::string(name ? name : ""); }
void* ZelSpecializedNew(size_t size, void*, void*, int, unsigned int) noexcept
{
    ReadyMemory::LookAtHeap();
    return ::operator new(size, std::nothrow);
}
void ZelSpecializedDelete(void* block, void*, unsigned int) noexcept { ::operator delete(block); }

// The C library would come to this limit by itself, but only after a block of 32 MiB has come back.
void ZelKeepFreedMemory()
{
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    ReadyMemory::WatchHeap();
}
