#pragma once

#include "platform/framework/ZelRef.h"
#include "plugins/opengl/ZelOpenGLTarget.h"

// Draws without a window. What would be shown goes into an image.
class ZelOpenGLSupport final : public ZelOpenGLTarget<ZelSupport> {
public:
    ZelOpenGLSupport(const ZelSupport& reference, ZelPixelImage& image, void* display);
    ~ZelOpenGLSupport() override;
    void Draw() override; // with the passes that its settings ask for, as the frame manager has windows drawn

private:
    ZelVisuContext* MakeContext() override;
    void ShowPicture(zel::OpenGLCanvas& canvas) override;

    void* const m_contextDisplay;
    ZelRef<ZelPixelImage> m_image;
};
