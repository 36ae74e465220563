#pragma once

#include "kernel/gpu/ZelGPUStorageTrace.h"

#include <cstddef>
#include <new>
#include <vector>

// Gives the ids up to the given one records. False, with all as it was, when memory is short.
template<class Storage> bool ZelMakeStorageRoom(std::vector<Storage>& storages, size_t id, size_t firstCapacity)
{
    const size_t capacity = storages.capacity();
    if (id > capacity) {
        size_t grown = capacity ? 2 * capacity : firstCapacity;
        while (grown < id) grown *= 2;
        ZelGPUStorageTrace().Print("\n\tMemory space to handle storages is increased from %zu to %zu", capacity, grown);
        try {
            storages.reserve(grown);
        } catch (const std::bad_alloc&) {
            return false;
        }
        ZelGPUStorageTrace().Print(capacity ? "\n\tStorage array has been successfully resized."
                                            : "\n\tStorage array has been successfully created.");
    }
    if (storages.size() < id) storages.resize(id);
    return true;
}
