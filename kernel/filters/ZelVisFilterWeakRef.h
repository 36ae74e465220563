#pragma once

#include <atomic>
#include <cstdint>

class ZelVisFilter;

// Tells whether a filter is still there.
class ZelVisFilterWeakRef {
public:
    static ZelVisFilterWeakRef* Create(ZelVisFilter* filter) { return new ZelVisFilterWeakRef(filter); }
    ZelVisFilter* GiveFilter() const { return m_filter; } // null after its death; no reference
    void AddRef() { ++m_references; }
    void Release()
    {
        if (--m_references == 0) delete this;
    }
    void KillRef() { m_filter = nullptr; }

private:
    explicit ZelVisFilterWeakRef(ZelVisFilter* filter) : m_filter(filter) {}
    ZelVisFilter* m_filter;
    std::atomic<uint32_t> m_references{1};
};
