// Parts as engineers put them together: steps of one half, so that they touch, and notes and sketches on them.
#pragma once

#include "tests/laws/Scene.h"

#include <functional>

struct Kind {
    std::string name;
    bool isDrawing;
    std::function<ZelRep*(Values&)> make;
};
constexpr unsigned SolidCount = 7;
const std::vector<Kind>& GetAssembledKinds(); // solids first
