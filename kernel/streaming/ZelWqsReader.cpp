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
#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/ZelStorage.h"
#include "platform/threads/ZelThreads.h"

#include <algorithm>
#include <atomic>
#include <climits>
#include <cmath>
#include <cstdio>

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

ZelWqsReadResult ZelReadWqsWithStatus(const char* name, ZelSettingWqs, ZelVizWQSAccessMode mode)
{
    if (!name) return {ZelWqsNothingToRead};
    WqsReader reader;
    reader.OpenFile(name, mode);
    return reader.Read(nullptr, false);
}

ZelRep* ZelReadWqs(const char* name, ZelSettingWqs setting, ZelVizWQSAccessMode mode)
{
    return OnlyWhole(ZelReadWqsWithStatus(name, setting, mode));
}

ZelRep* ZelReadWqs(const char* name, ZelSettingWqs, ZelWqsHeader*& header, ZelVizWQSAccessMode mode)
{
    header = nullptr;
    if (!name) return nullptr;
    WqsReader reader;
    reader.OpenFile(name, mode);
    return OnlyWhole(reader.Read(&header, false));
}

ZelWqsHeader* ZelReadWqsHeader(const char* name, ZelSettingWqs, ZelVizWQSAccessMode mode)
{
    if (!name) return nullptr;
    WqsReader reader;
    ZelWqsHeader* header = nullptr;
    reader.OpenFile(name, mode);
    reader.Read(&header, true);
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
class ZelLoadingThread : public ZelThreads {
public:
    ZelLoadingThread(const char* const* names, int count)
        : ZelThreads("ZelReadWqs"), readers(size_t(count)), m_names(names)
    {
    }
    int Begin(void*) override
    {
        constexpr int mostAhead = 4;
        for (int i = 0; i < int(readers.size()); ++i) {
            for (int done = decoded; i - done >= mostAhead; done = decoded) decoded.wait(done);
            Fetch(i);
        }
        return 0;
    }
    void Fetch(int i)
    {
        auto reader = std::make_unique<WqsReader>();
        reader->OpenFile(m_names[i], ZelWqsMemory);
        reader->LetGoOfFile();
        readers[size_t(i)] = std::move(reader);
        ++fetched;
        fetched.notify_all();
    }

    std::vector<std::unique_ptr<WqsReader>> readers;
    std::atomic<int> fetched = 0, decoded = 0;

private:
    const char* const* const m_names;
};

ZelWqsReadResult* ReadAll(const char* const* names, int count, ZelWqsHeader** headers)
{
    auto* results = new ZelWqsReadResult[size_t(std::max(count, 0))];
    ZelLoadingThread loading(names, std::max(count, 0));
    const bool isThreaded = count > 1 && !ZelGetEnv("MultiThreadOff") && loading.Run() == 0;
    for (int i = 0; i < count; ++i) {
        if (!isThreaded) loading.Fetch(i);
        for (int fetched = loading.fetched; fetched <= i; fetched = loading.fetched) loading.fetched.wait(fetched);
        results[i] = loading.readers[size_t(i)]->Read(headers ? headers + i : nullptr, false);
        loading.readers[size_t(i)].reset();
        ++loading.decoded;
        loading.decoded.notify_all();
    }
    if (isThreaded) loading.Join();
    return results;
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
    if (ZelStorage* storage = OpenSceneStorage(name)) {
        storage->Close();
        return 1;
    }
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(name, "rb"), std::fclose);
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
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(name, "rb"), std::fclose);
    if (!file || ZelGetFileInfo(name, &info) != 0 || info.size < 2 || info.size > INT_MAX) return -1;
    char start[1 + ZelWqsReservedBytes + describedIn];
    const size_t size = std::fread(start, 1, sizeof start, file.get());
    if (!IsPlainFile(start, size) || !ZelLoadRepStreams()) return -1;

    const ZelDescribeWqs::Scope scope;
    ZelStreamer streamer(start, int(size));
    streamer.SetByteOrder(static_cast<unsigned char>(start[0]));
    streamer.SetPosition(1 + ZelWqsReservedBytes);
    void* found = nullptr;
    ZelBaseUnknown::QueryInterface("ZelDescribeWqs", ZelIVmqStream::ClassId(), &found);
    const auto stream = ZelRef<ZelIVmqStream>::Take(static_cast<ZelIVmqStream*>(static_cast<ZelBaseUnknown*>(found)));
    ZelBaseUnknown* object = nullptr;
    if (!stream || stream->UnStream(streamer, object) < 0 || !object) return -1; // also when the description is cut
    description = static_cast<ZelDescribeWqs*>(object);
    versionByte = static_cast<unsigned char>(start[0]);
    return int(info.size - 1);
}
