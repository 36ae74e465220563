#pragma once

#include "kernel/frames/ZelPass.h"
#include "platform/threads/ZelMutex.h"

// A group of passes, timed as one.
class ZelPassContainer : public ZelPass {
    ZEL_CLASS(ZelPassContainer, ZelPass)
    using ZelPass::ZelPass;
    ~ZelPassContainer() override;

    virtual void AddChildPass(ZelPass* pass);    // takes over one reference, unless it is here already
    virtual void RemoveChildPass(ZelPass* pass); // hands it back
    bool Holds(const ZelMetaClass* kind) const;  // at any depth

    void ComputeIDs(int* counter) override; // itself, then its passes
    void ComputeDurationTree(ZelVizDuration& tree, ZelFrameData* frame) override;
    ZelListValZelVisualizationResource GetPassResourcesToLock() override; // of all its passes, each once
    ZelListValZelVisualizationResource GetPassResourcesToUnlock() override;
    void OneOfYourPassIsBeginning(ZelFrameData* frame) override;
    void OneOfYourPassIsEnding(ZelFrameData* frame) override;

protected:
    ZelString DescribeWithChildren(const char* kind) const;

    list<ZelPass> m_children;

private:
    ZelMutex m_mutex; // around the counts of passes that have begun and ended, which stand in the frame data
};

// What the next two have in common: passes that run one after the other. By itself it runs none.
class ZelPassContainerSerial : public ZelPassContainer {
    ZEL_CLASS(ZelPassContainerSerial, ZelPassContainer)
    using ZelPassContainer::ZelPassContainer;

    void Run(ZelFrameData* frame) override { Execute(frame); } // timed by its passes
    const list<ZelPass>& GetSerialMembers() const { return m_children; }
};

// Passes that run one after the other as a single item, on one thread.
class ZelPassContainerAtomic : public ZelPassContainerSerial {
    ZEL_CLASS(ZelPassContainerAtomic, ZelPassContainerSerial)
    using ZelPassContainerSerial::ZelPassContainerSerial;
    ZelString GetDescription() const override { return DescribeWithChildren(" : Atomic for "); }

protected:
    void Execute(ZelFrameData* frame) override;
};

// The root of a support's tree. A frame takes its passes as items.
class ZelPassContainerGeneral : public ZelPassContainerSerial {
    ZEL_CLASS(ZelPassContainerGeneral, ZelPassContainerSerial)
    using ZelPassContainerSerial::ZelPassContainerSerial;
    void PreRun() override {}
    void PostRun() override {}
    void ComputeIDs(int* = nullptr) override; // always from 1
};

// Passes that may run at the same time, as items of the root; inside atomic groups they don't run.
class ZelPassContainerParallel : public ZelPassContainer {
    ZEL_CLASS(ZelPassContainerParallel, ZelPassContainer)
    using ZelPassContainer::ZelPassContainer;
    void PreRun() override {}
    void PostRun() override {}
    ZelString GetDescription() const override { return DescribeWithChildren(" : // for "); }
    list<ZelPass> GetSubPasses() override;
};
