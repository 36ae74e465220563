/*
 * Opens a scene from a file, a web address, memory or lock bytes and turns it into a rep. Opening
 * only sorts the source into a container, a plain stream or the name of an old file, and leaves
 * any failure in m_status for Read to report. Read then decodes the description, the header and
 * the scene graph in that order, because the version found in the description decides how the
 * other two are read. A result can carry a rep and a status other than ZelWqsRead at the same
 * time.
 */
#include "kernel/streaming/WqsReader.h"

#include "kernel/core/ZelOwned.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/reps/ZelLightSolids.h"
#include "kernel/reps/ZelWQSRep.h"
#include "kernel/settings/ZelVisBaseEnv.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelIVmqStream.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelUVRFiles.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/streaming/ZelWqsHeader.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "platform/commands/ZelApplicationTypes.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelHttpClient.h"
#include "platform/framework/ZelProcess.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/mathematics/ZelMathTolerance.h"
#include "platform/storage/ZelStorage.h"

#include <climits>
#include <cmath>
#include <cstdio>
#include <memory>
#include <string_view>
#include <vector>

using namespace zel;

namespace {
bool ReadStart(const char* name, uint64_t size, std::vector<char>& data)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(ZelOpenFile(name), std::fclose);
    // Sizes are passed on as int later, so anything larger is refused here. After a short read the
    // function returns false, but data has already been resized.
    if (!file || size > INT_MAX) return false;
    data.resize(size_t(size));
    return std::fread(data.data(), 1, data.size(), file.get()) == data.size();
}

void PutInto(ZelOwned<ZelRep> bag, ZelOwned<ZelRep>& rep) // unless the bag doesn't take it
{
    // On refusal the new bag is deleted on return and rep stays as it was.
    if (bag->AddChild(*rep) != S_OK) return;
    // The bag owns the child now. Without this release the assignment below would delete it inside
    // the bag.
    static_cast<void>(rep.release());
    rep = std::move(bag);
}
}

ZelStorage* OpenSceneStorage(const char* name)
{
    ZelStorage* storage = nullptr;
    const HRESULT result = ZelStorage::OpenRootStg(ZelUnicodeString(name).ConvertToUCChar(), 0, storage, 3);
    return result < 0 ? nullptr : storage;
}

bool IsWebAddress(std::string_view name) { return name.starts_with("http://") || name.starts_with("https://"); }

WqsReader::WqsReader() = default;
WqsReader::~WqsReader() = default;

void WqsReader::SetContainer(ZelStorage* storage, unsigned long mode)
{
    // Keeps the storage from leaking if the container can't be created; release() hands it over
    // only when Open is called.
    std::unique_ptr<ZelStorage, StorageCloser> held(storage);
    m_main = std::make_unique<ZelWQSContainer>(ZelWqsMain);
    m_main->Open(held.release(), mode | ZelWQSContainer::Read);
}

template<class Open> void WqsReader::Try(Open open)
{
    // The callback must return a value, so it adds true to an open that returns nothing. Getting
    // false back means memory ran short, and that replaces whatever status the open had set.
    if (!ZelFailWhenMemoryIsShort(false, [&] { return open(), true; })) m_status = ZelWqsOutOfMemory;
}

bool WqsReader::LetGoOfFile()
{
    // The container is detached first and the file compared afterwards, so a change made during
    // the detaching is noticed too. The return value speaks only of such a change; a failed
    // detaching shows in m_status.
    Try([&] {
        if (m_main && m_main->MakeStandalone(1) < 0) m_status = ZelWqsOutOfMemory;
    });
    if (!HasChanged()) return true;
    m_status = ZelWqsUnreadable;
    return false;
}

void WqsReader::OpenFile(const char* name, unsigned long mode)
{
    Try([&] { TakeFile(name, mode); });
}
void WqsReader::OpenMemory(const char* buffer, int size)
{
    Try([&] { TakeMemory(buffer, size); });
}
void WqsReader::OpenBytes(ZelILockBytes2& bytes)
{
    Try([&] { TakeBytes(bytes); });
}

