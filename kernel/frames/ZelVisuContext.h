#pragma once

class ZelVisGPUStorageManager;
class ZelVisTexturesStorageManager;

// A rendering context of the graphics driver, which derives the real ones from it.
class ZelVisuContext {
public:
    ZelVisuContext() = default;
    ZelVisuContext(const ZelVisuContext&) = delete;
    ZelVisuContext& operator=(const ZelVisuContext&) = delete;
    virtual ~ZelVisuContext() = default;

    // What its texture images and vertices occupy on the graphics card
    virtual ZelVisGPUStorageManager* GetGPUStorageManager() { return nullptr; }
    virtual ZelVisTexturesStorageManager* GetTexturesStorageManager() { return nullptr; }
};
