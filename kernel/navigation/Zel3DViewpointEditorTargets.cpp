// The point that users look at: chosen by a pick, shown by a cross.
#include "kernel/navigation/Zel3DFocusPointGP.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/viewers/ZelViz3DViewer.h"

#include <cmath>

using namespace zel;

// --- Picks ---

void Zel3DViewpointEditor::SetTargetOnFrontObject()
{
    if (!GetWindow()) return;
    const ZelMathPoint2Df pixel = _rotationCenter.GetPixel(GetScreen());
    ZelMathPointf point;
    if (!_viewer->PickPoint(*_viewpoint3D, pixel.x, pixel.y, point)) return;
    _target = point;
    if (_viewpoint3D->IsPerspective())
        _viewpoint3D->SetTarget(point);
    else
        _viewpoint3D->SetOrigin(point - _viewpoint3D->GetSightDirection() * _viewpoint3D->GetFocus());
}

void Zel3DViewpointEditor::StopAndPickTarget(ZelMouseEvent& event)
{
    SetTargetOnFrontObject();
    Stop(event);
}

void Zel3DViewpointEditor::StopAndHideAndPickTarget(ZelMouseEvent& event)
{
    SetTargetOnFrontObject();
    StopAndHideTarget(event);
}

void Zel3DViewpointEditor::Focus(ZelMouseEvent& event) { SetTargetOnPickedObject(event, 0); }

void Zel3DViewpointEditor::SetTargetOnPickedObject(ZelMouseEvent& event, const float k)
{
    if (!GetWindow()) return;
    View3D view = _viewpoint3D->GetView();
    if (!_viewer->PickPoint(*_viewpoint3D, event._position.x, event._position.y, _target)) {
        // Nothing is there: it looks that way, as far as before.
        const PointerRay ray = ZelGetPointerRay(event._position, view, GetScreen());
        _target = view.IsPerspective() ? view.eye + ZelMathDirectionf(ray.farPoint - view.eye) * view.focus
                                       : ray.GetPointAt(view, view.focus);
    }

    AimAt(view, _target);
    if (view.gravityMode != ZelNoGravity) view.SetVertical(view.gravity);
    view.eye += view.sight * (view.focus * k);
    LookAt(view, _target);
    _viewpoint3D->SetView(view);
}

// Brings a point to the rotation centre.
void Zel3DViewpointEditor::AimAt(View3D& view, const ZelMathPointf& point) const
{
    if (!view.IsPerspective()) {
        view.eye = point - view.sight * view.focus;
        return view.Orthogonalize();
    }
    const ZelMathDirectionf there(point - view.eye), here(GetRotationCenter() - view.eye);
    if (_rotationCenter.IsMiddle() && !view.oblique) {
        view.sight = there;
        view.Orthogonalize();
    } else if (const ZelMathVectorf axis = there ^ here; axis.Norm() > 0) {
        ZelTransform(view, Zel4x4Matrix(axis * (there.AngleTo(here) / axis.Norm()), view.eye));
    }
    ZelSetFocus(view, (point - view.eye) * view.sight);
}

// --- Crosses ---

// The point it marks lies among the parts: as an edge it would be hidden by them.
Zel3DRep* Zel3DViewpointEditor::MakeCross() const
{
    auto* cross = new Zel3DFocusPointGP(Get3DViewer());
    cross->SetRotationCenterDirection(_rotationCenter.x, _rotationCenter.y);
    ZelGraphicAttributeSet attributes;
    attributes.SetColor(ZelColorHighlight);
    attributes.SetPickMode(1);
    return new Zel3DCustomRep(cross, attributes);
}

void Zel3DViewpointEditor::ShowFocusPoint(Zel3DRep* rep, int furtive)
{
    if (!ZelGetRotationSphereMode())
        m_focusPoint.Show(rep ? rep : MakeCross(), *_viewpoint3D, furtive);
    else if (rep)
        rep->Destroy(); // it was given away
}

void Zel3DViewpointEditor::HideFocusPoint() { m_focusPoint.Hide(); }

void Zel3DViewpointEditor::ShowTarget(ZelMouseEvent&)
{
    if (_viewer && !ZelGetRotationSphereMode() && !m_targetMarker.GetRep())
        m_targetMarker.Show(MakeCross(), *_viewpoint3D, false);
}

void Zel3DViewpointEditor::HideTarget(ZelMouseEvent&) { m_targetMarker.Hide(); }
