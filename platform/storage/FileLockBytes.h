/*
 * Declares reading from a file by its path, through a descriptor that Open gets and Close or the
 * destructor gives back.
 */
#pragma once

#include "platform/storage/ZelLockBytes.h"

#include <string>

namespace zel {
// A file as plain bytes.
class FileLockBytes final : public ZelILockBytes2 {
public:
    explicit FileLockBytes(std::string path) : m_path(std::move(path)) {}
    ~FileLockBytes() override { Close(); }
    const std::string& Path() const { return m_path; }

    HRESULT Open(int = 0, int = 1, int = 0, int = 0) override;
    HRESULT Close(int = 0) override;
    HRESULT Stat(tagSTATSTG& record, int flag = 1) override;
    HRESULT ReadAt(uint64_t offset, void* buffer, uint64_t count, uint64_t& done) override;

private:
    const std::string m_path;
    // Below zero while nothing is open, which Close restores.
    int m_file = -1;
};
}
