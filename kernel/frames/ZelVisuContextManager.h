#pragma once

#include <memory>

class ZelVisuContextFactory;
class ZelVisuTexture;
enum ZelTextureFormat : int;

// The rendering contexts of the process; ZelVisualizationScheduler has the one there is.
class ZelVisuContextManager {
public:
    ZelVisuContextManager();
    ZelVisuContextManager(const ZelVisuContextManager&) = delete;
    ZelVisuContextManager& operator=(const ZelVisuContextManager&) = delete;
    virtual ~ZelVisuContextManager();

    ZelVisuTexture* CreateVisuTexture(int width, int height, ZelTextureFormat format); // the factory's

private:
    std::unique_ptr<ZelVisuContextFactory> m_factory; // the driver's; null when it has none
};
