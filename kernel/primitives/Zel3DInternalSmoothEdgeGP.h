#pragma once

#include "kernel/primitives/Zel3DLineGP.h"

// A line where two faces of a solid meet smoothly. It only shows when hidden lines are removed, in a forced colour and
// in furtive drawing.
class Zel3DInternalSmoothEdgeGP : public Zel3DLineGP {
    ZEL_CLASS(Zel3DInternalSmoothEdgeGP, Zel3DLineGP)
    using Zel3DLineGP::Zel3DLineGP;
    void Draw(ZelRender& render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
};
