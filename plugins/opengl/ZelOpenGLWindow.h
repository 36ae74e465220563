#pragma once

#include "plugins/opengl/ZelOpenGLTarget.h"

// Shows its picture in the drawing area of the kernel's window.
class ZelOpenGLWindow final : public ZelOpenGLTarget<ZelGraphicWindow> {
public:
    ZelOpenGLWindow(int width, int height);

    using ZelGraphicWindow::ResizeWindow;
    void ResizeWindow() override;
    void Expose() override;
    void LeaveWindow() override { DropContext(); }
    void* ReadFrameBuffer(int code, int flag) override;
    void SetPolygonDrawingMode(int mode) override { SetWires(mode == 1); }

private:
    ZelVisuContext* MakeContext() override;
    void ShowPicture(zel::OpenGLCanvas& canvas) override;
};
