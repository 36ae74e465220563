/*
 * Keeps a tree of named elements and the bytes of its streams in an SQLite database with two
 * tables. Reading starts with ReadFile, ReadMapped or ReadMemory, which check the header and then
 * the tables. Writing starts with WriteFile or WriteMemory and is one transaction, which Commit
 * ends by renaming the new file or handing over a memory block. The prepared statements exist only
 * after a successful start, so elements and chunks can't be used earlier. The first failed write
 * is remembered, and Commit then returns it and delivers nothing.
 */
#include "platform/storage/StorageTree.h"

#include "platform/storage/ChunkedBytes.h"
#include "platform/storage/ZelStorage.h"

#include <sqlite3.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace zel;

namespace {
// StartReading demands these same statements of a storage, so a change here also decides which
// existing files can be read.
constexpr const char* s_elements = "CREATE TABLE element(id INTEGER PRIMARY KEY,parent INTEGER NOT NULL,"
                                   "name BLOB NOT NULL,type INTEGER NOT NULL,UNIQUE(parent,name,type))";
constexpr const char* s_chunks = "CREATE TABLE chunk(id INTEGER PRIMARY KEY,data BLOB NOT NULL)";

// Chunk 2 of stream 3 has the id (3 << 24) + 2 = 50331650. All chunks of a stream are thus one
// range of ids.
constexpr int s_numberBits = 24; // a chunk's id is the stream's id and below it the chunk's number
// This is 2^39 - 1. Shifted by 24 bits and with the highest chunk number below it, it gives 2^63 -
// 1, the largest id that SQLite can hold.
constexpr int64_t s_lastElement = (int64_t(1) << (63 - s_numberBits)) - 1;
// Chunks have 2^20 bytes unless ZelSetStorageChunkBits changes it. A tree takes the value when it
// is constructed, so a later change doesn't reach it.
std::atomic<int> s_chunkBits = 20;

constexpr size_t s_headerSize = 100;

HRESULT ResultOf(int code)
{
    // Extended codes carry the basic one in their low byte: 267 & 0xff is 11, SQLITE_CORRUPT.
    switch (code & 0xff) {
    case SQLITE_OK: return S_OK;
    case SQLITE_NOMEM: return E_OUTOFMEMORY;
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB: return ZelStorageForeign;
    default: return E_FAIL;
    }
}

uint32_t BigEndian(const unsigned char* bytes, int count)
{
    uint32_t number = 0;
    for (int i = 0; i < count; ++i) number = number << 8 | bytes[i];
    return number;
}

// SQLite takes an empty file for a sound empty database, and reads zeros in place of a missing end.
bool IsWholeDatabase(const unsigned char* header, uint64_t size)
{
    if (size < s_headerSize || !ZelIsStartOfStorage({reinterpret_cast<const char*>(header), s_headerSize}))
        return false;
    // The field has two bytes, too few for 65536, so SQLite stores that page size as 1.
    const uint32_t storedPageSize = BigEndian(header + 16, 2), pageSize = storedPageSize == 1 ? 65536 : storedPageSize;
    // A 2 would mean a write-ahead log, and the newest pages could then be in a second file.
    const bool hasNoOtherJournal = header[18] == 1 && header[19] == 1;
    // The page count at byte 28 holds only if these two counters agree. With it the size can be
    // checked exactly: 5 pages of 4096 bytes must make 20480.
    const bool countIsValid = std::memcmp(header + 24, header + 92, 4) == 0;
    return hasNoOtherJournal && countIsValid && size == uint64_t(pageSize) * BigEndian(header + 28, 4);
}

std::string UriOf(const std::string& path, const char* option)
{
    std::string uri = path.starts_with('/') ? "file://" : "file:";
    for (const char c : path) {
        if (c == '?')
            uri += "%3f";
        else if (c == '#')
            uri += "%23";
        else if (c == '%')
            uri += "%25";
        else
            uri += c;
    }
    return uri + "?" + option;
}

int64_t FirstChunk(int64_t stream) { return stream << s_numberBits; }
int64_t LastChunk(int64_t stream) { return FirstChunk(stream) | ((int64_t(1) << s_numberBits) - 1); }
}

