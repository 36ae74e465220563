#include "platform/storage/ChunkedBytes.h"

#include "platform/storage/StorageTree.h"

#include <algorithm>
#include <cstring>

using namespace zel;

namespace {
constexpr uint64_t s_mostChunks = uint64_t(1) << 24;
}

ChunkedBytes::ChunkedBytes(std::shared_ptr<StorageTree> tree, int64_t stream, uint64_t size)
    : m_tree(std::move(tree)), m_stream(stream), m_bits(m_tree->ChunkBits()), m_size(size)
{
}

ChunkedBytes::~ChunkedBytes() { m_tree->ForgetBytes(m_stream); }

HRESULT ChunkedBytes::Remember(HRESULT result)
{
    if (result < 0 && m_failure == S_OK) m_failure = result;
    return result;
}

HRESULT ChunkedBytes::Spoil(HRESULT failure) { return Remember(m_tree->Remember(failure)); }

HRESULT ChunkedBytes::Store(Chunk& chunk)
{
    if (!chunk.isChanged) return S_OK;
    const HRESULT result = m_tree->WriteChunk(m_stream, chunk.number, chunk.bytes.data(), chunk.bytes.size());
    if (result == S_OK) chunk.isChanged = false;
    return Remember(result);
}

HRESULT ChunkedBytes::Take(uint64_t number)
{
    m_inHand->lastUse = ++m_uses;
    for (Chunk& chunk : m_chunks)
        if (chunk.number == number) return m_inHand = &chunk, S_OK;

    Chunk& oldest = *std::min_element(m_chunks.begin(), m_chunks.end(),
                                      [](const Chunk& a, const Chunk& b) { return a.lastUse < b.lastUse; });
    if (const HRESULT result = Store(oldest); result != S_OK) return result;

    const uint64_t start = number << m_bits;
    oldest.number = ~uint64_t(0);
    oldest.bytes.resize(start < m_size ? std::min(m_size - start, FullSize()) : 0);
    if (!oldest.bytes.empty()) {
        const HRESULT result = m_tree->ReadChunk(m_stream, number, oldest.bytes.data(), oldest.bytes.size());
        if (result < 0) return result;
    }
    oldest.number = number;
    m_inHand = &oldest;
    return S_OK;
}

HRESULT ChunkedBytes::ReadAt(uint64_t offset, char* buffer, uint64_t count, uint64_t& done)
{
    done = 0;
    count = offset < m_size ? std::min(count, m_size - offset) : 0;
    while (done < count) {
        if (const HRESULT result = Reach(offset + done); result != S_OK) return result;
        const uint64_t within = (offset + done) & (FullSize() - 1), part = std::min(count - done, FullSize() - within);
        std::memcpy(buffer + done, m_inHand->bytes.data() + within, part);
        done += part;
    }
    return S_OK;
}

HRESULT ChunkedBytes::WriteAt(uint64_t offset, const char* buffer, uint64_t count, uint64_t& done)
{
    done = 0;
    if (!m_tree->IsWriting()) return Remember(m_tree->CanWrite());
    const uint64_t most = s_mostChunks << m_bits;
    if (offset > most || count > most - offset) return Spoil(E_INVALIDARG);
    if (count > 0 && offset > m_size) {
        if (const HRESULT result = Resize(offset); result != S_OK) return result;
    }
    while (done < count) {
        if (const HRESULT result = Reach(offset + done); result != S_OK) return Spoil(result);
        const uint64_t within = (offset + done) & (FullSize() - 1), part = std::min(count - done, FullSize() - within);
        std::vector<char>& bytes = m_inHand->bytes;
        const uint64_t there = std::min(part, bytes.size() - within); // never a gap: the size was raised to the offset
        const char* const source = buffer + done;
        if (there > 0) std::memcpy(bytes.data() + within, source, there);
        if (there < part) bytes.insert(bytes.end(), source + there, source + part);
        m_inHand->isChanged = true;
        done += part;
        m_size = std::max(m_size, offset + done);
    }
    return S_OK;
}

HRESULT ChunkedBytes::Resize(uint64_t size)
{
    if (const HRESULT result = m_tree->CanWrite(); result != S_OK) return Remember(result);
    if (size > s_mostChunks << m_bits) return Spoil(E_INVALIDARG);
    if (size == m_size) return S_OK;

    // The chunk at the nearer end gets its new length; those behind it are dropped, or made when the stream is flushed.
    const uint64_t end = std::min(size, m_size);
    const uint64_t last = end >> m_bits;
    if (end & (FullSize() - 1)) {
        if (const HRESULT result = Reach(end); result != S_OK) return Spoil(result);
        m_inHand->bytes.resize(std::min(size - (last << m_bits), FullSize()));
        m_inHand->isChanged = true;
    }
    if (size > m_size) {
        m_hasGaps = true;
    } else {
        const uint64_t kept = (size + FullSize() - 1) >> m_bits;
        for (Chunk& chunk : m_chunks)
            if (chunk.number >= kept) chunk = {};
        if (const HRESULT result = m_tree->DropChunks(m_stream, kept); result != S_OK) return Remember(result);
    }
    m_size = size;
    return S_OK;
}

HRESULT ChunkedBytes::Flush()
{
    for (Chunk& chunk : m_chunks) Store(chunk);
    if (m_hasGaps && m_failure == S_OK) {
        Remember(m_tree->FillGaps(m_stream, m_size));
        m_hasGaps = false;
    }
    return m_failure;
}
