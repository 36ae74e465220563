// Wherever a scene stands, and in any unit, it looks the same.
#include "tests/laws/Law.h"
#include "tests/laws/Scene.h"

static Found HoldPlace(Scene scene, float scale)
{
    if (IsKnown("perspective views begin at 0.1")) scale = std::max(scale, 0.01f);
    Zel4x4Matrix world({scale, 0, 0}, {0, scale, 0}, {0, 0, scale}, {0, 0, 0});
    if (scale == 1) world = Zel4x4Matrix({20000, -10000, 20000}, {1, -0.7f, 0.4f}, {}); // far away, and turned
    scene.settings &= ~(InSurroundings | WithSamples); // those know where below is; these tell rounding
    if (scale != 1 && IsKnown("parallel views forget the scale of bags")) scene.settings |= InPerspective;
    Comparison comparison{Stage(scene).Draw(), true};
    comparison.With("with the camera", Stage(scene, world, scale).Draw());
    return comparison.breach;
}

static const Law far("far", [](Scene scene, Desktop&) { return HoldPlace(scene, 1); });
static const Law large("large", [](Scene scene, Desktop&) { return HoldPlace(scene, 1000); });
static const Law small("small", [](Scene scene, Desktop&) { return HoldPlace(scene, 0.001f); },
                       {
                           "perspective views begin at 0.1",

                           "parallel views forget the scale of bags",

                           "texts ignore the scale of bags",
                       });
