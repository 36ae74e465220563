#pragma once

#include "platform/framework/ZelList.h"

class ZelGWFrames;
class ZelGraphicWindow;
class ZelPassLauncher;

// The middle of a frame manager's turn: one step of the pending frames, then those that have finished go.
class ZelERunGraphics {
public:
    virtual ~ZelERunGraphics() = default;

    // Answers the windows of which a frame has ended, each once. A window without frames leaves the list.
    virtual list<ZelGraphicWindow> RunGraphics(list<ZelGWFrames>& windows, ZelPassLauncher* launcher);

    // Windows that a derived strategy has stepped in this turn: their frames aren't run again, only ended.
    void SetDone(ZelGraphicWindow* window) { m_doneWindows.Append(window); }
    int IsDone(ZelGraphicWindow* window) const { return m_doneWindows.Locate(window) >= 0; }
    void ResetDoneList() { m_doneWindows.Empty(); }

private:
    list<ZelGraphicWindow> m_doneWindows;
};
