#pragma once

#include "platform/storage/ZelStorage.h"

#include <memory>

namespace zel {
class ChunkedBytes;

// A position in the bytes of a stream; all who opened the same stream see the same bytes.
class StoredStream final : public ZelStream {
public:
    explicit StoredStream(std::shared_ptr<ChunkedBytes> bytes) : m_bytes(std::move(bytes)) {}

    HRESULT Read(void* buffer, uint64_t count, uint64_t& done) override;
    HRESULT Write(const void* buffer, uint64_t count, uint64_t& done) override;
    HRESULT Seek(int64_t offset, int origin = 0, uint64_t* newPosition = nullptr) override;
    HRESULT SetSize(uint64_t size) override;
    HRESULT Stat(tagSTATSTG& record, int flag = 1) override;
    HRESULT Close() override;

private:
    const std::shared_ptr<ChunkedBytes> m_bytes;
    uint64_t m_position = 0;
};
}
