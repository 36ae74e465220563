// Scissors around a whole drawing change nothing, and nothing stays of what was hidden or out of sight.
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

static Found HoldDrawings(Scene& scene, Desktop&)
{
    Sheet sheet(scene);
    Comparison comparison{sheet.Draw()};
    const float all[] = {-900, -900, 900, -900, 900, 900, -900, 900};
    sheet.root->SetPolygon(4, all, 0);
    for (const int on : {1, 0}) {
        sheet.root->ActivateScissor(on);
        comparison.With("scissors around all", sheet.Draw());
    }
    for (const ZelMathPoint2Df& origin : {ZelMathPoint2Df(7, 3), ZelMathPoint2Df(0, 0)}) {
        sheet.viewpoint->SetOrigin(origin);
        sheet.root->SetShowMode(origin.x > 0, 0);
        const Picture picture = sheet.Draw();
        if (origin.x == 0) comparison.With("moved, hidden and back", picture);
    }
    return comparison.breach;
}

static const Law law("drawings", Drawings, HoldDrawings);