bool WqsReader::HasChanged() const
{
    // Compares with the information taken before the file was opened. A source without a file
    // name, or a file whose information can't be had now, counts as unchanged.
    ZelFileInfo now;
    return m_name && ZelGetFileInfo(m_name, &now) == 0 && now != m_file;
}

// --- Sources ---

void WqsReader::TakeFile(const char* name, unsigned long mode)
{
    if (!name) {
        m_status = ZelWqsNothingToRead;
        return;
    }
    if (IsWebAddress(name)) return Fetch(name);
    if (ZelGetFileInfo(name, &m_file) != 0 || !m_file.isRegular) {
        m_status = ZelWqsUnreadable;
        return;
    }
    m_name = name;
    // Having a source is what later lets ReadScene leave the solids in the file and read proxies.
    if (ZelGetLightSceneGraph()) m_source = std::make_shared<const SourceFile>(name, m_file);
    static const bool readsAtOnce = ZelGetEnv("VELK_WQS_OPTIM") != nullptr; // for slow file servers
    if (readsAtOnce && ReadStart(name, m_file.size, m_data)) {
        TakeMemory(m_data.data(), int(m_data.size()));
        if (!m_status) return;
        // TakeMemory knows only storages and plain files. Its verdict is withdrawn so that the
        // steps below can still try the file, down to the old format.
        m_status = ZelWqsRead;
    }
    if (ZelStorage* storage = OpenSceneStorage(name)) return SetContainer(storage, mode);
    // One byte is enough to recognise a plain file before all of it is loaded. What fails here, an
    // empty file included, is left to ReadOldWqs when the scene is read.
    if (ReadStart(name, 1, m_data) && IsPlainFile(m_data.data(), 1) && ReadStart(name, m_file.size, m_data))
        SetPlain(m_data.data(), m_data.size());
    else
        m_oldName = name;
}

void WqsReader::Fetch(const char* address)
{
    char* data = nullptr;
    int size = 0;
    ZelHttpClient client;
    // Given the start of the answer, this turns down whatever is neither a plain file nor a
    // storage, such as an HTML page.
    client.accepts = [](std::string_view start) {
        return IsPlainFile(start.data(), start.size()) || ZelIsStartOfStorage(start);
    };
    if (client.Get(address, 0, &data, &size) == 0) m_data.assign(data, data + size);
    delete[] data;
    TakeMemory(m_data.data(), int(m_data.size()));
    // After a failed download m_data is empty and TakeMemory reports nothing to read; for an
    // address this and its other failures become ZelWqsUnreadable.
    if (m_status) m_status = ZelWqsUnreadable;
}

void WqsReader::TakeMemory(const char* buffer, int size)
{
    if (!buffer || size <= 1) {
        m_status = ZelWqsNothingToRead;
        return;
    }
    // Set before the content is examined, because ReadUVR takes its bytes from here even when they
    // end up as ZelWqsForeign below.
    m_memoryImage = {buffer, size_t(size)};
    ZelILockBytes* bytes = nullptr;
    ZelStorage* storage = nullptr;
    // The reference moves to m_memory, so the lock bytes outlive this call along with the storage
    // opened on them.
    if (ZelCreateMemILockBytes(bytes, buffer, uint64_t(size)) >= 0) m_memory = ZelRef<ZelILockBytes>::Take(bytes);
    if (bytes && ZelStorage::OpenRootStg(bytes, 0, storage, 3) >= 0 && storage)
        SetContainer(storage, ZelWQSContainer::Memory);
    else if (IsPlainFile(buffer, size_t(size)))
        SetPlain(buffer, size_t(size));
    else
        m_status = ZelWqsForeign;
}

