#pragma once

#include "plugins/opengl/OpenGLPicture.h"

#include <memory>
#include <utility>
#include <vector>

class ZelPixelImage;

namespace zel {
// The pictures of one support. They live in its context, which is current whenever anything here is called.
class OpenGLCanvas {
public:
    explicit OpenGLCanvas(ZelOpenGLContext& context) : m_context(context) {}

    void Prepare(int width, int height);              // the size of the support; a changed one starts an empty picture
    OpenGLPicture& GetPicture() { return *m_target; } // what is drawn into at present
    bool HasContent() const { return m_hasContent; }  // since the last change of size
    bool TakeNewSize() { return std::exchange(m_hasNewSize, false); } // whether it has changed since the last call
    void Show(bool toBothEyes); // in the back buffer of the context's window; else the main picture alone
    void Clear(unsigned int mask, const float (&color)[4], int stencil = 0);

    void UseMain();
    void UseRightEye();
    void UsePixelBuffer(int width, int height);
    bool IsPixelBufferUsed() const { return m_target == m_pixelBuffer.get(); }

    // Pictures of floats, at least as large as the present one, for what a cut through solids needs.
    enum CutPicture { SectionSurfaces, SolidsAround, CutSurfaces, CutPictureCount };
    OpenGLPicture& GetCutPicture(CutPicture which);
    void Use(OpenGLPicture& picture); // until another one is asked for

    unsigned int CopyDepths(); // of the present picture; the texture stays until the next copy
    OpenGLPicture& GetDepthCopy() { return *m_depthCopy; }
    // A part of them once more, with the stencil of the present picture; it is bound
    OpenGLPicture& CopyCopiedDepths(const OpenGLPicture::Part& part);

    // A texture over a rectangle of the picture, in pixels from the lower left corner.
    void DrawTexture(unsigned int texture, float x, float y, float width, float height);

    // Anti-aliasing: each sample is drawn as a picture of its own, and the last one gives way to their mean.
    void AddSample(int sample, int count);
    // For each cell of a square grid the farthest depth in it, from the bottom row on; 1 where something is open.
    void ReadFarthestDepths(int size, float* depths);

    // Copies of the main picture, with that of the right eye once there is one
    void Save();
    void Restore();
    // Of the eye whose picture is drawn into
    void KeepSprites();
    void RestoreSprites();
    bool HasSprites() const { return m_hasSprites; }
    void ForgetSprites() { m_hasSprites = false; }

    // The rectangle as far as it lies within the picture, from the image's lower left corner on; without image a new
    // RGBA one for the caller. Null: failed. With coverage, a one-byte image is 255 where nothing was drawn, else 0.
    ZelPixelImage* ReadImage(int x, int y, int width, int height, ZelPixelImage* target, bool coverage);

private:
    void Replace(std::unique_ptr<OpenGLPicture>& picture, int width, int height,
                 OpenGLPicture::Precision precision = OpenGLPicture::Bytes);
    void Copy(OpenGLPicture& picture, std::unique_ptr<OpenGLPicture>& copy);
    bool IsRightEye() const { return m_rightEye && m_target == m_rightEye.get(); }
    void DrawTexture(unsigned int texture, float x, float y, float width, float height, float strength);

    ZelOpenGLContext& m_context;
    std::unique_ptr<OpenGLPicture> m_main, m_rightEye, m_pixelBuffer, m_saved, m_savedRight, m_sprites, m_spritesRight,
        m_samples, m_cuts[CutPictureCount], m_depthCopy, m_nextDepthCopy;
    OpenGLPicture* m_target = nullptr;
    std::vector<float> m_depths;   // keeps its memory from frame to frame
    int m_width = 0, m_height = 0; // as the support has them
    bool m_hasNewSize = false;
    bool m_hasContent = false, m_hasSaved = false, m_hasSprites = false;
};
}
