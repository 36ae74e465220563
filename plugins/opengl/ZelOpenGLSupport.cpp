#include "plugins/opengl/ZelOpenGLSupport.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelShortMemory.h"
#include "plugins/opengl/OpenGLCanvas.h"

using namespace zel;

ZelOpenGLSupport::ZelOpenGLSupport(const ZelSupport& reference, ZelPixelImage& image, void* display)
    : ZelOpenGLTarget(reference), m_contextDisplay(display), m_image(ZelRef<ZelPixelImage>::Share(&image))
{
    int width = 0, height = 0;
    image.GetSize(width, height);
    ScaleTo(float(width), float(height));
}

ZelOpenGLSupport::~ZelOpenGLSupport() = default;

void ZelOpenGLSupport::Draw()
{
    const bool isReady = ZelFailWhenMemoryIsShort(false, [this] {
        UpdateMirroring(); // may ask for other passes
        if (GetUpdatePassAlgoFlag() || !GetPassContainer()) UpdateAlgo();
        return true;
    });
    if (!isReady) return; // the next picture has them
    UncachePassContainer();
    DoDrawJob();
}

ZelVisuContext* ZelOpenGLSupport::MakeContext()
{
    ZelVisuContextManager& manager = *ZelVisualizationScheduler::GetContextManager();
    return manager.CreateOffScreenContext(m_contextDisplay ? m_contextDisplay : manager.GetDisplay(), 0, 1,
                                          int(GetWidth()), int(GetHeight()), 1);
}

void ZelOpenGLSupport::ShowPicture(OpenGLCanvas& canvas)
{
    canvas.UseMain();
    canvas.ReadImage(0, 0, int(GetWidth()), int(GetHeight()), m_image.Get(), false);
}
