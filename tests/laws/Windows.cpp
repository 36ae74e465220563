// The same scene in a second window.
#include "kernel/supports/ZelSupport.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"
#include "tests/plugins/opengl/Pictures.h"

static Found HoldWindows(Scene& scene, Desktop&)
{
    static const ZelRef<ZelSupport> second = CreatePictureSupport(Stage::Width, Stage::Height);
    Space stage(scene);
    const Changed changed(scene, stage, stage.GetSupport());
    Comparison comparison{stage.Draw()};
    stage.Show(*second);
    {
        const Changed same(scene, stage, *second, false);
        comparison.With("in a second window", Draw(*second));
        comparison.With("in the first one, too", stage.Draw());
    }
    stage.Leave(*second);
    comparison.With("after the second one", stage.Draw());
    return comparison.breach;
}

static const Law law("windows", Spaces, HoldWindows);
