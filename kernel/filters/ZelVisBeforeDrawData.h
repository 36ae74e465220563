#pragma once

#include <atomic>
#include <cstdint>

// A job that brings derived data up to date before the next frame; ZelVisBeforeDrawDataManager runs it.
class ZelVisBeforeDrawData {
public:
    ZelVisBeforeDrawData() = default;
    ZelVisBeforeDrawData(const ZelVisBeforeDrawData&) = delete;
    ZelVisBeforeDrawData& operator=(const ZelVisBeforeDrawData&) = delete;
    void AddRef() { ++m_references; }
    void Release()
    {
        if (--m_references == 0) delete this;
    }
    virtual void Update() = 0;

protected:
    virtual ~ZelVisBeforeDrawData() = default;

private:
    std::atomic<uint32_t> m_references{1};
};
