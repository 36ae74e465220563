// What a window sends when frames have ended: its time, and where the time of the frame went.
#pragma once

#include "kernel/frames/ZelVizDuration.h"
#include "kernel/interaction/ZelTimeStampedEvent.h"

#include <memory>
#include <vector>

class ZelUpdateEvent : public ZelTimeStampedEvent {
    ZEL_CLASS(ZelUpdateEvent, ZelTimeStampedEvent)
    int _updateSign = 0, _updateSign2 = 0; // 1: somebody asked for the update, -1: frames brought it
    float _frameTime = 0;                  // seconds; the minimum frame rate takes its first step from it
    std::vector<std::unique_ptr<ZelVizDuration>> _durations;
    std::vector<float> _cullingTimes; // milliseconds of each thread that walked the scene, when several did
};

class ZelSwapEvent : public ZelTimeStampedEvent {
    ZEL_CLASS(ZelSwapEvent, ZelTimeStampedEvent)
    std::vector<std::unique_ptr<ZelVizDuration>> _durations;
};
