// Raw blocks and pools.
#pragma once

#include <cstddef>

void* ZelUnsecuredMemAlloc(size_t size) noexcept;
void* ZelUnsecuredMemRealloc(void* block, size_t size) noexcept; // on failure null, and the old block stays

// A pool lives to the end of the process; its handle is passed along and never looked through.
void* ZelSysCreatePool(unsigned int flags, int, const char* name);

// Aligned for any type, null when memory is short; size 0 gives a block too.
void* ZelSpecializedNew(size_t size, void* pool, void* = nullptr, int = 0, unsigned int flags = 0) noexcept;
void ZelSpecializedDelete(void* block, void* pool, unsigned int flags = 0) noexcept; // from any thread; null: nothing

// For processes that draw: what frames give back stays for the next ones, up to 128 MiB, and isn't asked for anew. What
// the heap grows by is made ready.
void ZelKeepFreedMemory();
