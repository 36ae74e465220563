// The view turns as a ball under the pointer. Each motion starts anew from where the pointer was, seen with the camera
// of today, so that errors don't add up.
#include "kernel/core/ZelVectorTests.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"

#include <cmath>
#include <numbers>

using namespace zel;

namespace {

ZelGraphicAttributeSet GetFeedbackAttributes(unsigned int lineType)
{
    ZelGraphicAttributeSet attributes;
    attributes.SetColor(ZelColorBackground);
    attributes.SetHighlightMode(1);
    attributes.SetPickMode(1);
    attributes.SetLineType(lineType);
    return attributes;
}

// Two short arcs of the ball that cross where it was grabbed.
std::vector<ZelMathPointf> MakeMark(const VirtualBall& ball, const ZelMathPointf& grabbed, const View3D& view)
{
    constexpr int points = 16;
    constexpr float length = 0.4f; // radians
    const ZelMathDirectionf inwards(ball.center - grabbed);
    const float tolerance = 10 * float(ZelGetDefaultTolerance().small);
    const ZelMathDirectionf first(IsColinearVector(inwards, view.sight, tolerance) ? ZelMathVectorf(view.right)
                                                                                   : inwards ^ view.sight);
    std::vector<ZelMathPointf> mark;
    for (const ZelMathVectorf& along : {ZelMathVectorf(first), inwards ^ first})
        for (int i = 1 - points; i < points; i += 2) {
            const float angle = length * float(i) / float(2 * points - 2);
            mark.push_back(grabbed + ball.radius * ((1 - std::cos(angle)) * inwards + std::sin(angle) * along));
        }
    return mark;
}

}

// --- The ball ---

ZelMathPointf Zel3DViewpointEditor::GetRotationCenter() const
{
    return GetWindow() ? _rotationCenter.GetPoint(_viewpoint3D->GetView(), GetScreen()) : _viewpoint3D->GetTarget();
}

void Zel3DViewpointEditor::GetRotationCenterPixelCoordinates(int& x, int& y) const
{
    if (!GetWindow()) return;
    const ZelMathPoint2Df pixel = _rotationCenter.GetPixel(GetScreen());
    x = int(pixel.x);
    y = int(pixel.y);
}

int Zel3DViewpointEditor::GetSphereIntersection(ZelDeviceEvent* event, const ZelMathPointf& center, const float radius,
                                                int& side, ZelMathPointf& point) const
{
    if (!event || !event->IsAKindOf(ZelMouseEvent::MetaObject()) || !GetWindow()) return 0;
    const VirtualBall ball{center, radius, side};
    return ball.GetPoint(GetRay(static_cast<ZelMouseEvent*>(event)->_position), point);
}

VirtualBall Zel3DViewpointEditor::MakeBall() const // nine tenths of what is seen at the target
{
    const View3D& view = _viewpoint3D->GetView();
    const float radius =
        view.IsPerspective() ? view.focus * float(std::sin(view.angle * ZelDegreeToRadian)) : 1 / view.GetZoom();
    return {GetRotationCenter(), 0.9f * radius};
}

void Zel3DViewpointEditor::GrabBall(const ZelMathPoint2Df& pixel)
{
    m_rotation.ball = MakeBall();
    ZelMathPointf grabbed;
    m_rotation.isOutside = !m_rotation.ball.GetPoint(GetRay(pixel), grabbed);
    m_rotation.mark = MakeMark(m_rotation.ball, grabbed, _viewpoint3D->GetView());
}

void Zel3DViewpointEditor::SetRotateAxis(ZelMathLine axis)
{
    m_rotation.axis = axis;
    m_rotation.hasAxis = true;
}

void Zel3DViewpointEditor::TakeRotateAxis(const Zel3DViewpointEditor* other)
{
    const ZelMathVector vertical(_viewpoint3D->GetGravityDirection());
    SetRotateAxis(other && other->m_rotation.hasAxis
                      ? other->m_rotation.axis
                      : ZelMathLine(ZelMathPoint(_viewpoint3D->GetTarget()), ZelMathDirection(vertical)));
}

// --- The drag ---

void Zel3DViewpointEditor::StartRotate(ZelMouseEvent& event)
{
    Start(event);
    if (!GetWindow()) return;
    GrabBall(event._position);
    const View3D& view = _viewpoint3D->GetView();
    m_rotation.gravitySide = view.gravity * view.up > 0 ? 1 : -1;
    if (m_rotation.isOutside) m_rotation.cursor = SetCursor(ZelVizCursor::Hand);
    ShowBall(true);
}

void Zel3DViewpointEditor::DriveRotate(ZelMouseEvent& event)
{
    if (_transformationsEventsLocks & ZelRotationLocked || !GetWindow()) return;
    const ZelMathPoint2Df& pixel = event._position;
    if (_viewpoint3D->GetGravityMode() == ZelGravityInSteps) {
        TurnLevel(pixel);
    } else if (m_rotation.isOutside) {
        Roll(pixel);
        const VirtualBall ball{_viewpoint3D->GetTarget(), m_rotation.ball.radius};
        ZelMathPointf point;
        if (ball.GetPoint(GetRay(pixel), point)) {
            m_rotation.isOutside = false;
            SetCursor(m_rotation.cursor);
        }
    } else if (!TurnBall(pixel)) {
        return;
    }
    _lastPosition = pixel;
    ShowBall(false);
}

