#pragma once

class Zel3DBagRep;
class ZelSurfacicRep;

// A pair of gears on a bolted plate: solids with materials and edges, axes,
// markers, nested bags with matrices, and a light. Several copies stand in a
// square, each with reps of its own. Destroy() ends all of it.
Zel3DBagRep* MakeSampleAssembly(int copies = 1);

// A solid like those, around z: twice as wide and deep as told, or round where
// the depth is 0; hole 0: without one.
ZelSurfacicRep* MakeSamplePlate(float width, float depth, float height, float hole, bool isGlass);
