// The driver of a process without graphics: every operation is there, so that nobody looks for it again, and answers
// that there is nothing. Only what needs no GL works, and comes from the sources shared with the OpenGL driver.
#include "kernel/gpu/ZelDriverEntries.h"

ZelGraphicWindow* Driver_CreateGraphicWindow(int, int) { return nullptr; }
ZelGraphicWindow* Driver_CreateGraphicWindowAux(const ZelSupport&, char*, int, int, int, int) { return nullptr; }
ZelSupport* Driver_CreateSupport(ZelSupport*, ZelPixelImage*, void*, int) { return nullptr; }
ZelSupport* Driver_CreateHardOcclusionSupport(ZelSupport*, float*, ZelViewpoint*, void*) { return nullptr; }
ZelVisuContextFactory* Driver_SpecificCreateVisuContextFactory() { return nullptr; }
ZelClusterEngine* Driver_GetClusterEngine() { return nullptr; }
void* Driver_FindVisual(void*) { return nullptr; }
int Driver_IsVisualStereo(void*, void*) { return 0; }

int Driver_DrawMenb(int) { return 0; }
int Driver_GetShadowMappingAbilityFlag(int) { return 0; }
int Driver_IsOpenGLExtensionPresent(const char*) { return 0; }
void Driver_GetRGBASize(unsigned*, unsigned*, unsigned*, unsigned*) {}
void Driver_GetMaxPBufferSize(int&, int&) {}
void Driver_GetMaxViewportSize(unsigned*, unsigned*) {}
void Driver_GetSoftMaxViewportSize(unsigned*, unsigned*) {}
void Driver_GetMaxTextureSize(unsigned*) {}
int Driver_GetPBufferSupport() { return 0; }
int Driver_IsClippingSectionsSupported() { return 0; }
int Driver_HasShaderEffect(const char*) { return 0; }
int Driver_GetOGLVendor() { return 0; }

void Driver_DeleteRenderData(void*) {}
void Driver_DeleteRenderAllData(unsigned*, unsigned) {}
void Driver_DeleteDLTexture(int) {}
