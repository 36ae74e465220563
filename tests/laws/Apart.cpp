#include "tests/laws/Apart.h"

Picture DrawApart(Scene scene, const std::vector<Part>& parts)
{
    scene.parts = parts;
    scene.standsApart = true;
    scene.settings &= ~(InSurroundings | WithMirrors | WithShadows); // these belong to all parts together
    return Stage::Make(scene)->Draw();
}
