// The only way to the graphics driver library: one function for each operation, which looks the driver's entry up by
// name until it is found. Without library or entry they answer 0 or null, and outputs read 0.
#pragma once

#include "kernel/core/ZelVisShadowVersion.h"

class ZelClusterEngine;
class ZelGraphicWindow;
class ZelPixelImage;
class ZelSupport;
class ZelViewpoint;
class ZelVisuContextFactory;

// Both write a file name of at most 64 bytes and return the buffer.
char* ChooseDriverLibrary(char* buffer);
char* ChooseTesselationLibrary(char* buffer);

int DrawMenb(int code); // capability codes; askers keep the answers in ZelDriverCapabilities.h
unsigned short GetShadowMappingAbilityFlag(ZelVisShadowVersion version);
unsigned short IsOpenGLExtensionPresent(const char* name);
void GetRGBASize(unsigned int* red, unsigned int* green, unsigned int* blue, unsigned int* alpha);
void GetMaxViewportSize(unsigned int* width, unsigned int* height);
void GetSoftMaxViewportSize(unsigned int* width, unsigned int* height);
void GetMaxTextureSize(unsigned int* size);
void GetMaxPBufferSize(int& width, int& height);
int GetVendor();
int GetPBufferSupport();
int IsClippingSectionsSupported();
int HasShaderEffect(const char* name); // see ZelShaderEffect

void DeleteRenderData(void* handle);
void DeleteRenderAllData(unsigned int* handles, unsigned int count);
void DeleteDLTexture(const int texture);
int UncompressDXTNPixelImage(const ZelPixelImage* in, ZelPixelImage*& out);

// What is created comes with one reference for the caller.
ZelGraphicWindow* createGraphicWindow(const int width, const int height);
ZelGraphicWindow* createGraphicWindowAux(const ZelSupport& support, char* name, const int, const int, const int,
                                         const int);
// Pictures without a window: each Draw() fills the image with what the reference shows, a window's support or a plain
// one. It follows the scene and its views. What else is set, such as size, view modes, surroundings and the list of
// viewpoints, it takes over once: after a change, make a new picture. The lights, background and axis of a viewer go
// with it, so it must last as long. What is left out while views move, such as smooth borders, is left out here, too.
// Lines, texts and symbols grow with the image. Null: no X server has GL, GetMaxPBufferSize says that it is too large,
// or memory is short. Where a Draw() finds it short, the image stays as it was, and a ShortMemoryWatch around it tells.
// Each new picture waits for an X server that may be far: use one again and again. A narrower shape loses the sides.
// Drawings fit by their width after ScaleTo(width, width * windowHeight / windowWidth) and SetSize(width, height) of
// the new picture, which also keep texts, symbols and lines in proportion. Scenes fit when their viewpoint is zoomed
// out as well, for the Draw() and back, between BeginModification() and EndModification(0), unseen by users.
// Overlays at the sides are lost, too: meanwhile anchor the viewer's GetOverlayViewpoint() at the corner where they
// stand, with the pixel there as its origin.
ZelSupport* createSupport(ZelSupport* reference, ZelPixelImage* target, void* display, int flag);
ZelSupport* createSupport(ZelSupport* reference, ZelPixelImage* target, void* display);
ZelSupport* createSupport(ZelSupport* reference, ZelPixelImage* target);
ZelSupport* createHardOcclusionSupport(ZelSupport* reference, float* values, ZelViewpoint* viewpoint, void* display);
ZelSupport* createHardOcclusionSupport(ZelSupport* reference, float* values, ZelViewpoint* viewpoint);
ZelVisuContextFactory* DriverCreateVisuContextFactory();
ZelClusterEngine* DriverGetClusterEngine();
int serveScreen(void* display, int screen); // 1: windows there can be drawn into, and visuals are for them
void* findVisual(void* display);            // an XVisualInfo that the caller frees with XFree
int IsVisualStereo(void* display, void* visualInfo);

// Planar contours into triangles. The vertices (x, y pairs) come from malloc and may be replaced by a larger array.
// Preset the outputs to 0 and null; free the arrays with free(). Kinds: 4 triangles, 5 strip, 6 fan; indices count
// from 1. The vertex count is one more than there are. Mode 0 fills odd windings, others (glyphs) all that aren't zero.
void TesselationOpt(float** vertices, const int contourCount, const int* contourSizes, int* primitiveCount,
                    int** indexCounts, int** primitiveKinds, int** indices, const int mode, int* vertexCount);
void TesselationOpt(float** vertices, const int contourCount, const int* contourSizes, int* primitiveCount,
                    int** indexCounts, int** primitiveKinds, int** indices, const int mode);
// The same in mode 0; the kinds of the contours aren't used.
void Tesselation(float** vertices, const int contourCount, const int* contourKinds, const int* contourSizes,
                 int* primitiveCount, int** indexCounts, int** primitiveKinds, int** indices);
void Tesselation(float** vertices, const int contourCount, const int* contourKinds, const int* contourSizes,
                 int* primitiveCount, int** indexCounts, int** primitiveKinds, int** indices, int* vertexCount);
// Never asks the driver, always the tessellation library.
void SoftTesselation(float** vertices, const int contourCount, const int* contourSizes, int* primitiveCount,
                     int** indexCounts, int** primitiveKinds, int** indices, const int mode, int* vertexCount);
