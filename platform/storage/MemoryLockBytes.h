#pragma once

#include "platform/storage/ZelLockBytes.h"

#include <memory>

namespace zel {
// A memory block as plain bytes: the caller's, or the one that a committed storage left here.
class MemoryLockBytes final : public ZelILockBytes2 {
public:
    MemoryLockBytes() : m_isToBeWritten(true) {}
    MemoryLockBytes(const void* buffer, uint64_t size)
        : m_block(static_cast<const char*>(buffer), [](const char*) {}), m_size(size), m_isToBeWritten(false)
    {
    }
    bool IsToBeWritten() const { return m_isToBeWritten; }
    void SetBlock(std::shared_ptr<const char> block, uint64_t size);
    const std::shared_ptr<const char>& Block() const { return m_block; } // storages that read it keep it alive
    uint64_t Size() const { return m_size; }

    HRESULT Open(int = 0, int = 1, int = 0, int = 0) override { return S_OK; }
    HRESULT Close(int = 0) override { return S_OK; }
    HRESULT Stat(tagSTATSTG& record, int flag = 1) override;
    HRESULT ReadAt(uint64_t offset, void* buffer, uint64_t count, uint64_t& done) override;

private:
    std::shared_ptr<const char> m_block;
    uint64_t m_size = 0;
    const bool m_isToBeWritten;
};
}
