#include "kernel/navigation/ZelBasic3DViewpointEditor.h"

#include "kernel/mouse3d/ZelSpaceExamine.h"
#include "kernel/navigation/ZelFlyGlider.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <algorithm>
#include <cmath>

using namespace zel;

using Cursor = ZelVizCursor;
using Editor = ZelBasic3DViewpointEditor;

namespace {
enum Message { // the first of the texts of each gesture, as the catalogue numbers them
    FocusText = 1,
    StepBackText,
    ZoomAreaText,
    PanText,
    ZoomText,
    ForwardsText,
    BackwardsText,
    RotationText,
    DefinitionText,
    TiltText,
    WalkText,
    FlyText,
    SeekText
};
}

ZelBasic3DViewpointEditor::ZelBasic3DViewpointEditor(const ZelString& name, Zel3DViewpoint& viewpoint, const Mode mode)
    : Zel3DViewpointEditor(name, viewpoint), _mode(mode)
{
    Editor::SetMode(mode);
}

ZelBasic3DViewpointEditor::~ZelBasic3DViewpointEditor() = default;

// --- Modes ---

void ZelBasic3DViewpointEditor::SetMode(const Mode mode)
{
    const auto alive = ZelRef<ZelCommand>::Share(this);
    if (IsInGesture()) Zel3DViewpointEditor::EndManipulate(nullptr); // its actions are about to go
    InitActionPointers();
    Install(mode);
    _mode = mode == DirectFly ? Fly : mode == DirectWalk ? Walk : mode;
    if (_mode == Walk)
        LockHorizontal();
    else
        UnlockHorizontal();
}

void ZelBasic3DViewpointEditor::Install(Mode mode)
{
    const Actions rotation{RotationText,         Cursor::Rotate,     &Editor::StartRotate,
                           &Editor::DriveRotate, &Editor::KeyRotate, &Editor::StopRotate};
    const Actions pan{PanText,
                      Cursor::Pan,
                      &Editor::StartAndDisplayTarget,
                      &Editor::MouseTranslate,
                      &Editor::KeyboardTranslate,
                      &Editor::StopAndHideTarget};
    const Actions zoom{ZoomText,           Cursor::Zoom,     &Editor::StartAndDisplayTarget,
                       &Editor::DriveZoom, &Editor::KeyZoom, &Editor::StopAndHideTarget};
    const Actions definition{DefinitionText,
                             Cursor::Target,
                             &Editor::StartViewpointDefinition,
                             &Editor::DriveViewpointDefinition,
                             nullptr,
                             &Editor::StopViewpointDefinition};
    const Actions cross{0, Cursor::Default, &Editor::ShowTarget, nullptr, nullptr, &Editor::HideTarget};

    _actions[EveryGesture] = {};
    switch (mode) {
    case Examine: _actions[Drag] = rotation; break;
    case AxisRotation:
        _actions[Drag] = rotation;
        _actions[Drag].drive = &Editor::DriveAxisRotate;
        break;
    case Zoom: _actions[Drag] = zoom; break;
    case ZoomArea:
        _actions[Drag] = {ZoomAreaText,           Cursor::Default, &Editor::StartZoomArea,
                          &Editor::DriveZoomArea, nullptr,         &Editor::StopZoomArea};
        return;
    case ViewpointDefinition: _actions[Drag] = definition; return;
    case Pan: _actions[Drag] = pan; break;
    case Tilt:
        _actions[Drag] = {TiltText,           Cursor::Rotate, &Editor::StartAndDisplayTarget,
                          &Editor::DriveTilt, nullptr,        &Editor::StopAndHideAndPickTarget};
        break;
    case FullExamine:
    case TurnAround:
        _actions[Click] = {FocusText, Cursor::Target, &Editor::Focus};
        _actions[Drag] = pan;
        _actions[ChordDrag] = rotation;
        _actions[ControlDrag] = zoom;
        _actions[ShiftDrag] = definition;
        break;
    case PanAndZoom:
        _actions[Drag] = pan;
        _actions[ChordDrag] = zoom;
        _actions[Drag].key = _actions[ChordDrag].key = nullptr;
        break;
    case Walk:
    case Fly:
    case DirectFly:
    case DirectWalk: return InstallFlight(mode);
    case Nothing: return;
    }
    _actions[EveryGesture] = cross;
}

void ZelBasic3DViewpointEditor::InstallFlight(Mode mode)
{
    const int text = mode == Walk || mode == DirectWalk ? WalkText : FlyText;
    if (mode == DirectFly || mode == DirectWalk) {
        _actions[Drag] = {
            text, Cursor::Fly, &Editor::StartDirectFly, &Editor::DriveFly, &Editor::KeyFly, &Editor::StopDirectFly};
        return;
    }
    _actions[Click] = {SeekText, Cursor::Target, &Editor::Seek};
    _actions[Drag] = {PanText,
                      Cursor::Pan,
                      &Editor::StartAndDisplayTarget,
                      &Editor::MouseTranslate,
                      &Editor::KeyFly,
                      &Editor::StopAndHideTarget};
    _actions[ChordHook] = {text, Cursor::Fly, &Editor::StartAnimation, nullptr, &Editor::KeyFly, nullptr};
    _actions[ChordDrag] = {TiltText,           Cursor::Rotate,   &Editor::StartThisTilt,
                           &Editor::DriveTilt, &Editor::KeyTilt, &Editor::StopAndHideAndPickTarget};
    _actions[ControlDrag] = {text,
                             Cursor::Zoom,
                             &Editor::StartAndDisplayTarget,
                             &Editor::DriveZoomAndTurn,
                             &Editor::KeyZoomAndTurn,
                             &Editor::StopAndHideTarget};
    _actions[ControlClick] = {StepBackText, Cursor::Target, &Editor::StepBack};
}

