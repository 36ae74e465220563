#include "kernel/core/ZelVisTraces.h"

#include "platform/framework/ZelTrace.h"

ZelTrace* const dbgZelVisNewProp = new ZelTrace("ZelVisNewProp", "New Graphic properties");
ZelTrace* const dbgZelVisMaterial = new ZelTrace("ZelVisMaterial", "Material management");
ZelTrace* const dbgZelVisTexture = new ZelTrace("ZelVisTexture", "Texture management");
ZelTrace* const dbgZelVisGeomVisu = new ZelTrace("ZelVisGeomVisu", "Do not use");
ZelTrace* const dbgZelGviBuildRep = new ZelTrace("ZelGviBuild", "Building reps of topological and geometrical objects");
ZelTrace* const dbgZelGviDecodeRep =
    new ZelTrace("ZelGviDecode", "Decoding reps of topological and geometrical objects");
ZelTrace* const dbgZelGviModifyRep =
    new ZelTrace("ZelGviModify", "Modifying reps of topological and geometrical objects");
