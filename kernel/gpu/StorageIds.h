#pragma once

#include "kernel/gpu/ZelGPUStorageTrace.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"

#include <algorithm>
#include <cstddef>
#include <new>
#include <vector>

namespace zel {
// The ids that the managers of all contexts share. Each manager has its storages by id - 1.
struct StorageIds {
    unsigned int highest = 0; // ever handed out
    std::vector<unsigned int> reusable;

    // The given id, or for 0 a free one, gets its storage. Answers 0, with all as it was, when it isn't valid or memory
    // is short.
    template<class Storage>
    unsigned int Take(unsigned int id, std::vector<Storage>& storages, size_t firstCapacity, const void* manager)
    {
        const bool given = id != 0, reused = !given && !reusable.empty();
        if (!given) id = reused ? reusable.back() : highest + 1;
        if (!StorageIDisValid(id) || !MakeRoom(storages, id, firstCapacity)) return 0;
        highest = std::max(highest, id);
        if (reused) {
            reusable.pop_back();
            ZelGPUStorageTrace().Print("\n\n\tReusing Storage ID=%u in Manager %p - %zu Storages are left to reuse", id,
                                       manager, reusable.size());
        } else {
            ZelGPUStorageTrace().Print(given ? "\n\n\tUsing Storage ID=%u" : "\n\n\tCreating new Storage ID=%u", id);
        }
        return id;
    }

private:
    template<class Storage> bool MakeRoom(std::vector<Storage>& storages, size_t id, size_t firstCapacity)
    {
        const size_t capacity = storages.capacity();
        if (id > capacity) {
            size_t grown = capacity ? 2 * capacity : firstCapacity;
            while (grown < id) grown *= 2;
            ZelGPUStorageTrace().Print("\n\tMemory space to handle storages is increased from %zu to %zu", capacity,
                                       grown);
            try {
                storages.reserve(grown);
                reusable.reserve(grown); // ids come back when memory is short, too
            } catch (const std::bad_alloc&) {
                return false;
            }
            ZelGPUStorageTrace().Print(capacity ? "\n\tStorage array has been successfully resized."
                                                : "\n\tStorage array has been successfully created.");
        }
        if (storages.size() < id) storages.resize(id);
        return true;
    }
};
}
