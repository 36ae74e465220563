#pragma once

#include "platform/framework/ZelList.h"

class ZelGraphicWindow;
class ZelPassIterator;

// The pending frames of one window, oldest first. At most one of them waits for its start, the newest.
class ZelGWFrames {
public:
    explicit ZelGWFrames(ZelGraphicWindow* window) : m_window(window) {}
    ZelGWFrames(const ZelGWFrames&) = delete;
    ZelGWFrames& operator=(const ZelGWFrames&) = delete;
    virtual ~ZelGWFrames() { Empty(); }

    void operator+=(ZelPassIterator* frame); // takes it over; null or one that is here already: nothing
    void operator-=(ZelPassIterator* frame) { m_frames.Remove(frame); } // hands it back
    ZelPassIterator* operator[](int i) const { return m_frames[i]; }
    int GetNbFrames() const { return m_frames.Count(); }
    void Empty();                      // ends them
    int GetTheWaitingNewFrame() const; // -1: none
    ZelGraphicWindow* GetGW() const { return m_window; }
    void InitFrameData(); // of the frame that waits: what it would draw now

private:
    ZelGraphicWindow* const m_window;
    list<ZelPassIterator> m_frames;
};
