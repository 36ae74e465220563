// The move that one step of a drag makes, as manipulators tell it. Each manipulator fills the same object again and
// again: whoever needs the move after the step copies it.
#pragma once

#include "platform/framework/ZelNotification.h"
#include "platform/mathematics/ZelMathLine.h"
#include "platform/mathematics/ZelMathTransformation.h"
#include "platform/mathematics/ZelMathTransformation2D.h"

class ZelTransformationNotification : public ZelNotification {
    ZEL_CLASS(ZelTransformationNotification, ZelNotification)
    ZelTransformationNotification() = default;
    ZelTransformationNotification(const ZelMathTransformation& transformation, const unsigned long)
        : m_transformation(transformation)
    {
    }
    virtual const ZelMathTransformation& GetTransformation() const { return m_transformation; }
    virtual void SetTransformation(const ZelMathTransformation& transformation) { m_transformation = transformation; }

    // The event behind the step; not owned.
    void SetBasicNotification(ZelNotification* event) { m_event = event; }
    ZelNotification* GetBasicNotification() const { return m_event; }

    void SetRotation(const ZelMathLine& line, const double& angle);
    int IsRotation(ZelMathLine& line, double& angle) const; // 0: by no angle worth the name

private:
    ZelMathTransformation m_transformation;
    ZelNotification* m_event = nullptr;
    ZelMathLine m_line;
    double m_angle = 0;
};

class ZelTransformation2DNotification : public ZelNotification {
    ZEL_CLASS(ZelTransformation2DNotification, ZelNotification)
    ZelTransformation2DNotification() = default;
    ZelTransformation2DNotification(const ZelMathTransformation2D& transformation, const unsigned long)
        : m_transformation(transformation)
    {
    }
    virtual void SetTransformation(const ZelMathTransformation2D& transformation) { m_transformation = transformation; }
    ZelMathTransformation2D GetTransformation() const { return m_transformation; }
    void SetBasicNotification(ZelNotification* event) { m_event = event; }
    ZelNotification* GetBasicNotification() const { return m_event; }

private:
    ZelMathTransformation2D m_transformation;
    ZelNotification* m_event = nullptr;
};
