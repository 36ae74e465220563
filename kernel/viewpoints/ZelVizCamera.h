#pragma once

#include "kernel/viewpoints/ZelViewpointTypes.h"
#include "platform/framework/ZelBaseUnknown.h"
#include "platform/framework/ZelUnicodeString.h"

// A view with a name, kept to be offered and applied later. It knows no viewpoint and no viewer: ZelVizCameraToolkit.h
// makes cameras of views and applies them.
class ZelVizCamera : public ZelBaseUnknown {
    ZEL_CLASS(ZelVizCamera, ZelBaseUnknown)
    virtual const ZelUnicodeString& GetName() { return m_name; }
    virtual void SetName(const ZelUnicodeString& name) { m_name = name; }
    virtual ZelCameraType GetType() { return m_type; }
    virtual int GetReframe() const { return m_reframe; }
    virtual void SetReframe(const int reframe) { m_reframe = reframe; } // 1: who applies it also frames the scene

protected:
    ZelVizCamera(const ZelUnicodeString& name, ZelCameraType type) : m_type(type), m_name(name) {}

    ZelCameraType m_type;

private:
    ZelUnicodeString m_name;
    int m_reframe = 0;
};
