#pragma once

#include "kernel/reps/BoundedRep.h"

class ZelStreamer;

// A rep of a 2D drawing: a bounding box in the drawing's coordinates. Clicks find lines before a text that lies over
// them, such as the number of a train on its track, unless the text has a higher priority (ZelGraphicAttributeSet).
class Zel2DRep : public zel::BoundedRep<Zel2DBoundingBox> {
    ZEL_CLASS(Zel2DRep, ZelRep)
    Zel2DRep() = default;
    Zel2DRep(ZelModelIdentificator& id, void* controller) : BoundedRep(id, controller) {}

    virtual void Stream(ZelStreamer& streamer, int tag); // what all 2D reps have
    virtual void UnStream(ZelStreamer& streamer);
};
