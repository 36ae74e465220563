#include "kernel/streaming/ZelWQSContainer.h"

#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "kernel/streaming/ZelWqsNames.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/ZelStorage.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

using namespace zel;

namespace {
using Units = std::unique_ptr<unsigned short[]>;

enum ElementType { StorageElement = 1, StreamElement = 2 };

// Calls visit(type, name, size) for each element; false when the storage is damaged.
template<class Visit> bool ForEachElement(ZelStorage& storage, Visit visit)
{
    tagSTATSTG record;
    int result = storage.EnumElements(record, 1);
    for (; result == 0; result = storage.EnumElements(record, 0)) {
        const Units units(record.name);
        const std::unique_ptr<char[]> name(ConvertUnicodeToCharPtr(units.get()));
        visit(record.type, name.get(), record.size);
    }
    return result > 0;
}
}

// --- Life ---

ZelWQSContainer::ZelWQSContainer(const char* name)
    : formatVersion(unsigned(ZelDescribeWqs::GetCurrentVersion())), m_name(name ? name : ""), m_mode(Write | Memory)
{
}

ZelWQSContainer::ZelWQSContainer(const char* name, ZelStorage* storage, unsigned long mode) : ZelWQSContainer(name)
{
    Open(storage, mode);
}

void ZelWQSContainer::Open(ZelStorage* storage, unsigned long mode)
{
    m_storage = storage;
    m_mode = mode;
    Open(OpenStreamer(GetName(), !(mode & Read)));
}

ZelWQSContainer::ZelWQSContainer(const char* name, ZelStream* stream, unsigned long mode) : ZelWQSContainer(name)
{
    m_mode = mode;
    Open(InitStreamer(stream, GetName()));
}

void ZelWQSContainer::Open(std::unique_ptr<ZelStreamer> main)
{
    m_main = std::move(main);
    if (m_mode & Read)
        UnStreamHeader();
    else
        StreamHeader();
}

ZelWQSContainer::~ZelWQSContainer()
{
    for (const auto& child : m_children) child->m_parent = nullptr;
    m_children.clear(); // what lies in a storage ends before it
    m_streamers.clear();
    m_main.reset();
    CloseStorage();
    if (m_parent) static_cast<void>(m_parent->TakeOut(this).release());
}

void ZelWQSContainer::CloseStorage()
{
    if (m_storage) m_storage->Close();
    m_storage = nullptr;
}

// --- Containers below ---

ZelStorage* ZelWQSContainer::OpenStorage(const char* name, int create) const
{
    ZelStorage* storage = nullptr;
    if (!m_storage || !name) return nullptr;
    return m_storage->OpenStorage(Units(ConvertCharPtrToUnicode(name)).get(), create, storage) < 0 ? nullptr : storage;
}

bool ZelWQSContainer::OpenBelow(const ZelWQSContainer& parent, int create)
{
    ZelStorage* const storage = parent.OpenStorage(GetName(), create);
    if (storage) Open(storage, parent.m_mode);
    return storage != nullptr;
}

ZelWQSContainer* ZelWQSContainer::OpenChild(const char* name, int create)
{
    auto child = std::make_unique<ZelWQSContainer>(name);
    if (!name || !child->OpenBelow(*this, create)) return nullptr;
    AddChildContainer(child.get());
    return child.release();
}

ZelWQSContainer* ZelWQSContainer::GetChildContainer(const char* name)
{
    for (const auto& child : m_children)
        if (name && child->m_name == name) return child.get();
    return OpenChild(name, 0);
}

ZelWQSContainer* ZelWQSContainer::CreateChildContainer(const char* name)
{
    if (!(m_mode & Write)) return nullptr;
    ZelWQSContainer* const existing = GetChildContainer(name);
    return existing ? existing : OpenChild(name, 1);
}

HRESULT ZelWQSContainer::RegisterChildContainer(ZelWQSContainer* child)
{
    if (!child || child->m_name.empty() || child->m_storage || child->m_main) return E_FAIL;
    if (!(m_mode & Write) || GetChildContainer(child->GetName())) return E_FAIL;
    return child->OpenBelow(*this, 1) ? AddChildContainer(child) : E_FAIL;
}

HRESULT ZelWQSContainer::AddChildContainer(ZelWQSContainer* child)
{
    if (!child) return E_FAIL;
    m_children.emplace_back(child);
    child->m_parent = this;
    return S_OK;
}

