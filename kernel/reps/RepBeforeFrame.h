#pragma once

namespace zel {
// A rep that keeps what follows from elsewhere: from a setting, or from where other reps are. It brings that up to date
// before a frame starts, since several threads may walk it then.
class RepBeforeFrame {
public:
    RepBeforeFrame(const RepBeforeFrame&) = delete;
    RepBeforeFrame& operator=(const RepBeforeFrame&) = delete;
    static void UpdateAll();

protected:
    RepBeforeFrame();
    virtual ~RepBeforeFrame();
    virtual void UpdateBeforeFrame() = 0;
};
}