// Prepared once for the tree and used by all its methods, so each of them resets its statement
// before it returns.
struct StorageTree::Statements {
    explicit Statements(const Database& d)
        : find(d, "SELECT id FROM element WHERE parent = ? AND name = ? AND type = ?"),
          create(d, "INSERT INTO element(parent, name, type) VALUES(?, ?, ?)"),
          list(d, "SELECT id, type, name FROM element WHERE parent = ? ORDER BY id"),
          measure(d, "SELECT count(*), max(id), sum(length(data)) FROM chunk WHERE id BETWEEN ? AND ?"),
          read(d, "SELECT data FROM chunk WHERE id = ?"), write(d, "REPLACE INTO chunk VALUES(?, ?)"),
          drop(d, "DELETE FROM chunk WHERE id BETWEEN ? AND ?"),
          numbers(d, "SELECT id FROM chunk WHERE id BETWEEN ? AND ? ORDER BY id")
    {
    }
    Statement find, create, list, measure, read, write, drop, numbers;
};

bool ZelIsStartOfStorage(std::string_view start)
{
    return start.starts_with(std::string_view("SQLite format 3", 16)); // with the zero
}

void ZelSetStorageChunkBits(int bits) { s_chunkBits = bits; }

StorageTree::StorageTree() : m_chunkBits(s_chunkBits) {}
StorageTree::~StorageTree()
{
    // SQLite wants statements finalized before their connection is closed.
    m_statements.reset();
    m_database.Close(); // before the block that it reads
}

HRESULT StorageTree::ReadFile(const std::string& path)
{
    // The file may be replaced by another between our look at it and SQLite's: then look again.
    for (int attempt = 0; attempt < 10; ++attempt) {
        const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
        if (file < 0) return ZelResultOfErrno(errno);
        // Closes the descriptor on every way out of one attempt, continue included.
        struct Closer {
            int file;
            ~Closer() { close(file); }
        } const closer{file};

        struct stat seen, now;
        unsigned char header[s_headerSize];
        if (fstat(file, &seen) != 0) return E_FAIL;
        if (!S_ISREG(seen.st_mode) || pread(file, header, s_headerSize, 0) != ssize_t(s_headerSize) ||
            !IsWholeDatabase(header, uint64_t(seen.st_size)))
            return ZelStorageForeign;

        // Immutable: no locks, and no left-over journal is played back.
        const int code = m_database.Open(UriOf(path, "immutable=1").c_str(), SQLITE_OPEN_READONLY | SQLITE_OPEN_URI);
        if (stat(path.c_str(), &now) != 0) return ZelResultOfErrno(errno);
        // The descriptor is still open, so its inode number can't have passed to a new file: equal
        // numbers mean that SQLite was given the file whose header was checked.
        if (now.st_ino != seen.st_ino || now.st_dev != seen.st_dev) continue;
        if (code == SQLITE_CANTOPEN) return ReadMapped(file, uint64_t(seen.st_size)); // its path is too long for SQLite
        if (code != SQLITE_OK) return ResultOf(code);
        return StartReading(uint64_t(seen.st_size));
    }
    return E_FAIL;
}

HRESULT StorageTree::ReadMapped(int file, uint64_t size)
{
    // The mapping outlives the descriptor, so callers may close theirs afterwards. A size of 0
    // can't be mapped and fails here.
    void* const mapped = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
    if (mapped == MAP_FAILED) return ZelResultOfErrno(errno);
    const auto unmap = [size](const char* bytes) { munmap(const_cast<char*>(bytes), size); };
    return ReadMemory({static_cast<const char*>(mapped), unmap}, size);
}

