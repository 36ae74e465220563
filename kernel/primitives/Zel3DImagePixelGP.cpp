#include "kernel/primitives/Zel3DImagePixelGP.h"

#include "kernel/images/ZelPixelImage.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/PixelSize.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/framework/ZelTrace.h"

using namespace zel;

namespace {
constexpr int since = 1101720; // the first version of files with such images
}

Zel3DImagePixelGP::Zel3DImagePixelGP() = default;
Zel3DImagePixelGP::~Zel3DImagePixelGP() = default;

Zel3DImagePixelGP::Zel3DImagePixelGP(const ZelMathPointf& anchor, const ZelPixelImage* image, const int offsetX,
                                     const int offsetY)
    : m_offset{offsetX, offsetY}, m_anchor(anchor)
{
    TakeImage(image);
}

void Zel3DImagePixelGP::TakeImage(const ZelPixelImage* image)
{
    if (!image || !image->IsValid()) return;
    const bool isBilevel = image->GetFormat() == ZelPixelImageBiLevel;
    m_image = ZelRef<ZelPixelImage>::Take(isBilevel ? image->Duplicate(ZelPixelImageRGBA) : image->Duplicate());
}

void Zel3DImagePixelGP::ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport)
{
    if (!m_image || ImmediateDrawPrint(render, viewpoint, viewport)) return;
    render.ImmediateDraw3DImagePixel(&m_anchor.x, m_image.Get(), m_offset[0], m_offset[1], m_alphaMode);
}

// On paper the image stands in a plane that faces the eye, as large there as the pixels that it covers on the screen.
bool Zel3DImagePixelGP::ImmediateDrawPrint(ZelRender& render, const ZelViewpoint*, const ZelViewport* viewport)
{
    if (!viewport || !render.IsPrinting()) return false;
    if (!viewport->IsAKindOf(Zel3DViewport::MetaObject())) {
        ZelSysLogAbend("Zel3DImagePixelGP not in 3DViewpoint.");
        return false;
    }
    auto* const view = static_cast<Zel3DViewpoint*>(render.Get3DViewpoint());
    if (!view) return false;
    int width, height;
    m_image->GetSize(width, height);
    const PixelSize size(render, *view, m_anchor, width, height);
    const auto copy = ZelRef<ZelPixelImage>::Take(m_image->Duplicate());
    if (!copy) return true;
    copy->SetXPixelSize(size.x);
    copy->SetYPixelSize(size.y);

    Zel4x4Matrix plane = view->GetEyeToModelMatrix();
    plane.SetTranslation(ZelMathVectorf(m_anchor.x, m_anchor.y, m_anchor.z), 1);
    ZelRender* const inPlane = render.PushMatrix(plane);
    if (!inPlane) return false;
    constexpr float origin[] = {0, 0, 0};
    inPlane->ImmediateDraw3DImagePixel(origin, copy.Get(), m_offset[0], m_offset[1], m_alphaMode);
    render.PopMatrix(inPlane);
    return true;
}

void Zel3DImagePixelGP::Stream(ZelStreamer& streamer, int tag)
{
    const bool isKnown = streamer.GetVersion() >= since;
    if (tag) streamer.WriteUChar(isKnown ? ZelTag3DImagePixel : ZelTagNoForm);
    if (tag && !isKnown) return;
    ZelGraphicPrimitive::Stream(streamer, 0);
    if (!isKnown) return;
    streamer.WriteUChar(m_image ? 1 : 0);
    if (!m_image) return;
    m_image->Stream(streamer, 0, ZelStreamRaw);
    streamer.WriteFloat(&m_anchor.x, 3);
    for (const int value : {m_offset[0], m_offset[1], m_alphaMode}) streamer.WriteInt(value, 0);
}

void Zel3DImagePixelGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    unsigned char hasImage = 0;
    if (streamer.GetVersion() >= since) streamer.ReadUChar(hasImage);
    if (!hasImage) return;
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage);
    image->UnStream(streamer);
    // Scans say their size in a few bytes. Larger ones than any screen aren't believed.
    constexpr int64_t mostPixels = 1 << 24;
    int width = 0, height = 0;
    image->GetSize(width, height);
    if (image->GetFormat() == ZelPixelImageBiLevel && int64_t(width) * height > mostPixels) streamer.SetCorrupted();
    if (!streamer.IsCorrupted()) TakeImage(image.Get());
    streamer.ReadFloat(&m_anchor.x, 3);
    for (int* value : {&m_offset[0], &m_offset[1], &m_alphaMode}) streamer.ReadInt(*value);
}
