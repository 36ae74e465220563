#include "kernel/gpu/ZelVisGPUStorageManager.h"

#include "kernel/gpu/StorageIds.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/supports/ZelClusterEngine.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>

using namespace zel;

unsigned int HardwareVideoMemorySize = 512u << 20;

namespace {
struct Space {
    StorageIds ids;
    std::vector<unsigned int> toFree;
};

// Shared by the managers of all contexts. Elements die until the very end of the process.
struct Shared {
    ZelMutex mutex;
    std::vector<ZelVisGPUStorageManager*> managers;
    std::vector<Space> spaces{1};
};
Shared& GetShared()
{
    static auto* const shared = new Shared;
    return *shared;
}

uint32_t ChooseFreeMemory()
{
    if (const char* given = ZelGetEnv("ZELGFXMEM")) return uint32_t(std::strtoul(given, nullptr, 10));
    const ZelClusterEngine* const cluster = ZelClusterEngine::GetClusterEngine();
    if (cluster && cluster->IsClusterAvailable()) return 1u << 30;
    constexpr uint32_t keptFree = 64u << 20; // for the pictures
    return HardwareVideoMemorySize >= 2 * keptFree ? HardwareVideoMemorySize - keptFree : 0;
}
}

std::atomic<unsigned int> ZelVisGPUStorageManager::s_losses = 0;

ZelMutex& ZelVisGPUStorageManager::sGetMutex() { return GetShared().mutex; }

ZelVisGPUStorageManager::ZelVisGPUStorageManager(ZelVisuContext* context)
    : m_freeMemory(ChooseFreeMemory()), m_memory(m_freeMemory), m_context(context)
{
    ZelGPUStorageTrace().Print("\n\nCreating a GPU Storage Manager (%p) associated to the VisuContext %p",
                               static_cast<void*>(this), static_cast<void*>(context));
    ZelGPUStorageTrace().Print("\n\tIt has a Internal Memory of %u bytes free to create storages", m_freeMemory);
    std::scoped_lock lock(sGetMutex());
    GetShared().managers.push_back(this);
}

ZelVisGPUStorageManager::~ZelVisGPUStorageManager()
{
    ZelGPUStorageTrace().Print("\n\nStarting destruction of the GPU Storage Manager %p", static_cast<void*>(this));
    std::scoped_lock lock(sGetMutex());
    std::erase(GetShared().managers, this);
    if (!m_storages.empty()) ZelGPUStorageTrace().Print("\n\tDestroying array(s) handling storage IDs");
    for (size_t space = 0; space < m_storages.size(); ++space)
        ZelGPUStorageTrace().Print("\n\t\t%zu ID(s) were left inside for memory space number %zu",
                                   m_storages[space].size(), space);
    ZelGPUStorageTrace().Print("\n\nThe GPU Storage Manager %p associated to the VisuContext %p is now destroyed.\n",
                               static_cast<void*>(this), static_cast<void*>(m_context));
}

void ZelVisGPUStorageManager::SetNumberOfMemorySpaceToManage(unsigned int count)
{
    std::scoped_lock lock(sGetMutex());
    if (count > GetShared().spaces.size()) GetShared().spaces.resize(count);
}

unsigned int ZelVisGPUStorageManager::GetNumberOfMemorySpaceManaged() { return unsigned(GetShared().spaces.size()); }

unsigned int ZelVisGPUStorageManager::CreateStorage(unsigned int id, unsigned int space)
{
    ZelGPUStorageTrace().Print("\n\nStorage creation started in GPU Storage Manager %p, Memory Space %u",
                               static_cast<void*>(this), space);
    std::scoped_lock lock(sGetMutex());
    Shared& shared = GetShared();
    if (space >= shared.spaces.size()) return 0;
    m_storages.resize(std::max(m_storages.size(), size_t(space) + 1));
    id = shared.spaces[space].ids.Take(id, m_storages[space], 1000, this);
    if (!id) return 0;
    ZelGPUStorageTrace().Print("\nStorage creation ended in GPU Storage Manager %p", static_cast<void*>(this));
    return id;
}

bool ZelVisGPUStorageManager::IsLost(unsigned int id, unsigned int space)
{
    const ZelVisGPUStorage* const storage = GetStorage(id, space);
    return storage && (storage->renderData == 0 || storage->frame == 0);
}

// --- Releasing: handles are collected and deleted in one call ---

void ZelVisGPUStorageManager::Release(ZelVisGPUStorage& storage, std::vector<unsigned int>& handles)
{
    if (storage.renderData &&
        !ZelFailWhenMemoryIsShort(false, [&] { return handles.push_back(storage.renderData), true; }))
        DeleteRenderAllData(&storage.renderData, 1); // at once: what ends needs no memory
    m_freeMemory += storage.size;
    storage = {};
}

void ZelVisGPUStorageManager::DeleteHandles(std::vector<unsigned int>& handles)
{
    if (!handles.empty()) DeleteRenderAllData(handles.data(), unsigned(handles.size()));
}

void ZelVisGPUStorageManager::DestroyStorage(ZelVisGPUStorage* storage)
{
    if (!storage) return;
    if (storage->renderData && storage->frame) ++s_losses;
    std::vector<unsigned int> handles;
    Release(*storage, handles);
    DeleteHandles(handles);
}

