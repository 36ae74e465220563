#include "plugins/opengl/ZelOpenGLWindow.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "plugins/opengl/OpenGLCanvas.h"
#include "plugins/opengl/ZelOpenGLDisplay.h"

#include <cstdlib>

#include <X11/Intrinsic.h>

using namespace zel;
#undef Expose

ZelOpenGLWindow::ZelOpenGLWindow(int width, int height) : ZelOpenGLTarget(width, height)
{
    SetUndrawMode(1); // elements drawn over the picture go when its copy comes back
}

ZelVisuContext* ZelOpenGLWindow::MakeContext()
{
    const Widget widget = GetWidget();
    if (!widget || !XtIsRealized(widget)) return nullptr;
    return ZelVisualizationScheduler::GetContextManager()->CreateContext(XtDisplay(widget), XtWindow(widget), 1);
}

void ZelOpenGLWindow::ShowPicture(OpenGLCanvas& canvas)
{
    if (!canvas.HasContent() || !ZelOpenGLDisplay::HasWindow(m_visuContext->GetDrawable())) return;
    // GL may have asked for the window's size before it changed, and asks anew only when buffers are swapped.
    for (int times = canvas.TakeNewSize() ? 2 : 1; times > 0; --times) {
        canvas.Show(GetStereoMode() != 0);
        ZelOpenGLDisplay::Swap();
    }
}

void ZelOpenGLWindow::ResizeWindow()
{
    if (GetWidget()) XSync(XtDisplay(GetWidget()), False); // GL asks for the size through another connection
}

void ZelOpenGLWindow::Expose()
{
    const bool shown = InContext([this](OpenGLCanvas& canvas) {
        ShowPicture(canvas);
        return canvas.HasContent();
    });
    if (!shown) ZelVisualizationScheduler::GetInstance()->DrawRequest(this);
}

void* ZelOpenGLWindow::ReadFrameBuffer(int, int)
{
    return InContext([](OpenGLCanvas& canvas) -> void* {
        OpenGLPicture& picture = canvas.GetPicture();
        const size_t size = 4 * size_t(picture.GetWidth()) * size_t(picture.GetHeight());
        auto* const pixels = static_cast<uint8_t*>(std::malloc(size));
        if (pixels) picture.ReadColors(0, 0, picture.GetWidth(), picture.GetHeight(), pixels);
        return pixels;
    });
}
