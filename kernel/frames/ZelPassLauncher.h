#pragma once

#include <vector>

class ZelPassIterator;

// Runs frames step by step: each Run takes every frame in progress on by one item. A new frame starts when none is in
// progress, the one that has waited longest first. It is given the frames before each step, and owns none.
class ZelPassLauncher {
public:
    explicit ZelPassLauncher(const char* traceName) : m_traceName(traceName) {}
    ZelPassLauncher(const ZelPassLauncher&) = delete;
    ZelPassLauncher& operator=(const ZelPassLauncher&) = delete;
    virtual ~ZelPassLauncher() = default;

    virtual void PushFrames(ZelPassIterator* frame);
    virtual void Run(); // on the calling thread
    virtual void Reset();

protected:
    virtual void PromotePassIterator(ZelPassIterator* frame); // from waiting to in progress
    ZelPassIterator* FindOldestWaiting() const;               // null: none

    std::vector<ZelPassIterator*> m_frames, m_waitingFrames;

private:
    const char* const m_traceName;
};

// Draws a support at once, without the frame manager.
class ZelDrawDirectPassLauncher : public ZelPassLauncher {
public:
    ZelDrawDirectPassLauncher() : ZelPassLauncher("DrawDirectPassLauncher") {}
};
