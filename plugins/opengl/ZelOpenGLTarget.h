#pragma once

#include "kernel/supports/ZelGraphicWindow.h"
#include "plugins/opengl/ZelOpenGLContext.h"

#include <utility>

namespace zel {
class OpenGLCanvas;
}

int TakeSupportId(); // 1, 2, ...

// What windows and off-screen supports have in common: both draw into pictures of their own (OpenGLCanvas), so that
// a picture that was shown can be read, kept and drawn over. Operations make the context current themselves.
template<class Base> class ZelOpenGLTarget : public Base {
public:
    template<class... Arguments> explicit ZelOpenGLTarget(Arguments&&... arguments)
        : Base(std::forward<Arguments>(arguments)...)
    {
        this->SetPBufferActivated(1); // else shadow maps shrink to the support's own size
    }
    ~ZelOpenGLTarget() override { DropContext(); }

    short SetContext() override;
    void UnsetContext() override;
    ZelVisuContext* GetVisuContext() override; // made when it can be; null before
    ZelCullingRender* CreateCullingRender() override;
    ZelDrawRender* CreateDrawingRender() override; // one that draws nothing when the context is refused

    void Clear() override; // in the background colour
    void Clear(int mask) override;
    void Clear(int mask, const ZelVisColorf& color) override;
    void ClearStencil(int value) override;
    void Swap() override;
    void SwapBackBuffer() override;
    void SaveRenderBuffer() override;
    void RestoreRenderBuffer() override;
    void SetViewportSize(int width, int height) override;
    void DrawMapToWindow(ZelVisuTexture* texture, float x, float y, float width, float height) override;
    void DrawMapToWindow(int texture, float x, float y, float width, float height) override;

    // What is drawn "in front" is shown at the next switch back.
    void SwitchBack() override;
    void SwitchBackLeft() override;
    void SwitchBackRight() override;
    void SwitchFrontLeft() override;
    void SwitchFrontRight() override;

    HRESULT GivePBuffer(int& width, int& height) override;
    void RendertoPixelBuffer(int on) override;
    void BeginShadowMapRendering() override;
    void EndShadowMapRendering() override;

    ZelPixelImage* GrabPixelImage(int x, int y, int width, int height, ZelPixelImage* target, int) override;
    ZelPixelImage* ReadPixelImage(int x, int y, int width, int height, ZelPixelImage* target, int) override;
    void* ReadZBuffer(int code) override;
    void WriteZBuffer(int code, void* values) override;

    void ReadSprites(int) override;
    void GetSprites(void** colors, void** depths) override; // not null: kept
    void EmptySprites() override;

    int GetContextId() override;
    int GetLocalContextId() override { return GetContextId(); }
    int GetSupportId() override { return m_supportId; }

protected:
    virtual ZelVisuContext* MakeContext() = 0; // null: not yet, or refused
    virtual void ShowPicture(zel::OpenGLCanvas& canvas) = 0;
    void DropContext(); // while its window is still there

    // Runs an operation on the canvas in the context, and answers its result; nothing, 0 or null when refused.
    template<class Operation> auto InContext(Operation operation)
        -> decltype(operation(std::declval<zel::OpenGLCanvas&>()))
    {
        using Result = decltype(operation(std::declval<zel::OpenGLCanvas&>()));
        if (!SetContext()) return Result();
        struct Use {
            ZelOpenGLTarget& target;
            ~Use() { target.UnsetContext(); }
        } use{*this};
        return operation(GetCanvas());
    }

private:
    ZelOpenGLContext& GetContext() { return *static_cast<ZelOpenGLContext*>(this->m_visuContext); }
    zel::OpenGLCanvas& GetCanvas() { return GetContext().GetCanvas(); }
    void EndFrame();

    int m_supportId = TakeSupportId();
    int m_pixelBufferWidth = 0, m_pixelBufferHeight = 0; // as granted
};

extern template class ZelOpenGLTarget<ZelSupport>;
extern template class ZelOpenGLTarget<ZelGraphicWindow>;
