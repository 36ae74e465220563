// What an application may put beside its manipulators, to answer questions about what they point at.
#pragma once

#include "platform/framework/ZelBaseUnknown.h"
#include "platform/mathematics/ZelMathVector2D.h"

class ZelNotification;
class ZelViewpoint;
class ZelVizViewer;

class Zel2DIndication : public ZelBaseUnknown { // a point in a drawing
    ZEL_CLASS(Zel2DIndication, ZelBaseUnknown)
    explicit Zel2DIndication(const ZelMathPoint2D& point = {}) : point(point) {}
    explicit Zel2DIndication(const ZelMathPoint2Df& point) : point(point.x, point.y) {}
    ZelMathPoint2D point;
};

class ZelVizBaseManipulatorMediator : public ZelBaseUnknown {
    ZEL_CLASS(ZelVizBaseManipulatorMediator, ZelBaseUnknown)
    virtual ZelBaseUnknown* DecodeInfo(const char* /*className*/, ZelNotification*) { return nullptr; }
    virtual void SetIndication2D(Zel2DIndication) {}
    virtual Zel2DIndication* GetIndication2DPtr() { return nullptr; }
    virtual void SetViewer(ZelVizViewer* viewer) { m_viewer = viewer; }
    virtual void SetViewpoint(ZelViewpoint* viewpoint) { m_viewpoint = viewpoint; }

protected:
    ZelViewpoint* m_viewpoint = nullptr; // both not owned
    ZelVizViewer* m_viewer = nullptr;
};

class ZelVizManipulatorMediatorAbstractFactory {
public:
    virtual ZelVizBaseManipulatorMediator* CreateMediator(const char* name) = 0; // may answer null

protected:
    ~ZelVizManipulatorMediatorAbstractFactory() = default;
};

void fSetManipulatorMediatorFactory(ZelVizManipulatorMediatorAbstractFactory* factory); // stays the caller's
ZelVizManipulatorMediatorAbstractFactory* fGetManipulatorMediatorFactory();             // null until one is installed
