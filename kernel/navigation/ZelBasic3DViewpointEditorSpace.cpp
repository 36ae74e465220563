// What a 3D mouse moves: it examines or flies, as the mode says, until it comes to rest.
#include "kernel/mouse3d/ZelSpaceExamine.h"
#include "kernel/navigation/ZelBasic3DViewpointEditor.h"
#include "kernel/navigation/ZelFlyGlider.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathTolerance.h"

void ZelBasic3DViewpointEditor::SpaceMove(ZelMathVectorf& translation, ZelMathVectorf& rotation)
{
    const auto alive = ZelRef<ZelCommand>::Share(this);
    // Under a lock a motion ends, too: the mouse tells only once that it rests.
    const int locks = GetTransformationsEventsLocks() & (ZelZoomLocked | ZelRotationLocked | ZelTranslationLocked);
    const float rest = float(10 * ZelGetDefaultTolerance().small);
    const bool isAtRest = locks || (translation.Norm() <= rest && rotation.Norm() <= rest);
    const bool flies = _mode == Fly || _mode == Walk, examines = _mode == TurnAround || _mode == PanAndZoom;
    if (isAtRest || !examines) m_spaceExamine = {};
    if (isAtRest || !flies) EndSpaceFlight();
    SetSpaceDeviceActive(!isAtRest && ZelGetMinimumSpaceFPSMode()); // then its frame rate counts for the motion
    if (isAtRest) return;
    if (_mode == PanAndZoom) rotation = {};
    if (_mode == Walk) rotation.x = rotation.z = 0; // only the turn about the vertical
    if (examines) {
        if (!m_spaceExamine) m_spaceExamine = ZelRef<ZelSpaceExamine>::Take(new ZelSpaceExamine(_viewpoint3D, _viewer));
        m_spaceExamine->SetData(translation, rotation);
        m_spaceExamine->StartSpaceExamine();
    } else if (flies) {
        SpaceFly(translation, rotation);
    }
}

void ZelBasic3DViewpointEditor::SpaceFly(const ZelMathVectorf& translation, const ZelMathVectorf& rotation)
{
    ZelFlyGlider* const glider = InitFly(1);
    if (!glider) return;
    if (!std::exchange(m_spaceFlies, true)) m_spaceDrift = {};
    glider->Turn(rotation.y * 0.1f);
    glider->Pull(rotation.x * 0.1f);
    glider->Bank(rotation.z * 0.1f);
    const float scale = (_viewpoint3D->GetFarPlane() - _viewpoint3D->GetNearPlane()) * 0.002f;
    glider->SetVelocity(-translation.z * scale);
    const ZelMathVectorf drift =
        _viewpoint3D->GetEyeToModelMatrix() * ZelMathVectorf(translation.x * scale, translation.y * scale, 0);
    glider->_drift += drift - m_spaceDrift;
    m_spaceDrift = drift;
    StartFly();
}

void ZelBasic3DViewpointEditor::LeaveViewer()
{
    m_spaceExamine = {};
    m_spaceFlies = false;
    Zel3DViewpointEditor::LeaveViewer();
}

void ZelBasic3DViewpointEditor::EndSpaceFlight()
{
    if (!std::exchange(m_spaceFlies, false)) return;
    EndFly();
    CleanFly();
}