HRESULT StorageTree::ReadMemory(std::shared_ptr<const char> block, uint64_t size)
{
    if (!block || !IsWholeDatabase(reinterpret_cast<const unsigned char*>(block.get()), size)) return ZelStorageForeign;
    m_block = std::move(block);
    int code = m_database.Open(":memory:", SQLITE_OPEN_READWRITE);
    if (code == SQLITE_OK) {
        auto* bytes = reinterpret_cast<unsigned char*>(const_cast<char*>(m_block.get())); // read-only all the same
        // Without the flags for freeing and resizing, SQLite only borrows the block. m_block has
        // to hold it until the database is closed.
        code = sqlite3_deserialize(m_database.Get(), "main", bytes, sqlite3_int64(size), sqlite3_int64(size),
                                   SQLITE_DESERIALIZE_READONLY);
    }
    return code == SQLITE_OK ? StartReading(size) : ResultOf(code);
}

HRESULT StorageTree::StartReading(uint64_t size)
{
    // MeasureChunks uses this as the upper limit for the size of a stream.
    m_size = size;
    if (!m_database.HasOnly({s_elements, s_chunks})) return ZelStorageForeign;
    m_statements = std::make_unique<Statements>(m_database);
    return S_OK;
}

HRESULT StorageTree::WriteFile(const std::string& path)
{
    const HRESULT begun = m_file.Begin(path.c_str());
    // The new file is ours, and locked: on some network drives that would keep SQLite out, too.
    return begun == S_OK ? StartWriting(UriOf(m_file.Path(), "nolock=1").c_str()) : begun;
}

HRESULT StorageTree::WriteMemory(ZelRef<MemoryLockBytes> target)
{
    // Deliver tells by this pointer whether the result goes to memory or to a file.
    m_memory = std::move(target);
    return StartWriting(":memory:");
}

HRESULT StorageTree::StartWriting(const char* name)
{
    // There is no flag for creating: Begin has already made the file, and SQLite accepts it empty.
    int code = m_database.Open(name, SQLITE_OPEN_READWRITE | SQLITE_OPEN_URI);
    if (code != SQLITE_OK) return ResultOf(code);

    // Nobody else sees the new file and a failure throws it away, so it needs no journal; the defensive mode insists
    // on one.
    sqlite3_db_config(m_database.Get(), SQLITE_DBCONFIG_DEFENSIVE, 0, nullptr);
    // SQLite needn't synchronize, since Finish brings the whole file to the disk before the
    // rename. The transaction stays open until Deliver commits it.
    code = m_database.Run("PRAGMA journal_mode=OFF; PRAGMA synchronous=OFF; PRAGMA locking_mode=EXCLUSIVE; BEGIN");
    if (code == SQLITE_OK) code = m_database.Run(s_elements);
    if (code == SQLITE_OK) code = m_database.Run(s_chunks);
    if (code != SQLITE_OK) return ResultOf(code);
    m_statements = std::make_unique<Statements>(m_database);
    // Set last, so that CanWrite refuses everything after a failed start.
    m_state = State::Writing;
    return S_OK;
}

HRESULT StorageTree::Find(int64_t parent, std::string_view name, Type type, std::optional<int64_t>& id)
{
    id.reset();
    Statement& find = m_statements->find;
    if (find.Bind(parent).BindBytes(name.data(), name.size()).Bind(type).Next()) id = find.Number(0);
    const HRESULT result = ResultOf(find.Result());
    find.Reset();
    // An element that isn't there is no failure: the result is S_OK and id stays empty. An id
    // outside the range would make chunk ids overflow.
    return id && (*id < 1 || *id > s_lastElement) ? ZelStorageForeign : result;
}

// The table allows a name only once per parent and type. A duplicate fails, and as that failure is
// remembered, it spoils the whole Commit: callers need Find first. The new id means something only
// with S_OK.
HRESULT StorageTree::Create(int64_t parent, std::string_view name, Type type, int64_t& id)
{
    if (const HRESULT result = CanWrite(); result != S_OK) return result;
    Statement& create = m_statements->create;
    create.Bind(parent).BindBytes(name.data(), name.size()).Bind(type).Next();
    const HRESULT result = ResultOf(create.Result());
    create.Reset();
    id = sqlite3_last_insert_rowid(m_database.Get());
    return Remember(result);
}

