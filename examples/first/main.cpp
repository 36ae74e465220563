// A window that shows a solid.
#include "kernel/core/ZelViewMode.h"
#include "kernel/gpu/ZelVisuContextFactory.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <X11/Shell.h>
#include <Xm/DrawingA.h>

namespace {
void Resize(Widget area, XtPointer viewer, XtPointer)
{
    Dimension width = 0, height = 0;
    XtVaGetValues(area, XtNwidth, &width, XtNheight, &height, nullptr);
    static_cast<ZelViz3DViewer*>(viewer)->Resize(width, height);
    static_cast<ZelViz3DViewer*>(viewer)->Draw();
}
}

int main(int count, char** arguments)
{
    constexpr int width = 800, height = 600;
    XtAppContext application;
    // Closing an application shell ends the program: further windows are top-level shells.
    const Widget shell = XtVaOpenApplication(&application, "First", nullptr, 0, &count, arguments, nullptr,
                                             applicationShellWidgetClass, XtNwidth, width, XtNheight, height, nullptr);
    const Widget area = XtVaCreateManagedWidget("area", xmDrawingAreaWidgetClass, shell, XmNmarginWidth, 0,
                                                XmNmarginHeight, 0, nullptr);
    XtRealizeWidget(shell);
    s_VizDisplay = XtDisplay(shell); // which the user may have chosen by "-display"

    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("First", width, height, 0));
    viewer->SetLocalTransformation(1); // the user can turn the view
    viewer->Create(area);
    if (!viewer->GetSupport() || !viewer->GetSupport()->GetWidget()) return 1; // standard error tells why
    viewer->SetViewMode(ZelViewMaterials, 1);
    viewer->AddRep(new Zel3DCuboidRep({0, 0, 0}, {60, 0, 0}, {0, 40, 0}, {0, 0, 20}, ZelColorCyan));
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {-0.5f, 0.7f, -0.75f}, {0, 0, 1});
    viewer->Reframe();

    XtAddCallback(area, XmNresizeCallback, Resize, viewer.Get());
    XtAppMainLoop(application);
}
