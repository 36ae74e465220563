#pragma once

#include "kernel/images/ZelTexturePixelImage.h"

// A texture with several pictures, all of its own size and format, and the times at which they are meant to follow one
// another. Whoever draws it chooses the picture.
class ZelVizAnimatedTexture : public ZelTexturePixelImage {
    ZEL_CLASS(ZelVizAnimatedTexture, ZelTexturePixelImage)
    ZelVizAnimatedTexture(const int width, const int height, const ZelPixelImageFormat format);
    ZelVizAnimatedTexture(const ZelVizAnimatedTexture& source); // shares the pictures
    ~ZelVizAnimatedTexture() override;

    // Takes part in the picture's use. One that is too large is cut to its lower left part, one that is too small gets
    // a blank border; one that can't be converted isn't added. In these cases it ends here, unless others use it.
    void AddFrame(ZelTexturePixelImage* frame);
    unsigned int GetFramesCount() const { return unsigned(m_frames.Count()); }
    ZelTexturePixelImage* GetFrame(unsigned int index)
    {
        return index < GetFramesCount() ? m_frames[int(index)] : nullptr;
    }
    list<ZelTexturePixelImage>* GetFrameList() { return GetFramesCount() ? &m_frames : nullptr; }

    void SetFrameDelay(float delay) { m_frameDelay = delay; }
    void GetFrameDelay(float& delay) const { delay = m_frameDelay; }
    void SetIterationMax(unsigned int count) { m_iterationMax = count; }
    void GetIterationMax(unsigned int& count) const { count = m_iterationMax; }
    void SetTermDelay(float delay) { m_termDelay = delay; }
    void GetTermDelay(float& delay) const { delay = m_termDelay; }

    // The copies have pictures of their own and no times.
    ZelPixelImage* Duplicate() const override;
    ZelPixelImage* Duplicate(ZelPixelImageFormat format) const override;
    int ChangeFormat(ZelPixelImageFormat format) override; // of all pictures, or of none

    // Files hold one plain texture: the first picture.
    using ZelTexturePixelImage::Stream;
    void Stream(ZelStreamer& streamer, int reserved, ZelStreamFormat carrier) override;

private:
    ZelTexturePixelImage* Fit(ZelTexturePixelImage& frame) const; // itself, or a new one; null when that fails
    void Append(ZelTexturePixelImage* frame);
    void GiveBackFrames();

    list<ZelTexturePixelImage> m_frames; // one use of each
    float m_frameDelay = 0, m_termDelay = 0;
    unsigned int m_iterationMax = 0;
};