std::unique_ptr<ZelWQSContainer> ZelWQSContainer::TakeOut(ZelWQSContainer* child)
{
    const auto found =
        std::find_if(m_children.begin(), m_children.end(), [child](const auto& held) { return held.get() == child; });
    if (found == m_children.end()) return nullptr;
    std::unique_ptr<ZelWQSContainer> taken = std::move(*found);
    m_children.erase(found);
    taken->m_parent = nullptr;
    return taken;
}

// --- Streams ---

std::unique_ptr<ZelStreamer> ZelWQSContainer::InitStreamer(ZelStream* stream, const char* name)
{
    std::unique_ptr<ZelStream, StorageCloser> held(stream);
    const bool isDirect = !(m_mode & Read) && m_mode & Direct;
    if (!stream || (!isDirect && !(m_mode & (Read | Memory)))) return nullptr;
    if (isDirect) stream->SetType(2, 10240);
    auto streamer = std::make_unique<ZelStreamer>(0);
    streamer->Open(held.release(), name, isDirect);
    if (m_main) {
        streamer->SetByteSwap(m_main->GetByteSwap());
        streamer->SetVersion(m_main->GetVersion());
    }
    streamer->SetContainer(this);
    return streamer;
}

std::unique_ptr<ZelStreamer> ZelWQSContainer::OpenStreamer(const char* name, int create)
{
    ZelStream* stream = nullptr;
    if (!m_storage || m_storage->OpenStream(Units(ConvertCharPtrToUnicode(name)).get(), create, stream) < 0)
        return nullptr;
    return InitStreamer(stream, name);
}

ZelStreamer* ZelWQSContainer::GetStreamer(const char* name)
{
    if (!name) return nullptr;
    if (m_main && m_name == name) return m_main.get();
    for (const auto& streamer : m_streamers)
        if (std::string_view(streamer->GetName()) == name) return streamer.get();
    auto opened = OpenStreamer(name, 0);
    return opened ? m_streamers.emplace_back(std::move(opened)).get() : nullptr;
}

ZelStreamer* ZelWQSContainer::CreateStreamer(const char* name)
{
    if (!(m_mode & Write) || !m_storage || !name) return nullptr;
    if (ZelStreamer* const existing = GetStreamer(name)) return existing;
    auto created = OpenStreamer(name, 1);
    return created ? m_streamers.emplace_back(std::move(created)).get() : nullptr;
}

HRESULT ZelWQSContainer::AddChildStreamer(ZelStreamer* streamer)
{
    if (!streamer) return E_FAIL;
    m_streamers.emplace_back(streamer);
    streamer->SetContainer(this);
    return S_OK;
}

ZelStreamer* ZelWQSContainer::GetDataStreamer()
{
    if (formatVersion < ZelWqsMainDataStream) return m_main.get(); // behind the header
    ZelStreamer* streamer = GetStreamer(ZelWqsMainData);
    return streamer ? streamer : CreateStreamer(ZelWqsMainData);
}

// --- Header ---

HRESULT ZelWQSContainer::StreamHeader()
{
    if (!m_main) return E_FAIL;
    m_main->SetMinSize(10);
    m_main->SetPosition(0);
    if (m_main->GetPosition() != 0) return E_FAIL;
    m_main->WriteUChar(ZelStreamer::NativeByteOrder);
    if (formatVersion >= ZelWqsContainerVersion) m_main->OldWriteUInt(formatVersion);
    m_main->OldWriteUInt(containerVersion);
    return S_OK;
}

HRESULT ZelWQSContainer::UnStreamHeader()
{
    if (!m_main) return E_FAIL;
    m_main->SetPosition(0);
    if (m_main->GetPosition() != 0) return E_FAIL;
    unsigned char byteOrder;
    unsigned long word;
    m_main->ReadUChar(byteOrder);
    m_main->SetByteOrder(byteOrder);
    m_main->ReadULong(word);
    if (formatVersion >= ZelWqsContainerVersionRead) {
        // Container versions are 0 and 1: a larger word is the format version, which older headers don't have.
        const bool hasVersion = word >= ZelWqsContainerVersionRead;
        formatVersion = hasVersion ? unsigned(word) : unsigned(ZelWqsContainerVersionRead);
        if (hasVersion) m_main->ReadULong(word);
        m_main->SetVersion(int(formatVersion));
    }
    containerVersion = unsigned(word);
    return m_main->IsCorrupted() ? E_FAIL : S_OK;
}

// --- Filters ---

