#include "kernel/mouse3d/ZelSpaceDevice.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/mouse3d/ZelSpaceCalibration.h"
#include "kernel/navigation/Zel2DViewpointEditor.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <algorithm>
#include <cmath>

namespace {

bool IsAtRest(const Zel4x4Matrix& motion)
{
    const Zel4x4Matrix rest;
    float difference = 0;
    for (int row = 0; row < 4; ++row)
        for (int i = 0; i < 3; ++i) difference += std::abs(motion.m[row][i] - rest.m[row][i]);
    return difference < 1e-8f;
}

// All windows hear of the one mouse: the current viewer has it or, before there is one, the first that it can move.
const ZelVizViewer* FindOwner()
{
    if (const ZelVizViewer* current = ZelVizViewer::GetCurrentViewer()) return current;
    const list<ZelVizViewer>& viewers = ZelVizViewer::GetViewerClassList();
    for (int i = 0; i < viewers.Count(); ++i)
        if (viewers[i]->GetSpaceDevice()->GetViewpointEditor()) return viewers[i];
    return nullptr;
}

} // namespace

int ZelSpaceDevice::InterpretDeviceEvent(ZelNotification* event, void*)
{
    if (!_viewpointEditor || !event || FindOwner() != _vizViewer) return 0;
    if (event->IsAKindOf(ZelIncrementEvent::MetaObject())) {
        Move(static_cast<ZelIncrementEvent*>(event)->_increment);
    } else if (event->IsAKindOf(ZelPressEvent::MetaObject())) {
        const auto calibration = ZelRef<ZelSpaceCalibration>::Take(ZelSpaceCalibration::GetInstance());
        calibration->OnButtonBase(static_cast<ZelPressEvent*>(event)->_button, _vizViewer);
    }
    return 1;
}

void ZelSpaceDevice::Move(const Zel4x4Matrix& motion)
{
    if (IsAtRest(motion)) return Stop();
    ZelMathVectorf translation, axis;
    float quaternion[4], angle = 0;
    Zel4x4MatrixToQuaternion(motion, translation, quaternion);
    QuaternionToRotation(quaternion, axis, angle);
    m_isMoving = true;
    Send(translation, ZelMathDirectionf(axis) * angle);
}

// Once after a motion.
void ZelSpaceDevice::Stop()
{
    if (!std::exchange(m_isMoving, false)) return;
    Send({}, {});
}

void ZelSpaceDevice::Send(ZelMathVectorf translation, ZelMathVectorf rotation)
{
    if (!_viewpointEditor) return;
    if (_viewpointEditor->IsAKindOf(Zel2DViewpointEditor::MetaObject()))
        static_cast<Zel2DViewpointEditor*>(_viewpointEditor)->SpaceMove(translation * 4);
    else if (_viewpointEditor->IsAKindOf(Zel3DViewpointEditor::MetaObject()))
        static_cast<Zel3DViewpointEditor*>(_viewpointEditor)->SpaceMove(translation, rotation);
}

void ZelSpaceDevice::SetViewpointEditor(ZelViewpointEditor* editor)
{
    Stop();
    ZelDevice::SetViewpointEditor(editor);
}

void ZelSpaceDevice::OnCurrentViewerChange()
{
    Stop();
    ZelDevice::OnCurrentViewerChange();
}

// --- Rotations ---

void ZelSpaceDevice::Zel4x4MatrixToQuaternion(const Zel4x4Matrix& matrix, float* seven)
{
    ZelMathVectorf translation;
    Zel4x4MatrixToQuaternion(matrix, translation, seven + 3);
    std::copy_n(translation.Data(), 3, seven);
}

void ZelSpaceDevice::Zel4x4MatrixToQuaternion(const Zel4x4Matrix& matrix, ZelMathVectorf& translation,
                                              float* quaternion)
{
    const float(&m)[4][4] = matrix.m;
    translation = {m[3][0], m[3][1], m[3][2]};

    // From the largest of the four, which is never small.
    const float squares[] = {1 + m[0][0] - m[1][1] - m[2][2], 1 - m[0][0] + m[1][1] - m[2][2],
                             1 - m[0][0] - m[1][1] + m[2][2], 1 + m[0][0] + m[1][1] + m[2][2]};
    const auto largest = std::max_element(std::begin(squares), std::end(squares)) - squares;
    const float s = 2 * std::sqrt(std::max(squares[largest], 0.0f));
    const float products[4][4] = {{s * s / 4, m[0][1] + m[1][0], m[0][2] + m[2][0], m[1][2] - m[2][1]},
                                  {m[0][1] + m[1][0], s * s / 4, m[1][2] + m[2][1], m[2][0] - m[0][2]},
                                  {m[0][2] + m[2][0], m[1][2] + m[2][1], s * s / 4, m[0][1] - m[1][0]},
                                  {m[1][2] - m[2][1], m[2][0] - m[0][2], m[0][1] - m[1][0], s * s / 4}};
    const float sign = products[largest][3] < 0 ? -1.0f : 1.0f;
    for (int i = 0; i < 4; ++i) quaternion[i] = s > 0 ? sign * products[largest][i] / s : 0;
}

int ZelSpaceDevice::QuaternionToRotation(float* quaternion, ZelMathVectorf& axis, float& angle)
{
    double square = 0;
    for (int i = 0; i < 4; ++i) square += double(quaternion[i]) * quaternion[i];
    if (!(square > 0)) return 0;
    for (int i = 0; i < 4; ++i) quaternion[i] = float(quaternion[i] / std::sqrt(square));
    const float w = std::clamp(quaternion[3], -1.0f, 1.0f), s = std::sqrt(1 - w * w);
    angle = 2 * std::acos(w);
    axis = ZelMathVectorf(quaternion[0], quaternion[1], quaternion[2]) / (s < 0.0005f ? 1 : s); // no turn, no axis
    return 1;
}
