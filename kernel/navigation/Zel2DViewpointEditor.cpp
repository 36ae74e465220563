#include "kernel/navigation/Zel2DViewpointEditor.h"

#include "kernel/interaction/ZelKeybdEvent.h"
#include "kernel/mouse3d/ZelSpaceExamine.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using Editor = Zel2DViewpointEditor;
using Cursor = ZelVizCursor;

namespace {
enum Message { CenterText = 1, RectangleText = 3, PanText = 4, ZoomText = 5 }; // as the catalogue numbers them
constexpr float zoomPerPixel = std::numbers::ln2_v<float> / 100;               // as an exponent
}

Zel2DViewpointEditor::Zel2DViewpointEditor(const ZelString& name, Zel2DViewpoint& viewpoint, const Mode mode)
    : ZelViewpointEditor(name, &viewpoint), _viewpoint2D(&viewpoint), _mode(mode)
{
}

Zel2DViewpointEditor::~Zel2DViewpointEditor() = default;

// --- Modes ---

void Zel2DViewpointEditor::Activate(ZelNotification* event)
{
    ZelViewpointEditor::Activate(event);
    SetMode(_mode);
}

void Zel2DViewpointEditor::SetMode(const Mode mode)
{
    const auto alive = ZelRef<ZelCommand>::Share(this);
    if (IsInGesture()) EndManipulate(nullptr); // its actions are about to go
    const Actions pan{PanText,      Cursor::Pan, &Editor::Start, &Editor::MouseTranslate, &Editor::KeyboardTranslate,
                      &Editor::Stop};
    const Actions zoom{ZoomText, Cursor::Zoom, &Editor::Start, &Editor::DriveZoom, &Editor::KeyZoom, &Editor::Stop};
    const Actions rectangle{RectangleText,
                            Cursor::Target,
                            &Editor::StartViewpointDefinition,
                            &Editor::DriveViewpointDefinition,
                            nullptr,
                            &Editor::StopViewpointDefinition};
    InitActionPointers();
    switch (mode) {
    case Everything:
        _actions[Click] = {CenterText, Cursor::Target, &Editor::Center};
        _actions[Drag] = pan;
        _actions[ChordDrag] = zoom;
        _actions[ShiftDrag] = rectangle;
        break;
    case Zoom: _actions[Drag] = zoom; break;
    case Rectangle: _actions[Drag] = rectangle; break;
    case Pan: _actions[Drag] = pan; break;
    }
}

// --- Steps ---

const ZelGraphicWindow* Zel2DViewpointEditor::GetWindow() const { return _viewer ? _viewer->GetSupport() : nullptr; }

ZelMathPoint2Df Zel2DViewpointEditor::GetModelPoint(const ZelMathPoint2Df& pixel) const
{
    ZelMathPoint2Df point;
    if (const ZelGraphicWindow* window = GetWindow())
        _viewpoint2D->ComputeModelFromPixel(pixel.x, pixel.y, point.x, point.y, window->GetWidth(), window->GetHeight(),
                                            window->GetPixelDensity(), window->GetPixelAspect());
    return point;
}

void Zel2DViewpointEditor::Jump(const ZelMathVectorf& motion)
{
    const float zoom = std::exp(-zoomPerPixel * motion.z);
    if (const ZelGraphicWindow* window = GetWindow())
        _viewpoint2D->Step({motion.x, motion.y}, zoom, window->GetScreen());
    else
        _viewpoint2D->SetZoom(_viewpoint2D->GetZoom() * zoom);
}

void Zel2DViewpointEditor::SpaceMove(const ZelMathVectorf& motion)
{
    constexpr float stillness = 1e-5f;
    const bool moves =
        !(_transformationsEventsLocks & (ZelZoomLocked | ZelTranslationLocked)) && motion.Norm() >= stillness;
    const auto alive = ZelRef<ZelCommand>::Share(this);
    if (moves) LetArrive();
    if (moves && !std::exchange(m_spaceMoving, true)) BeginAnimation();
    if (moves && ZelSpaceExamine::_fastzoom) return ZoomAboutPointer(-motion.z);
    if (moves) return Jump({motion.x, -motion.y, -motion.z});
    if (std::exchange(m_spaceMoving, false)) EndAnimation();
}

void Zel2DViewpointEditor::ZoomAboutPointer(float down)
{
    const ZelGraphicWindow* window = GetWindow();
    if (!window) return;
    int x = 0, y = 0;
    _viewer->GetMousePosition(&x, &y);
    const ZelMathPoint2Df pointer{float(x), float(y)}, under = GetModelPoint(pointer);
    const auto alive = ZelRef<ZelViewpoint>::Share(_viewpoint2D);
    _viewpoint2D->BeginModification();
    Jump({0, 0, down});
    const zel::Screen screen = window->GetScreen();
    ZelMathPoint2Df now;
    _viewpoint2D->ComputePixelFromModel(under.x, under.y, now.x, now.y, screen.width, screen.height, screen.density,
                                        screen.aspect);
    _viewpoint2D->Step(pointer - now, 1, screen);
    _viewpoint2D->EndModification(1);
}

// --- Drags ---

void Zel2DViewpointEditor::Start(ZelMouseEvent& event)
{
    if (const ZelGraphicWindow* window = GetWindow()) _viewpoint2D->Settle(window->GetScreen());
    ZelViewpointEditor::Start(event);
}

