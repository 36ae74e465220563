/*
 * Answers the calls on one storage by turning names into element numbers and passing the work to
 * the StorageTree that all objects below a root share. Each storage opened here gets the same tree
 * and a depth one greater, so depth 0 marks the object whose Commit and Close act on the whole
 * database. Work that can allocate runs through Try, which turns a shortage of memory into a
 * result and records it in the tree.
 */
#include "platform/storage/StoredStorage.h"

#include "platform/framework/ZelShortMemory.h"
#include "platform/storage/ChunkedBytes.h"
#include "platform/storage/StoredStream.h"
#include "platform/storage/ZelNames.h"

#include <cstring>

using namespace zel;

namespace {
constexpr int s_mostDepth = 64; // a damaged file could hold storages inside each other without end

// The view lies in the caller's memory, so it must not outlive the name. It counts bytes without
// the closing 0: three units give 6.
std::string_view UnitsOf(const unsigned short* name)
{
    return {reinterpret_cast<const char*>(name), size_t(ZelLengthOfName(name)) * sizeof *name};
}

unsigned short* CopyOf(const std::string& units)
{
    // The added unit, zeroed by the parentheses, becomes the closing 0: 6 bytes give an array of 4
    // units.
    auto* name = new unsigned short[units.size() / sizeof(unsigned short) + 1]();
    std::memcpy(name, units.data(), units.size());
    return name;
}
}

HRESULT StoredStorage::FindOrCreate(const unsigned short* name, int mode, StorageTree::Type type, int64_t& element)
{
    if (!name) return E_INVALIDARG;
    // The check comes before the search, so a tree that failed or was committed refuses these
    // modes even for an element that exists.
    if (mode != 0) {
        if (const HRESULT result = m_tree->CanWrite(); result != S_OK) return result;
    }
    std::optional<int64_t> found;
    if (const HRESULT result = m_tree->Find(m_element, UnitsOf(name), type, found); result != S_OK) return result;
    if (found) return element = *found, S_OK;
    return mode == 0 ? E_FAIL : m_tree->Create(m_element, UnitsOf(name), type, element);
}

template<class Operation> HRESULT StoredStorage::Try(Operation&& operation)
{
    const HRESULT result = ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, operation);
    // A change may have stopped halfway, so the tree has to remember the shortage, or a later
    // Commit could deliver incomplete data.
    return result == E_OUTOFMEMORY ? m_tree->Remember(result) : result;
}

HRESULT StoredStorage::OpenStorage(const unsigned short* name, int mode, ZelStorage*& out)
{
    out = nullptr;
    return Try([&]() -> HRESULT {
        int64_t element = 0;
        // Tested before FindOrCreate, so that nothing is created at the limit. A storage at depth
        // 63 can still open one at 64, which can open none.
        if (m_depth >= s_mostDepth) return E_FAIL;
        if (const HRESULT result = FindOrCreate(name, mode, StorageTree::Storage, element); result != S_OK)
            return result;
        out = new StoredStorage(m_tree, element, m_depth + 1, std::string(UnitsOf(name)));
        return S_OK;
    });
}

HRESULT StoredStorage::OpenStream(const unsigned short* name, int mode, ZelStream*& out)
{
    out = nullptr;
    return Try([&]() -> HRESULT {
        int64_t element = 0;
        if (const HRESULT result = FindOrCreate(name, mode, StorageTree::Stream, element); result != S_OK)
            return result;
        const std::shared_ptr<ChunkedBytes> bytes = m_tree->OpenBytes(element);
        if (!bytes) return ZelStorageForeign;
        if (mode != 0) {
            // The bytes are shared, so others who have this stream open see it emptied too.
            if (const HRESULT result = bytes->Resize(0); result != S_OK) return result;
        }
        out = new StoredStream(bytes);
        return S_OK;
    });
}

int StoredStorage::EnumElements(tagSTATSTG& record, int first)
{
    record = {};
    return Try([&]() -> HRESULT {
        if (first) {
            m_next = 0;
            std::vector<StorageTree::Element> listed;
            // Filled apart from m_listed: when List reports a failure, the old list is cleared and
            // calls that go on answer 1.
            const HRESULT result = m_tree->List(m_element, listed);
            m_listed.clear();
            if (result != S_OK) return result;
            m_listed.swap(listed);
        }
        if (m_next >= m_listed.size()) return 1;

        // The index moves on before the stream is opened, so after a damaged one the next call
        // goes on behind it.
        const StorageTree::Element& element = m_listed[m_next++];
        if (element.type == StorageTree::Stream) {
            const auto bytes = m_tree->OpenBytes(element.id);
            if (!bytes) return ZelStorageForeign;
            record.size = bytes->Size();
        }
        // Allocated last, so that no failure leaves the caller a name to delete.
        record.name = CopyOf(element.name);
        record.type = element.type;
        return 0;
    });
}

HRESULT StoredStorage::Stat(tagSTATSTG& record, int flag)
{
    record = {};
    record.type = StorageTree::Storage;
    return Try([&] {
        if (flag == 0) record.name = CopyOf(m_name);
        return S_OK;
    });
}

HRESULT StoredStorage::Commit()
{
    if (m_depth == 0) return Try([&] { return m_tree->Commit(); });
    return m_tree->Failure(); // the root's commit decides for all
}

HRESULT StoredStorage::Close(int)
{
    if (m_depth == 0) m_tree->Abandon();
    // Elements still open hold the tree by their own pointers and outlive the root object.
    delete this;
    return S_OK;
}
