#pragma once

#include "platform/framework/ZelEventSubscriber.h"

class ZelManipulator;
class ZelModelIdentificator;
class ZelRep;
class ZelViewpoint;

// Installed by an application that wants to know when reps, viewpoints and manipulators end. A rep may be announced
// twice, by its Destroy and by its destructor.
class ZelVizBaseAbstractManager : public ZelEventSubscriber {
    ZEL_CLASS(ZelVizBaseAbstractManager, ZelEventSubscriber)
    virtual void UnreferenceRep(ZelRep* rep, ZelModelIdentificator* id, int flag) = 0;
    virtual void UnreferenceViewpoint(ZelViewpoint* viewpoint) = 0;
    virtual void UnreferenceManipulator(ZelManipulator* manipulator) = 0;
};

ZelVizBaseAbstractManager* sGetVizBaseManager();             // null until one is installed
void sSetVizBaseManager(ZelVizBaseAbstractManager* manager); // stays the caller's
