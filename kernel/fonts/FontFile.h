#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace zel {
// The bytes of a font file, which nobody trusts: what lies outside reads as 0. Numbers are big-endian.
class FontFile {
public:
    explicit FontFile(const std::string& path); // throws when it can't be read
    // The same bytes for all who read the file at present. Under ZelFont::Lock
    static std::shared_ptr<const FontFile> Share(const std::string& path);
    explicit FontFile(std::vector<unsigned char> bytes) : m_bytes(std::move(bytes)) {}

    size_t GetSize() const { return m_bytes.size(); }
    bool Has(size_t offset, size_t size) const { return offset <= m_bytes.size() && size <= m_bytes.size() - offset; }
    const unsigned char* At(size_t offset) const { return m_bytes.data() + offset; }

    unsigned int U8(size_t offset) const { return offset < m_bytes.size() ? m_bytes[offset] : 0; }
    unsigned int U16(size_t offset) const { return U8(offset) << 8 | U8(offset + 1); }
    uint32_t U32(size_t offset) const { return U16(offset) << 16 | U16(offset + 2); }
    int S16(size_t offset) const { return int16_t(U16(offset)); }
    uint32_t Number(size_t offset, int bytes) const // of 1 to 4 bytes
    {
        uint32_t value = 0;
        while (bytes-- > 0) value = value << 8 | U8(offset++);
        return value;
    }

private:
    std::vector<unsigned char> m_bytes;
};
}