bool Zel3DViewpointEditor::TurnBall(const ZelMathPoint2Df& pixel)
{
    m_rotation.ball.center = GetRotationCenter();
    const ZelMathVectorf turn = m_rotation.ball.GetTurn(GetRay(_lastPosition), GetRay(pixel));
    if (turn == ZelMathVectorf()) return false;
    Transform(Zel4x4Matrix(turn, m_rotation.ball.center));
    return true;
}

// The horizon stays level: the pointer drags the front of the ball sideways about the vertical, and up and down about
// the window's horizontal.
void Zel3DViewpointEditor::TurnLevel(const ZelMathPoint2Df& pixel)
{
    View3D view = _viewpoint3D->GetView();
    const float radius = m_rotation.ball.radius, front = view.focus - radius;
    const ZelMathVectorf motion =
        (GetRay(pixel).GetPointAt(view, front) - GetRay(_lastPosition).GetPointAt(view, front)) / radius;
    const ZelMathVectorf right = view.sight ^ view.up;
    const Zel4x4Matrix nod(right * -(view.up * motion), GetRotationCenter());
    const Zel4x4Matrix turn(view.gravity * (right * motion * m_rotation.gravitySide), view.GetTarget());
    ZelTransform(view, nod * turn);
    view.SetVertical(view.gravity);
    _viewpoint3D->SetView(view);
}

// By the angle that the pointer sweeps around the rotation centre.
void Zel3DViewpointEditor::Roll(const ZelMathPoint2Df& pixel)
{
    if (!GetWindow()) return;
    const ZelMathPoint2Df center = _rotationCenter.GetPixel(GetScreen());
    const auto getAngle = [&](const ZelMathPoint2Df& p) { return std::atan2(p.y - center.y, p.x - center.x); };
    const float swept = getAngle(pixel) - getAngle(_lastPosition);
    const View3D& view = _viewpoint3D->GetView();
    Transform(Zel4x4Matrix(view.sight * (view.indirectAxis ? -swept : swept), GetRotationCenter()));
}

void Zel3DViewpointEditor::DriveAxisRotate(ZelMouseEvent& event)
{
    if (!m_rotation.hasAxis || !GetWindow()) return;
    const VirtualBall ball{_viewpoint3D->GetTarget(), m_rotation.ball.radius};
    const ZelMathDirectionf axis{ZelMathDirection(m_rotation.axis.GetDirection())};
    const ZelMathVectorf turn = ball.GetTurnAbout(axis, GetRay(_lastPosition), GetRay(event._position));
    if (turn == ZelMathVectorf()) return;
    _lastPosition = event._position;
    Transform(Zel4x4Matrix(turn, ZelMathPointf(m_rotation.axis.GetOrigin())));
}

void Zel3DViewpointEditor::Transform(const Zel4x4Matrix& matrix)
{
    View3D view = _viewpoint3D->GetView();
    ZelTransform(view, matrix);
    _viewpoint3D->SetView(view);
}

void Zel3DViewpointEditor::StopRotate(ZelMouseEvent& event)
{
    HideFocusPoint();
    m_rotation.mark.clear();
    Stop(event);
}

// --- What is seen of the ball ---

void Zel3DViewpointEditor::ShowBall(bool atPress)
{
    if (!atPress || !m_rotation.hasAxis) {
        if (Zel3DRep* ball = UpdateBall()) ShowFocusPoint(ball, atPress);
        return;
    }
    constexpr double length = 10000;
    const ZelMathPointf ends[] = {ZelMathPointf(m_rotation.axis.EvalPoint(length)),
                                  ZelMathPointf(m_rotation.axis.EvalPoint(-length))};
    auto* line = new Zel3DCustomRep;
    line->AddGP(new Zel3DLineGP(ends[0].Data(), 2, 1, ZelLineOpen), GetFeedbackAttributes(4));
    ShowFocusPoint(line, 1);
}

Zel3DRep* Zel3DViewpointEditor::UpdateBall()
{
    if (ZelGetRotationSphereMode()) return nullptr;
    auto* rep = new Zel3DCustomRep;
    const std::vector<ZelMathPointf>& mark = m_rotation.mark;
    const size_t half = mark.size() / 2;
    for (size_t i = 0; i < mark.size(); i += half)
        rep->AddGP(new Zel3DLineGP(mark[i].Data(), int(half), 1, ZelLineOpen), GetFeedbackAttributes(1));

    // The outline is what the eye sees of a ball: a circle in front of the centre, smaller than the ball.
    const View3D& view = _viewpoint3D->GetView();
    const float radius = m_rotation.ball.radius, nearness = view.IsPerspective() ? radius / view.focus : 0;
    const float seen = radius * std::sqrt(std::max(1 - nearness * nearness, 0.0f));
    const float stretch = _viewpoint3D->IsStretched() ? _viewpoint3D->GetStretchFactor() : 1;
    rep->AddGP(new Zel3DArcEllipseGP(GetRotationCenter() - view.sight * (radius * nearness), view.sight, seen * stretch,
                                     seen, view.right, 0, 2 * std::numbers::pi_v<float>, 1),
               GetFeedbackAttributes(3));
    return rep;
}