void WqsReader::TakeBytes(ZelILockBytes2& bytes)
{
    ZelStorage* storage = nullptr;
    if (bytes.Open() < 0) {
        m_status = ZelWqsUnreadable;
        return;
    }
    if (ZelStorage::OpenRootStg(&bytes, 0, storage, 3) >= 0 && storage)
        return SetContainer(storage, ZelWQSContainer::Memory);
    tagSTATSTG record;
    uint64_t done = 0;
    // Stat with 1 leaves the name out, so there is nothing to free. The size limit is needed
    // because SetPlain passes the size to the streamer as an int.
    if (bytes.Open() < 0 || bytes.Stat(record, 1) < 0 || record.size > INT_MAX) {
        m_status = ZelWqsForeign;
        return;
    }
    m_data.resize(size_t(record.size));
    if (m_data.empty())
        m_status = ZelWqsNothingToRead;
    else if (bytes.ReadAt(0, m_data.data(), m_data.size(), done) < 0 || !IsPlainFile(m_data.data(), m_data.size()))
        m_status = ZelWqsForeign;
    else
        SetPlain(m_data.data(), m_data.size());
}

void WqsReader::SetPlain(const char* data, size_t size)
{
    if (ZelVisBaseEnv::IsCheckUpWQSContainer()) std::puts("ZELREADWQS on a standard WQS");
    m_plain = std::make_unique<ZelStreamer>(const_cast<char*>(data), int(size));
    unsigned char versionByte = 0;
    m_plain->ReadUChar(versionByte);
    // The first byte also tells the byte order, so it must be set before any larger number is
    // read.
    m_plain->SetByteOrder(versionByte);
    m_plain->SetPosition(1 + ZelWqsReservedBytes);
    // If the data ends before the reserved bytes do, the position can't be reached, and that is
    // how a file too short is detected.
    if (m_plain->GetPosition() != 1 + ZelWqsReservedBytes) m_status = ZelWqsNothingToRead;
}

// --- Parts ---

// In older files a part is a stream of the root, behind a container header of its own.
ZelStreamer* WqsReader::FindPart(const char* name, int withoutData, int& status)
{
    // The one streamer serves all parts, so each must be read to its end, in file order, before
    // the next is asked for.
    if (!m_main) return m_plain.get(); // the parts follow each other
    if (ZelStreamer* streamer = m_main->GetStreamer(name)) {
        unsigned char byteOrder = 0;
        unsigned long word = 0;
        streamer->ReadUChar(byteOrder);
        streamer->SetByteOrder(byteOrder);
        streamer->ReadULong(word);
        // From this version on the header has one more word; it is read only to step over it, so
        // that the streamer stands at the part's data.
        if (word >= ZelWqsContainerVersionRead) streamer->ReadULong(word);
        return streamer;
    }
    ZelWQSContainer* const container = m_main->GetChildContainer(name);
    ZelStreamer* const streamer = container ? container->GetDataStreamer() : nullptr;
    // The status is touched only on failure: a child container without data gives the caller's own
    // code, a missing one gives ZelWqsNoParts.
    if (!streamer) status = container ? withoutData : int(ZelWqsNoParts);
    return streamer;
}

int WqsReader::ReadDescription()
{
    const bool isOld = m_main && m_main->containerVersion == 0;
    int status = ZelWqsRead;
    ZelStreamer* streamer = FindPart(isOld ? ZelWqsOldDescribe : ZelWqsDescribe, ZelWqsNoDescription, status);
    if (!streamer) return status;
    // The old description stream begins with a version byte and reserved bytes like a plain file,
    // and these are skipped from the current position.
    if (isOld) streamer->SetPosition(streamer->GetPosition() + 1 + ZelWqsReservedBytes);

    void* found = nullptr;
    ZelBaseUnknown::QueryInterface("ZelDescribeWqs", ZelIVmqStream::ClassId(), &found);
    // The void pointer is first turned back into the base class and only then into the interface,
    // so that the compiler can adjust the address between the two.
    const auto stream = ZelRef<ZelIVmqStream>::Take(static_cast<ZelIVmqStream*>(static_cast<ZelBaseUnknown*>(found)));
    if (!stream) return ZelWqsNoLibrary;
    ZelBaseUnknown* object = nullptr;
    stream->UnStream(*streamer, object);
    const auto description = ZelRef<ZelDescribeWqs>::Take(static_cast<ZelDescribeWqs*>(object));
    if (!description || streamer->IsCorrupted()) return ZelWqsBadDescription;
    m_version = description->GetReadVersionNumber();
    // Only a newer version is refused; an equal or older one is read, with m_version guiding the
    // parts that follow.
    return m_version > ZelDescribeWqs::GetCurrentVersion() ? ZelWqsTooNew : ZelWqsRead;
}

