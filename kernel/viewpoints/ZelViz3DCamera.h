#pragma once

#include "kernel/viewpoints/ZelVizCamera.h"
#include "platform/mathematics/ZelMathVector.h"

// The direction and the zenith are orthogonal: the operation that sets one of them keeps it as given and turns the
// other.
class ZelViz3DCamera : public ZelVizCamera {
    ZEL_CLASS(ZelViz3DCamera, ZelVizCamera)
    explicit ZelViz3DCamera(ZelUnicodeString name);
    ZelViz3DCamera(ZelUnicodeString name, ZelMathPoint origin, ZelMathDirection direction, ZelMathDirection zenith);

    // Between perspective and parallel, the view angle and the zoom are converted: the target keeps its size.
    virtual void SetType(ZelCameraType type);
    virtual ZelMathPoint GetOrigin() { return m_origin; }
    virtual ZelMathDirection GetDirection() { return m_direction; }
    virtual ZelMathDirection GetZenith() { return m_zenith; }
    virtual ZelMathPoint GetTarget() { return m_origin + m_targetDistance * m_direction; }
    virtual void SetOrigin(ZelMathPoint origin) { m_origin = origin; } // the target moves along
    virtual void SetDirection(ZelMathDirection direction);
    virtual void SetZenith(ZelMathDirection zenith);
    virtual void SetTarget(ZelMathPoint target);          // turns the camera to it
    virtual double GetViewAngle() { return m_viewAngle; } // half the field, in degrees
    virtual void SetViewAngle(double angle) { m_viewAngle = angle; }
    virtual double GetZoom() { return m_zoom; }
    virtual void SetZoom(double zoom) { m_zoom = zoom; }
    ZelMathDirection VerifyDirection(ZelMathDirection direction, ZelMathDirection zenith); // the zenith made orthogonal

private:
    ZelMathPoint m_origin;
    ZelMathDirection m_direction{1, 0, 0}, m_zenith{0, 0, 1};
    double m_targetDistance = 4.2, m_viewAngle = 13.5, m_zoom = 1;
};
