#include "plugins/opengl/ZelOpenGLTarget.h"

#include "kernel/core/ZelColorMap.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "kernel/gpu/ZelVisuTexture.h"
#include "platform/framework/ZelShortMemory.h"
#include "plugins/opengl/OpenGLCanvas.h"
#include "plugins/opengl/ZelOpenGLContextFactory.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>

#include <epoxy/gl.h>

using namespace zel;

namespace {
constexpr int backgroundEntry = 254;   // of the colour map
constexpr uint16_t storageLife = 1000; // frames that the copy of an unused element stays on the graphics card
enum DepthCode { depthBytes = 0, depthFloats = 6 };

template<class Value> Value* Allocate(size_t count) { return static_cast<Value*>(std::malloc(count * sizeof(Value))); }
}

int TakeSupportId()
{
    static std::atomic<int> last{0};
    return ++last;
}

// --- Context ---

template<class Base> ZelVisuContext* ZelOpenGLTarget<Base>::GetVisuContext()
{
    if (!this->m_visuContext) this->m_visuContext = MakeContext();
    return this->m_visuContext;
}

template<class Base> short ZelOpenGLTarget<Base>::SetContext()
{
    if (!GetVisuContext()) return 0;
    ZelVisuContextManager& manager = *ZelVisualizationScheduler::GetContextManager();
    manager.SetCurrentContext(this->m_visuContext);
    const auto prepare = [this] {
        if (ZelOpenGLContext::GetCurrent() != this->m_visuContext) return false; // another thread has it
        GetCanvas().Prepare(int(this->GetWidth()), int(this->GetHeight()));
        return true;
    };
    if (ZelFailWhenMemoryIsShort(false, prepare)) return 1;
    manager.UnsetCurrentContext(this->m_visuContext);
    return 0;
}

template<class Base> void ZelOpenGLTarget<Base>::UnsetContext()
{
    if (this->m_visuContext) ZelVisualizationScheduler::GetContextManager()->UnsetCurrentContext(this->m_visuContext);
}

template<class Base> void ZelOpenGLTarget<Base>::DropContext()
{
    if (ZelVisuContext* const context = std::exchange(this->m_visuContext, nullptr))
        ZelVisualizationScheduler::GetContextManager()->DestroyContext(context);
}

template<class Base> int ZelOpenGLTarget<Base>::GetContextId()
{
    return this->m_visuContext ? this->m_visuContext->GetContextId() : 0;
}

template<class Base> ZelCullingRender* ZelOpenGLTarget<Base>::CreateCullingRender()
{
    if (this->m_visuContext) GetContext().GetGPUStorageManager()->NoteWalk();
    return Base::CreateCullingRender();
}

template<class Base> ZelDrawRender* ZelOpenGLTarget<Base>::CreateDrawingRender()
{
    ZelDrawRender* const render =
        InContext([this](OpenGLCanvas&) { return new ZelOpenGLDrawRender(*this, GetContext()); });
    return render ? render : Base::CreateDrawingRender();
}

// --- Frames ---

