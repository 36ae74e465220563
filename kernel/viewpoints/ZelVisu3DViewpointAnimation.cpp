#include "kernel/viewpoints/ZelVisu3DViewpointAnimation.h"

#include "kernel/core/ZelVectorTests.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/mathematics/ZelMathLine.h"
#include "platform/mathematics/ZelMathTransformation.h"

using namespace zel;

int ZelVisu3DViewpointAnimation::Vis3DViewpointAnimationMode = Linear;

ZelVisu3DViewpointAnimation::ZelVisu3DViewpointAnimation(float duration, Zel3DViewpoint* viewpoint,
                                                         const Zel3DViewpoint* target)
    : VisuViewpointAnimation(duration, viewpoint, target != nullptr),
      m_mode(ZelGetEnv("ZelVisNonLinearAnimation") ? int(NonLinear) : Vis3DViewpointAnimationMode),
      m_start(viewpoint ? viewpoint->GetView() : View3D()), m_target(target ? target->GetView() : View3D())
{
}

ZelMathDirectionf ZelVisu3DViewpointAnimation::ComputeRotationTransformation(const ZelMathDirectionf& from,
                                                                             const ZelMathDirectionf& to,
                                                                             float part) const
{
    const ZelMathVector a(from), b(to);
    ZelMathVector axis = a ^ b;
    if (a.IsParallel(b)) {
        // Half a turn has no axis of its own: of the sight and the up direction, one turns about the other when that
        // stays.
        const auto same = [](const ZelMathDirectionf& u, const ZelMathDirectionf& v) {
            return IsSameDirectionVector(u, v, float(ZelEpsilon)) == 1;
        };
        const bool rolls = same(from, m_start.up) && same(m_start.sight, m_target.sight);
        if (a * b > 0 || (m_mode == Linear && !rolls)) return from;
        const bool looksBack = same(from, m_start.sight) && same(m_start.up, m_target.up);
        axis = ZelMathVector(rolls ? m_start.sight : looksBack ? m_start.up : m_start.right);
    }
    const ZelMathTransformation turn(ZelMathLine(ZelMathPoint(), ZelMathDirection(axis)), a.AngleTo(b) * double(part));
    return ZelMathDirectionf(ZelMathDirection(turn * a));
}

void ZelVisu3DViewpointAnimation::SetType(ZelProjectionType type)
{
    if (type == ZelPerspective) m_start.LeaveRuler(), m_target.LeaveRuler();
    m_start.type = m_target.type = type;
}

void ZelVisu3DViewpointAnimation::SetAngle(float degrees)
{
    m_start.SetAngle(degrees);
    m_target.SetAngle(degrees);
}

void ZelVisu3DViewpointAnimation::Place(ZelViewpoint& viewpoint, float part) const
{
    auto& viewpoint3D = static_cast<Zel3DViewpoint&>(viewpoint);
    View3D view = viewpoint3D.GetView();
    view.SetType(m_target.type);

    const View3D &a = m_start, &b = m_target;
    const auto between = [part](auto from, auto to) { return part == 1 ? to : from + (to - from) * part; };
    const ZelMathPointf target = between(a.GetTarget(), b.GetTarget());
    view.focus = between(a.focus, b.focus);
    view.focusOfRuler = b.focusOfRuler;
    view.focusBeforeRuler = b.focusBeforeRuler;
    view.eye = between(a.eye, b.eye);
    view.sight = part == 1 ? b.sight : ComputeRotationTransformation(a.sight, b.sight, part);
    view.up = part == 1 ? b.up : ComputeRotationTransformation(a.up, b.up, part);
    if (part < 1 && m_mode == Linear) {
        const ZelMathVectorf sight = target - view.eye;
        if (sight.Norm() > ZelEpsilon * view.focus) { // where eye and target meet, the turned sight leads on
            view.sight = ZelMathDirectionf(sight);
            view.focus = sight.Norm();
        }
    } else if (part < 1) {
        view.eye = target - view.sight * view.focus;
    }
    view.Orthogonalize();
    view.SetAngle(between(a.angle, b.angle));
    if (part == 1) { // to the last digit
        view.up = b.up;
        view.tangent = b.tangent;
    }

    view.oblique = part < 1 ? a.oblique || b.oblique : b.oblique;
    view.projectionDirection = part == 1
                                   ? b.projectionDirection
                                   : ComputeRotationTransformation(a.oblique ? a.projectionDirection : a.sight,
                                                                   b.oblique ? b.projectionDirection : b.sight, part);
    viewpoint3D.SetView(view); // which may end the animation
}
