// Flight and walk: continuous motion, one step for each frame.
#include "kernel/navigation/Zel3DViewpointEditor.h"

void Zel3DViewpointEditor::StartFly(ZelMouseEvent&) {}
void Zel3DViewpointEditor::DriveFly(ZelMouseEvent&) {}
void Zel3DViewpointEditor::StopFly(ZelMouseEvent&) {}
void Zel3DViewpointEditor::KeyFly(ZelKeyboardEvent&) {}
void Zel3DViewpointEditor::UpdateSpeed(const unsigned long) {}
void Zel3DViewpointEditor::UpdateAnimation(const unsigned long) {}
void Zel3DViewpointEditor::ComputeNextStep(const char*, void*, ZelNotification*, void*, ZelCallback) {}
void Zel3DViewpointEditor::UpdateFlyRep() {}
void Zel3DViewpointEditor::InitializeThrust() {}
void Zel3DViewpointEditor::ChangeThrust(int, unsigned long) {}
void Zel3DViewpointEditor::ComputeDirection(ZelMouseEvent&, const int) {}
