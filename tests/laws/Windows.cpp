// The same scene in a second window, and in a wall of four.
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"
#include "tests/plugins/opengl/Pictures.h"

static Found HoldWindows(Scene& scene, Desktop&)
{
    constexpr int width = Stage::Width, height = Stage::Height;
    static const ZelRef<ZelSupport> second = CreatePictureSupport(width, height),
                                    quarter = CreatePictureSupport(width / 2, height / 2);
    scene.RemoveWild("Zel3DCustomRep"); // some are larger than they say
    scene.settings &= ~(CutByPlane | InSurroundings);
    if (scene.seed % 2) // backgrounds have the size of the window
        KeepChanges(scene, [](const Change& change) { return change.name.find("surroundings") == change.name.npos; });
    Space stage(scene);
    const Changed changed(scene, stage, stage.GetSupport());
    Comparison comparison{stage.Draw()};
    const auto compare = [&](ZelSupport& support, const auto& draw) {
        stage.Show(support);
        {
            const Changed same(scene, stage, support, false);
            draw();
        }
        stage.Leave(support);
    };
    compare(*second, [&] {
        comparison.With("in a second window", Draw(*second));
        comparison.With("in the first one, too", stage.Draw());
    });
    comparison.With("after the second one", stage.Draw());

    if (scene.seed % 2 == 0) return comparison.breach;
    compare(*quarter, [&] {
        const ZelView3D view = stage.viewpoint->GetView();
        const ZelFrustum whole = view.GetFrustum(stage.GetSupport().GetScreen());
        const float w = (whole.right - whole.left) / 2, h = (whole.top - whole.bottom) / 2;
        Picture wall = comparison.expected;
        for (int part = 0; part < 4; ++part) {
            const float x = whole.left + float(part % 2) * w, y = whole.bottom + float(part / 2) * h;
            stage.viewpoint->SetFrustum(x, x + w, y, y + h, whole.nearDistance, whole.farDistance);
            wall.Put(Draw(*quarter), part % 2 * width / 2,
                     (1 - part / 2) * height / 2); // the first one is the lower left
            stage.viewpoint->SetView(view);
        }
        const bool restarts = scene.HasLook(Dashed) && IsKnown("wires of faces restart their dashes at seams");
        comparison.With("in a wall", wall, restarts ? 200 : 40); // its projections are rounded in other places
    });
    return comparison.breach;
}

static const Law law("windows", Spaces, HoldWindows,
                     {
                         "wires of faces restart their dashes at seams", // GL draws them
                     });
