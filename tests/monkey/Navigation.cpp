// What users do to find their way: motions from menus, named cameras, a 3D mouse, and aids over the scene.
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizCameraToolkit.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/ZelVizCamera.h"
#include "tests/monkey/Operations.h"
#include "tests/monkey/Scene.h"
#include "tests/monkey/Views.h"

namespace {
void GoElsewhere(ZelViz3DViewer& viewer)
{
    switch (OneOf(7)) {
    case 0: viewer.StartViewpointManipulation(ViewpointManipulationType(OneOf(9))); break;
    case 1: viewer.StopViewpointManipulation(); break;
    case 2: viewer.SetNavigationStyle(OneOf(3)); break;
    case 3: viewer.ChangeFlySpeed(OneOf(2) * 2 - 1); break;
    case 4: {
        const ZelMathPointf a = Point(), b = Point(), c = Point();
        viewer.AnimateViewpoint(a, b, c);
        break;
    }
    case 5: viewer.ReframeOn(Zel3DBoundingSphere(Point(), Between(0, 50), 0)); break;
    case 6: viewer.AbortAllAnimations(0); break;
    }
}

void UseCamera(ZelViz3DViewer& viewer)
{
    static ZelRef<ZelVizCamera> kept; // it may come from another viewer
    ZelVizCamera* camera = nullptr;
    if (kept && Maybe(50))
        ZelVizApplyCameraToViewer(&viewer, kept.Get());
    else if (Maybe(30)) {
        ZelUnicodeString name("* front");
        ZelVizApplyStandardCamera(&viewer, name);
    } else if (ZelVizCreateCameraFromViewer(&viewer, camera) == S_OK)
        kept = ZelRef<ZelVizCamera>::Take(camera);
}

void PushSpaceMouse(ZelGraphicWindow& window)
{
    Zel4x4Matrix motion(Vector(5));
    if (Maybe(20)) motion = Zel4x4Matrix(); // at rest
    const bool isMotion = Maybe(70);
    window.HandleSpaceEvent(motion, OneOf(12), OneOf(2), isMotion ? 1 : 2);
}

void ShowAids(ZelViz3DViewer& viewer)
{
    Zel2DRep* const drawing = drawings.Any();
    switch (OneOf(7)) {
    case 0: viewer.SetReferenceAxis(OneOf(2)); break;
    case 1: viewer.SetAxisPickable(OneOf(2)); break;
    case 2: viewer.SetCurrentScaleDisplay(OneOf(2)); break;
    case 3:
        viewer.ActivateScalePlane(OneOf(2), Between(0, 2), Between(0, 300), Between(0, 300), OneOf(2), Between(0, 20),
                                  Between(0, 20));
        break;
    case 4:
        if (drawing) Maybe(50) ? viewer.AddRepOverlay(drawing) : viewer.AddRepFurtiveOverlay(drawing);
        break;
    case 5:
        if (drawing) Maybe(50) ? viewer.RemoveRepOverlay(drawing) : viewer.RemoveRepFurtiveOverlay(drawing);
        break;
    case 6: viewer.SetGraduatedBackground(OneOf(2)); break;
    }
}
}

std::vector<Operation> MakeNavigationOperations()
{
    return {
        {"navigation", 6, [] { WITH_VIEW GoElsewhere(*viewer); }},
        {"named camera", 3, [] { WITH_VIEW UseCamera(*viewer); }},
        {"space mouse", 6, [] { WITH_VIEW PushSpaceMouse(w); }},
        {"aids", 4, [] { WITH_VIEW ShowAids(*viewer); }},
    };
}
