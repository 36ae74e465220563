#include "kernel/streaming/WqsReader.h"

#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelIVmqStream.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/streaming/ZelWqsHeader.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/ZelStorage.h"
#include "platform/threads/ZelThreads.h"

#include <algorithm>
#include <atomic>
#include <climits>
#include <cmath>
#include <cstdio>

using namespace zel;

namespace {
constexpr const char* oldFileLibrary = "libZelVisMarshalling";

ZelRep* OnlyWhole(const ZelWqsReadResult& result)
{
    if (result.status == ZelWqsRead) return result.rep;
    if (result.rep) result.rep->Destroy();
    return nullptr;
}
}

// --- Entries ---

namespace {
constexpr int MostAttempts = 5; // with a file that changes all the time

ZelWqsReadResult ReadFile(const char* name, ZelVizWQSAccessMode mode, ZelWqsHeader** header, bool headerOnly)
{
    for (int attempt = 0; attempt < MostAttempts; ++attempt) {
        WqsReader reader;
        reader.OpenFile(name, mode);
        const ZelWqsReadResult result = reader.Read(header, headerOnly);
        if (!reader.HasChanged()) return result;
        if (result.rep) result.rep->Destroy();
        if (header && *header) (*header)->Release(), *header = nullptr;
    }
    return {ZelWqsUnreadable};
}
}

ZelWqsReadResult ZelReadWqsWithStatus(const char* name, ZelSettingWqs, ZelVizWQSAccessMode mode)
{
    return ReadFile(name, mode, nullptr, false);
}

ZelRep* ZelReadWqs(const char* name, ZelSettingWqs setting, ZelVizWQSAccessMode mode)
{
    return OnlyWhole(ZelReadWqsWithStatus(name, setting, mode));
}

ZelRep* ZelReadWqs(const char* name, ZelSettingWqs, ZelWqsHeader*& header, ZelVizWQSAccessMode mode)
{
    return OnlyWhole(ReadFile(name, mode, &header, false));
}

ZelWqsHeader* ZelReadWqsHeader(const char* name, ZelSettingWqs, ZelVizWQSAccessMode mode)
{
    ZelWqsHeader* header = nullptr;
    ReadFile(name, mode, &header, true);
    return header;
}

ZelRep* ZelReadWqs(const char* buffer, int size)
{
    WqsReader reader;
    reader.OpenMemory(buffer, size);
    return OnlyWhole(reader.Read(nullptr, false));
}

ZelRep* ZelReadWqsWithHeader(const char* buffer, int size, ZelWqsHeader*& header)
{
    WqsReader reader;
    reader.OpenMemory(buffer, size);
    return OnlyWhole(reader.Read(&header, false));
}

ZelWqsHeader* ZelReadWqsHeader(const char* buffer, int size)
{
    WqsReader reader;
    ZelWqsHeader* header = nullptr;
    reader.OpenMemory(buffer, size);
    reader.Read(&header, true);
    return header;
}

ZelRep* ZelReadWqs(ZelILockBytes2* bytes)
{
    if (!bytes) return nullptr;
    ZelWqsReadResult result;
    {
        WqsReader reader;
        reader.OpenBytes(*bytes);
        result = reader.Read(nullptr, false);
    }
    bytes->Close();
    return OnlyWhole(result);
}

// --- Several files ---

namespace {
// Fetches files while the caller decodes those before them; never many ahead, since they lie in memory.
class ZelLoadingThread final : public ZelThreads {
public:
    ZelLoadingThread(const char* const* names, int count)
        : ZelThreads("ZelReadWqs"), readers(size_t(count)), m_names(names)
    {
    }
    ~ZelLoadingThread() override // also when decoding has thrown
    {
        m_isStopped = true;
        SetDecoded(int(readers.size()));
        Join();
    }
    int Begin(void*) override
    {
        constexpr int mostAhead = 4;
        for (int i = 0; i < int(readers.size()) && !m_isStopped; ++i) {
            for (int done = m_decoded; i - done >= mostAhead; done = m_decoded) m_decoded.wait(done);
            Fetch(i);
        }
        return 0;
    }
    void Fetch(int i) // no reader: memory is short
    {
        ZelFailWhenMemoryIsShort(0, [&] {
            for (int attempt = 0; attempt < MostAttempts; ++attempt) {
                auto reader = std::make_unique<WqsReader>();
                reader->OpenFile(m_names[i], ZelWqsMemory);
                const bool isWhole = reader->LetGoOfFile();
                readers[size_t(i)] = std::move(reader);
                if (isWhole) break;
            }
            return 0;
        });
        ++fetched;
        fetched.notify_all();
    }
    void SetDecoded(int count)
    {
        m_decoded = count;
        m_decoded.notify_all();
    }

    std::vector<std::unique_ptr<WqsReader>> readers;
    std::atomic<int> fetched = 0;

private:
    const char* const* const m_names;
    std::atomic<int> m_decoded = 0;
    std::atomic<bool> m_isStopped = false;
};

ZelWqsReadResult* ReadAll(const char* const* names, int count, ZelWqsHeader** headers)
{
    auto results = std::make_unique<ZelWqsReadResult[]>(size_t(std::max(count, 0)));
    ZelLoadingThread loading(names, std::max(count, 0));
    const bool isThreaded = count > 1 && !ZelGetEnv("MultiThreadOff") && loading.Run() == 0;
    for (int i = 0; i < count; ++i) {
        if (!isThreaded) loading.Fetch(i);
        for (int fetched = loading.fetched; fetched <= i; fetched = loading.fetched) loading.fetched.wait(fetched);
        const std::unique_ptr<WqsReader> reader = std::move(loading.readers[size_t(i)]);
        results[size_t(i)] =
            reader ? reader->Read(headers ? headers + i : nullptr, false) : ZelWqsReadResult{ZelWqsOutOfMemory};
        loading.SetDecoded(i + 1);
    }
    return results.release();
}
}

