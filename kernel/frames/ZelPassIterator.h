#pragma once

#include "kernel/frames/ZelCacheOfDestroyedElements.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"

#include <vector>

class ZelFrameData;
class ZelPass;

// A frame: the passes at the top of a support's tree, how far it has come, and its data. It keeps the passes when the
// support gets another tree, and what is destroyed while it runs.
class ZelPassIterator {
public:
    explicit ZelPassIterator(const list<ZelPass>& passes);
    ZelPassIterator(const ZelPassIterator&) = delete;
    ZelPassIterator& operator=(const ZelPassIterator&) = delete;
    virtual ~ZelPassIterator();

    void First() { m_position = 0; }
    void Next() { ++m_position; }
    void Previous() { m_position -= m_position > 0; }
    short IsFirst() const { return m_position == 0; }
    short IsDone() const { return m_position >= int(m_passes.size()); }
    ZelPass* CurrentItem() const { return IsDone() ? nullptr : m_passes[size_t(m_position)].Get(); }
    ZelFrameData* GetFrameData() const { return m_frameData.Get(); }

    // How often a launcher was given the frame while it waited; the oldest starts first.
    void HappyBirthday() { ++m_age; }
    int GetAge() const { return m_age; }
    // Set as soon as a launcher has chosen the frame, before its first pass has ended.
    short GetUsedFlag() const { return m_used; }
    void SetUsedFlag(short used) { m_used = used; }
    short IsWaiting() const { return IsFirst() && !m_used && !IsDone(); } // takes in what is requested now

    void HandleDestroyedCache(ZelCacheOfDestroyedElements* cache); // lives as long as the frame

    // Whether a turn of the frame manager has moved the frame on.
    void MarkPosition() { m_markedPosition = m_position; }
    bool HasMovedSinceMark() const { return m_position != m_markedPosition; }

private:
    // The caches end last: the passes and the data still refer to what they keep.
    std::vector<ZelRef<ZelCacheOfDestroyedElements>> m_destroyedCaches;
    ZelRef<ZelFrameData> m_frameData;
    std::vector<ZelRef<ZelPass>> m_passes;
    int m_position = 0, m_markedPosition = 0;
    int m_age = 0;
    short m_used = 0;
};
