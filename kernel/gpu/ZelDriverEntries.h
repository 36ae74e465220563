// The entry points of a graphics driver library. The kernel looks them up by name at run time and never links them: it
// calls the wrappers of ZelDriverGateway.h. Driver libraries include this header so that both sides agree.
#pragma once

class ZelClusterEngine;
class ZelGraphicWindow;
class ZelPixelImage;
class ZelSupport;
class ZelViewpoint;
class ZelVisuContextFactory;

extern "C" {
// One reference for the caller; null: viewers work as containers only.
ZelGraphicWindow* Driver_CreateGraphicWindow(int width, int height);
ZelGraphicWindow* Driver_CreateGraphicWindowAux(const ZelSupport&, char*, int, int, int, int);
// Off-screen, with the reference's settings and the image's size. Null display: the default one; null: can't.
ZelSupport* Driver_CreateSupport(ZelSupport* reference, ZelPixelImage* target, void* display, int flag);
ZelSupport* Driver_CreateHardOcclusionSupport(ZelSupport*, float*, ZelViewpoint*, void* display);
ZelVisuContextFactory* Driver_SpecificCreateVisuContextFactory(); // owned by the context manager; null without GL
ZelClusterEngine* Driver_GetClusterEngine();                      // null: no cluster. Asked at every frame: only return
int Driver_ServeScreen(void* display, int screen);                // 1: visuals are for windows there from now on
void* Driver_FindVisual(void* display); // an XVisualInfo that the caller frees with XFree; null: no window, no context
int Driver_IsVisualStereo(void* display, void* visualInfo);

int Driver_DrawMenb(int code); // code 0: 1 for a full GL driver; no answer but that one ever changes within a process
int Driver_GetShadowMappingAbilityFlag(int version);
int Driver_IsOpenGLExtensionPresent(const char* name);
void Driver_GetRGBASize(unsigned* red, unsigned* green, unsigned* blue, unsigned* alpha);
// Outputs stay as they are when unknown.
void Driver_GetMaxPBufferSize(int& width, int& height);
void Driver_GetMaxViewportSize(unsigned* width, unsigned* height);
void Driver_GetSoftMaxViewportSize(unsigned* width, unsigned* height);
void Driver_GetMaxTextureSize(unsigned* size);
int Driver_GetPBufferSupport();
int Driver_IsClippingSectionsSupported();
int Driver_HasShaderEffect(const char* name); // 1: a program of that name can be drawn with
int Driver_GetOGLVendor();

void Driver_DeleteRenderData(void* handle);                         // a table number in a pointer
void Driver_DeleteRenderAllData(unsigned* handles, unsigned count); // 0 entries stand for none
void Driver_DeleteDLTexture(int texture);

// 1: a new decoded image for the caller.
int Driver_UncompressDXTNPixelImage(const ZelPixelImage* in, ZelPixelImage*& out);

// Planar contours into triangles. The caller presets the outputs to 0 and null and frees all arrays with free(); on
// failure they stay as they are.
void Driver_Tesselation(float** vertices, // x, y pairs of all contours, from malloc; may be replaced by a larger array
                        int contourCount, const int* contourSizes, //
                        int* primitiveCount, int** indexCounts,
                        int** primitiveKinds,    // 4 triangles, 5 strip, 6 fan
                        int** indices,           // of all primitives, counted from 1
                        int* vertexCountPlusOne, // never null
                        int mode); // 0 polygons: odd winding; 1 and 2 glyphs, and any other value: non-zero winding
}
