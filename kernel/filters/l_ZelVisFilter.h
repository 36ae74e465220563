#pragma once

#include "platform/framework/ZelResult.h"

#include <atomic>
#include <cstdint>

class Zel3DBoundingSphere;
class ZelRender;
class ZelRep;
class ZelRepRender;
class ZelStreamer;
class ZelVisFiltersStack;
class ZelVisPublisher;

// The data of a filter and what it does. Several culling threads may hold it on the stacks of their renders.
class l_ZelVisFilter {
public:
    l_ZelVisFilter() = default;
    l_ZelVisFilter(const l_ZelVisFilter&) = delete;
    l_ZelVisFilter& operator=(const l_ZelVisFilter&) = delete;

    virtual void AddRef() { ++m_references; }
    virtual void Release(); // the last one leaves it to the frames that may still use it

    // By default the letter itself goes on the stack, where it is asked about every rep.
    virtual void Push(ZelRepRender& render, ZelVisFiltersStack& stack);
    virtual void Pop(ZelRepRender& render, ZelVisFiltersStack& stack);
    virtual bool IsFiltered(ZelRep&, ZelRender&) { return true; } // true hides the rep
    virtual void FilterRepresentation(ZelRep&, ZelRender&) {}     // before a rep that no filter hides
    virtual void EndFilterRepresentation(ZelRep&, ZelRender&) {}  // and after it
    virtual bool Update() { return false; }                       // whether it shows something else now
    virtual void AddBounds(Zel3DBoundingSphere&) const {}         // of what the filter draws itself, where it is pushed
    virtual HRESULT Publish(ZelVisPublisher&) { return E_FAIL; }

    void DesactivateStreaming() { m_streams = false; }
    bool IsStreamed() const { return m_streams; }
    HRESULT Stream(ZelStreamer& streamer, int withTag)
    {
        return m_streams ? InternalStream(streamer, withTag) : E_FAIL;
    }
    void UnStream(ZelStreamer& streamer) { InternalUnStream(streamer); }

protected:
    friend class ZelVisualizationScheduler; // ends the letters that waited for frames
    virtual ~l_ZelVisFilter() = default;
    virtual HRESULT InternalStream(ZelStreamer&, int /*withTag*/) { return E_FAIL; }
    virtual void InternalUnStream(ZelStreamer&) {}

private:
    std::atomic<uint32_t> m_references{1};
    bool m_streams = true;
};
