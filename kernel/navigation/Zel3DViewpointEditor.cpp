#include "kernel/navigation/Zel3DViewpointEditor.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/navigation/Flight.h"
#include "kernel/navigation/Zel3DViewpointBuilder.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace zel;

namespace {
constexpr float zoomPerPixel = std::numbers::ln2_v<float> / 100; // as an exponent
constexpr float turnDeadZone = 10;                               // pixels
}

// --- Life ---

Zel3DViewpointEditor::Zel3DViewpointEditor(const ZelString& name, Zel3DViewpoint& viewpoint)
    : ZelViewpointEditor(name, &viewpoint), _viewpoint3D(&viewpoint), _target(viewpoint.GetTarget()),
      m_radiansPerPixel(std::numbers::pi_v<float> / 1200)
{
}

Zel3DViewpointEditor::~Zel3DViewpointEditor()
{
    EndFly();
    UnlockHorizontal();
}

ZelGraphicWindow* Zel3DViewpointEditor::GetWindow() const { return _viewer ? _viewer->GetSupport() : nullptr; }

ZelViz3DViewer* Zel3DViewpointEditor::Get3DViewer() const
{
    const bool is3D = _viewer && _viewer->IsAKindOf(ZelViz3DViewer::MetaObject());
    return is3D ? static_cast<ZelViz3DViewer*>(_viewer) : nullptr;
}

zel::Screen Zel3DViewpointEditor::GetScreen() const
{
    const ZelGraphicWindow* window = GetWindow();
    return window ? _viewpoint3D->GetScreen(window->GetScreen()) : zel::Screen();
}

PointerRay Zel3DViewpointEditor::GetRay(const ZelMathPoint2Df& pixel) const
{
    zel::Screen screen = GetScreen();
    // Views that are stretched across the window show round balls, too.
    if (_viewpoint3D->IsStretched()) screen.aspect = GetWindow()->GetPixelAspect();
    return ZelGetPointerRay(pixel, _viewpoint3D->GetView(), screen);
}

float Zel3DViewpointEditor::GetSpeed()
{
    if (_speed == 0) _speed = _viewpoint3D->GetBoundingSphere().radius / 50;
    return _speed;
}

// --- Drags ---

int Zel3DViewpointEditor::GetMousePosition(ZelMouseEvent& event, ZelMathPoint2Df& position)
{
    position = event._position;
    return 1;
}

void Zel3DViewpointEditor::StartAndDisplayTarget(ZelMouseEvent& event)
{
    // A drag over the shorter side of the window is half a turn.
    const zel::Screen screen = GetScreen();
    const float side = std::min(screen.width, screen.height);
    if (side > 0) m_radiansPerPixel = std::numbers::pi_v<float> / side;
    Start(event);
}

void Zel3DViewpointEditor::StopAndHideTarget(ZelMouseEvent& event) { Stop(event); }

void Zel3DViewpointEditor::MouseTranslate(ZelMouseEvent& event)
{
    if (_transformationsEventsLocks & ZelTranslationLocked) return;
    const ZelMathVector2Df motion = event._position - _lastPosition;
    _lastPosition = event._position;

    // The eye goes against the pointer, by the size of a pixel at the target.
    const zel::Screen screen = GetScreen();
    if (!(screen.height > 0)) return;
    const float pixel = 2 / (screen.height * _viewpoint3D->GetZoom());
    const HorizonLock lock = std::exchange(_horizon, {}); // pans may leave its plane, and take it along
    Jump({-motion.x * pixel * screen.aspect, motion.y * pixel, 0}, {});
    _horizon = lock;
    _horizon.Follow(_viewpoint3D->GetView());
}

void Zel3DViewpointEditor::DriveZoom(ZelMouseEvent& event)
{
    if (_transformationsEventsLocks & ZelZoomLocked) return;
    const float down = event._position.y - _lastPosition.y;
    _lastPosition = event._position;
    ZelMathDirectionf way(0, 0, -1);
    if (!_rotationCenter.IsMiddle() || _viewpoint3D->IsProjectionDirection())
        way =
            ZelMathDirectionf(_viewpoint3D->GetModelToEyeMatrix() * (GetRotationCenter() - _viewpoint3D->GetOrigin()));
    JumpAround(way * ((1 - std::exp(zoomPerPixel * down)) * _viewpoint3D->GetFocus()), {});
}

void Zel3DViewpointEditor::DriveZoomAndTurn(ZelMouseEvent& event)
{
    ZelMathVector2Df motion = event._position - _lastPosition;
    if (std::abs(event._position.x - _startPosition.x) < turnDeadZone) motion.x = 0;
    _lastPosition = event._position;
    const float back = _viewpoint3D->GetFocus() * (std::exp(zoomPerPixel * motion.y) - 1);
    JumpAround({0, 0, back}, {0, motion.x * m_radiansPerPixel, 0});
}

void Zel3DViewpointEditor::DriveTilt(ZelMouseEvent& event)
{
    const ZelMathVector2Df motion = event._position - _lastPosition;
    _lastPosition = event._position;
    Jump({}, {motion.y * m_radiansPerPixel, motion.x * m_radiansPerPixel, 0});
}

void Zel3DViewpointEditor::DriveRoll(ZelMouseEvent& event)
{
    if (_horizon.IsOn()) return;
    Roll(event._position);
    _lastPosition = event._position;
}

void Zel3DViewpointEditor::StopRoll(ZelMouseEvent& event)
{
    _viewpoint3D->SetGravityDirection(_viewpoint3D->GetUpDirection());
    StopAndHideTarget(event);
}

// --- Viewpoints defined by a drag: the builder gets it as if it were a manipulator ---

ZelRef<ZelViewerEvent> Zel3DViewpointEditor::MakeViewerEvent(ZelMouseEvent& event) const
{
    auto viewerEvent = ZelRef<ZelViewerEvent>::Take(new ZelViewerEvent(&event, nullptr));
    viewerEvent->SetVizViewer(_viewer);
    return viewerEvent;
}

void Zel3DViewpointEditor::StartViewpointDefinition(ZelMouseEvent& event)
{
    m_builder = ZelRef<Zel3DViewpointBuilder>::Take(new Zel3DViewpointBuilder(this, "EditorBuidler", *_viewpoint3D));
    const auto viewerEvent = MakeViewerEvent(event);
    m_builder->Preactivate(viewerEvent.Get(), nullptr);
    m_builder->Activate(viewerEvent.Get(), nullptr);
    m_builder->BeginManipulate(viewerEvent.Get(), nullptr);
}

void Zel3DViewpointEditor::DriveViewpointDefinition(ZelMouseEvent& event)
{
    if (m_builder) m_builder->Manipulate(MakeViewerEvent(event).Get(), nullptr);
}

void Zel3DViewpointEditor::StopViewpointDefinition(ZelMouseEvent& event)
{
    if (!m_builder) return;
    const auto viewerEvent = MakeViewerEvent(event);
    m_builder->EndManipulate(viewerEvent.Get(), nullptr);
    m_builder->EndActivate(viewerEvent.Get(), nullptr);
    ZelCommandDeletion(m_builder.Detach());
}
