#include "kernel/hiddenlines/ZelComputeHardHLR.h"

#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"

using namespace zel;

namespace {
ZelGraphicWindow* GetCurrentWindow()
{
    const ZelVizViewer* const viewer = ZelVizViewer::GetCurrentViewer();
    return viewer ? viewer->GetSupport() : nullptr;
}
}

void ZelComputeHardHLR::Compute(int record, int outlines, Callback::Plain callback)
{
    ZelGraphicWindow* const window = GetCurrentWindow();
    if (!window) return;
    const struct Settings {
        ~Settings()
        {
            window.RendertoPixelBuffer(0);
            window.SetNbJitteringSamples(samples);
        }
        ZelGraphicWindow& window;
        int samples;
    } before{*window, window->GetNbJitteringSamples()};
    window->SetNbJitteringSamples(1); // mixed colours name nothing
    int width = int(window->GetWidth()), height = int(window->GetHeight());
    // Beside the window's own picture, which it shows again whenever it is exposed.
    if (window->GivePBuffer(width, height) == S_OK) window->RendertoPixelBuffer(1);
    VisibilityComputation::Compute(*window, record, outlines, callback, {}, 0);
}

void ZelComputeHardHLR::GetMMInSupportUnitAndRatioWH(float& density, float& ratio)
{
    const ZelGraphicWindow* const window = GetCurrentWindow();
    if (!window) return;
    density = window->GetPixelDensity();
    ratio = window->GetPixelAspect();
}

void ZelComputeHardHLR::GetWidthAndHeight(float& width, float& height)
{
    const ZelGraphicWindow* const window = GetCurrentWindow();
    width = window ? window->GetWidth() : 0;
    height = window ? window->GetHeight() : 0;
}

void ZelComputeHardHLR::ClearGraphicWindow()
{
    if (ZelGraphicWindow* const window = GetCurrentWindow()) window->Clear();
}
