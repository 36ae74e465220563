#pragma once

#include "kernel/gpu/ZelVisuTexture.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelString.h"
#include "platform/threads/ZelMutex.h"

#include <vector>

// The textures that the passes of frames draw into. One that nobody holds any more serves the next request of its kind;
// after three frames without one it goes. It exists while supports do.
class ZelVisuTextureManager {
public:
    struct Entry {
        ZelRef<ZelVisuTexture> texture;
        int age = 0; // goes down to 0 while the texture isn't used
        ZelString name;
        void* frameTag = nullptr; // what the last request was for
    };

    static ZelVisuTextureManager* Get() { return _manager; } // null without a support
    static void Instanciate();                               // by every support, as the next
    static void Release();

    // With a reference for the caller; null when the driver makes none.
    ZelVisuTexture* GenerateTexture(const char* name, void* frameTag, const ZelVisuTextureParameters& parameters,
                                    unsigned int width, unsigned int height, ZelTextureFormat format,
                                    unsigned int rectangle);
    // The entry that would serve this request; valid until the next change.
    Entry* Search(const ZelVisuTextureParameters& parameters, unsigned int width, unsigned int height,
                  ZelTextureFormat format, unsigned int rectangle);
    void Clean(); // once a frame
    void Empty();
    float ComputeUsedMemory();                                     // in MiB
    void SetDebugMode(unsigned int on) { m_debugMode = on != 0; }  // no texture serves twice in a frame
    void FillList(void* frameTag, list<ZelVisuTexture>& textures); // of that frame, by name

private:
    ZelVisuTextureManager() = default;
    static ZelVisuTextureManager* _manager;
    static int _ref;

    std::vector<Entry> m_entries;
    bool m_debugMode = false;
    ZelMutex m_mutex;
};
