// Handed on to the window.
#include "kernel/core/ZelViewMode.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/picking/ZelPickOptions.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelClusterEngine.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <algorithm>
#include <bit>
#include <optional>

// --- View mode ---

void ZelVizViewer::SetViewMode(const int bits, const int on)
{
    constexpr int all = -1;
    const int before = ViewMode(all);
    if (_window) _window->SetViewMode(bits, on);
    DispatchChange(VIEWER_VIEWMODE_CHANGED(), ViewMode(all) != before);
}

int ZelVizViewer::ViewMode(const int mask) const { return _window ? _window->ViewMode(mask) : 0; }

void ZelVizViewer::SetMesh(const int on)
{
    if (_window) _window->SetViewMode(ZelViewFaces, on);
}

void ZelVizViewer::SetEdge(const int on)
{
    if (_window) _window->SetViewMode(ZelViewEdges, on);
}

void ZelVizViewer::SetOutLine(const int on)
{
    if (_window) _window->SetViewMode(ZelViewOutlines, on);
}

void ZelVizViewer::SetMaterialRep(const int on)
{
    if (_window) _window->SetViewMode(ZelViewMaterials, on);
}

void ZelVizViewer::SetHLR(const int on)
{
    if (_window) _window->SetViewMode(ZelViewHiddenLineRemoval, on);
}

// --- Modes ---

void ZelVizViewer::SetFullScreen(const int on)
{
    _fullScreen = on;
    if (!_window) return;
    if (ZelClusterEngine* const cluster = ZelClusterEngine::GetClusterEngine())
        cluster->SetFullScreen(_window.Get(), on != 0);
    // The middle of a wall may be a gap between two screens.
    if (_3DViewpointEditor && _window->GetAuxiliaryWidth())
        static_cast<Zel3DViewpointEditor*>(_3DViewpointEditor)
            ->SetRotationCenterDirection(on ? _window->GetMultiPipeOffsetX() : 0.5f,
                                         on ? _window->GetMultiPipeOffsetY() : 0.5f);
}

void ZelVizViewer::SetStereoMode(const int mode, const float value)
{
    if (_window) _window->SetStereoMode(mode, value);
    Draw();
}

void ZelVizViewer::GetStereoMode(int* mode, float* value) const
{
    if (!_window || !mode || !value) return;
    *mode = _window->GetStereoMode();
    *value = _window->GetStereoValue();
}

void ZelVizViewer::SetTransparencyMode(const int mode)
{
    if (_window) _window->SetTransparencyMode(mode);
}
int ZelVizViewer::GetTransparencyMode() const { return _window ? _window->GetTransparencyMode() : 0; }

void ZelVizViewer::SetAntiAliasingMode(const int mode)
{
    if (!_window) return;
    _window->SetAntiAliasingMode(mode);
    // A mode above 1 is their number; else the setting has it.
    constexpr int usual = 4, most = 16;
    const int setting = ZelGetFullSceneAntiAliasingMode(), wanted = mode > 1 ? mode : setting ? setting : usual;
    _window->SetNbJitteringSamples(mode ? int(std::bit_ceil(unsigned(std::clamp(wanted, 1, most)))) : 0);
}
int ZelVizViewer::GetAntiAliasingMode() const { return _window ? _window->GetAntiAliasingMode() : 0; }

void ZelVizViewer::SetOcclusionMode(const int mode)
{
    if (_window) _window->SetOcclusionMode(short(mode));
}
int ZelVizViewer::GetOcclusionMode() const { return _window ? _window->GetOcclusionMode() : 0; }

void ZelVizViewer::SetLogicalOperation(const int operation)
{
    if (_window) _window->SetLogicalOperation(operation);
}

void ZelVizViewer::SetPolygonDrawingMode(const int mode)
{
    if (_window) _window->SetPolygonDrawingMode(mode);
}

void ZelVizViewer::ActivateSprites(int on)
{
    if (_window) _window->ActivateSprites(on);
    Draw();
}
int ZelVizViewer::AreSpritesActivated() const { return _window ? _window->GetSpritesActivation() : 0; }

void ZelVizViewer::EmptySprites()
{
    if (_window) _window->EmptySprites();
}

void ZelVizViewer::SetTexture(ZelGraphicMaterial* material)
{
    if (_window) _window->SetGraphicMaterial(material);
}

void ZelVizViewer::ResetTexture()
{
    if (_window) _window->ResetGraphicMaterial();
}

