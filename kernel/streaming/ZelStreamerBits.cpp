#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>

namespace {

// The bits of an index below the count; a power of two has one to spare.
unsigned char widthOf(unsigned int count) { return count < 2 ? 0 : static_cast<unsigned char>(std::bit_width(count)); }

// The bytes of an index outside bit mode; 0 stands for a compact integer.
int bytesOf(int count) { return count < 1 << 8 ? 1 : count < 1 << 16 ? 2 : count < 1 << 24 ? 3 : 0; }

template<int Bytes> unsigned int indexAt(const unsigned char* data) // the most significant byte first, on all machines
{
    if constexpr (Bytes == 1)
        return data[0];
    else if constexpr (Bytes == 2)
        return unsigned(data[0]) << 8 | data[1];
    else
        return unsigned(data[0]) << 16 | unsigned(data[1]) << 8 | data[2];
}
}

void ZelStreamer::OpenBitWord()
{
    m_bitWordPosition = m_position;
    m_bitWord = 0;
    Put(m_bitWord);
    m_bitsLeft = 32;
}

void ZelStreamer::PutBits(unsigned int v, unsigned int n)
{
    while (n) {
        if (m_bitsLeft == 0) OpenBitWord();
        const unsigned int taken = std::min(n, unsigned(m_bitsLeft));
        const unsigned int bits = unsigned(v & ((uint64_t(1) << taken) - 1));
        m_bitWord |= bits << (32 - m_bitsLeft);
        if (bits) Overwrite(m_bitWordPosition, &m_bitWord, sizeof m_bitWord);
        m_bitsLeft -= int(taken);
        v = unsigned(uint64_t(v) >> taken);
        n -= taken;
    }
}

void ZelStreamer::WriteBit(unsigned char bit) { PutBits(bit == 1, 1); }

void ZelStreamer::WriteBoolean(unsigned char v)
{
    if (m_options & PackedBits)
        WriteBit(v);
    else
        Put(v);
}

void ZelStreamer::WriteBits(unsigned int v, unsigned char n)
{
    if (m_options & PackedBits)
        PutBits(v, n);
    else
        for (; n; --n, v >>= 1) Put(static_cast<unsigned char>(v & 1));
}

void ZelStreamer::Refill()
{
    m_bitWord = Get<unsigned int>();
    m_bitsLeft = 32;
}

unsigned int ZelStreamer::ReadPackedInt(unsigned int n)
{
    unsigned int v;
    ReadBits(v, widthOf(n));
    return v;
}

void ZelStreamer::SetNumberOfVertices(int n)
{
    if (n < 0) m_corrupted = true; // it comes from a file
    m_vertexCount = std::max(n, 0);
    m_indexWidth = widthOf(unsigned(m_vertexCount));
}

void ZelStreamer::packc(int i)
{
    if (m_options & BitModeIndices) {
        WriteBits(unsigned(i), m_indexWidth);
        return;
    }
    const int size = bytesOf(m_vertexCount);
    if (size == 0) {
        WriteInt(i, 0);
        return;
    }
    const unsigned char bytes[] = {static_cast<unsigned char>(i >> 16), static_cast<unsigned char>(i >> 8),
                                   static_cast<unsigned char>(i)};
    WriteData(bytes + 3 - size, unsigned(size));
}

int ZelStreamer::IndexBytes() const
{
    return m_vertexCount < 1 << 8 && m_version < ZelWqsCompactIntegers ? 2 : bytesOf(m_vertexCount);
}

void ZelStreamer::unpackc(unsigned int& i)
{
    if (m_options & BitModeIndices) {
        ReadBits(i, m_indexWidth);
        return;
    }
    const int size = IndexBytes();
    if (size == 0) {
        i = GetInteger(ZelWqsCompactIntegers);
        return;
    }
    i = 0;
    if (const char* data = Take(1, size_t(size)))
        for (int k = 0; k < size; ++k) i = i << 8 | static_cast<unsigned char>(data[k]);
}

int ZelStreamer::CheckIndexCount(int64_t count)
{
    if (!(m_options & BitModeIndices)) return CheckCount(count, size_t(IndexBytes()));
    if (!(m_options & PackedBits)) return CheckCount(count, m_indexWidth);
    // Indices that take no bits at all still can't be more than the whole stream has.
    const uint64_t bits = 8 * uint64_t(m_indexWidth ? BytesLeft() : m_size) + unsigned(m_bitsLeft);
    if (count >= 0 && uint64_t(count) <= std::min<uint64_t>(bits / std::max<unsigned>(m_indexWidth, 1), INT32_MAX))
        return int(count);
    m_corrupted = true;
    return 0;
}

template<class T> void ZelStreamer::GetIndices(T* indices, int n, int stride, unsigned int limit)
{
    if (n <= 0) return;
    if (limit == VertexLimit)
        limit = m_vertexCount > 0 ? unsigned(m_vertexCount) : ~0u / unsigned(stride); // 0: not told
    bool isOutside = false;
    const auto store = [&isOutside, limit, stride](unsigned int v) {
        isOutside |= v >= limit;
        return static_cast<T>((v < limit ? v : 0) * unsigned(stride));
    };
    const auto unpack = [&]<int Bytes>(std::integral_constant<int, Bytes>) {
        const auto* data = reinterpret_cast<const unsigned char*>(Take(unsigned(n), Bytes));
        if (!data)
            std::fill_n(indices, n, T(0));
        else
            for (int i = 0; i < n; ++i) indices[i] = store(indexAt<Bytes>(data + size_t(i) * Bytes));
    };

    const int size = m_options & BitModeIndices ? 0 : IndexBytes();
    if (size == 1)
        unpack(std::integral_constant<int, 1>());
    else if (size == 2)
        unpack(std::integral_constant<int, 2>());
    else if (size == 3)
        unpack(std::integral_constant<int, 3>());
    else
        for (int i = 0; i < n; ++i) {
            unsigned int v;
            unpackc(v);
            indices[i] = store(v);
        }
    if (isOutside) m_corrupted = true;
}

void ZelStreamer::ReadIndexArray(unsigned int* indices, int n, int stride, unsigned int limit)
{
    GetIndices(indices, n, stride, limit);
}

void ZelStreamer::ReadBitPackedArray(unsigned char* indices, int n, int stride, unsigned int limit)
{
    GetIndices(indices, n, stride, limit);
}

void ZelStreamer::ReadBitPackedArray(unsigned short* indices, int n, int stride, unsigned int limit)
{
    GetIndices(indices, n, stride, limit);
}

void ZelStreamer::ReadBitPackedArray(unsigned int* indices, int n, int stride, unsigned int limit)
{
    GetIndices(indices, n, stride, limit);
}
