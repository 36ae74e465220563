// A window with drawings alone, beside those of the scene.
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/viewers/ZelViz2DWebViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "tests/monkey/Operations.h"
#include "tests/monkey/Scene.h"
#include "tests/support/User.h"

#include <X11/Shell.h>
#include <Xm/BulletinB.h>

#include <memory>
#include <utility>

namespace {
struct Sheet {
    explicit Sheet(Desktop& desktop)
        : shell(XtVaAppCreateShell("sheet", "Sheet", applicationShellWidgetClass, desktop.display, XtNwidth, width,
                                   XtNheight, height, nullptr)),
          viewer(ZelRef<ZelViz2DWebViewer>::Take(new ZelViz2DWebViewer("Sheet", width, height, 0))),
          user(desktop, *viewer)
    {
        Widget area = XtVaCreateManagedWidget("area", xmBulletinBoardWidgetClass, shell, XmNmarginWidth, 0,
                                              XmNmarginHeight, 0, nullptr);
        XtRealizeWidget(shell);
        viewer->Create(area);
        user.m_waits = false;
    }
    ~Sheet()
    {
        viewer = {};
        XtDestroyWidget(shell);
    }

    void Drag()
    {
        user.MoveTo(OneOf(width), OneOf(height));
        const auto button = unsigned(1 + OneOf(3));
        user.Press(button);
        user.MoveTo(OneOf(width), OneOf(height));
        if (Maybe(80)) user.Release(button);
    }
    void Pick()
    {
        ZelPickPathList list;
        const float x = Between(0, width), y = Between(0, height);
        viewer->Pick(OneOf(6), x, y, Between(0, 50), Between(0, 50), list, nullptr, nullptr, 0, 0);
    }

    static constexpr int width = 200, height = 150;
    Widget shell;
    ZelRef<ZelViz2DWebViewer> viewer;
    User user;
};
std::unique_ptr<Sheet> sheet;

void UseSheet(Desktop& desktop)
{
    if (!sheet) sheet = std::make_unique<Sheet>(desktop);
    ZelViz2DWebViewer& viewer = *sheet->viewer;
    Zel2DRep* const drawing = drawings.Any();
    switch (OneOf(12)) {
    case 0: return CloseSheet();
    case 1:
    case 2:
        if (drawing) viewer.AddRep(drawing);
        break;
    case 3:
        if (drawing) viewer.RemoveRep(drawing);
        break;
    case 4: viewer.SetViewpointManipulation(ZelViz2DWebViewer::ViewpointManipulationType(OneOf(4))); break;
    case 5: viewer.ReframeOn(Between(-50, 0), Between(0, 50), Between(-50, 0), Between(0, 50)); break;
    case 6: viewer.SetPlane(ZelMathPlane()); break;
    case 7: viewer.ReframeAllViewpoints(); break;
    case 8: Maybe(50) ? viewer.DisplayPreviousViewpoint() : viewer.DisplayNextViewpoint(); break;
    case 9: sheet->Pick(); break;
    default: sheet->Drag(); break;
    }
    if (sheet) sheet->viewer->Draw();
}
}

void CloseSheet() { sheet = nullptr; }

std::vector<Operation> MakeSheetOperations(Desktop& desktop)
{
    return {{"sheet", 8, [&desktop] { UseSheet(desktop); }}};
}