HRESULT ZelWQSContainer::SetApplicativeFilters(const ZelListValZelUnicodeString& names)
{
    if (!m_filters) m_filters = std::make_unique<ZelListValZelUnicodeString>();
    for (int i = 1; i <= names.Size(); ++i) m_filters->Append(names[i]);
    return S_OK;
}

const ZelListValZelUnicodeString* ZelWQSContainer::GetApplicativeFilter() const
{
    const ZelWQSContainer* container = this;
    while (container && !container->m_filters) container = container->m_parent;
    return container ? container->m_filters.get() : nullptr;
}

// --- The whole ---

HRESULT ZelWQSContainer::CommitStreams()
{
    if (!m_main || StreamHeader() != S_OK || m_main->Commit() < 0) return E_FAIL;
    for (const auto& streamer : m_streamers)
        if (streamer->Commit() < 0) return E_FAIL;
    return S_OK;
}

HRESULT ZelWQSContainer::Commit()
{
    if (!(m_mode & Write)) return E_FAIL;
    for (const auto& child : m_children)
        if (child->Commit() < 0) return E_FAIL;
    if (CommitStreams() < 0) return E_FAIL;
    return m_storage && m_storage->Commit() < 0 ? E_FAIL : S_OK;
}

HRESULT ZelWQSContainer::MakeStandalone(int subTree)
{
    if (!(m_mode & Read) || !m_storage) return E_FAIL;
    bool isComplete = true;
    const bool isSound = ForEachElement(*m_storage, [&](int type, const char* name, uint64_t) {
        if (type == StreamElement) {
            ZelStreamer* streamer = GetStreamer(name);
            isComplete = isComplete && streamer && streamer->MakeStandalone() >= 0;
        } else if (type == StorageElement && subTree) {
            ZelWQSContainer* child = GetChildContainer(name);
            isComplete = isComplete && child && child->MakeStandalone(subTree) >= 0;
        }
    });
    if (!isSound || !isComplete) return E_FAIL;
    CloseStorage();
    return S_OK;
}

// --- Diagnosis ---

namespace {
constexpr int RuleLength = 71;

std::string Bars(int rank) { return std::string(size_t(std::min(rank + 1, RuleLength)), '|'); }

void PrintRule(int rank)
{
    const std::string bars = Bars(rank);
    std::printf("%s%s\n", bars.c_str(), std::string(size_t(RuleLength) - bars.size(), '-').c_str());
}
}

void ZelWQSContainer::RankDump(int rank) const
{
    const std::string bars = Bars(rank);
    PrintRule(rank);
    std::printf("%s Container %s - V%u (%s%s)\n", bars.c_str(), GetName(), containerVersion,
                m_mode & Read ? "Read " : "Write ", m_mode & Direct ? "Direct" : "Memory");
    const auto print = [&](const ZelStreamer& streamer) {
        std::printf("%s -> Streamer %s", bars.c_str(), streamer.GetName());
        if (streamer.GetSize() == 0)
            std::printf(" (No data)\n");
        else
            std::printf(" - Conversion %s (%d bytes)\n", streamer.GetByteSwap() ? "ON" : "OFF", streamer.GetSize());
    };
    if (m_main) print(*m_main);
    for (const auto& streamer : m_streamers) print(*streamer);
    PrintRule(rank);
    for (const auto& child : m_children) child->RankDump(rank + 1);
}

void ZelWQSContainer::RankDumpStructure(ZelStorage* storage, int rank)
{
    if (!storage) return;
    const std::string bars = Bars(rank);
    tagSTATSTG own;
    storage->Stat(own, 0);
    const Units units(own.name);
    const std::unique_ptr<char[]> ownName(units ? ConvertUnicodeToCharPtr(units.get()) : nullptr);
    PrintRule(rank);
    std::printf("%s Storage %s", bars.c_str(), ownName ? ownName.get() : "");
    std::vector<std::string> below;
    ForEachElement(*storage, [&](int type, const char* name, uint64_t size) {
        if (type == StreamElement)
            std::printf("\n%s   Stream %s (%llu bytes)", bars.c_str(), name, static_cast<unsigned long long>(size));
        else
            below.emplace_back(name);
    });
    std::printf("\n");
    PrintRule(rank);
    for (const std::string& name : below) {
        ZelStorage* child = nullptr;
        if (storage->OpenStorage(Units(ConvertCharPtrToUnicode(name.c_str())).get(), 0, child) < 0 || !child) continue;
        RankDumpStructure(child, rank + 1);
        child->Close();
    }
}
