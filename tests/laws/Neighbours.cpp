// Whatever stands beside a part, it looks the same.
#include "tests/laws/Apart.h"

#include <algorithm>

static Found HoldNeighbours(Scene& scene, Desktop&)
{
    scene.RemoveParts("assembly");                  // it has a lamp
    scene.RemoveWild("Zel3DCustomRep Zel3DLodRep"); // some are larger than they say
    const Picture nothing = DrawApart(scene, {});
    Picture expected = nothing;
    std::vector<int> shown(nothing.pixels.size());
    for (const Part& part : scene.parts) {
        const Picture alone = DrawApart(scene, {part});
        for (size_t i = 0; i < shown.size(); ++i)
            if (alone.pixels[i] != nothing.pixels[i]) expected.pixels[i] = alone.pixels[i], ++shown[i];
    }
    Comparison comparison{expected};
    std::vector<Part> parts = scene.parts;
    // Pixels: each view has its own depths, and moves faces back where it has lines. Samples touch those beside them.
    const int atJoints = scene.settings & WithSamples ? 80 : 40;
    for (const char* how : {"together", "together, in the opposite order"}) {
        Picture found = DrawApart(scene, parts);
        for (size_t i = 0; i < shown.size(); ++i)
            if (shown[i] > 1) found.pixels[i] = expected.pixels[i]; // they overlap there
        comparison.With(how, found, atJoints);
        std::ranges::reverse(parts);
    }
    return comparison.breach;
}

static const Law law("neighbours", Scenes, HoldNeighbours);
