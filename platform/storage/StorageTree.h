#pragma once

#include "platform/framework/ZelRef.h"
#include "platform/storage/Database.h"
#include "platform/storage/FileReplacement.h"
#include "platform/storage/MemoryLockBytes.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace zel {
class ChunkedBytes;

// The database behind a root storage, shared by everything that was opened below it: a table of named elements and one
// of chunks, the streams' bytes in equal pieces. What is written goes to a new database, which replaces the target in
// one step when it is committed.
class StorageTree : public std::enable_shared_from_this<StorageTree> {
public:
    static constexpr int64_t rootElement = 0;
    enum Type { Storage = 1, Stream = 2 };
    struct Element {
        int64_t id;
        Type type;
        std::string name; // the units of the name as they lie in memory
    };

    StorageTree();
    ~StorageTree();

    HRESULT ReadFile(const std::string& path);
    HRESULT ReadMapped(int file, uint64_t size); // a descriptor
    HRESULT ReadMemory(std::shared_ptr<const char> block, uint64_t size);
    HRESULT WriteFile(const std::string& path);
    HRESULT WriteMemory(ZelRef<MemoryLockBytes> target);

    HRESULT Find(int64_t parent, std::string_view name, Type type, std::optional<int64_t>& id);
    HRESULT Create(int64_t parent, std::string_view name, Type type, int64_t& id);
    HRESULT List(int64_t parent, std::vector<Element>& elements); // in order of creation

    std::shared_ptr<ChunkedBytes> OpenBytes(int64_t stream); // the same for all who have that stream open
    void ForgetBytes(int64_t stream) { m_openBytes.erase(stream); }

    // Chunks are counted from 0. All but the last of a stream have the full size.
    int ChunkBits() const { return m_chunkBits; }
    HRESULT MeasureChunks(int64_t stream, uint64_t& size);
    HRESULT ReadChunk(int64_t stream, uint64_t number, char* bytes, uint64_t size); // S_FALSE and zeros for a gap
    HRESULT WriteChunk(int64_t stream, uint64_t number, const char* bytes, uint64_t size);
    HRESULT DropChunks(int64_t stream, uint64_t first);
    HRESULT FillGaps(int64_t stream, uint64_t size); // with zeros

    HRESULT CanWrite() const; // S_OK until something fails or the tree is committed
    bool IsWriting() const { return m_state == State::Writing && m_failure == S_OK; }
    HRESULT Failure() const { return m_failure; }
    HRESULT Remember(HRESULT result); // the first failure of a write spoils the whole
    HRESULT Commit();
    void Abandon();

private:
    struct Statements;

    HRESULT StartReading(uint64_t size);
    HRESULT StartWriting(const char* name);
    HRESULT Deliver();

    Database m_database;
    std::unique_ptr<Statements> m_statements; // made with the first use, gone before the database
    std::map<int64_t, std::weak_ptr<ChunkedBytes>> m_openBytes;
    const int m_chunkBits;
    uint64_t m_size = 0; // of the whole that is read: no stream can be longer

    enum class State { Reading, Writing, Committed } m_state = State::Reading;
    HRESULT m_failure = S_OK;
    FileReplacement m_file;
    ZelRef<MemoryLockBytes> m_memory;
    std::shared_ptr<const char> m_block; // the bytes that are read
};
}

// For tests: storages opened from now on have chunks of 2^bits bytes (normally 20), so that little data has many
// borders.
void ZelSetStorageChunkBits(int bits);
