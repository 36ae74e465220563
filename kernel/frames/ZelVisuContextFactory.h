#pragma once

class ZelVisuTexture;
enum ZelTextureFormat : int;

// Makes what belongs to rendering contexts; the graphics driver derives the real one from it.
class ZelVisuContextFactory {
public:
    ZelVisuContextFactory() = default;
    ZelVisuContextFactory(const ZelVisuContextFactory&) = delete;
    ZelVisuContextFactory& operator=(const ZelVisuContextFactory&) = delete;
    virtual ~ZelVisuContextFactory() = default;

    // With a reference for the caller; null when the driver has none.
    virtual ZelVisuTexture* CreateVisuTexture(int /*width*/, int /*height*/, ZelTextureFormat) { return nullptr; }
};
