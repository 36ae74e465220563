// Wherever a scene stands, and in any unit, it looks the same.
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

#include <algorithm>

static Found HoldFar(Scene& scene, Desktop&)
{
    scene.settings &= ~(InSurroundings | WithSamples); // those know where below is; these tell rounding
    const auto isCut = [](const Part& part) { return (part.looks & Cut) != 0; };
    if (scene.settings & CutByPlane || std::ranges::any_of(scene.parts, isCut))
        scene.RemoveParts("Zel3DCloudOfPointsRep"); // large points on a cut are there or not
    Comparison comparison{Stage::Make(scene)->Draw(), true};
    const Zel4x4Matrix farAway({20000, -10000, 20000}, {1, -0.7f, 0.4f}, {});
    comparison.With("far away, and turned",
                    scene.isDrawing ? Sheet(scene, {4096, -2048}).Draw() : Space(scene, farAway).Draw());
    return comparison.breach;
}

static Found HoldUnit(Scene& scene, float scale)
{
    scene.settings &= ~(InSurroundings | WithSamples);
    Comparison comparison{Space(scene).Draw(), true};
    const Zel4x4Matrix world({scale, 0, 0}, {0, scale, 0}, {0, 0, scale}, {0, 0, 0});
    comparison.With("with the camera", Space(scene, world, scale).Draw());
    return comparison.breach;
}

static const Law farAway("far", Scenes, HoldFar);
static const Law large("large", Spaces, [](Scene& scene, Desktop&) { return HoldUnit(scene, 1000); });
static const Law small("small", Spaces, [](Scene& scene, Desktop&) { return HoldUnit(scene, 0.001f); });
