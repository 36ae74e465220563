// Scenes in which each part has a colour of its own, and there is no light: pictures tell which part is seen.
#pragma once

#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

// Leaves out what has colours of its own, or can't be picked as it is seen.
void Color(Scene& scene);

// How far from its pixels a part may be picked. Lines are found anywhere in a pixel, symbols where they stand, texts in
// the whole of their boxes.
int GetReach(const Stage::Shown& part);

std::string At(int x, int y);
Picture DrawAlone(Stage& stage, const Stage::Shown& part); // the others go into the other space meanwhile
