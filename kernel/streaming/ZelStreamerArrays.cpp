#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>

namespace {

// Coordinates are copied as bits and never calculated with, so every NaN and both zeros come back as they were.
uint32_t bitsOf(float v) { return std::bit_cast<uint32_t>(v); }
float floatOf(uint32_t bits) { return std::bit_cast<float>(bits); }

// A vertex keeps its last 0 to 3 coordinates; those before them equal the previous vertex's.
constexpr unsigned char CodeOfKept[] = {1, 2, 3, 0};
constexpr struct {
    int count;
    uint32_t x, y, z; // masks of what is kept
} KeptOfCode[] = {{3, ~0u, ~0u, ~0u}, {0, 0, 0, 0}, {1, 0, 0, ~0u}, {2, 0, ~0u, ~0u}};

size_t codeBytes(size_t vertices) { return (vertices + 3) / 4; }

template<class T> void grow(std::vector<T>& memory, size_t size)
{
    if (memory.size() < size) memory.resize(size);
}
}

void ZelStreamer::WriteVerticesArray(const float* vertices, const int n)
{
    const size_t size = size_t(std::max(n, 0)), count = size / 3;
    m_bytes.assign(codeBytes(count), 0);
    grow(m_words, size + 3);
    uint32_t* kept = m_words.data();
    float px = 0, py = 0, pz = 0;
    for (size_t i = 0; i < count; ++i) {
        const float x = vertices[3 * i], y = vertices[3 * i + 1], z = vertices[3 * i + 2];
        const int keeps = x - px != 0 ? 3 : y - py != 0 ? 2 : z - pz != 0 ? 1 : 0;
        kept[0] = bitsOf(keeps == 3 ? x : keeps == 2 ? y : z); // what is too much is overwritten by the next vertex
        kept[1] = bitsOf(keeps == 3 ? y : z);
        kept[2] = bitsOf(z);
        kept += keeps;
        m_bytes[i / 4] |= static_cast<unsigned char>(CodeOfKept[keeps] << i % 4 * 2);
        px = x, py = y, pz = z;
    }

    const size_t keptCount = size_t(kept - m_words.data());
    const bool isPlain = m_bytes.size() > 4 * (size - keptCount) || size % 3 != 0;
    WriteBoolean(isPlain);
    if (isPlain) {
        PutArray(vertices, n);
        return;
    }
    PutArray(m_bytes.data(), int(m_bytes.size()));
    WriteUInt(unsigned(keptCount));
    PutArray(m_words.data(), int(keptCount));
}

void ZelStreamer::ReadVerticesArray(float* vertices, const int n)
{
    if (ReadBoolean()) {
        GetArray(vertices, n);
        return;
    }
    const size_t size = size_t(std::max(n, 0)), count = size / 3;
    const char* const codes = Take(codeBytes(count), 1);
    unsigned int keptCount = 0;
    if (codes) ReadUInt(keptCount);
    if (!codes || keptCount > size || CheckCount(keptCount, sizeof(float)) != int(keptCount)) {
        m_corrupted = true;
        std::fill_n(vertices, size, 0.0f);
        return;
    }

    // Three words in front: a vertex always loads three, whatever it keeps.
    grow(m_words, keptCount + 3);
    GetArray(m_words.data() + 3, keptCount);
    const uint32_t *next = m_words.data() + 3, *const end = next + keptCount;
    uint32_t x = 0, y = 0, z = 0;
    size_t i = 0;
    for (; i < count; ++i) {
        const auto& kept = KeptOfCode[codes[i / 4] >> i % 4 * 2 & 3];
        next += kept.count;
        if (next > end) break;
        x = (next[-3] & kept.x) | (x & ~kept.x);
        y = (next[-2] & kept.y) | (y & ~kept.y);
        z = (next[-1] & kept.z) | (z & ~kept.z);
        vertices[3 * i] = floatOf(x);
        vertices[3 * i + 1] = floatOf(y);
        vertices[3 * i + 2] = floatOf(z);
    }
    if (i < count) m_corrupted = true; // the codes ask for more than was kept
    std::fill(vertices + 3 * i, vertices + size, 0.0f);
}

void ZelStreamer::WriteTexturesArray(const float* coordinates, const int n)
{
    const size_t size = size_t(std::max(n, 0)), count = size / 3;
    size_t type = size % 3 != 0 ? 3 : 1;
    for (size_t i = 0; i < count && type < 3; ++i)
        if (coordinates[3 * i + 2] != 0)
            type = 3;
        else if (coordinates[3 * i + 1] != 0)
            type = 2;

    Put(static_cast<unsigned char>(type));
    if (type == 3) {
        PutArray(coordinates, n);
        return;
    }
    grow(m_words, type * count);
    for (size_t i = 0; i < count; ++i)
        for (size_t k = 0; k < type; ++k) m_words[type * i + k] = bitsOf(coordinates[3 * i + k]);
    PutArray(m_words.data(), int(type * count));
}

void ZelStreamer::ReadTexturesArray(float* coordinates, const int n, const int type)
{
    if (type == 3) {
        GetArray(coordinates, n);
        return;
    }
    if (type == 0) return;
    const size_t size = size_t(std::max(n, 0)), count = size / 3;
    if (type != 1 && type != 2) {
        m_corrupted = true;
        std::fill_n(coordinates, size, 0.0f);
        return;
    }
    const size_t kept = size_t(type);
    grow(m_words, kept * count);
    GetArray(m_words.data(), int64_t(kept * count));
    for (size_t i = 0; i < count; ++i) {
        coordinates[3 * i] = floatOf(m_words[kept * i]);
        coordinates[3 * i + 1] = type == 2 ? floatOf(m_words[2 * i + 1]) : 0;
        coordinates[3 * i + 2] = 0;
    }
}
