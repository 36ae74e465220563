#include "kernel/navigation/Zel3DViewpointEditor.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

Zel3DViewpoint* Zel3DViewpointEditor::Get3DViewpoint() const
{
    return _viewpoint && _viewpoint->Is3D() ? static_cast<Zel3DViewpoint*>(_viewpoint.Get()) : nullptr;
}

float Zel3DViewpointEditor::GetSpeed()
{
    if (Zel3DViewpoint* viewpoint = Get3DViewpoint(); viewpoint && _speed == 0)
        _speed = viewpoint->GetBoundingSphere().radius / 50;
    return _speed;
}

void Zel3DViewpointEditor::LockHorizontal()
{
    Zel3DViewpoint* viewpoint = Get3DViewpoint();
    if (!viewpoint) return;
    if (!_horizonLocked) _lastGravity = viewpoint->GetGravityDirection();
    _horizonLocked = 1;
    viewpoint->SetGravityDirection(viewpoint->GetUpDirection());
}

void Zel3DViewpointEditor::UnlockHorizontal()
{
    if (!_horizonLocked) return;
    _horizonLocked = 0;
    if (Zel3DViewpoint* viewpoint = Get3DViewpoint()) viewpoint->SetGravityDirection(_lastGravity);
}
