#include "kernel/gpu/ZelDriverGateway.h"

#include "kernel/gpu/ZelDriverEntries.h"
#include "kernel/supports/ZelCharacterFont.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelLetters.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/framework/ZelTrace.h"

#include <atomic>
#include <cstdio>
#include <cstring>

namespace {
constexpr int fileNameSize = 64;

// An entry of a library chosen at each look-up. A missing one is looked up again at every call, a found one never.
template<class Function> class Entry {
public:
    constexpr Entry(const char* name, char* (*chooseLibrary)(char*) = ChooseDriverLibrary)
        : m_name(name), m_chooseLibrary(chooseLibrary)
    {
    }

    Function* Find()
    {
        void* address = m_address.load(std::memory_order_acquire);
        if (!address) {
            char fileName[fileNameSize];
            address = ZelGetEntryPoint(m_chooseLibrary(fileName), m_name);
            if (address) m_address.store(address, std::memory_order_release);
        }
        return reinterpret_cast<Function*>(address);
    }

    // The entry's answer, or 0, null or nothing when it is missing.
    template<class... Arguments> auto operator()(Arguments&&... arguments)
    {
        Function* function = Find();
        using Answer = decltype(function(arguments...));
        return function ? function(arguments...) : Answer();
    }

private:
    const char* m_name;
    char* (*m_chooseLibrary)(char*);
    std::atomic<void*> m_address{nullptr};
};

#define DRIVER_ENTRY(Name) constinit Entry<decltype(Driver_##Name)> s_##Name("Driver_" #Name)
DRIVER_ENTRY(DrawMenb);
DRIVER_ENTRY(GetShadowMappingAbilityFlag);
DRIVER_ENTRY(IsOpenGLExtensionPresent);
DRIVER_ENTRY(GetRGBASize);
DRIVER_ENTRY(GetMaxViewportSize);
DRIVER_ENTRY(GetSoftMaxViewportSize);
DRIVER_ENTRY(GetMaxTextureSize);
DRIVER_ENTRY(GetMaxPBufferSize);
DRIVER_ENTRY(GetOGLVendor);
DRIVER_ENTRY(GetPBufferSupport);
DRIVER_ENTRY(IsClippingSectionsSupported);
DRIVER_ENTRY(HasShaderEffect);
DRIVER_ENTRY(DeleteRenderData);
DRIVER_ENTRY(DeleteRenderAllData);
DRIVER_ENTRY(DeleteDLTexture);
DRIVER_ENTRY(UncompressDXTNPixelImage);
DRIVER_ENTRY(CreateGraphicWindow);
DRIVER_ENTRY(CreateGraphicWindowAux);
DRIVER_ENTRY(CreateSupport);
DRIVER_ENTRY(CreateHardOcclusionSupport);
DRIVER_ENTRY(SpecificCreateVisuContextFactory);
DRIVER_ENTRY(GetClusterEngine);
DRIVER_ENTRY(ServeScreen);
DRIVER_ENTRY(FindVisual);
DRIVER_ENTRY(IsVisualStereo);
#undef DRIVER_ENTRY

bool DecideOnGraphics()
{
    if (ZelSysGetBatchMode() == 2) return false;
    const char* noGraphics = ZelGetEnv("ZelDLGBOUCHON");
    return !noGraphics || (!ZelEqualsIgnoringCase(noGraphics, "yes") && !ZelEqualsIgnoringCase(noGraphics, "oui"));
}

char* ChooseTesselationOrDriverLibrary(char* buffer)
{
    return ZelGetEnv("ZelVisTesselation") ? ChooseTesselationLibrary(buffer) : ChooseDriverLibrary(buffer);
}
constinit Entry<decltype(Driver_Tesselation)> s_tesselation("Driver_Tesselation", ChooseTesselationOrDriverLibrary);
constinit Entry<decltype(Driver_Tesselation)> s_softTesselation("Driver_Tesselation", ChooseTesselationLibrary);
}

char* ChooseDriverLibrary(char* buffer)
{
    static const bool hasGraphics = DecideOnGraphics();
    const char* name = hasGraphics ? "libZelVisOpenGL.so" : "libZelVisNoGraphicalAPI.so";
    if (ZelGetEnv("ZelDetectGraphicNeeded")) name = "libZelVisDetectGraphicNeeded.so";
    return std::strcpy(buffer, name);
}

char* ChooseTesselationLibrary(char* buffer) { return std::strcpy(buffer, "libZelVisTesselation.so"); }

int DrawMenb(int code) { return s_DrawMenb(code); }

unsigned short GetShadowMappingAbilityFlag(ZelVisShadowVersion version)
{
    return static_cast<unsigned short>(s_GetShadowMappingAbilityFlag(int(version)));
}

unsigned short IsOpenGLExtensionPresent(const char* name)
{
    return static_cast<unsigned short>(s_IsOpenGLExtensionPresent(name));
}

void GetRGBASize(unsigned int* red, unsigned int* green, unsigned int* blue, unsigned int* alpha)
{
    *red = *green = *blue = *alpha = 0;
    s_GetRGBASize(red, green, blue, alpha);
}

void GetMaxViewportSize(unsigned int* width, unsigned int* height)
{
    *width = *height = 0;
    s_GetMaxViewportSize(width, height);
}

void GetSoftMaxViewportSize(unsigned int* width, unsigned int* height)
{
    *width = *height = 0;
    s_GetSoftMaxViewportSize(width, height);
}

