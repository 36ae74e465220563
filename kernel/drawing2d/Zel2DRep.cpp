#include "kernel/drawing2d/Zel2DRep.h"

#include "kernel/streaming/ZelStreamer.h"

void Zel2DRep::Stream(ZelStreamer& streamer, int)
{
    StreamAttributes(streamer);
    m_bounds.Stream(streamer, 0);
}

void Zel2DRep::UnStream(ZelStreamer& streamer)
{
    UnStreamAttributes(streamer);
    m_bounds.UnStream(streamer);
}
