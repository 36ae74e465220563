// Scenes whose parts stand apart, so that each one can be looked at alone.
#pragma once

#include "tests/laws/Law.h"
#include "tests/laws/Scene.h"

#include <functional>

Picture DrawApart(Scene scene, const std::vector<Part>& parts);

// Each part alone must look like all together, where they don't cover one another.
Found CompareNeighbours(std::vector<Part> parts, const std::function<Picture(const std::vector<Part>&)>& draw);
