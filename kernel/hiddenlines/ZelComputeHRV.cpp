#include "kernel/hiddenlines/ZelComputeHRV.h"

#include "kernel/core/Screen.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/hiddenlines/ZelVisChangeManager.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/framework/ZelUnicodeString.h"

using namespace zel;

namespace {
zel::Screen s_lastScreen{};
}

ZelComputeHRV::ZelComputeHRV(Zel3DViewpoint* viewpoint, ZelSupport* referenceSupport, void* data,
                             ZelGraphicAttributeSet* attributes)
    : VisibilityComputation(viewpoint, data, attributes)
{
    if (ZelVisChangeManager* const manager = ZelVisChangeManager::GetWatching()) manager->RegisterComputation(this);
    if (!referenceSupport) return;
    m_target = ZelRef<ZelPixelImage>::Take(
        new ZelPixelImage(int(referenceSupport->GetWidth()), int(referenceSupport->GetHeight()), ZelPixelImageRGBA));
    m_support =
        ZelRef<ZelSupport>::Take(createSupport(referenceSupport, m_target.Get(), referenceSupport->GetDisplay(), 1));
    if (!m_support) return;
    m_support->RemoveClippingPlane();
    m_support->SetAntiAliasingMode(0);
    m_support->SetNbJitteringSamples(1); // mixed colours name nothing
    s_lastScreen = m_support->GetScreen();
}

ZelComputeHRV::~ZelComputeHRV()
{
    if (ZelVisChangeManager* const manager = ZelVisChangeManager::GetWatching()) manager->UnregisterComputation(this);
}

void ZelComputeHRV::BeforeDrawing(ZelSupport& support, Zel3DViewpoint& viewpoint)
{
    ZelVisChangeManager* const manager = ZelVisChangeManager::GetWatching();
    ZelVisDumpChannel* const channel = manager ? manager->CreateDumpChannel(this, "HRVEvents", "DumpDL") : nullptr;
    if (!channel) return;
    channel->SetValue("HRVSupport", &support);
    channel->SetValue("HRVViewpoint", &viewpoint);
    channel->Dump();
}

void ZelComputeHRV::Compute(int record, int outlines, Callback callback, unsigned int options)
{
    Compute(record, outlines, std::move(callback), {}, options);
}

void ZelComputeHRV::Compute(int record, int outlines, Callback callback, VizCallback vizCallback, unsigned int options)
{
    if (m_support) VisibilityComputation::Compute(*m_support, record, outlines, callback, vizCallback, options);
}

void ZelComputeHRV::ClearGraphicWindow()
{
    if (m_support) m_support->Clear();
}

void ZelComputeHRV::GetMMInSupportUnitAndRatioWH(float& density, float& ratio)
{
    density = s_lastScreen.density;
    ratio = s_lastScreen.aspect;
}

void ZelComputeHRV::GetWidthAndHeight(float& width, float& height)
{
    width = s_lastScreen.width;
    height = s_lastScreen.height;
}
