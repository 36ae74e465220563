#pragma once

#include <array>
#include <cstdint>
#include <epoxy/gl.h>
#include <memory>
#include <vector>

// A GL context of the display's software driver with a frame buffer object to draw into.
class OffScreen {
public:
    using Color = std::array<uint8_t, 4>;

    OffScreen(int width, int height);
    OffScreen(const OffScreen&) = delete;
    OffScreen& operator=(const OffScreen&) = delete;
    ~OffScreen();

    void Clear()
    {
        glClearColor(0, 0, 0, 0);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    }
    Color Read(int x, int y) const // from the lower left corner
    {
        Color color;
        glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, color.data());
        return color;
    }
    std::vector<uint8_t> ReadAll() const // from the bottom up, four bytes a pixel
    {
        std::vector<uint8_t> pixels(size_t(m_width) * size_t(m_height) * 4);
        glReadPixels(0, 0, m_width, m_height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        return pixels;
    }
    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }

private:
    int m_width, m_height;
    struct Context; // GLX stays out of the tests: its macros are the names of others
    std::unique_ptr<Context> m_context;
    GLuint m_frameBuffer = 0, m_buffers[2] = {};
};
