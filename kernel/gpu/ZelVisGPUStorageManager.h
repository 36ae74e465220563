#pragma once

#include "platform/threads/ZelMutex.h"

#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

class ZelVisuContext;

namespace zel {
// The number of a frame, which one thread may read while another one changes it.
class SharedFrame {
public:
    SharedFrame(uint16_t frame = 0) : m_frame(frame) {}
    SharedFrame(const SharedFrame& other) : SharedFrame(uint16_t(other)) {}
    SharedFrame& operator=(const SharedFrame& other)
    {
        m_frame.store(other, std::memory_order_relaxed);
        return *this;
    }
    operator uint16_t() const { return m_frame.load(std::memory_order_relaxed); }

private:
    std::atomic<uint16_t> m_frame;
};
}

// The copy of one element in the memory of one GL context. The driver fills it; handles are table numbers of the
// driver.
struct ZelVisGPUStorage {
    uint32_t renderData = 0; // 0: none
    uint32_t size = 0;       // bytes taken from the manager's free memory
    uint32_t driverWord = 0; // of a face: the id of its vertices' storage
    zel::SharedFrame frame;  // in which it was last used; 0: must be built anew
    // Other drivers may use it; ours doesn't.
    uint16_t driverFlags = 0;
};

// An element has one storage id for its whole life, the same in every context; 0 and the marker mean none.
inline constexpr unsigned int ZelNoStorage = 0x7FFFFFFF;
inline bool StorageIDisValid(unsigned int id) { return id != 0 && id != ZelNoStorage; }

// Memory spaces have ids of their own: 0 for primitives, 1 for vertex buffers.
enum ZelGPUMemorySpace : unsigned int { ZelPrimitiveSpace = 0, ZelVertexBufferSpace = 1 };

extern unsigned int HardwareVideoMemorySize; // bytes; a guess until the driver knows better

// The storages of one GL context. Ids whose elements have died wait in a queue until the driver, with a context
// current, frees their storages everywhere; then they are used again. All contexts share their objects.
class ZelVisGPUStorageManager {
public:
    explicit ZelVisGPUStorageManager(ZelVisuContext* context);
    virtual ~ZelVisGPUStorageManager(); // the driver has called DestroyAllStorages before
    ZelVisGPUStorageManager(const ZelVisGPUStorageManager&) = delete;
    ZelVisGPUStorageManager& operator=(const ZelVisGPUStorageManager&) = delete;

    static void SetNumberOfMemorySpaceToManage(unsigned int count); // before the first storage
    static unsigned int GetNumberOfMemorySpaceManaged();

    unsigned int CreateStorage(unsigned int id, unsigned int space); // id 0: a new one; answers 0 on failure
    // Valid until the next CreateStorage; or null
    ZelVisGPUStorage* GetStorage(unsigned int id, unsigned int space)
    {
        return space < m_storages.size() && id - 1 < m_storages[space].size() ? &m_storages[space][id - 1] : nullptr;
    }
    bool IsLost(unsigned int id, unsigned int space); // there is one, but it must be built anew
    void DestroyStorage(ZelVisGPUStorage* storage);
    void DestroyStorage(unsigned int id, unsigned int space) { DestroyStorage(GetStorage(id, space)); }
    void DestroyAllStorages();
    void DestroyAllUnusedStorages();           // those that must be built anew
    void ResetUnusedStorages(uint16_t frames); // those that weren't used for so long must be

    static void sFreeStorageInAllManagers(unsigned int id, unsigned int space);  // its element has died
    static void sFreeStorageInAllManagers();                                     // with a context current
    static void sResetStorageInAllManagers(unsigned int id, unsigned int space); // its element has changed
    // Counts what living elements have lost in any way. As long as it stays, storages that were whole are.
    static unsigned int sGetLossCount() { return s_losses.load(std::memory_order_acquire); }
    // The copy that some context has, whole and up to date; or null. The mutex is the caller's.
    static const ZelVisGPUStorage* sFindCopy(unsigned int id, unsigned int space);
    static unsigned int sGetOGLID(unsigned int id, unsigned int space);

    void IncreaseFrameCounter();
    uint16_t GetFrame() const;
    static ZelMutex& sGetMutex(); // guards all managers; recursive

    uint32_t GetFreeMemory() const { return m_freeMemory; }
    void SetFreeMemory(uint32_t bytes) { m_freeMemory = bytes; }
    // An element found no memory and is sent anew with each frame. It gets another chance once enough was given back.
    void NoteRefusal() { m_memoryAtRefusal = m_freeMemory; }
    // 1 when a view mode changed that decides what merged primitives hold, 2 once a walk merges them anew, 0 when its
    // frame has ended. A change that comes meanwhile isn't lost.
    uint32_t GetStatus() const { return m_status; }
    void SetStatus(uint32_t status) { m_status = status, ++s_losses; }
    void NoteWalk() { ReplaceStatus(1, 2); }
    void NoteEndOfFrame() { ReplaceStatus(2, 0); }
    ZelVisuContext* GetContext() const { return m_context; }

private:
    void ReplaceStatus(uint32_t old, uint32_t status) { m_status.compare_exchange_strong(old, status); }
    void RetryRefused();
    void Release(ZelVisGPUStorage& storage, std::vector<unsigned int>& handles);
    static void DeleteHandles(std::vector<unsigned int>& handles);

    static std::atomic<unsigned int> s_losses;

    uint32_t m_freeMemory;
    const uint32_t m_memory;
    std::optional<uint32_t> m_memoryAtRefusal;
    std::atomic<uint32_t> m_status = 0;
    uint16_t m_frame = 1; // never 0
    ZelVisuContext* m_context;
    std::vector<std::vector<ZelVisGPUStorage>> m_storages; // by space, then by id - 1
};
