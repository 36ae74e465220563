#pragma once

#include <cstdint>

class ZelOpenGLContext;

namespace zel {
// What a support draws into: colours, depths and a stencil of its own, which stay when the picture has been shown.
// Everything here needs its context to be current; elements that are still to be drawn are drawn first.
class OpenGLPicture {
public:
    enum Precision { Bytes, Floats, DepthsAlone }; // of the colours
    // At least 1 x 1; black. Short memory is thrown.
    OpenGLPicture(ZelOpenGLContext& context, int width, int height, Precision = Bytes);
    ~OpenGLPicture();
    OpenGLPicture(const OpenGLPicture&) = delete;
    OpenGLPicture& operator=(const OpenGLPicture&) = delete;

    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }
    unsigned int GetColor() const { return m_color; } // rectangle textures
    unsigned int GetDepths() const { return m_depthStencil; }
    unsigned int GetFrameBuffer() const { return m_frameBuffer; }

    void Bind(); // is drawn into and read from now on
    // GL bits. Whatever masks are set; the picture stays bound.
    void Clear(unsigned int mask, const float (&color)[4], int stencil = 0);
    void CopyFrom(OpenGLPicture& source);       // of the same size, whole; this one stays bound
    void CopyDepthsFrom(OpenGLPicture& source); // likewise, with the stencil
    struct Part {
        int left, bottom, right, top; // in pixels
    };
    void CopyDepthsFrom(OpenGLPicture& source, OpenGLPicture& stencil, const Part& part);
    void CopyStencilFrom(OpenGLPicture& source, const Part& part);
    void Show(unsigned int buffer); // copies the colours there: a back buffer of the context's window

    // The scene's depths. The nearer, the greater: floats keep their digits close to 0, which is nothing, and rounding
    // may not make that of what is farthest. Views that lie over the scene come after it.
    static constexpr double Farthest = 1e-7, Nearest = 0.5;

    // Rows from the bottom up; the rectangle lies within the picture.
    void ReadColors(int x, int y, int width, int height, uint8_t* rgba);
    // From 0 to 1, as the scene has them; 1: nothing
    void ReadDepths(int x, int y, int width, int height, float* depths);
    void WriteDepths(const float* depths); // all; the stencil stays

private:
    void Free();
    void Copy(OpenGLPicture& source, unsigned int mask, const Part& part);
    Part GetWhole() const { return {0, 0, m_width, m_height}; }

    ZelOpenGLContext& m_context;
    int m_width, m_height;
    unsigned int m_frameBuffer = 0, m_color = 0, m_depthStencil = 0;
};
}
