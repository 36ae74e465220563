#pragma once

#include "kernel/viewpoints/ZelVizCamera.h"
#include "platform/mathematics/ZelMathVector2D.h"

class ZelViz2DCamera : public ZelVizCamera {
    ZEL_CLASS(ZelViz2DCamera, ZelVizCamera)
    explicit ZelViz2DCamera(ZelUnicodeString name) : ZelVizCamera(name, ZelCamera2D) {}
    ZelViz2DCamera(ZelUnicodeString name, const ZelMathPoint2D& origin, double scale)
        : ZelVizCamera(name, ZelCamera2D), m_origin(origin), m_scale(scale)
    {
    }

    virtual ZelMathPoint2D GetOrigin() { return m_origin; }
    virtual void SetOrigin(const ZelMathPoint2D& origin) { m_origin = origin; }
    virtual double GetScale() { return m_scale; }
    virtual void SetScale(double scale) { m_scale = scale; }

    // What a reframe shows, in parts of the scene's box; upper ends are parts of what lies above the lower ones.
    // (0, 0.5, 0.5, 1) is its upper left quarter.
    virtual void Get2DBoundingBox(float& xMin, float& xMax, float& yMin, float& yMax)
    {
        xMin = m_box[0], xMax = m_box[1], yMin = m_box[2], yMax = m_box[3];
    }
    virtual void Set2DBoundingBox(const float xMin, const float xMax, const float yMin, const float yMax)
    {
        m_box[0] = xMin, m_box[1] = xMax, m_box[2] = yMin, m_box[3] = yMax;
    }

private:
    ZelMathPoint2D m_origin;
    double m_scale = 1;
    float m_box[4] = {0, 1, 0, 1};
};
