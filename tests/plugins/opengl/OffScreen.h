#pragma once

#include "tests/plugins/opengl/Pictures.h"

#include <array>
#include <cstdint>
#include <epoxy/gl.h>
#include <vector>

// A picture for tests that draw with GL themselves: its context is current as long as it lives.
class OffScreen {
public:
    using Color = std::array<uint8_t, 4>;

    OffScreen(int width, int height) : m_width(width), m_height(height)
    {
        m_support = CreatePictureSupport(width, height);
        m_support->SetContext();
        glViewport(0, 0, width, height);
        Clear();
    }
    ~OffScreen() { m_support->UnsetContext(); }
    OffScreen(const OffScreen&) = delete;
    OffScreen& operator=(const OffScreen&) = delete;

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

private:
    int m_width, m_height;
    ZelRef<ZelSupport> m_support;
};
