// What a window sends after each step of its frames (ZelUpdateEvent) and when they have ended (ZelSwapEvent): its time,
// and where the time of the frame went.
#pragma once

#include "kernel/frames/ZelVizDuration.h"
#include "kernel/interaction/ZelTimeStampedEvent.h"

#include <memory>
#include <vector>

class ZelUpdateEvent : public ZelTimeStampedEvent {
    ZEL_CLASS(ZelUpdateEvent, ZelTimeStampedEvent)
    // 1: the first window that a turn of the event loop has moved on; -1: a further one, or somebody asked.
    int _updateSign = 0, _updateSign2 = 0;
    float _frameTime = 0; // seconds; the minimum frame rate takes its first step from it
    std::vector<std::unique_ptr<ZelVizDuration>> _durations;
    std::vector<float> _cullingTimes; // milliseconds of each thread that walked the scene, when several did
};

class ZelSwapEvent : public ZelTimeStampedEvent {
    ZEL_CLASS(ZelSwapEvent, ZelTimeStampedEvent)
    std::vector<std::unique_ptr<ZelVizDuration>> _durations;
};
