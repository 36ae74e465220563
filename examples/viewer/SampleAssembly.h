#pragma once

class Zel3DBagRep;

// A pair of gears on a bolted plate: solids with materials and edges, axes,
// markers, nested bags with matrices, and a light. Several copies stand in a
// square, each with reps of its own. Destroy() ends all of it.
Zel3DBagRep* MakeSampleAssembly(int copies = 1);
