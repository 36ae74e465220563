#pragma once

#include "kernel/interaction/ZelDevice.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel4x4Matrix;

// The 3D mouse of a viewer: its motions move the viewpoint through the editor in use, and its buttons do what the
// calibration says. Of several viewers the current one has it.
class ZelSpaceDevice : public ZelDevice {
    ZEL_CLASS(ZelSpaceDevice, ZelDevice)
    using ZelDevice::ZelDevice;

    int InterpretDeviceEvent(ZelNotification* event, void* data) override; // 0: there is nobody to move
    void SetViewpointEditor(ZelViewpointEditor* editor) override;          // the one before stops
    void OnCurrentViewerChange() override;

    // A motion as a translation and a quaternion x, y, z, w, whose w is never negative; and a quaternion, which gets
    // unit length, as an axis and an angle. 0: it has no length.
    static void Zel4x4MatrixToQuaternion(const Zel4x4Matrix& matrix, float* seven);
    static void Zel4x4MatrixToQuaternion(const Zel4x4Matrix& matrix, ZelMathVectorf& translation, float* quaternion);
    static int QuaternionToRotation(float* quaternion, ZelMathVectorf& axis, float& angle);

private:
    void Move(const Zel4x4Matrix& motion);
    void Stop();
    void Send(ZelMathVectorf translation, ZelMathVectorf rotation); // to the editor in use

    bool m_isMoving = false;
};
