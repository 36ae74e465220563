#pragma once

#include "kernel/streaming/ZelProtocolVmqStream.h"

inline constexpr int MostRepsInEachOther = 500; // deeper scenes would need more stack than a thread may have

// The extension of one class of reps: the entry to the forms of all classes.
class RepStream : public ZelProtocolVmqStream {
public:
    explicit RepStream(int classIndex) : m_classIndex(classIndex) {}
    HRESULT Stream(ZelStreamer& streamer, const ZelWQSSetting* setting, int) override;
    HRESULT UnStream(ZelStreamer& streamer, void*& object) override;

private:
    const int m_classIndex; // among the classes that have a tag; -1 for any other rep, which can only be written
};