HRESULT StorageTree::List(int64_t parent, std::vector<Element>& elements)
{
    elements.clear();
    Statement& list = m_statements->list;
    list.Bind(parent);
    HRESULT result = S_OK;
    while (list.Next()) {
        const int64_t id = list.Number(0), type = list.Number(1);
        // Names consist of 16-bit units, so 6 bytes can be a name of three units, while 5 bytes
        // can't be one.
        const bool isSound = id >= 1 && id <= s_lastElement && (type == Storage || type == Stream) &&
                             list.Bytes(2).size() % sizeof(unsigned short) == 0;
        if (!isSound)
            result = ZelStorageForeign;
        else
            elements.push_back({id, Type(type), std::string(list.Bytes(2))});
    }
    // Next returns false at the end and on a failure alike; only Result tells them apart.
    if (result == S_OK) result = ResultOf(list.Result());
    list.Reset();
    return result;
}

// Everybody who opens a stream gets the same object while one is alive, so they share its bytes
// and size. The map holds weak pointers, so it keeps no stream open by itself. The tree must
// belong to a shared_ptr, or shared_from_this throws. Null means that the chunks couldn't be
// measured or aren't sound.
std::shared_ptr<ChunkedBytes> StorageTree::OpenBytes(int64_t stream)
{
    std::weak_ptr<ChunkedBytes>& known = m_openBytes[stream];
    if (auto open = known.lock()) return open;

    uint64_t size = 0;
    if (MeasureChunks(stream, size) != S_OK) return nullptr;
    auto fresh = std::make_shared<ChunkedBytes>(shared_from_this(), stream, size);
    known = fresh;
    return fresh;
}

HRESULT StorageTree::MeasureChunks(int64_t stream, uint64_t& size)
{
    size = 0;
    Statement& measure = m_statements->measure;
    const bool hasRow = measure.Bind(FirstChunk(stream)).Bind(LastChunk(stream)).Next();
    const int64_t count = hasRow ? measure.Number(0) : 0, last = hasRow ? measure.Number(1) : 0;
    const int64_t sum = hasRow ? measure.Number(2) : 0;
    const HRESULT result = ResultOf(measure.Result());
    measure.Reset();
    // A stream without chunks is sound and empty.
    if (result != S_OK || count == 0) return result;

    // No chunk is missing, and only the last one may be shorter.
    const bool isSound =
        last == FirstChunk(stream) + count - 1 && sum > (count - 1) << m_chunkBits && sum <= count << m_chunkBits;
    // With 20 bits, three chunks must end with number 2 and hold more than 2097152 and at most
    // 3145728 bytes. The sum can't show which chunk is the short one, so ReadChunk compares each
    // size again.
    if (!isSound || (m_state == State::Reading && uint64_t(sum) > m_size)) return ZelStorageForeign;
    size = uint64_t(sum);
    return S_OK;
}

HRESULT StorageTree::ReadChunk(int64_t stream, uint64_t number, char* bytes, uint64_t size)
{
    Statement& read = m_statements->read;
    const bool isThere = read.Bind(FirstChunk(stream) + int64_t(number)).Next();
    HRESULT result = ResultOf(read.Result());
    if (isThere) {
        const std::string_view data = read.IsBlob(0) ? read.Bytes(0) : std::string_view();
        if (data.size() == size)
            std::memcpy(bytes, data.data(), size);
        else
            result = ZelStorageForeign;
    } else if (result == S_OK) {
        // A storage that is read must have all its chunks. In one that was written here, a chunk
        // not stored yet counts as zeros, and S_FALSE tells the caller that it was absent.
        if (m_state == State::Reading)
            result = ZelStorageForeign;
        else
            std::memset(bytes, 0, size), result = S_FALSE;
    }
    read.Reset();
    return result;
}

HRESULT StorageTree::WriteChunk(int64_t stream, uint64_t number, const char* bytes, uint64_t size)
{
    if (const HRESULT result = CanWrite(); result != S_OK) return result;
    Statement& write = m_statements->write;
    write.Bind(FirstChunk(stream) + int64_t(number)).BindBytes(bytes, size).Next();
    const HRESULT result = ResultOf(write.Result());
    write.Reset();
    return Remember(result);
}

