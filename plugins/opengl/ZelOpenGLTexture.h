#pragma once

#include "kernel/gpu/ZelVisuTexture.h"

// A texture that frames are drawn into, by copies of the frame buffer.
class ZelOpenGLTexture final : public ZelVisuTexture {
public:
    using ZelVisuTexture::ZelVisuTexture;
    ~ZelOpenGLTexture() override { RemoveFromCGFx(); }

    void SetRectangleMode(int on) override; // coordinates in pixels
    int IsRectangleMode() override { return m_rectangle; }
    void CopyColorFromFrameBuffer(int x, int y, int width, int height) override;
    void CopyDepthFromFrameBuffer(int x, int y, int width, int height) override;

    // Effects read it by the name of their parameter.
    void DeclareToCGFx(const ZelString& parameter, ZelVisuContext*) override;
    void RemoveFromCGFx() override;
    static ZelOpenGLTexture* FindEffectInput(const char* parameter); // null: nothing is declared

protected:
    void CreateTextureObject(int& texture) override;
    void BindTextureObject(int texture) override;
    void DeleteTextureObject(int texture) override;

private:
    unsigned int GetTarget() const;
    void Copy(int x, int y, int width, int height);

    int m_rectangle = 0;
    int m_bound = 0; // drawing in between may bind others
};
