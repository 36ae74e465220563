#pragma once

// Whether 3D texts are tessellated: 0 no, 1 yes, -1 after a choice that couldn't be stored. For applications
// to act upon.
int ZelGet3DTextTesselationFlag();
void ZelSet3DTextTesselationFlag(int flag);
void ZelInitializeInteroperabilityRepository(); // reads again
