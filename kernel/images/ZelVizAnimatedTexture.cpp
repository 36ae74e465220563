#include "kernel/images/ZelVizAnimatedTexture.h"

#include "platform/framework/ZelRef.h"

#include <algorithm>
#include <vector>

ZelVizAnimatedTexture::ZelVizAnimatedTexture(const int width, const int height, const ZelPixelImageFormat format)
    : ZelTexturePixelImage(width, height, format)
{
}

ZelVizAnimatedTexture::ZelVizAnimatedTexture(const ZelVizAnimatedTexture& source)
    : ZelTexturePixelImage(source), m_frameDelay(source.m_frameDelay), m_termDelay(source.m_termDelay),
      m_iterationMax(source.m_iterationMax)
{
    for (int i = 0; i < source.m_frames.Count(); ++i) Append(source.m_frames[i]);
}

ZelVizAnimatedTexture::~ZelVizAnimatedTexture() { GiveBackFrames(); }

void ZelVizAnimatedTexture::Append(ZelTexturePixelImage* frame)
{
    frame->AddReference();
    m_frames.Append(frame);
}

void ZelVizAnimatedTexture::GiveBackFrames()
{
    for (int i = 0; i < m_frames.Count(); ++i) {
        m_frames[i]->SubReference();
        m_frames[i]->Destroy();
    }
    m_frames.Empty();
}

ZelTexturePixelImage* ZelVizAnimatedTexture::Fit(ZelTexturePixelImage& frame) const
{
    int width, height, frameWidth, frameHeight;
    GetSize(width, height);
    frame.GetSize(frameWidth, frameHeight);
    if (frameWidth == width && frameHeight == height && frame.ChangeFormat(GetFormat()) == 0) return &frame;

    // Its lower left part, or all of a read-only one, at the top of a blank picture
    const int columns = std::min(width, frameWidth), rows = std::min(height, frameHeight);
    const auto part = ZelRef<ZelPixelImage>::Take(frame.CreateSubImage(0, 0, columns, rows));
    const auto picture = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, frame.GetFormat()));
    if (!part || picture->InsertPixelImage(0, height - rows, part.Get(), 0) != 0) return nullptr;
    auto* const fitting = new ZelTexturePixelImage(*picture);
    if (fitting->ChangeFormat(GetFormat()) == 0) return fitting;
    fitting->Destroy();
    return nullptr;
}

void ZelVizAnimatedTexture::AddFrame(ZelTexturePixelImage* frame)
{
    if (!frame) return;
    frame->AddReference();
    if (ZelTexturePixelImage* const fitting = Fit(*frame)) Append(fitting);
    frame->SubReference();
    frame->Destroy(); // unless somebody uses it
}

ZelPixelImage* ZelVizAnimatedTexture::Duplicate() const { return Duplicate(GetFormat()); }

ZelPixelImage* ZelVizAnimatedTexture::Duplicate(ZelPixelImageFormat format) const
{
    int width, height;
    GetSize(width, height);
    auto* const copy = new ZelVizAnimatedTexture(width, height, format);
    for (int i = 0; i < m_frames.Count(); ++i) copy->AddFrame(new ZelTexturePixelImage(*m_frames[i]));
    return copy;
}

int ZelVizAnimatedTexture::ChangeFormat(ZelPixelImageFormat format)
{
    if (format == GetFormat()) return 0;
    std::vector<ZelTexturePixelImage*> converted; // others may share the present ones
    int code = 0;
    for (int i = 0; i < m_frames.Count() && code == 0; ++i) {
        converted.push_back(new ZelTexturePixelImage(*m_frames[i]));
        code = converted.back()->ChangeFormat(format);
    }
    if (code == 0) code = ZelTexturePixelImage::ChangeFormat(format);
    if (code != 0) {
        for (ZelTexturePixelImage* frame : converted) frame->Destroy();
        return code;
    }
    GiveBackFrames();
    for (ZelTexturePixelImage* frame : converted) Append(frame);
    return 0;
}

void ZelVizAnimatedTexture::Stream(ZelStreamer& streamer, int reserved, ZelStreamFormat carrier)
{
    if (GetFramesCount())
        m_frames[0]->Stream(streamer, reserved, carrier);
    else
        ZelTexturePixelImage::Stream(streamer, reserved, carrier);
}
