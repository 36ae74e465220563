#pragma once

namespace zel {
// A rep that keeps what follows from elsewhere: from a setting, or from where other reps are. It brings that up to date
// before a frame starts, since several threads may walk it then. Scenes are read on threads, too: a class enters its
// reps at the end of each constructor, and its destructor begins with their leave.
class RepBeforeFrame {
public:
    RepBeforeFrame(const RepBeforeFrame&) = delete;
    RepBeforeFrame& operator=(const RepBeforeFrame&) = delete;
    static void UpdateAll();

protected:
    RepBeforeFrame() = default;
    ~RepBeforeFrame() = default;
    void EnterFrames();
    void LeaveFrames();
    virtual void UpdateBeforeFrame() = 0;

private:
    static RepBeforeFrame* s_first;
    RepBeforeFrame *m_previous = nullptr, *m_next = nullptr; // a selection may have many, which end one by one
};
}