int WqsReader::ReadHeader(ZelRef<ZelWqsHeader>& header)
{
    // Such files have no header part. That counts as success with a null header, and ReadParts
    // then leaves out the scale check.
    if (m_version < ZelWqsHeaderPart) return ZelWqsRead;
    int status = ZelWqsRead;
    ZelStreamer* streamer = FindPart(ZelWqsHeaderName, ZelWqsNoHeaderData, status);
    if (!streamer) return status;
    streamer->SetVersion(m_version);
    const auto extension = ZelRef<ZelProtocolVmqStream>::Take(static_cast<ZelProtocolVmqStream*>(
        ZelVizBaseCodeExtension::GetExt(&ZelProtocolVmqStream::_ZelProtocolVmqStreamID, "ZelWqsHeader")));
    if (!extension) return ZelWqsNoLibrary;
    void* object = nullptr;
    extension->UnStream(*streamer, object);
    header = ZelRef<ZelWqsHeader>::Take(static_cast<ZelWqsHeader*>(object));
    if (!header) return ZelWqsBadHeader;
    header->SetSetting(ZelDescribeWqs::GetSetting());
    header->SetVersionNumber(m_version);
    return ZelWqsRead;
}

int WqsReader::CheckScale(const ZelWqsHeader& header) const
{
    constexpr int scaledSince = 1101800, scaledBefore = 2100000;
    // The lower bound is included and the upper one isn't: version 2099999 is still checked,
    // 2100000 no longer.
    if (m_version < scaledSince || m_version >= scaledBefore) return ZelWqsRead;
    const double scale = header.GetScaleFactor(), session = ZelGqmSessionScale::GetSessionScale(),
                 tolerance = ZelGetDefaultTolerance().small;
    // The special values -1 and 0 must be handled before the comparisons, where both would
    // otherwise pass for ordinary small scales. In a session of scale 1, a file of 100 gives
    // ZelWqsScaleLarger and one of 0.01 ZelWqsScaleSmaller; a file of 1 in a session of 100 gives
    // ZelWqsScaleUnknown.
    if (scale == -1) return ZelWqsScalesDiffer;
    if (scale == 0) return ZelGqmSessionScale::IsStandardScaleSession() ? ZelWqsRead : ZelWqsScaleUnknown;
    if (std::abs(scale - session) <= tolerance) return ZelWqsRead;
    if (std::abs(scale - 1) < tolerance) return ZelWqsScaleUnknown;
    return scale > 1 ? ZelWqsScaleLarger : ZelWqsScaleSmaller;
}

ZelWqsReadResult WqsReader::ReadScene()
{
    int status = ZelWqsRead;
    ZelStreamer* streamer = FindPart(ZelWqsSceneGraph, ZelWqsNoSceneData, status);
    if (!streamer) return {status};
    streamer->SetVersion(m_version);
    // Proxies need a file to fetch their solids from later, so memory, web and plain sources are
    // read in full.
    const bool isLight = m_source && m_main && m_version >= ZelWqsLowestTarget;
    if (isLight) streamer->SetNarrowIndices(true); // solids come as proxies
    const char* className = nullptr;
    // Has to exist before the scene is read, since it reports shortages that occur from here on.
    const ShortMemoryWatch watch;
    ZelOwned<ZelRep> rep(ZelUnStreamRep(*streamer, &className));
    if (watch.HasSeenAny()) return {ZelWqsOutOfMemory}; // parts of it may be missing
    if (!className) return {ZelWqsUnknownClass};
    if (!rep) return {streamer->IsCorrupted() ? ZelWqsDamaged : ZelWqsNoScene};

    const std::string_view rootClass = className;
    if (rootClass == "Zel2DBagRep" || rootClass == "Zel2DScissorBagRep") // viewpoints show 3D reps
        PutInto(ZelOwned<ZelRep>(new Zel2DTo3DRep), rep);
    if (isLight) {
        ZelSetSolidsFile(*rep, m_source);
        // A root that is already a ZelWQSRep only gets the present file name; wrapping it again
        // would add one more level with every save and load.
        if (rep->IsAKindOf(ZelWQSRep::MetaObject())) // it was a light scene when it was saved
            static_cast<ZelWQSRep&>(*rep).SetName(m_name);
        else
            PutInto(ZelOwned<ZelRep>(new ZelWQSRep(m_name)), rep);
    }
    // A damaged stream still yields the rep read so far, so the caller has to take it over
    // whatever the status is.
    return {streamer->IsCorrupted() ? ZelWqsDamaged : ZelWqsRead, rep.release()};
}

