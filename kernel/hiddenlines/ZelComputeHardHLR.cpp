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
    if (ZelGraphicWindow* const window = GetCurrentWindow())
        VisibilityComputation::Compute(*window, record, outlines, callback, {}, 0, true);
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
