#pragma once

#include <vector>

class Zel3DBagRep;

// The parts of a scene that can be moved, below so many levels of assemblies. Only bags have a place: a single solid
// gets one around it.
std::vector<Zel3DBagRep*> MakePartBags(Zel3DBagRep& scene, int assemblies);