ZelWqsReadResult* ZelReadWqsWithStatus(const char* const* names, int count, ZelSettingWqs)
{
    return ReadAll(names, count, nullptr);
}

ZelRep** ZelReadWqs(const char* const* names, int count, ZelSettingWqs, ZelWqsHeader**& headers)
{
    headers = new ZelWqsHeader*[size_t(std::max(count, 0))]();
    const std::unique_ptr<ZelWqsReadResult[]> results(ReadAll(names, count, headers));
    auto** reps = new ZelRep*[size_t(std::max(count, 0))];
    for (int i = 0; i < count; ++i) reps[i] = OnlyWhole(results[size_t(i)]);
    return reps;
}

ZelRep** ZelReadWqs(const char* const* names, int count, ZelSettingWqs setting)
{
    ZelWqsHeader** headers = nullptr;
    ZelRep** reps = ZelReadWqs(names, count, setting, headers);
    for (int i = 0; i < count; ++i)
        if (headers[i]) headers[i]->Release();
    delete[] headers;
    return reps;
}

// --- Old files ---

namespace {
// Old files have no unit of their own: the variable says how large theirs was.
ZelRep* ScaleOldScene(ZelRep* rep)
{
    double scale = 1;
    if (const char* const text = ZelGetEnv("WQSYX_SCALE")) ZelUnicodeString(text).ConvertToNum(&scale);
    if (!rep || !rep->IsA3DRep() || scale == 1 || !(scale > 0) || !std::isfinite(scale)) return rep;
    auto* bag = rep->IsAKindOf(Zel3DBagRep::MetaObject()) ? static_cast<Zel3DBagRep*>(rep) : new Zel3DBagRep;
    if (bag != rep) bag->AddChild(*rep);
    const auto size = float(scale);
    const ZelMathVectorf x(size, 0, 0), y(0, size, 0), z(0, 0, size), origin(0, 0, 0);
    const Zel4x4Matrix scaling(x, y, z, origin);
    bag->SetMatrix(bag->GetMatrix() ? *bag->GetMatrix() * scaling : scaling);
    return bag;
}
}

ZelRep* ReadOldWqs(const char* name, ZelSettingWqs)
{
    using Entry = ZelRep* (*)(const char*);
    if (!name || IsWebAddress(name)) return nullptr;
    const auto entry = reinterpret_cast<Entry>(ZelGetEntryPoint(oldFileLibrary, "ReadOldWqs"));
    return entry ? ScaleOldScene(entry(name)) : nullptr;
}

void ZelForceWqsLibraryLoading(int kind)
{
    if (kind != 0)
        ZelLoadRepStreams();
    else
        ZelGetEntryPoint(oldFileLibrary);
}

// --- Before reading ---

int ZelCheckWqsType(const char* name)
{
    if (!name) return -1;
    if (ZelStorage* storage = OpenSceneStorage(name)) {
        storage->Close();
        return 1;
    }
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(ZelOpenFile(name), std::fclose);
    const int first = file ? std::fgetc(file.get()) : EOF;
    return first == EOF ? -1 : first <= LargestVersionByte;
}

int ZelCheckWqsType(const char* buffer, int size)
{
    if (!buffer || size <= 0) return -1;
    ZelILockBytes* bytes = nullptr;
    ZelStorage* storage = nullptr;
    ZelCreateMemILockBytes(bytes, buffer, uint64_t(size));
    const auto owned = ZelRef<ZelILockBytes>::Take(bytes);
    if (bytes && ZelStorage::OpenRootStg(bytes, 0, storage, 3) >= 0 && storage) {
        storage->Close();
        return 1;
    }
    return IsPlainFile(buffer, size_t(size));
}

int ZelReadWqsInfo(const char* name, ZelDescribeWqs*& description, int& versionByte)
{
    constexpr size_t describedIn = 50;
    ZelFileInfo info;
    if (ZelGetFileInfo(name, &info) != 0 || !info.isRegular || info.size < 2 || info.size > INT_MAX) return -1;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(ZelOpenFile(name), std::fclose);
    if (!file) return -1;
    char start[1 + ZelWqsReservedBytes + describedIn];
    const size_t size = std::fread(start, 1, sizeof start, file.get());
    if (!IsPlainFile(start, size) || !ZelLoadRepStreams()) return -1;

    const ZelDescribeWqs::Scope scope;
    ZelStreamer streamer(start, int(size));
    streamer.SetByteOrder(static_cast<unsigned char>(start[0]));
    streamer.SetPosition(1 + ZelWqsReservedBytes);
    if (streamer.GetPosition() != 1 + ZelWqsReservedBytes) return -1; // it ends before
    void* found = nullptr;
    ZelBaseUnknown::QueryInterface("ZelDescribeWqs", ZelIVmqStream::ClassId(), &found);
    const auto stream = ZelRef<ZelIVmqStream>::Take(static_cast<ZelIVmqStream*>(static_cast<ZelBaseUnknown*>(found)));
    ZelBaseUnknown* object = nullptr;
    if (!stream || stream->UnStream(streamer, object) < 0 || !object) return -1; // also when the description is cut
    description = static_cast<ZelDescribeWqs*>(object);
    versionByte = static_cast<unsigned char>(start[0]);
    return int(info.size - 1);
}
