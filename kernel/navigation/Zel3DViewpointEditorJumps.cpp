// Single steps of the camera.
#include "kernel/navigation/Zel3DViewpointEditor.h"

#include <algorithm>

using namespace zel;

void Zel3DViewpointEditor::Jump(const ZelMathVectorf& translation, const ZelMathVectorf& rotation)
{
    View3D view = _viewpoint3D->GetView();
    view.eye += view.eyeToModel * translation;
    view.Orthogonalize();
    ZelZoomByStep(view, -translation.z, *_viewpoint3D);
    view.Rotate(rotation, view.eye);
    _horizon.Level(view);
    _viewpoint3D->SetView(view);
}

void Zel3DViewpointEditor::JumpAround(const ZelMathVectorf& translation, const ZelMathVectorf& rotation)
{
    View3D view = _viewpoint3D->GetView();
    view.eye += view.eyeToModel * translation;
    view.Orthogonalize();
    ZelSetFocus(view, view.focus + translation.z);
    ZelTurnAroundTarget(view, rotation, view.gravity);
    _horizon.Level(view);
    _viewpoint3D->SetView(view);
}

void Zel3DViewpointEditor::JumpBackwardOf(const float k)
{
    View3D view = _viewpoint3D->GetView();
    const ZelMathPointf target = view.GetTarget();
    view.eye = view.eye - view.sight * (view.focus * k);
    LookAt(view, target);
    _viewpoint3D->SetView(view);
}

// After a step along the sight. The horizon lock may have put the eye beside it.
void Zel3DViewpointEditor::LookAt(View3D& view, const ZelMathPointf& target) const
{
    _horizon.Level(view);
    if (_horizon.IsOn()) view.sight = ZelMathDirectionf(target - view.eye);
    ZelSetFocus(view, (target - view.eye) * view.sight);
    view.Orthogonalize();
}

void Zel3DViewpointEditor::RotateAround(Zel3DViewpoint& viewpoint, const ZelMathVectorf& angles,
                                        const ZelMathDirectionf& vertical)
{
    View3D view = viewpoint.GetView();
    ZelTurnAroundTarget(view, angles, vertical);
    viewpoint.SetView(view);
}
