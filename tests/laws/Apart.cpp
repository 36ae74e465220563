#include "tests/laws/Apart.h"

#include <algorithm>

Picture DrawApart(Scene scene, const std::vector<Part>& parts)
{
    scene.parts = parts;
    scene.standApart = true;
    scene.settings &= ~(InSurroundings | WithMirrors | WithShadows); // these belong to all parts together
    return Stage(scene).Draw();
}

Found CompareNeighbours(std::vector<Part> parts, const std::function<Picture(const std::vector<Part>&)>& draw)
{
    const Picture nothing = draw({});
    Picture expected = nothing;
    std::vector<int> shown(nothing.pixels.size());
    for (const Part& part : parts) {
        const Picture alone = draw({part});
        for (size_t i = 0; i < shown.size(); ++i)
            if (alone.pixels[i] != nothing.pixels[i]) expected.pixels[i] = alone.pixels[i], ++shown[i];
    }
    Comparison comparison{expected};
    for (const char* how : {"together", "together, in the opposite order"}) {
        Picture found = draw(parts);
        for (size_t i = 0; i < shown.size(); ++i)
            if (shown[i] > 1) found.pixels[i] = expected.pixels[i]; // they overlap there
        comparison.With(how, found);
        std::reverse(parts.begin(), parts.end());
    }
    return comparison.breach;
}
