#pragma once

#include <cstdint>
#include <vector>

class ZelVisuContext;

// The copy of one texture image in the memory of one GL context; the driver fills it.
struct ZelVisTexturesStorage {
    uint32_t texture = 0; // 0: none
    uint32_t state = 0;   // 0: must be loaded anew
};

// The textures of one GL context. A texture image has one storage id for its whole life, the same in every context.
class ZelVisTexturesStorageManager {
public:
    explicit ZelVisTexturesStorageManager(ZelVisuContext* context);
    virtual ~ZelVisTexturesStorageManager(); // the driver has called DestroyAllStorages before
    ZelVisTexturesStorageManager(const ZelVisTexturesStorageManager&) = delete;
    ZelVisTexturesStorageManager& operator=(const ZelVisTexturesStorageManager&) = delete;

    unsigned int CreateStorage(unsigned int id);        // id 0: a new one; answers 0 on failure
    ZelVisTexturesStorage* GetStorage(unsigned int id); // valid until the next CreateStorage; or null
    void DestroyStorage(unsigned int id);
    void DestroyAllStorages();
    ZelVisuContext* GetContext() const { return m_context; }

    static void sFreeStorageInAllManagers(unsigned int id);  // its image has died
    static void sResetStorageInAllManagers(unsigned int id); // its image has changed

private:
    ZelVisuContext* m_context;
    std::vector<ZelVisTexturesStorage> m_storages; // by id - 1
};