void ZelBasic3DViewpointEditor::Activate(ZelNotification* event)
{
    Zel3DViewpointEditor::Activate(event);
    if (_mode > Tilt || !_actions[Drag].start) return;
    SetCursor(_actions[Drag].cursor);
    SetMessage(_actions[Drag].message + 100, 0, 0, 0);
}

void ZelBasic3DViewpointEditor::BeginManipulate(ZelNotification* event)
{
    const auto alive = ZelRef<Editor>::Share(this);
    Zel3DViewpointEditor::BeginManipulate(event);
    if (_mode == Walk) LockHorizontal();
}

// Flights change the actions while they last.
void ZelBasic3DViewpointEditor::EndManipulate(ZelNotification* event)
{
    const auto alive = ZelRef<Editor>::Share(this);
    Zel3DViewpointEditor::EndManipulate(event);
    SetMode(_mode);
}

// --- Simple steps ---

void ZelBasic3DViewpointEditor::Seek(ZelMouseEvent& event)
{
    SetTargetOnPickedObject(event, 0.5f);
    SetCursor(Cursor::Default);
}

void ZelBasic3DViewpointEditor::StepBack(ZelMouseEvent&) { JumpBackwardOf(1); }

void ZelBasic3DViewpointEditor::StartThisTilt(ZelMouseEvent& event)
{
    _actions[ControlDrag].message = ZoomText;
    StartAndDisplayTarget(event);
}

// --- Flights ---

void ZelBasic3DViewpointEditor::StartAnimation(ZelMouseEvent& event)
{
    _actions[ChordHook] = {ForwardsText, Cursor::FlyBackwards, &Editor::ToggleSpeed, nullptr, &Editor::KeyFly, nullptr};
    _actions[ChordDrag].start = nullptr;
    _actions[ControlDrag] = {_mode == Walk ? WalkText : FlyText, // after a look around it was a zoom
                             Cursor::Fly,
                             &Editor::DoNothing,
                             &Editor::DriveFly,
                             &Editor::KeyFly,
                             &Editor::StopFly};
    StartFly(event);
}

void ZelBasic3DViewpointEditor::StartDirectFly(ZelMouseEvent& event)
{
    const bool wasHeld = IsHeld(); // false when the application starts a flight by itself
    InitializeThrust();
    StartAndDisplayTarget(event);
    if (IsHeld() == wasHeld) StartAnimation(event); // else a listener has ended the drag
}

void ZelBasic3DViewpointEditor::StopDirectFly(ZelMouseEvent& event)
{
    StopFly(event);
    StopAndHideTarget(event);
}

void ZelBasic3DViewpointEditor::ToggleSpeed(ZelMouseEvent&)
{
    if (!IsFlying()) return;
    InitFly(1)->RevertWay();
    const bool backwards = _actions[ChordHook].message != BackwardsText;
    _actions[ChordHook].message = backwards ? BackwardsText : ForwardsText;
    _actions[ControlDrag].cursor = backwards ? Cursor::FlyBackwards : Cursor::Fly;
}

// --- Zoom into a rectangle ---

void ZelBasic3DViewpointEditor::StartZoomArea(ZelMouseEvent& event) { Start(event); }

void ZelBasic3DViewpointEditor::DriveZoomArea(ZelMouseEvent& event)
{
    _lastPosition = event._position;
    DrawIndicationRectangle();
}

void ZelBasic3DViewpointEditor::DrawIndicationRectangle()
{
    const ZelGraphicWindow* window = GetWindow();
    if (!window) return;
    Zel2DViewpoint& overlay = *_viewer->GetOverlayViewpoint();
    const auto place = [&](const ZelMathPoint2Df& pixel) {
        ZelMathPointf point, unused;
        overlay.ComputeModelFromPixel(pixel.x, pixel.y, point, unused, window->GetWidth(), window->GetHeight(),
                                      window->GetPixelDensity(), window->GetPixelAspect());
        return ZelMathPoint2Df(point.x, point.y);
    };
    const zel::Screen screen = GetScreen(); // a view with a part of the window is marked within it
    m_zoomArea.Show(overlay, place(screen.Clamp(_startPosition)), place(screen.Clamp(_lastPosition)));
}

void ZelBasic3DViewpointEditor::StopZoomArea(ZelMouseEvent& event)
{
    m_zoomArea.Hide();
    const ZelGraphicWindow* window = GetWindow();
    if (!window) return Stop(event);
    const zel::Screen screen = GetScreen();
    const ZelMathPoint2Df from = screen.Clamp(_startPosition), to = screen.Clamp(event._position);
    const float width = std::abs(to.x - from.x), height = std::abs(to.y - from.y);
    if (width < 1 || height < 1) return Stop(event); // a click marks nothing

    // The middle of the rectangle becomes the target, and the shorter way in is taken.
    const float scale = std::min(screen.width / width, screen.height / height);
    View3D view = _viewpoint3D->GetView();
    const PointerRay ray = ZelGetPointerRay({(from.x + to.x) / 2, (from.y + to.y) / 2}, view, screen);
    const float focus = view.focus;
    if (view.IsPerspective())
        view.sight = ZelMathDirectionf(ray.farPoint - view.eye);
    else
        view.eye += ray.GetPointAt(view, focus) - view.GetTarget();
    ZelSetFocus(view, focus / scale);
    view.eye += view.sight * (focus - view.focus);
    view.Orthogonalize();
    const auto viewer = ZelRef<ZelVizViewer>::Share(_viewer); // who hears that the view rests may take the editor out
    Stop(event);
    viewer->AnimateViewpoint(*_viewpoint3D, view);
}
