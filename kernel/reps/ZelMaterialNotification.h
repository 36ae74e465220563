#pragma once

#include "platform/framework/ZelNotification.h"

enum ZelMaterialNotificationType : int32_t {
    ZelMaterialChanged = 0, // or its texture image, or its mapping operator
    ZelMappingOperatorReplaced = 1
};

// Sent by materials, texture images and mapping operators.
class ZelMaterialNotification : public ZelNotification {
    ZEL_CLASS(ZelMaterialNotification, ZelNotification)
    explicit ZelMaterialNotification(ZelMaterialNotificationType type) : ZelNotification(0), m_type(type) {}
    ZelMaterialNotificationType GetMaterialNotificationType() const { return m_type; }

private:
    ZelMaterialNotificationType m_type;
};
