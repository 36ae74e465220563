// Motion in a viewer, handed on to its ViewerAnimations.
#include "kernel/viewers/ViewerAnimations.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <cmath>

using namespace zel;

void ZelVizViewer::AddAnimation(ZelVisuAnimationWeakRef* animation) { _animations->Add(animation); }

void ZelVizViewer::AbortAllAnimations(unsigned char flag) { _animations->AbortAll(flag); }

float ZelVizViewer::AlarmClockForAnimations() { return _animations->SetAlarm(); }

void ZelVizViewer::WakeUpAnimations(void* viewer)
{
    auto* const waiting = static_cast<ZelVizViewer*>(viewer);
    if (waiting && waiting->AlarmClockForAnimations() == 0) waiting->Draw();
}

void ZelVizViewer::CheckAnimationsCB(const char*, void*, ZelNotification*, void*, ZelCallback)
{
    _animations->CheckAfterFrame();
}

int ZelVizViewer::AnimateViewpoint(const Zel3DViewpoint& target)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    _animations->Animate(*GetMain3DViewpoint(), target);
    return ViewerAnimations::AreSkipped() || !_window;
}

void ZelVizViewer::AnimateViewpoint(Zel3DViewpoint& viewpoint, const View3D& view)
{
    if (&viewpoint != GetMain3DViewpoint()) return viewpoint.SetView(view);
    const auto target = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(viewpoint));
    target->SetView(view);
    AnimateViewpoint(*target);
}

int ZelVizViewer::AnimateViewpoint(const Zel2DViewpoint& target)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    if (!GetMainViewpoint()->Is3D()) _animations->Animate(static_cast<Zel2DViewpoint&>(*GetMainViewpoint()), target);
    return 0;
}

int ZelVizViewer::AnimateViewpoint(const ZelMathPointf& p1, const ZelMathPointf& p2, const ZelMathPointf& p3)
{
    const ZelMathVectorf a = p2 - p1, b = p3 - p1, normal = a ^ b;
    if (!GetMainViewpoint()->Is3D() || normal == ZelMathVectorf()) return 0;
    const auto target = ZelRef<Zel3DViewpoint>::Take(GetMain3DViewpoint()->CloneAtGoal());
    const ZelMathDirectionf towardsEye(normal);
    const float distance = b.Norm() / target->GetAngleTangent(); // the second side is half as high as the window
    target->BeginModification();
    target->ResetProjectionDirection();
    target->Set(p1 + towardsEye * distance, -towardsEye, ZelMathDirectionf(b));
    target->SetFocus(distance);
    target->EndModification(0);
    return AnimateViewpoint(*target);
}