HRESULT StorageTree::DropChunks(int64_t stream, uint64_t first)
{
    if (const HRESULT result = CanWrite(); result != S_OK) return result;
    Statement& drop = m_statements->drop;
    // For stream 3 and first 2 this deletes the ids 50331650 to 67108863. With first 0 the stream
    // loses all its chunks; finding none to delete is a success.
    drop.Bind(FirstChunk(stream) + int64_t(first)).Bind(LastChunk(stream)).Next();
    const HRESULT result = ResultOf(drop.Result());
    drop.Reset();
    return Remember(result);
}

// Stores zeros for each chunk below size that is absent, since MeasureChunks refuses a stream with
// gaps. The present ids are collected before the first write, because changing the table during
// the SELECT could affect the rows still to come.
HRESULT StorageTree::FillGaps(int64_t stream, uint64_t size)
{
    std::vector<int64_t> present;
    Statement& numbers = m_statements->numbers;
    numbers.Bind(FirstChunk(stream)).Bind(LastChunk(stream));
    while (numbers.Next()) present.push_back(numbers.Number(0));
    HRESULT result = ResultOf(numbers.Result());
    numbers.Reset();

    const uint64_t full = uint64_t(1) << m_chunkBits;
    auto next = present.begin();
    int64_t id = FirstChunk(stream);
    // Both sequences ascend, so one pass is enough. With 20 bits, a size of 2621440 and only chunk
    // 1 present, chunk 0 gets 1048576 zeros and chunk 2 the remaining 524288.
    for (uint64_t start = 0; start < size && result == S_OK; start += full, ++id) {
        if (next != present.end() && *next == id) {
            ++next;
            continue;
        }
        Statement& write = m_statements->write;
        write.Bind(id).BindZeros(std::min(full, size - start)).Next();
        result = ResultOf(write.Result());
        write.Reset();
    }
    return Remember(result);
}

HRESULT StorageTree::CanWrite() const
{
    if (m_state != State::Writing) return STG_E_ACCESSDENIED;
    // After a failure each further write gets that same first result and doesn't touch the
    // database.
    return m_failure;
}

HRESULT StorageTree::Remember(HRESULT result)
{
    // Only negative results are failures, so S_FALSE doesn't count. The first one stays, as later
    // ones may only follow from it.
    if (result < 0 && m_failure == S_OK && m_state == State::Writing) m_failure = result;
    return result;
}

HRESULT StorageTree::Commit()
{
    if (m_state != State::Writing) return S_OK;
    // Open streams may still hold bytes that the database lacks, so they are flushed before the
    // transaction ends. A WriteChunk that fails meanwhile leaves its result in m_failure.
    for (auto& [stream, known] : m_openBytes)
        if (auto bytes = known.lock()) bytes->Flush();
    if (m_failure == S_OK) Remember(Deliver());
    // A second Commit then does nothing and succeeds, while after a failure it returns the same
    // failure again.
    if (m_failure == S_OK) m_state = State::Committed;
    return m_failure;
}

HRESULT StorageTree::Deliver()
{
    // The commit comes first, because only then does the file or the serialized block hold the
    // complete tree.
    if (const int code = m_database.Run("COMMIT")) return ResultOf(code);
    if (!m_memory) return m_file.Finish();

    sqlite3_int64 size = 0;
    // Without flags this makes a copy in SQLite's own memory, which belongs to the caller. It is
    // independent of the connection and must go back through sqlite3_free.
    unsigned char* block = sqlite3_serialize(m_database.Get(), "main", &size, 0);
    if (!block) return E_OUTOFMEMORY;
    m_memory->SetBlock(
        {reinterpret_cast<const char*>(block), [](const char* p) { sqlite3_free(const_cast<char*>(p)); }},
        uint64_t(size));
    return S_OK;
}

void StorageTree::Abandon()
{
    if (m_state == State::Writing) Remember(E_UNEXPECTED); // streams still open have nothing left to write to
    // After a successful Finish there is no new file left to remove, so the target stays.
    m_file.Abandon();
}
