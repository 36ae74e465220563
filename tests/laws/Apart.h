// Scenes whose parts stand apart, so that each one can be looked at alone.
#pragma once

#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

Picture DrawApart(Scene scene, const std::vector<Part>& parts);
