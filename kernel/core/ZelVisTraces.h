// Trace channels that the kernel keeps for the modules built on it. They live as long as the process.
#pragma once

class ZelTrace;

extern ZelTrace* const dbgZelVisNewProp;
extern ZelTrace* const dbgZelVisMaterial;
extern ZelTrace* const dbgZelVisTexture;
extern ZelTrace* const dbgZelVisGeomVisu;
extern ZelTrace* const dbgZelGviBuildRep;
extern ZelTrace* const dbgZelGviDecodeRep;
extern ZelTrace* const dbgZelGviModifyRep;
