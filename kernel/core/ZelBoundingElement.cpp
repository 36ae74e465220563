#include "kernel/core/ZelBoundingElement.h"

#include "kernel/streaming/ZelStreamer.h"

void ZelBoundingElement::Stream(ZelStreamer& streamer, int)
{
    streamer.WriteInt(m_state, 0);
    streamer.WriteInt(streamer.GetPreProcessed() ? 1 : m_invalid, 0); // bounds of a prepared scene are computed anew
}

void ZelBoundingElement::UnStream(ZelStreamer& streamer)
{
    int state = 0, invalid = 0;
    streamer.ReadInt(state);
    streamer.ReadInt(invalid);
    SetState(state);
    SetInvalid(invalid);
}