template<class Base> void ZelOpenGLTarget<Base>::Clear()
{
    Clear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

template<class Base> void ZelOpenGLTarget<Base>::Clear(int mask)
{
    ZelVisColorf color(0, 0, 0, 1);
    this->GetColorMap()->GetColor(backgroundEntry, &color.red, &color.green, &color.blue);
    Clear(mask, color);
}

template<class Base> void ZelOpenGLTarget<Base>::Clear(int mask, const ZelVisColorf& color)
{
    InContext([&](OpenGLCanvas& canvas) {
        canvas.Clear(unsigned(mask), {color.red, color.green, color.blue, color.alpha});
    });
}

template<class Base> void ZelOpenGLTarget<Base>::ClearStencil(int value)
{
    InContext([&](OpenGLCanvas& canvas) { canvas.GetPicture().Clear(GL_STENCIL_BUFFER_BIT, {}, value); });
}

template<class Base> void ZelOpenGLTarget<Base>::Swap()
{
    InContext([this](OpenGLCanvas& canvas) {
        ShowPicture(canvas);
        EndFrame();
    });
    Base::Swap();
}

template<class Base> void ZelOpenGLTarget<Base>::EndFrame()
{
    ZelVisGPUStorageManager& manager = *GetContext().GetGPUStorageManager();
    manager.NoteEndOfFrame();
    if (manager.GetFrame() % 64 == 0) { // seldom, since it looks at every element
        manager.ResetUnusedStorages(storageLife);
        manager.DestroyAllUnusedStorages();
    }
    ZelVisGPUStorageManager::sFreeStorageInAllManagers();
}

template<class Base> void ZelOpenGLTarget<Base>::SwapBackBuffer()
{
    InContext([this](OpenGLCanvas& canvas) { ShowPicture(canvas); });
}

template<class Base> void ZelOpenGLTarget<Base>::SaveRenderBuffer()
{
    InContext([](OpenGLCanvas& canvas) { canvas.Save(); });
}

template<class Base> void ZelOpenGLTarget<Base>::RestoreRenderBuffer()
{
    InContext([](OpenGLCanvas& canvas) { canvas.Restore(); });
}

template<class Base> void ZelOpenGLTarget<Base>::SetViewportSize(int width, int height)
{
    InContext([&](OpenGLCanvas&) {
        GetContext().FlushDrawing();
        glViewport(0, 0, std::max(width, 0), std::max(height, 0));
    });
}

template<class Base>
void ZelOpenGLTarget<Base>::DrawMapToWindow(ZelVisuTexture* texture, float x, float y, float width, float height)
{
    if (!texture) return;
    InContext([&](OpenGLCanvas& canvas) {
        canvas.DrawTexture(unsigned(texture->Bind(&GetContext())), x, y, width, height);
        texture->UnBind(&GetContext());
    });
}

template<class Base>
void ZelOpenGLTarget<Base>::DrawMapToWindow(int texture, float x, float y, float width, float height)
{
    if (!texture) return;
    InContext([&](OpenGLCanvas& canvas) { canvas.DrawTexture(unsigned(texture), x, y, width, height); });
}

// --- Which picture is drawn into ---

template<class Base> void ZelOpenGLTarget<Base>::SwitchBack()
{
    if (this->IsFrontBuffer()) SwapBackBuffer();
    Base::SwitchBack();
    InContext([](OpenGLCanvas& canvas) { canvas.UseMain(); });
}

template<class Base> void ZelOpenGLTarget<Base>::SwitchBackLeft()
{
    if (this->IsFrontBuffer()) SwapBackBuffer();
    Base::SwitchBackLeft();
    InContext([](OpenGLCanvas& canvas) { canvas.UseMain(); });
}

template<class Base> void ZelOpenGLTarget<Base>::SwitchBackRight()
{
    Base::SwitchBackRight();
    InContext([](OpenGLCanvas& canvas) { canvas.UseRightEye(); });
}

template<class Base> void ZelOpenGLTarget<Base>::SwitchFrontLeft()
{
    Base::SwitchFrontLeft();
    InContext([](OpenGLCanvas& canvas) { canvas.UseMain(); });
}

template<class Base> void ZelOpenGLTarget<Base>::SwitchFrontRight()
{
    Base::SwitchFrontRight();
    InContext([](OpenGLCanvas& canvas) { canvas.UseRightEye(); });
}

template<class Base> HRESULT ZelOpenGLTarget<Base>::GivePBuffer(int& width, int& height)
{
    const int largest = ZelOpenGLContextFactory::GetLimits().renderBufferSize;
    if (width < 1 || height < 1 || largest < 1) return E_FAIL;
    const int givenWidth = std::min(width, largest),
              givenHeight = std::min(height, largest); // both may be one variable
    height = m_pixelBufferHeight = givenHeight;
    width = m_pixelBufferWidth = givenWidth;
    return S_OK;
}

template<class Base> void ZelOpenGLTarget<Base>::RendertoPixelBuffer(int on)
{
    if (on && !m_pixelBufferWidth) return;
    InContext([&](OpenGLCanvas& canvas) {
        if (on)
            canvas.UsePixelBuffer(m_pixelBufferWidth, m_pixelBufferHeight);
        else
            canvas.UseMain();
    });
}

template<class Base> void ZelOpenGLTarget<Base>::BeginShadowMapRendering()
{
    int factor = 0, units = 0;
    this->GetShadowPolygonOffset(factor, units);
    InContext([&](OpenGLCanvas&) {
        GetContext().GetStates().SetPolygonOffsetFill(1);
        glPolygonOffset(GLfloat(-factor), 0); // until the next change of the state; see UseShadow
        glEnable(GL_DEPTH_CLAMP);             // what is nearer to the light than the map reaches casts a shadow, too
    });
}

template<class Base> void ZelOpenGLTarget<Base>::EndShadowMapRendering()
{
    InContext([&](OpenGLCanvas&) {
        GetContext().GetStates().SetPolygonOffsetFill(0);
        glDisable(GL_DEPTH_CLAMP);
    });
}

// --- Reading and writing ---

template<class Base>
ZelPixelImage* ZelOpenGLTarget<Base>::GrabPixelImage(int x, int y, int width, int height, ZelPixelImage* target, int)
{
    return InContext([&](OpenGLCanvas& canvas) {
        return ZelFailWhenMemoryIsShort<ZelPixelImage*>(
            nullptr, [&] { return canvas.ReadImage(x, y, width, height, target, false); });
    });
}

template<class Base>
ZelPixelImage* ZelOpenGLTarget<Base>::ReadPixelImage(int x, int y, int width, int height, ZelPixelImage* target, int)
{
    return InContext([&](OpenGLCanvas& canvas) {
        return ZelFailWhenMemoryIsShort<ZelPixelImage*>(
            nullptr, [&] { return canvas.ReadImage(x, y, width, height, target, true); });
    });
}

template<class Base> void* ZelOpenGLTarget<Base>::ReadZBuffer(int code)
{
    if (code != depthFloats && code != depthBytes) return nullptr;
    return InContext([&](OpenGLCanvas& canvas) -> void* {
        OpenGLPicture& picture = canvas.GetPicture();
        const size_t count = size_t(picture.GetWidth()) * size_t(picture.GetHeight());
        float* const depths = Allocate<float>(count);
        if (depths) picture.ReadDepths(0, 0, picture.GetWidth(), picture.GetHeight(), depths);
        if (code == depthFloats || !depths) return depths;
        uint8_t* const bytes = Allocate<uint8_t>(count);
        if (bytes) std::transform(depths, depths + count, bytes, [](float depth) { return uint8_t(depth * 255); });
        std::free(depths);
        return bytes;
    });
}

template<class Base> void ZelOpenGLTarget<Base>::WriteZBuffer(int code, void* values)
{
    if (!values || (code != depthFloats && code != depthBytes)) return;
    InContext([&](OpenGLCanvas& canvas) {
        OpenGLPicture& picture = canvas.GetPicture();
        if (code == depthFloats) return picture.WriteDepths(static_cast<const float*>(values));
        const auto* const bytes = static_cast<const uint8_t*>(values);
        std::vector<float> depths(size_t(picture.GetWidth()) * size_t(picture.GetHeight()));
        for (size_t i = 0; i < depths.size(); ++i) depths[i] = float(bytes[i]) / 255;
        picture.WriteDepths(depths.data());
    });
}

// --- Sprites ---

template<class Base> void ZelOpenGLTarget<Base>::ReadSprites(int)
{
    InContext([](OpenGLCanvas& canvas) { canvas.KeepSprites(); });
}

template<class Base> void ZelOpenGLTarget<Base>::GetSprites(void** colors, void** depths)
{
    OpenGLCanvas* const canvas = this->m_visuContext ? GetContext().FindCanvas() : nullptr;
    *colors = *depths = canvas && canvas->HasSprites() ? canvas : nullptr;
}

template<class Base> void ZelOpenGLTarget<Base>::EmptySprites()
{
    if (OpenGLCanvas* const canvas = this->m_visuContext ? GetContext().FindCanvas() : nullptr) canvas->ForgetSprites();
}

template class ZelOpenGLTarget<ZelSupport>;
template class ZelOpenGLTarget<ZelGraphicWindow>;
