// The box that applications measure of a part is what the picture shows of it.
#include "kernel/render/ZelBoundingBoxes.h"
#include "tests/laws/Colored.h"

#include <algorithm>
#include <cmath>

static Found HoldBoxes(Scene& scene, Desktop&)
{
    Color(scene);
    scene.settings = 0;
    scene.changes = 0;
    scene.viewMode = 3;
    scene.RemoveLooks(Hidden | Cut);
    scene.RemoveWild("Zel3DRep"); // some boxes are inside out, and show no corners
    for (const Part& part : scene.parts) {
        Scene one = scene;
        one.parts = {part};
        const std::unique_ptr<Stage> stage = Stage::Make(one);
        if (stage->shown.empty() || GetReach(stage->shown[0]) > 8) continue; // drawings and symbols aren't measured
        const Picture picture = stage->Draw();
        constexpr int width = Stage::Width, height = Stage::Height;
        int seen[] = {width, height, 0, 0}; // left, top, right, bottom
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (picture.At(x, y))
                    seen[0] = std::min(seen[0], x), seen[1] = std::min(seen[1], y), seen[2] = std::max(seen[2], x + 1),
                    seen[3] = std::max(seen[3], y + 1);
        if (seen[2] == 0) continue;                                                          // nothing to be seen
        if (seen[0] == 0 || seen[1] == 0 || seen[2] == width || seen[3] == height) continue; // it goes on there
        ZelMathPointf min, max;
        ComputeBoundingBoxFromRep(stage->GetSupport(), stage->GetRoot(), min, max);
        const float box[] = {width / 2 + 10 * min.x, height / 2 - 10 * max.y, width / 2 + 10 * max.x,
                             height / 2 - 10 * min.y}; // ten pixels a unit
        // Thin parts may fall between the pixels.
        const bool isThin = std::min(box[2] - box[0], box[3] - box[1]) < 2;
        for (int i = 0; i < 4; ++i) {
            const float beyond = i < 2 ? box[i] - float(seen[i]) : float(seen[i]) - box[i]; // the box; else within it
            if ((isThin ? beyond : std::abs(beyond)) > float(GetReach(stage->shown[0]) + 1))
                return Breach{part.name + " has another box", {}, picture, picture};
        }
    }
    return {};
}

static const Law law("boxes", Spaces, HoldBoxes);
