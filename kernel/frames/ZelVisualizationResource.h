#pragma once

#include "platform/framework/ZelColl.h"

// What passes of several frames can't use at the same time: the display that a driver draws through, or a support.
struct ZelVisualizationResource {
    enum Kind : int { GraphicsPipe = 0, Support = 1 };
    enum ShareMode : int { NoShare = 0, ShareInFrame = 1 }; // with nobody, or with the other passes of the frame

    Kind kind = GraphicsPipe;
    const void* object = nullptr;
    ShareMode shareMode = NoShare;
    void* owner = nullptr; // the frame that holds it; set by the pool only

    bool operator==(const ZelVisualizationResource& other) const // however it is shared
    {
        return kind == other.kind && object == other.object;
    }
};

// Positions from 1.
class ZelListValZelVisualizationResource : public ZelColl<ZelVisualizationResource> {
public:
    using ZelColl::ZelColl;
};
