// The entry points that the kernel looks up. What needs no GL comes from sources shared with the other driver.
#include "kernel/gpu/ZelDriverEntries.h"
#include "kernel/gpu/ZelVisuContextFactory.h"
#include "kernel/images/ZelPixelImage.h"
#include "plugins/opengl/OpenGLEffects.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLContextFactory.h"
#include "plugins/opengl/ZelOpenGLDisplay.h"
#include "plugins/opengl/ZelOpenGLGeometry.h"
#include "plugins/opengl/ZelOpenGLSupport.h"
#include "plugins/opengl/ZelOpenGLWindow.h"

#include <algorithm>
#include <limits>
#include <span>

using namespace zel;

namespace {
using Limits = ZelOpenGLContextFactory::Limits;

// While it is 0, every light of a scene counts as one too many.
[[maybe_unused]] const int lightCount = ZelSupport::_MaxNbLight = 8;
}

// --- What draws ---

ZelSupport* Driver_CreateSupport(ZelSupport* reference, ZelPixelImage* target, void* display, int)
{
    if (!reference || !target || !target->IsValid()) return nullptr;
    int width = 0, height = 0;
    target->GetSize(width, height);
    if (std::max(width, height) > ZelOpenGLContextFactory::GetLimits().renderBufferSize) return nullptr;
    auto* const support = new ZelOpenGLSupport(*reference, *target, display);
    if (support->SetContext()) { // with the memory for its picture
        support->UnsetContext();
        return support;
    }
    support->Release();
    return nullptr;
}

ZelGraphicWindow* Driver_CreateGraphicWindow(int width, int height)
{
    return ZelOpenGLDisplay::IsUsable(nullptr) ? new ZelOpenGLWindow(width, height) : nullptr;
}
ZelGraphicWindow* Driver_CreateGraphicWindowAux(const ZelSupport&, char*, int, int, int, int) { return nullptr; }
ZelSupport* Driver_CreateHardOcclusionSupport(ZelSupport*, float*, ZelViewpoint*, void*) { return nullptr; }
ZelClusterEngine* Driver_GetClusterEngine() { return nullptr; }

ZelVisuContextFactory* Driver_SpecificCreateVisuContextFactory()
{
    return ZelOpenGLDisplay::IsUsable(nullptr) ? new ZelOpenGLContextFactory : nullptr;
}
int Driver_ServeScreen(void* display, int screen) { return ZelOpenGLDisplay::ServeScreen(display, screen); }
void* Driver_FindVisual(void* display) { return ZelOpenGLDisplay::FindVisual(display); }
int Driver_IsVisualStereo(void* display, void* visualInfo) { return ZelOpenGLDisplay::IsStereo(display, visualInfo); }

// --- What the driver can do ---

int Driver_DrawMenb(int code)
{
    switch (code) {
    case 0: return ZelOpenGLDisplay::IsUsable(nullptr);
    case 4:
    case 5:
    case 10: return 1;  // runs of edges and faces; equal attributes recorded once
    case 100: return 1; // planes cut elements away before they are drawn
    case 110:
    case 120: return 1;                               // faces and merged lines are kept on the graphics card,
    case 112: return std::numeric_limits<int>::max(); // and made anew when their textures don't fit
    default: return 0;
    }
}

int Driver_GetShadowMappingAbilityFlag(int version) { return version >= 0 && version <= 5; }
int Driver_IsOpenGLExtensionPresent(const char*) { return 0; }
int Driver_GetPBufferSupport() { return 1; }
int Driver_IsClippingSectionsSupported() { return 1; }
int Driver_HasShaderEffect(const char* name) { return !OpenGLEffects::FindSource(name).empty(); }
int Driver_GetOGLVendor() { return 0; }

void Driver_GetRGBASize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha)
{
    *red = *green = *blue = *alpha = 8; // of the pictures, whatever the screen has
}

void Driver_GetMaxPBufferSize(int& width, int& height)
{
    if (const int size = ZelOpenGLContextFactory::GetLimits().renderBufferSize) width = height = size;
}

void Driver_GetMaxViewportSize(unsigned* width, unsigned* height)
{
    const Limits& limits = ZelOpenGLContextFactory::GetLimits();
    if (!limits.viewportWidth) return;
    *width = unsigned(limits.viewportWidth);
    *height = unsigned(limits.viewportHeight);
}

void Driver_GetSoftMaxViewportSize(unsigned* width, unsigned* height) { Driver_GetMaxViewportSize(width, height); }

void Driver_GetMaxTextureSize(unsigned* size)
{
    if (const int largest = ZelOpenGLContextFactory::GetLimits().textureSize) *size = unsigned(largest);
}

// --- What elements leave behind ---

void Driver_DeleteRenderData(void* handle)
{
    ZelOpenGLGeometry::Get().Release(unsigned(reinterpret_cast<uintptr_t>(handle)));
}

void Driver_DeleteRenderAllData(unsigned* handles, unsigned count)
{
    for (const unsigned handle : std::span(handles, count)) ZelOpenGLGeometry::Get().Release(handle);
}

void Driver_DeleteDLTexture(int texture) { ZelOpenGLContext::DeleteTexture(unsigned(texture)); }
