// Steps by keys: shortcuts with Control and Shift, and the keys that are struck while the mouse drags the view.
#include "kernel/interaction/ZelKeybdEvent.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"

#include <cmath>

using namespace zel;

// --- Shortcuts ---

namespace {

enum Step { Zoom, Pan, Orbit };
struct Shortcut {
    unsigned int key, modifiers, excluded;
    Step step;
    ZelMathVectorf way; // in eye coordinates
};
constexpr unsigned int Control = ZelKeybdControl, Shift = ZelKeybdShift;
constexpr Shortcut shortcuts[] = {
    {ZelKeybdPageUp, Control, 0, Zoom, {0, 0, -1}},         {ZelKeybdPageDown, Control, 0, Zoom, {0, 0, 1}},
    {ZelKeybdUp, Control, Shift, Pan, {0, -1, 0}}, // the scene goes where the arrow points
    {ZelKeybdLeft, Control, Shift, Pan, {1, 0, 0}},         {ZelKeybdDown, Control, Shift, Pan, {0, 1, 0}},
    {ZelKeybdRight, Control, Shift, Pan, {-1, 0, 0}},       {ZelKeybdUp, Shift, Control, Orbit, {-1, 0, 0}},
    {ZelKeybdLeft, Shift, Control, Orbit, {0, -1, 0}},      {ZelKeybdDown, Shift, Control, Orbit, {1, 0, 0}},
    {ZelKeybdRight, Shift, Control, Orbit, {0, 1, 0}},      {ZelKeybdLeft, Control | Shift, 0, Orbit, {0, 0, 1}},
    {ZelKeybdRight, Control | Shift, 0, Orbit, {0, 0, -1}},
};
constexpr float tenth = 0.1f; // of the distance, or of the picture

}

void Zel3DViewpointEditor::HandleKeyboardEvent(const ZelNotification* n, ZelVizViewer* viewer)
{
    if (!n || !viewer || !n->IsAKindOf(ZelKeybdEvent::MetaObject())) return;
    const auto& key = static_cast<const ZelKeybdEvent&>(*n);
    const Shortcut* found = nullptr;
    for (const Shortcut& each : shortcuts)
        if (!found && key & ZelKeybdEvent(each.key, each.modifiers, ZelKeybdPress, each.excluded)) found = &each;
    if (!found) return;

    constexpr int locks[] = {ZelZoomLocked, ZelTranslationLocked, ZelRotationLocked};
    if (_transformationsEventsLocks & locks[found->step]) return;
    const auto alive = ZelRef<ZelCommand>::Share(this);
    LetArrive();
    View3D view = _viewpoint3D->GetView();
    const ZelMathPointf target = view.GetTarget();
    const ZelMathVectorf way = view.eyeToModel * found->way;
    switch (found->step) {
    case Zoom:
        view.eye += way * (tenth * view.focus);
        view.Orthogonalize();
        ZelSetFocus(view, target.DistanceTo(view.eye));
        break;
    case Pan: {
        const ZelGraphicWindow* const window = viewer->GetSupport();
        const Screen screen = window ? _viewpoint3D->GetScreen(window->GetScreen()) : Screen();
        view.eye += way * (tenth * 2 / view.GetZoom() * (screen.height > 0 ? screen.GetRatio() : 1));
        view.Orthogonalize();
        break;
    }
    case Orbit: {
        const auto angle = float(ZelGetKeyboardRotationAngleValue() * ZelDegreeToRadian);
        ZelTransform(view, Zel4x4Matrix(way * angle, target));
        break;
    }
    }
    _viewpoint3D->SetView(view);
}

// --- Keys during drags ---

namespace {

// Page up goes on by 0.41 of the distance to the target, page down back by 0.29.
float GetStepBack(const Zel3DViewpoint& viewpoint, float forwards)
{
    return viewpoint.GetFocus() * float(1 - std::exp2(double(forwards) / 2));
}

}

void Zel3DViewpointEditor::KeyRoll(ZelKeyboardEvent& key)
{
    ZelMathVectorf arrow;
    if (key.IsArrow(arrow)) JumpAround({}, {0, 0, (arrow.x - arrow.y) * _TurnAngle});
}

void Zel3DViewpointEditor::KeyTilt(ZelKeyboardEvent& key)
{
    ZelMathVectorf arrow;
    if (!key.IsArrow(arrow)) return;
    Jump({0, 0, GetStepBack(*_viewpoint3D, arrow.z)}, {-arrow.y * _TurnAngle / 2, arrow.x * _TurnAngle, 0});
}

void Zel3DViewpointEditor::KeyZoomAndTurn(ZelKeyboardEvent& key)
{
    ZelMathVectorf arrow;
    if (!key.IsArrow(arrow) || _viewpoint3D->IsProjectionDirection()) return;
    JumpAround({0, 0, GetStepBack(*_viewpoint3D, arrow.z)}, {-arrow.y * _TurnAngle / 2, arrow.x * _TurnAngle, 0});
}

void Zel3DViewpointEditor::KeyZoom(ZelKeyboardEvent& key)
{
    ZelMathVectorf arrow;
    if (!key.IsArrow(arrow) || _viewpoint3D->IsProjectionDirection()) return;
    JumpAround({0, 0, GetStepBack(*_viewpoint3D, arrow.y + arrow.z)}, {0, arrow.x * _TurnAngle, 0});
}

void Zel3DViewpointEditor::KeyboardTranslate(ZelKeyboardEvent& key)
{
    ZelMathVectorf arrow;
    if (!key.IsArrow(arrow)) return;
    const float quarter = -0.5f * _viewpoint3D->GetFocus() * _viewpoint3D->GetAngleTangent(); // of the picture's height
    Jump({arrow.x * quarter, arrow.y * quarter, GetStepBack(*_viewpoint3D, arrow.z)}, {});
}

void Zel3DViewpointEditor::KeyRotate(ZelKeyboardEvent& key)
{
    ZelMathVectorf arrow;
    if (!key.IsArrow(arrow)) return;
    const bool isOutside = m_rotation.isOutside;
    if (isOutside && _viewpoint3D->GetGravityMode() != ZelGravityInSteps)
        KeyRoll(key);
    else
        JumpAround({0, 0, GetStepBack(*_viewpoint3D, arrow.z)}, {-arrow.y * _TurnAngle / 2, arrow.x * _TurnAngle, 0});

    if (!GetWindow()) return; // the ball is shown as if it had been grabbed anew
    GrabBall(_lastPosition);
    m_rotation.isOutside = isOutside;
    ShowBall(false);
}
