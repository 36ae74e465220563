#pragma once

class Zel3DCurvedPipeRep;
class ZelVizUV3DRep;

// Coarse solids that know their exact surfaces and edges, around the origin. The segments go all round.
ZelVizUV3DRep* MakeCoarseSphere(float radius, int segments);             // two halves that meet in the equator
ZelVizUV3DRep* MakeCoarsePipe(float radius, float length, int segments); // along z, with a flat face at each end

Zel3DCurvedPipeRep* MakeBend(float radius); // a quarter of a ring
