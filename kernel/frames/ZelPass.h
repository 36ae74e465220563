#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"
#include "kernel/frames/ZelVisualizationResource.h"
#include "kernel/frames/ZelVizDuration.h"
#include "kernel/frames/ZelVizTimerInteraction.h"

class ZelFrameData;
class ZelSupport;

// One step of a frame: culling, drawing, swapping the buffers. A support's passes form a tree, which its frames run
// again and again; what belongs to a single frame stands in the frame data. A pass does its work in Execute.
class ZelPass : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelPass, ZelVizBaseIUnknown)
    ZelPass(ZelSupport* support, const char* name); // both may be null; the name is copied
    ZelPass(const ZelPass&) = delete;
    ZelPass& operator=(const ZelPass&) = delete;
    ~ZelPass() override;

    // --- Running, in this order. Run may be on another thread than the two around it ---
    virtual void PreRun(); // until PostRun the support ignores requests for a new tree
    virtual void Run(ZelFrameData* frame);
    virtual void PostRun();
    virtual void RunAsItem(ZelFrameData* frame); // the three for each of its sub-passes, on this thread

    // --- The tree ---
    const char* GetName() const { return m_name; } // null: none
    virtual ZelString GetDescription() const;      // for traces
    int GetID() const { return m_id; }             // the key of what it leaves in the frame data
    virtual void ComputeIDs(int* counter);         // the counter holds the last number given
    virtual list<ZelPass> GetSubPasses();          // what a launcher may run at the same time, without references
    void SetTimeResponsible(ZelPass* container) { m_timeResponsible = container; }

    // --- Times ---
    virtual ZelVizDuration* GetDuration() { return &m_duration; }                // of the last run
    virtual void ComputeDurationTree(ZelVizDuration& tree, ZelFrameData* frame); // null: of the last run
    void SetDisplayTimeFlag(short on) { m_displayTime = on; } // 0 leaves it out of the trees of its containers
    short GetDisplayTimeFlag() const { return m_displayTime; }

    // --- Resources, held while passes run on several threads ---
    virtual ZelListValZelVisualizationResource GetPassResourcesToLock() { return m_resourcesToLock; }
    virtual ZelListValZelVisualizationResource GetPassResourcesToUnlock() { return m_resourcesToUnlock; }
    virtual int TryLockResources(void* frameID); // all, or none and 0
    virtual void UnlockResources();

    // --- Bracket around the work; a container opens with its first pass and closes with its last one ---
    virtual void OneOfYourPassIsBeginning(ZelFrameData*) {}
    virtual void OneOfYourPassIsEnding(ZelFrameData*) {}

protected:
    virtual void PreExecute(ZelFrameData* frame);
    virtual void Execute(ZelFrameData*) {}
    virtual void PostExecute(ZelFrameData* frame);

    void UseGraphicsPipe(); // while it runs
    void LockSupport();     // for the whole frame, until another pass unlocks it
    void UnlockSupport();

    ZelSupport* const m_support; // not owned
    // What an earlier pass of the frame has locked may be given back here.
    ZelListValZelVisualizationResource m_resourcesToLock, m_resourcesToUnlock;

private:
    ZelVizTimerInteraction& GetTimer(ZelFrameData* frame);

    ZelString m_nameText;
    const char* const m_name;
    ZelPass* m_timeResponsible = nullptr;
    ZelVizDuration m_duration;
    ZelVizTimerInteraction m_timer;
    short m_displayTime = 1;
    int m_id = 0;
};
