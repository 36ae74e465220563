#include "kernel/mouse3d/ZelSpaceExamine.h"

#include "kernel/core/ZelMilliseconds.h"
#include "kernel/navigation/ZelCameraMotions.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>

using namespace zel;

ZelSpaceExamine::ZelSpaceExamine(Zel3DViewpoint* viewpoint, ZelVizViewer* viewer)
    : m_viewpoint(ZelRef<Zel3DViewpoint>::Share(viewpoint)), m_viewer(viewer)
{
}

void ZelSpaceExamine::SetData(const ZelMathVectorf& translation, const ZelMathVectorf& rotation)
{
    m_translation = translation;
    m_rotation = rotation;
}

void ZelSpaceExamine::StartSpaceExamine()
{
    if (m_isRunning || !m_viewpoint || !m_viewer) return;
    m_isRunning = true;
    m_lastStep = 0;
    m_steps = AddCallback(m_viewer, ZelVizViewer::VIEWER_UPDATE(), &ZelSpaceExamine::ComputeNextStep);
    m_viewer->Draw();
    m_viewpoint->StartAnimation(this); // who hears of it may end this motion
}

void ZelSpaceExamine::EndSpaceExamine()
{
    m_steps = 0;
    if (std::exchange(m_isRunning, false)) m_viewpoint->StopAnimation(this);
}

void ZelSpaceExamine::ComputeNextStep(const char*, void*, ZelNotification*, void*, ZelCallback)
{
    const auto alive = ZelRef<ZelSpaceExamine>::Share(this);
    m_viewpoint->Arrive(); // somebody may have sent it elsewhere
    if (!m_isRunning) return;
    // A step is made for 40 milliseconds; slow frames don't jump.
    const int now = GetTimeInMilliseconds();
    const float part = m_lastStep ? std::clamp(float(now - m_lastStep) / 40, 0.375f, 1.0f) : 1;
    m_lastStep = now;

    // Pans by what is seen at the target, and goes towards it by a part of the way.
    View3D view = m_viewpoint->GetView();
    const float across = -view.focus * view.angle / (256 * 13.5f), deep = -view.focus / 128;
    const ZelMathVectorf motion(m_translation.x * across * part, m_translation.y * across * part,
                                std::max(m_translation.z * deep * part, -0.9f * view.focus));
    if (_fastzoom) {
        ZoomAboutPointer(view, std::max(3 * m_translation.z * deep * part, -0.9f * view.focus));
        return m_viewpoint->SetView(view);
    }
    view.eye += view.eyeToModel * motion;
    ZelSetFocus(view, view.focus + motion.z);
    view.Orthogonalize();
    const ZelMathVectorf rotation = m_rotation * part;
    if (view.gravityMode == ZelNoGravity)
        ZelTurnAroundTarget(view, rotation, view.gravity);
    else // of the rest only that counts which turns about the vertical
        ZelNodAndTurn(view, rotation.x, rotation * (view.modelToEye * ZelMathVectorf(view.gravity)), view.gravity);
    m_viewpoint->SetView(view); // asks for the next frame
}

void ZelSpaceExamine::ZoomAboutPointer(View3D& view, float back) const
{
    const ZelGraphicWindow* const window = m_viewer->GetSupport();
    if (!window) return;
    int x = 0, y = 0;
    m_viewer->GetMousePosition(&x, &y);
    const ZelMathPoint2Df pointer{float(x), float(y)};
    const zel::Screen screen = m_viewpoint->GetScreen(window->GetScreen());
    const ZelMathPointf under = view.ToModel(pointer, screen, view.focus);
    const ZelMathVectorf away =
        view.IsPerspective() ? ZelMathVectorf(ZelMathDirectionf(view.eye - under)) : -view.sight;
    ZelSetFocus(view, view.focus - back * (away * view.sight));
    view.eye += away * back;
    view.Orthogonalize();
    if (view.IsPerspective()) return;
    // In a parallel view the focus has changed the scale alone.
    const ZelMathVectorf slip = under - view.ToModel(pointer, screen, view.focus);
    view.eye += slip - view.sight * (slip * view.sight);
    view.Orthogonalize();
}
