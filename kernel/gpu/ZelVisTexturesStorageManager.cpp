#include "kernel/gpu/ZelVisTexturesStorageManager.h"

#include "kernel/gpu/StorageIds.h"
#include "kernel/gpu/ZelDriverGateway.h"

#include <algorithm>
#include <mutex>
#include <utility>

using namespace zel;

namespace {
// Shared by the managers of all contexts. Textures die until the very end of the process.
struct Shared {
    ZelMutex mutex;
    std::vector<ZelVisTexturesStorageManager*> managers;
    StorageIds ids;
};
Shared& GetShared()
{
    static auto* const shared = new Shared;
    return *shared;
}
}

ZelVisTexturesStorageManager::ZelVisTexturesStorageManager(ZelVisuContext* context) : m_context(context)
{
    ZelGPUStorageTrace().Print("\n\nCreating a Textures Storage Manager (%p) associated to the VisuContext %p",
                               static_cast<void*>(this), static_cast<void*>(context));
    std::scoped_lock lock(GetShared().mutex);
    GetShared().managers.push_back(this);
}

ZelVisTexturesStorageManager::~ZelVisTexturesStorageManager()
{
    ZelGPUStorageTrace().Print("\n\nStarting destruction of the Textures Storage Manager %p", static_cast<void*>(this));
    std::scoped_lock lock(GetShared().mutex);
    std::erase(GetShared().managers, this);
    ZelGPUStorageTrace().Print("\n\tDestroying array handling storage IDs");
    ZelGPUStorageTrace().Print("\n\t\t%zu ID(s) were left inside for a memory space allocation of %zu IDs",
                               m_storages.size(), m_storages.capacity());
    ZelGPUStorageTrace().Print(
        "\n\nThe Textures Storage Manager %p associated to the VisuContext %p is now destroyed.\n",
        static_cast<void*>(this), static_cast<void*>(m_context));
}

unsigned int ZelVisTexturesStorageManager::CreateStorage(unsigned int id)
{
    ZelGPUStorageTrace().Print("\n\nStorage creation started in Textures Storage Manager %p", static_cast<void*>(this));
    std::scoped_lock lock(GetShared().mutex);
    id = GetShared().ids.Take(id, m_storages, 10, this);
    if (!id) return 0;
    ZelGPUStorageTrace().Print("\nStorage creation ended in GPU Storage Manager %p\n", static_cast<void*>(this));
    return id;
}

ZelVisTexturesStorage* ZelVisTexturesStorageManager::GetStorage(unsigned int id)
{
    return id == 0 || id > m_storages.size() ? nullptr : &m_storages[id - 1];
}

void ZelVisTexturesStorageManager::DestroyStorage(unsigned int id)
{
    ZelVisTexturesStorage* const storage = GetStorage(id);
    if (!storage) return;
    ZelGPUStorageTrace().Print("\nDestroying the Storage ID=%u stored in the GPU Manager %p", id,
                               static_cast<void*>(this));
    const uint32_t texture = std::exchange(*storage, {}).texture;
    if (texture) DeleteDLTexture(int(texture)); // waits in the driver when no context is current
}

void ZelVisTexturesStorageManager::DestroyAllStorages()
{
    ZelGPUStorageTrace().Print("\nDestroying all the %zu storages in Textures Manager %p", m_storages.size(),
                               static_cast<void*>(this));
    for (unsigned int id = 1; id <= m_storages.size(); ++id) DestroyStorage(id);
}

void ZelVisTexturesStorageManager::sFreeStorageInAllManagers(unsigned int id)
{
    Shared& shared = GetShared();
    std::scoped_lock lock(shared.mutex);
    if (id == 0 || id > shared.ids.highest) return;
    ZelGPUStorageTrace().Print("\nStorage ID=%u has asked to be destroyed in all the Textures Manager", id);
    for (ZelVisTexturesStorageManager* manager : shared.managers)
        if (manager->GetStorage(id)) {
            ZelGPUStorageTrace().Print("\n\n\tStorage is destroyed in GPU Manager %p\n", static_cast<void*>(manager));
            manager->DestroyStorage(id);
        }
    shared.ids.reusable.push_back(id);
    ZelGPUStorageTrace().Print("\n\tStorage ID=%u is set as reusable in all the Textures Storage Manager", id);
    ZelGPUStorageTrace().Print("\n\t%zu Storages can be reused", shared.ids.reusable.size());
}

void ZelVisTexturesStorageManager::sResetStorageInAllManagers(unsigned int id)
{
    if (id == 0) return;
    ZelGPUStorageTrace().Print("\nStorage ID=%u has asked to be reseted in all the Textures Storage Manager", id);
    std::scoped_lock lock(GetShared().mutex);
    for (ZelVisTexturesStorageManager* manager : GetShared().managers)
        if (ZelVisTexturesStorage* storage = manager->GetStorage(id)) storage->state = 0;
}
