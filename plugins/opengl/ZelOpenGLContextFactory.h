#pragma once

#include "kernel/gpu/ZelVisuContextFactory.h"

class ZelOpenGLContextFactory final : public ZelVisuContextFactory {
public:
    ZelOpenGLContextFactory();

    ZelVisuContext* NewContext(ZelVisuContext* share, void* display, unsigned long drawable) override;
    ZelVisuContext* NewOffScreenContext(ZelVisuContext* share, void* display, short kind, int width, int height,
                                        short flag) override;
    ZelVisuTexture* CreateVisuTexture(int width, int height, ZelTextureFormat format) override;
    void GetSpecialExtention() override;

    // What GL can do, asked when the context manager was made; 0: not known
    struct Limits {
        int textureSize = 0, renderBufferSize = 0, viewportWidth = 0, viewportHeight = 0;
    };
    static const Limits& GetLimits();
};