// What isn't a UVR file gives no rep.
ZelWqsReadResult WqsReader::ReadUVR() const
{
    ZelVizUVRStreamOptions options;
    options.SetUnStreamMode(1);
    ZelWqsReadResult read;
    HRESULT result = S_OK;
    // The bytes in memory come first; a file that was read at once has both these and a name.
    if (!m_memoryImage.empty())
        result = ZelReadUVR(m_memoryImage.data(), unsigned(m_memoryImage.size()), options, read.rep);
    else if (m_name)
        result = ZelReadUVR(ZelUnicodeString(m_name), options, read.rep);
    if (result < 0) read.status = ZelWqsDamaged;
    return read;
}

ZelWqsReadResult WqsReader::ReadParts(ZelRef<ZelWqsHeader>& header, bool headerOnly)
{
    static const bool readsUVR = ZelGetEnv("ReadUVRMode") != nullptr;
    // Comes before the test of m_status, because a UVR file may have been judged foreign when it
    // was opened. Without a rep the result is dropped, its status too, and the normal way goes on.
    if (readsUVR && !headerOnly)
        if (const ZelWqsReadResult read = ReadUVR(); read.rep) return read;
    if (m_status) return {m_status};
    if (m_oldName) {
        ZelRep* const rep = headerOnly ? nullptr : ReadOldWqs(m_oldName, ZelSettingWqs());
        return {rep ? ZelWqsRead : ZelWqsUnreadable, rep};
    }
    const ZelDescribeWqs::Scope scope;
    ZelLoadRepStreams();
    int status = ReadDescription();
    if (!status) status = ReadHeader(header);
    if (status || headerOnly) return {status};
    const int scale = header ? CheckScale(*header) : ZelWqsRead;
    ZelWqsReadResult result = ReadScene();
    // A differing scale is reported only if the scene itself had no error, and the rep is returned
    // with it.
    if (!result.status) result.status = scale;
    return result;
}

ZelWqsReadResult WqsReader::Read(ZelWqsHeader** header, bool headerOnly)
{
    const int timer = ZelResetTimes(0);
    // Lives outside the callback, so a header that was read before memory ran short still reaches
    // the caller.
    ZelRef<ZelWqsHeader> ownHeader;
    const ZelWqsReadResult result =
        ZelFailWhenMemoryIsShort(ZelWqsReadResult{ZelWqsOutOfMemory}, [&] { return ReadParts(ownHeader, headerOnly); });
    // The caller becomes the owner, and gets null if no header was read. Without a place to put
    // it, the header is released on return.
    if (header) *header = ownHeader.Detach();
    if (ZelVisBaseEnv::IsCheckUpWQSContainer()) {
        if (m_main) {
            std::puts("ZELREADWQS on a container WQS : ");
            m_main->Dump();
        }
        unsigned long cpu = 0, elapsed = 0;
        ZelGetTimes(timer, cpu, elapsed);
        std::printf("Read Time : CPU = %lu ELAPSED = %lu\n", cpu, elapsed);
    }
    return result;
}