ZelGraphicMaterial* ZelVizViewer::GetTexture() const { return _window ? _window->GetGraphicMaterial() : nullptr; }

void ZelVizViewer::GetLinetypeTable(int* counts, float (*lengths)[16]) const
{
    if (_window) _window->GetLinetypeTable(counts, lengths);
}

void ZelVizViewer::GetMultiThreadCullingPerformances(int* count, float** values)
{
    *count = int(_cullingPerformances.size());
    *values = _cullingPerformances.empty() ? nullptr : _cullingPerformances.data();
}

void ZelVizViewer::SetDisplayContext(ZelVizDisplayContext* context)
{
    if (_window) _window->SetDisplayContext(context);
}

ZelVizDisplayContext* ZelVizViewer::GetDisplayContext() const
{
    return _window ? _window->GetDisplayContext() : nullptr;
}

// --- Quality ---

namespace {

struct Quality {
    float sag;
    int cullingSize;
};

Quality& GetSessionQuality()
{
    static Quality quality{ZelGetDynamicLOD(), ZelGetDynamicCull()};
    return quality;
}

}

void ZelVizViewer::SetStaticQuality(float sag, int cullingSize)
{
    _staticLOD = sag;
    _staticPixelCulling = cullingSize;
    if (!_window) return;
    _window->SetModelSag(sag);
    _window->SetModelCullingSize(cullingSize);
}

void ZelVizViewer::GetStaticQuality(float* sag, int* cullingSize) const
{
    *sag = _staticLOD;
    *cullingSize = _staticPixelCulling;
}

void ZelVizViewer::SetDynamicQuality(float sag, int cullingSize)
{
    _dynamicLOD = sag;
    _dynamicPixelCulling = cullingSize;
}

void ZelVizViewer::GetDynamicQuality(float* sag, int* cullingSize) const
{
    *sag = _dynamicLOD;
    *cullingSize = _dynamicPixelCulling;
}

void ZelVizViewer::SetSessionDynamicQuality(float sag, int cullingSize) { GetSessionQuality() = {sag, cullingSize}; }

void ZelVizViewer::GetSessionDynamicQuality(float& sag, int& cullingSize)
{
    sag = GetSessionQuality().sag;
    cullingSize = GetSessionQuality().cullingSize;
}

// --- Pictures ---

ZelPixelImage* ZelVizViewer::GrabPixelImage()
{
    constexpr int unusedRows = 2; // below the picture
    if (!_window) return nullptr;
    return GrabPixelImage(0, unusedRows, int(_window->GetWidth()), int(_window->GetHeight()) - unusedRows, nullptr);
}

ZelPixelImage* ZelVizViewer::GrabPixelImage(int x, int y, int width, int height, ZelPixelImage* image)
{
    if (!_window) return nullptr;
    const auto window = _window;
    window->Draw();
    return window->GrabPixelImage(x, y, width, height, image, 0);
}

void* ZelVizViewer::ReadZBuffer(int code) { return _window ? _window->ReadZBuffer(code) : nullptr; }
void* ZelVizViewer::ReadFrameBuffer(int code) { return _window ? _window->ReadFrameBuffer(code, 0) : nullptr; }

// --- Overlay, pointer, picks ---

void ZelVizViewer::AddRepOverlay(Zel2DRep* rep) { _overlayViewpoint->AddRep(rep); }
void ZelVizViewer::RemoveRepOverlay(Zel2DRep* rep) { _overlayViewpoint->RemoveRep(rep); }
void ZelVizViewer::AddRepFurtiveOverlay(Zel2DRep* rep) { _overlayViewpoint->AddFurtiveRep(rep); }
void ZelVizViewer::RemoveRepFurtiveOverlay(Zel2DRep* rep) { _overlayViewpoint->RemoveFurtiveRep(rep); }

void ZelVizViewer::GetMousePosition(int* x, int* y) const
{
    if (_window && x && y) _window->GetMousePosition(x, y);
}

void ZelVizViewer::ReloadModifier() { _mouseEvent->_modifiers = ZelMouseDevice::_sModifier; }

void ZelVizViewer::SetPickWindowSize(int size)
{
    if (_window) _window->SetPickWindowSize(size);
}

ZelVizPickOptions* ZelVizViewer::GetPickingOptions()
{
    static auto* const shared = new ZelVizPickOptions;
    return _window ? _window->GetPickingOptions() : shared;
}