void Zel2DViewpointEditor::Stop(ZelMouseEvent& event)
{
    if (const ZelGraphicWindow* window = GetWindow()) _viewpoint2D->Settle(window->GetScreen());
    ZelViewpointEditor::Stop(event);
}

void Zel2DViewpointEditor::MouseTranslate(ZelMouseEvent& event)
{
    if (_transformationsEventsLocks & ZelTranslationLocked) return;
    const ZelMathVector2Df motion = event._position - _lastPosition;
    _lastPosition = event._position;
    if (const ZelGraphicWindow* window = GetWindow()) _viewpoint2D->Pan(motion, window->GetScreen());
}

void Zel2DViewpointEditor::DriveZoom(ZelMouseEvent& event)
{
    if (_transformationsEventsLocks & ZelZoomLocked) return;
    const float down = event._position.y - _lastPosition.y;
    _lastPosition = event._position;
    _viewpoint2D->SetZoom(_viewpoint2D->GetZoom() / std::exp(zoomPerPixel * down));
}

void Zel2DViewpointEditor::Center(ZelMouseEvent& event)
{
    const ZelGraphicWindow* window = GetWindow();
    if (!window) return;
    const ZelMathVector2Df way = _viewpoint2D->GetScreen(window->GetScreen()).GetMiddle() - event._position;
    Jump({way.x, way.y, 0});
}

void Zel2DPickViewpointEditor::Center(ZelMouseEvent& event)
{
    ZelMathPointf point;
    if (_viewer && _viewer->PickPoint(*_viewpoint2D, event._position.x, event._position.y, point))
        Zel2DViewpointEditor::Center(event);
}

void Zel2DViewpointEditor::StartViewpointDefinition(ZelMouseEvent& event) { Start(event); }

void Zel2DViewpointEditor::DriveViewpointDefinition(ZelMouseEvent& event)
{
    _lastPosition = event._position;
    DrawIndicationRectangle();
}

void Zel2DViewpointEditor::DrawIndicationRectangle()
{
    if (_viewer) m_rectangle.Show(*_viewpoint2D, GetModelPoint(_startPosition), GetModelPoint(_lastPosition));
}

void Zel2DViewpointEditor::StopViewpointDefinition(ZelMouseEvent& event)
{
    m_rectangle.Hide();
    const ZelGraphicWindow* window = GetWindow();
    const ZelMathPoint2Df a = GetModelPoint(_startPosition), b = GetModelPoint(_lastPosition);
    if (window && a.x != b.x && a.y != b.y) // else nothing was marked
        _viewpoint2D->ReframeOn(std::min(a.x, b.x), std::max(a.x, b.x), std::min(a.y, b.y), std::max(a.y, b.y),
                                window->GetWidth(), window->GetHeight(), window->GetPixelDensity(),
                                window->GetPixelAspect());
    Stop(event);
}

// --- Keys ---

void Zel2DViewpointEditor::KeyboardTranslate(ZelKeyboardEvent& key)
{
    ZelMathVectorf arrow;
    const ZelGraphicWindow* window = GetWindow();
    if (!window || !key.IsArrow(arrow)) return;
    const float height = _viewpoint2D->GetScreen(window->GetScreen()).height;
    Jump({arrow.x * height / 4, -arrow.y * height / 4, -arrow.z * 100});
}

void Zel2DViewpointEditor::KeyZoom(ZelKeyboardEvent& key)
{
    ZelMathVectorf arrow;
    if (_viewer && key.IsArrow(arrow)) Jump({0, 0, -(arrow.y + arrow.z) * 100});
}

void Zel2DViewpointEditor::HandleKeyboardEvent(const ZelNotification* n, ZelVizViewer* viewer)
{
    if (!n || !viewer || !n->IsAKindOf(ZelKeybdEvent::MetaObject())) return;
    static constexpr struct {
        unsigned int key;
        float x, y, zoom; // the view goes that far, in parts of the picture
    } shortcuts[] = {{ZelKeybdPageUp, 0, 0, 1.1f}, {ZelKeybdPageDown, 0, 0, 0.9f}, {ZelKeybdLeft, -0.1f, 0, 1},
                     {ZelKeybdRight, 0.1f, 0, 1},  {ZelKeybdUp, 0, 0.1f, 1},       {ZelKeybdDown, 0, -0.1f, 1}};
    for (const auto& shortcut : shortcuts) {
        if (!(static_cast<const ZelKeybdEvent&>(*n) &
              ZelKeybdEvent(shortcut.key, ZelKeybdControl, ZelKeybdPress, ZelKeybdShift)))
            continue;
        const int lock = shortcut.zoom == 1 ? ZelTranslationLocked : ZelZoomLocked;
        if (_transformationsEventsLocks & lock) return;
        const auto alive = ZelRef<ZelCommand>::Share(this);
        LetArrive();
        const ZelGraphicWindow* window = viewer->GetSupport();
        if (!window) return;
        const zel::Screen own = _viewpoint2D->GetScreen(window->GetScreen());
        return _viewpoint2D->Step({-shortcut.x * own.width, shortcut.y * own.height}, shortcut.zoom,
                                  window->GetScreen());
    }
}
