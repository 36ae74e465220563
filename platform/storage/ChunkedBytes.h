#pragma once

#include "platform/framework/ZelResult.h"

#include <array>
#include <memory>
#include <vector>

namespace zel {
class StorageTree;

// The bytes of one stream. A few chunks stay in memory, since writers go back to patch counts that they left open.
class ChunkedBytes {
public:
    ChunkedBytes(std::shared_ptr<StorageTree> tree, int64_t stream, uint64_t size);
    ~ChunkedBytes();

    uint64_t Size() const { return m_size; }
    HRESULT ReadAt(uint64_t offset, char* buffer, uint64_t count, uint64_t& done); // a short count is no failure
    HRESULT WriteAt(uint64_t offset, const char* buffer, uint64_t count, uint64_t& done);
    HRESULT Resize(uint64_t size);
    HRESULT Spoil(HRESULT failure); // a change has ended halfway: nothing of the tree will be saved
    HRESULT Flush();                // the first failure of any write, or S_OK

private:
    struct Chunk {
        uint64_t number = ~uint64_t(0), lastUse = 0;
        std::vector<char> bytes; // exactly what the stream has there
        bool isChanged = false;
    };
    uint64_t FullSize() const { return uint64_t(1) << m_bits; }
    HRESULT Reach(uint64_t offset) // writers send single words: mostly nothing to do
    {
        return m_inHand->number == offset >> m_bits ? S_OK : Take(offset >> m_bits);
    }
    HRESULT Take(uint64_t number); // into m_inHand
    HRESULT Store(Chunk& chunk);
    HRESULT Remember(HRESULT result);

    const std::shared_ptr<StorageTree> m_tree;
    const int64_t m_stream;
    const int m_bits;
    uint64_t m_size, m_uses = 0;
    std::array<Chunk, 4> m_chunks;
    Chunk* m_inHand = m_chunks.data();
    bool m_hasGaps = false; // chunks that were jumped over and are still to be made
    HRESULT m_failure = S_OK;
};
}