void ZelVisGPUStorageManager::DestroyAllStorages()
{
    const std::scoped_lock lock(sGetMutex());
    ++s_losses;
    std::vector<unsigned int> handles;
    for (size_t space = 0; space < m_storages.size(); ++space) {
        ZelGPUStorageTrace().Print("\nDestroying all the storages from memory space %zu of GPU Manager %p", space,
                                   static_cast<void*>(this));
        for (ZelVisGPUStorage& storage : m_storages[space]) Release(storage, handles);
    }
    DeleteHandles(handles);
}

void ZelVisGPUStorageManager::DestroyAllUnusedStorages()
{
    const std::scoped_lock lock(sGetMutex());
    std::vector<unsigned int> handles;
    for (size_t space = 0; space < m_storages.size(); ++space) {
        ZelGPUStorageTrace().Print(
            "\nDestroying all the unused Storages stored in the memory space %zu of GPU Manager %p", space,
            static_cast<void*>(this));
        for (ZelVisGPUStorage& storage : m_storages[space])
            if (storage.frame == 0) Release(storage, handles);
    }
    DeleteHandles(handles);
}

void ZelVisGPUStorageManager::ResetUnusedStorages(uint16_t frames)
{
    std::scoped_lock lock(sGetMutex());
    for (std::vector<ZelVisGPUStorage>& storages : m_storages)
        for (ZelVisGPUStorage& storage : storages)
            if (storage.frame != 0 && uint16_t(m_frame - storage.frame) > frames) { // the counter may have begun anew
                storage.frame = 0;
                ++s_losses;
            }
}

void ZelVisGPUStorageManager::sFreeStorageInAllManagers(unsigned int id, unsigned int space)
{
    if (!StorageIDisValid(id)) return;
    ZelGPUStorageTrace().Print(
        "\nStorage ID=%u from memory space %u has asked to be destroyed in all the GPU Storage Manager", id, space);
    std::scoped_lock lock(sGetMutex());
    Shared& shared = GetShared();
    if (space < shared.spaces.size() && id <= shared.spaces[space].ids.highest)
        shared.spaces[space].toFree.push_back(id);
}

void ZelVisGPUStorageManager::sFreeStorageInAllManagers()
{
    std::scoped_lock lock(sGetMutex());
    Shared& shared = GetShared();
    std::vector<unsigned int> handles;
    for (unsigned int space = 0; space < shared.spaces.size(); ++space) {
        auto& [ids, toFree] = shared.spaces[space];
        for (const unsigned int id : toFree)
            for (ZelVisGPUStorageManager* manager : shared.managers)
                if (ZelVisGPUStorage* storage = manager->GetStorage(id, space)) {
                    ZelGPUStorageTrace().Print("\n\n\tStorage is destroyed in GPU Manager %p\n",
                                               static_cast<void*>(manager));
                    manager->Release(*storage, handles);
                }
        for (const unsigned int id : toFree) {
            ids.reusable.push_back(id);
            ZelGPUStorageTrace().Print("\n\tStorage ID=%u is set as reusable in all the GPU Storage Manager", id);
            ZelGPUStorageTrace().Print("\n\t%zu Storages can be reused in memory space %u", ids.reusable.size(), space);
        }
        toFree.clear();
    }
    DeleteHandles(handles);
}

void ZelVisGPUStorageManager::sResetStorageInAllManagers(unsigned int id, unsigned int space)
{
    if (!StorageIDisValid(id)) return;
    ZelGPUStorageTrace().Print(
        "\nStorage ID=%u (in memory space %u) has asked to be reseted in all the GPU Storage Manager", id, space);
    std::scoped_lock lock(sGetMutex());
    for (ZelVisGPUStorageManager* manager : GetShared().managers)
        if (ZelVisGPUStorage* storage = manager->GetStorage(id, space); storage && storage->frame != 0) {
            storage->frame = 0;
            ++s_losses;
        }
}

const ZelVisGPUStorage* ZelVisGPUStorageManager::sFindCopy(unsigned int id, unsigned int space)
{
    for (ZelVisGPUStorageManager* manager : GetShared().managers)
        if (const ZelVisGPUStorage* storage = manager->GetStorage(id, space);
            storage && storage->frame && storage->renderData && storage->size)
            return storage;
    return nullptr;
}

unsigned int ZelVisGPUStorageManager::sGetOGLID(unsigned int id, unsigned int space)
{
    std::scoped_lock lock(sGetMutex());
    unsigned int handle = 0;
    for (ZelVisGPUStorageManager* manager : GetShared().managers)
        if (const ZelVisGPUStorage* storage = manager->GetStorage(id, space)) handle = storage->renderData;
    return handle;
}

void ZelVisGPUStorageManager::IncreaseFrameCounter()
{
    std::scoped_lock lock(sGetMutex());
    if (++m_frame == 0) m_frame = 1;
    constexpr uint32_t enough = 16; // a part of the memory
    if (m_memoryAtRefusal && m_freeMemory > *m_memoryAtRefusal + m_memory / enough) RetryRefused();
}

void ZelVisGPUStorageManager::RetryRefused()
{
    m_memoryAtRefusal.reset();
    for (std::vector<ZelVisGPUStorage>& storages : m_storages)
        for (ZelVisGPUStorage& storage : storages)
            if (storage.renderData && !storage.size) storage.frame = 0;
}

uint16_t ZelVisGPUStorageManager::GetFrame() const
{
    std::scoped_lock lock(sGetMutex());
    return m_frame;
}
