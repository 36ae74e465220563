// Whatever stands beside a part, it looks the same.
#include "tests/laws/Apart.h"

static Found HoldNeighbours(Scene scene, Desktop&)
{
    std::erase_if(scene.parts, [](const Part& part) { return GetKindName(part.kind) == "assembly"; }); // it has a lamp
    return CompareNeighbours(scene.parts, [&](const std::vector<Part>& parts) { return DrawApart(scene, parts); });
}

static const Law law("neighbours", HoldNeighbours,
                     {
                         "automatic planes cut steep faces",
                     });
