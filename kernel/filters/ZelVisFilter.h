#pragma once

#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelResult.h"

#include <atomic>
#include <cstdint>

class Zel3DBoundingSphere;
class ZelRep;
class ZelRepRender;
class ZelStreamer;
class ZelVisFilterBeforeDrawData;
class ZelVisFilterWeakRef;
class ZelVisFiltersStack;
class ZelVisPublisher;
class l_ZelVisFilter;

// What applications hold of a filter, which changes how a render walks reps while it is pushed. The letter does the
// work; it may outlive its filter on the stacks of renders.
class ZelVisFilter {
public:
    ZelVisFilter();
    ZelVisFilter(const ZelVisFilter&) = delete;
    ZelVisFilter& operator=(const ZelVisFilter&) = delete;

    void AddRef() { ++m_references; }
    void Release();
    ZelVisFilterWeakRef* GetWeakRef(); // with a reference for the caller

    virtual bool IsATypeOfFilter(unsigned int type) { return type == _sZelVisFilterType; }
    static constexpr unsigned int _sZelVisFilterType = 0;

    // Has the filter updated before the frames that follow a change below a bag that carries it.
    void ActivateAutomaticUpdate();
    ZelVisFilterBeforeDrawData* GiveUpdateData(); // with a reference for the caller; null without automatic update
    void Update();

    void Push(ZelRepRender& render, ZelVisFiltersStack& stack);
    void Pop(ZelRepRender& render, ZelVisFiltersStack& stack);
    HRESULT Publish(ZelVisPublisher& publisher);

    // Bags that carry the filter count what it draws itself, and hear when it shows something else.
    void AddBounds(Zel3DBoundingSphere& bounds) const;
    void AddBag(ZelRep& bag) { m_bags.Append(&bag); }
    void RemoveBag(ZelRep& bag) { m_bags.RemoveOnly(&bag); }
    unsigned GetChange() const { return m_change; } // a number that no filter has had before

    void DesactivateStreaming();
    bool IsStreamed() const; // false when the application has switched it off
    HRESULT Stream(ZelStreamer& streamer, int withTag);
    void UnStream(ZelStreamer& streamer); // whoever chose the class of the filter has read the tag

protected:
    virtual ~ZelVisFilter();
    void SetLetter(l_ZelVisFilter* letter);
    l_ZelVisFilter* GetLetter() const { return m_letter.Get(); }
    void Changed();                // it shows something else
    static unsigned int NewType(); // one for each kind of filter

private:
    std::atomic<uint32_t> m_references{1};
    ZelRef<ZelVisFilterWeakRef> m_weakRef;
    ZelRef<l_ZelVisFilter> m_letter;
    ZelRef<ZelVisFilterBeforeDrawData> m_updateJob;
    list<ZelRep> m_bags;
    unsigned m_change;
};
