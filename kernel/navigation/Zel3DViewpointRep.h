#pragma once

#include "kernel/reps/Zel3DCustomRep.h"

class Zel3DViewpoint;
class ZelViz3DViewer;
namespace zel {
struct View3D;
}

// The camera of one view as a symbol in another: the pyramid of what it sees up to its target, without hidden edges,
// and the corners of a small frame around the target. The symbol of a viewpoint follows it.
class Zel3DViewpointRep : public Zel3DCustomRep {
public:
    Zel3DViewpointRep(const Zel3DViewpoint* viewpoint, const ZelViz3DViewer* viewer); // whose window it would fill
    Zel3DViewpointRep(const zel::View3D& view, float ratio);                          // width by height
};
