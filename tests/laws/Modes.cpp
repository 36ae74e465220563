// What is seen in the usual view mode shows something in every mode that draws its kind.
#include "tests/laws/Apart.h"

static Found HoldModes(Scene& scene, Desktop&)
{
    const auto draw = [&](unsigned mode, const std::vector<Part>& parts) {
        scene.viewMode = mode;
        return DrawApart(scene, parts);
    };
    scene.settings = 0;
    scene.RemoveWild("Zel3DCylinderRep");               // some are too thin for the rings at their ends
    for (Part& part : scene.parts) part.looks = Turned; // cuts may leave no edges, and some outlines have no width
    const Picture nothing = draw(3, {});
    std::vector<Part> seen;
    for (const Part& part : scene.parts)
        if (draw(3, {part}) != nothing) seen.push_back(part);
    for (const unsigned mode : {0x1, 0x2, 0x6, 0x10, 0x27}) {
        const Picture without = draw(mode, {});
        for (const Part& part : seen)
            if (draw(mode, {part}) == without)
                return Breach{part.name + " shows nothing", {}, draw(3, {part}), without};
    }
    return {};
}

static const Law law("modes", Spaces, HoldModes);
