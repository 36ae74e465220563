#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"

class ZelStreamer;

// What culling, picking and reframing know of a rep's extent. Every kind also has a pixelSize: the part of the
// extent that stays constant on the screen, in millimetres.
class ZelBoundingElement : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelBoundingElement, ZelVizBaseIUnknown)
    enum State { Empty = 0, Finite = 1, Unbounded = 2 }; // a union of both kinds has both bits

    int GetState() const { return m_state; }
    void SetState(int state) { m_state = state & 7; }
    bool IsFinite() const { return m_state & Finite; }
    bool IsUnbounded() const { return m_state & Unbounded; }
    int IsInvalid() const { return m_invalid; } // the owner must compute it again
    void SetInvalid(int invalid) { m_invalid = invalid & 3; }

    void operator+=(const ZelBoundingElement& other)
    {
        m_state |= other.m_state;
        m_invalid |= other.m_invalid;
    }
    virtual void Stream(ZelStreamer& streamer, int reserved);
    virtual void UnStream(ZelStreamer& streamer);

private:
    uint8_t m_state = Empty;
    uint8_t m_invalid = 0;
};