void GetMaxTextureSize(unsigned int* size)
{
    *size = 0;
    s_GetMaxTextureSize(size);
}

void GetMaxPBufferSize(int& width, int& height)
{
    width = height = 0;
    s_GetMaxPBufferSize(width, height);
}

int GetVendor() { return s_GetOGLVendor(); }
int GetPBufferSupport() { return s_GetPBufferSupport(); }
int IsClippingSectionsSupported() { return s_IsClippingSectionsSupported(); }
int HasShaderEffect(const char* name) { return s_HasShaderEffect(name); }

// Destructors call these, and may throw nothing: when memory is short, the driver keeps what should go.
template<class Entry, class... Values> static void Delete(Entry& entry, Values... values)
{
    ZelFailWhenMemoryIsShort(false, [&] { return entry(values...), true; });
}
void DeleteRenderData(void* handle) { Delete(s_DeleteRenderData, handle); }
void DeleteRenderAllData(unsigned int* handles, unsigned int count) { Delete(s_DeleteRenderAllData, handles, count); }
void DeleteDLTexture(const int texture) { Delete(s_DeleteDLTexture, texture); }

int UncompressDXTNPixelImage(const ZelPixelImage* in, ZelPixelImage*& out)
{
    out = nullptr;
    return s_UncompressDXTNPixelImage(in, out);
}

ZelGraphicWindow* createGraphicWindow(const int width, const int height)
{
    if (!s_CreateGraphicWindow.Find()) {
        char library[fileNameSize];
        [[maybe_unused]] static const int told = // once
            std::fprintf(stderr, "Nothing can be drawn: %s isn't there, or it can't be loaded\n",
                         ChooseDriverLibrary(library));
    }
    return s_CreateGraphicWindow(width, height);
}

ZelGraphicWindow* createGraphicWindowAux(const ZelSupport& support, char* name, const int a, const int b, const int c,
                                         const int d)
{
    return s_CreateGraphicWindowAux(support, name, a, b, c, d);
}

ZelSupport* createSupport(ZelSupport* reference, ZelPixelImage* target, void* display, int flag)
{
    ZelSupport* const support = s_CreateSupport(reference, target, display, flag);
    // Windows bring the font of texts with a size in pixels, but there may never be one.
    if (support && !support->GetCharacterFont()) ZelSupport::SetCharacterFont(new ZelCharacterFont(nullptr));
    return support;
}

ZelSupport* createSupport(ZelSupport* reference, ZelPixelImage* target, void* display)
{
    return createSupport(reference, target, display, 1);
}

ZelSupport* createSupport(ZelSupport* reference, ZelPixelImage* target)
{
    return reference && target ? createSupport(reference, target, nullptr, 1) : nullptr;
}

ZelSupport* createHardOcclusionSupport(ZelSupport* reference, float* values, ZelViewpoint* viewpoint, void* display)
{
    return s_CreateHardOcclusionSupport(reference, values, viewpoint, display);
}

ZelSupport* createHardOcclusionSupport(ZelSupport* reference, float* values, ZelViewpoint* viewpoint)
{
    return reference && values && viewpoint ? createHardOcclusionSupport(reference, values, viewpoint, nullptr)
                                            : nullptr;
}

ZelVisuContextFactory* DriverCreateVisuContextFactory() { return s_SpecificCreateVisuContextFactory(); }
ZelClusterEngine* DriverGetClusterEngine() { return s_GetClusterEngine(); }
int serveScreen(void* display, int screen) { return s_ServeScreen(display, screen); }
void* findVisual(void* display) { return s_FindVisual(display); }
int IsVisualStereo(void* display, void* visualInfo) { return s_IsVisualStereo(display, visualInfo); }

void TesselationOpt(float** vertices, const int contourCount, const int* contourSizes, int* primitiveCount,
                    int** indexCounts, int** primitiveKinds, int** indices, const int mode, int* vertexCount)
{
    s_tesselation(vertices, contourCount, contourSizes, primitiveCount, indexCounts, primitiveKinds, indices,
                  vertexCount, mode);
}

void TesselationOpt(float** vertices, const int contourCount, const int* contourSizes, int* primitiveCount,
                    int** indexCounts, int** primitiveKinds, int** indices, const int mode)
{
    int vertexCount = 0;
    TesselationOpt(vertices, contourCount, contourSizes, primitiveCount, indexCounts, primitiveKinds, indices, mode,
                   &vertexCount);
}

void Tesselation(float** vertices, const int contourCount, const int*, const int* contourSizes, int* primitiveCount,
                 int** indexCounts, int** primitiveKinds, int** indices)
{
    TesselationOpt(vertices, contourCount, contourSizes, primitiveCount, indexCounts, primitiveKinds, indices, 0);
}

void Tesselation(float** vertices, const int contourCount, const int*, const int* contourSizes, int* primitiveCount,
                 int** indexCounts, int** primitiveKinds, int** indices, int* vertexCount)
{
    TesselationOpt(vertices, contourCount, contourSizes, primitiveCount, indexCounts, primitiveKinds, indices, 0,
                   vertexCount);
}

void SoftTesselation(float** vertices, const int contourCount, const int* contourSizes, int* primitiveCount,
                     int** indexCounts, int** primitiveKinds, int** indices, const int mode, int* vertexCount)
{
    s_softTesselation(vertices, contourCount, contourSizes, primitiveCount, indexCounts, primitiveKinds, indices,
                      vertexCount, mode);
}
