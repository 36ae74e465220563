#include "kernel/streaming/ZelUVRFiles.h"

#include "kernel/reps/ZelRep.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/WholeScene.h"
#include "kernel/streaming/ZelApplicativeContainers.h"
#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelProtocolUVRStream.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "platform/framework/ZelError.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/storage/ZelStorage.h"

#include <climits>
#include <cstdlib>
#include <new>
#include <optional>
#include <utility>

using namespace zel;

namespace {
constexpr const char *optionsName = "Options", *skeletonName = "Skeleton";
constexpr unsigned int skeletonModes =
    ZelStreamer::PackedBits | ZelStreamer::BitModeIndices | ZelStreamer::AttributeTable;

template<class Name> ZelRef<ZelProtocolUVRStream> FindExtension(Name classOrRep)
{
    return ZelRef<ZelProtocolUVRStream>::Take(static_cast<ZelProtocolUVRStream*>(
        ZelVizBaseCodeExtension::GetExt(&ZelProtocolUVRStream::_ZelProtocolUVRStreamID, classOrRep)));
}

// --- Writing ---

HRESULT WriteRep(ZelRep& rep, ZelStreamer& streamer, ZelVizUVRStreamOptions& options)
{
    ZelLoadRepStreams();
    streamer.SetUVROptions(&options);
    streamer.SetOptions(skeletonModes);
    if (!options.GetWQSSettings()->GetLineicFlag()) streamer.PreProcessWQS(&rep);
    if (const auto extension = FindExtension(static_cast<ZelBaseUnknown*>(&rep)))
        return extension->Stream(streamer, options, 1);
    return ZelStreamRep(rep, streamer, ZelWQSSetting(options.GetWQSSettings()));
}

HRESULT WriteParts(ZelRep* rep, ZelWQSContainer& main, ZelVizUVRStreamOptions& options)
{
    const ShortMemoryWatch watch;
    ZelStreamer* const head = main.CreateStreamer(optionsName);
    if (!head) return E_FAIL;
    if (const HRESULT result = options.Stream(*head); result < 0) return result;
    HRESULT written = S_OK;
    if (rep) {
        ZelStreamer* const skeleton = main.CreateStreamer(skeletonName);
        written = skeleton ? WriteRep(*rep, *skeleton, options) : E_FAIL;
        if (written < 0) return written;
    }
    const HRESULT others = ZelFetchApplicativeContainers(rep, &main, options.GetStreamModelForContainers());
    if (others < 0) return others;
    if (watch.HasSeenAny()) return E_OUTOFMEMORY; // parts of it may be missing
    const HRESULT committed = main.Commit();
    return committed < 0 ? committed : written;
}

// Into a storage, which is closed in any case.
HRESULT Write(ZelRep* rep, ZelStorage* storage, ZelVizUVRStreamOptions& options)
try {
    const ZelDescribeWqs::Scope scope;
    ZelDescribeWqs::SetCurrentVersion(int(options.GetWQSTargetVersion()));
    ZelWQSContainer main(ZelWqsMain, storage, ZelWQSContainer::Direct | ZelWQSContainer::Write);
    if (options.GetWQSTargetVersion() < unsigned(ZelWqsLowestTarget)) return E_FAIL; // nobody could read it
    std::optional<WholeScene> scene;
    if (rep) scene.emplace(*rep, ZelGetFileOf(*storage));
    if (scene && scene->WouldLoseSolids()) return STG_E_ACCESSDENIED;

    options.SetSkipUselessBags(ZelGetWQSAdhesionCurrentlyRequested() == 0);
    ZelWQSSetting usual = ZelMakeWqsSetting(nullptr, nullptr);
    const struct Settings { // as they were, also when something is thrown
        ~Settings() { options.SetWQSSettings(given); }
        ZelVizUVRStreamOptions& options;
        ZelWQSSetting* const given = options.GetWQSSettings();
    } settings{options};
    if (!settings.given) options.SetWQSSettings(&usual);
    const HRESULT result = WriteParts(scene ? &scene->GetRep() : nullptr, main, options);
    return result == S_OK && scene && !scene->IsWhole() ? S_FALSE : result;
} catch (const ZelResourceError&) {
    return E_OUTOFMEMORY;
} catch (const std::bad_alloc&) {
    return E_OUTOFMEMORY;
}

template<class Target> HRESULT WriteTo(ZelRep* rep, Target target, ZelVizUVRStreamOptions& options)
{
    ZelStorage* storage = nullptr;
    const HRESULT result = ZelStorage::OpenRootStg(target, 1, storage, 3);
    if (result < 0) return result;
    return storage ? Write(rep, storage, options) : E_FAIL;
}

HRESULT WriteBlock(ZelRep* rep, char*& block, unsigned int& size, ZelVizUVRStreamOptions& options)
{
    ZelILockBytes* made = nullptr;
    HRESULT result = ZelCreateMemILockBytes(made, nullptr, 0);
    if (result < 0) return result;
    const auto bytes = ZelRef<ZelILockBytes>::Take(made);
    const HRESULT written = WriteTo(rep, bytes.Get(), options);
    if (written < 0) return written;
    char* memory = nullptr;
    uint64_t length = 0;
    result = ZelGetMemFromILockBytes(bytes.Get(), memory, length);
    if (result >= 0 && length > UINT_MAX) result = E_FAIL;
    if (result < 0) {
        std::free(memory);
        return result;
    }
    block = memory;
    size = static_cast<unsigned int>(length);
    return written;
}
}

HRESULT ZelWriteUVR(ZelRep& rep, const ZelUnicodeString& fileName, ZelVizUVRStreamOptions& options)
{
    return WriteTo(&rep, fileName.ConvertToUCChar(), options);
}
HRESULT ZelWriteUVR(ZelRep& rep, char*& block, unsigned int& size, ZelVizUVRStreamOptions& options)
{
    return WriteBlock(&rep, block, size, options);
}
HRESULT ZelWriteUVR(ZelRep& rep, ZelILockBytes2* bytes, ZelVizUVRStreamOptions& options)
{
    return bytes ? WriteTo(&rep, static_cast<ZelILockBytes*>(bytes), options) : E_INVALIDARG;
}

HRESULT ZelWriteUVRNoGeometry(ZelBaseUnknown* model, const ZelUnicodeString& fileName, ZelVizUVRStreamOptions& options)
{
    options.SetStreamModelForContainers(model);
    return WriteTo(nullptr, fileName.ConvertToUCChar(), options);
}
HRESULT ZelWriteUVRNoGeometry(ZelBaseUnknown* model, char*& block, unsigned int& size, ZelVizUVRStreamOptions& options)
{
    options.SetStreamModelForContainers(model);
    return WriteBlock(nullptr, block, size, options);
}
HRESULT ZelWriteUVRNoGeometry(ZelBaseUnknown* model, ZelILockBytes2* bytes, ZelVizUVRStreamOptions& options)
{
    options.SetStreamModelForContainers(model);
    return bytes ? WriteTo(nullptr, static_cast<ZelILockBytes*>(bytes), options) : E_INVALIDARG;
}

// --- Reading ---

namespace {
HRESULT ReadRep(ZelStreamer& streamer, ZelVizUVRStreamOptions& options, const ShortMemoryWatch& watch, ZelRep*& rep)
{
    ZelLoadRepStreams();
    streamer.SetUVROptions(&options);
    streamer.SetOptions(skeletonModes);
    const int classIndex = streamer.ReadClassIndex();
    if (classIndex < 0) return E_FAIL;
    const char* const name = ZelStreamer::_classNames[classIndex]; // nothing but these is ever asked for
    void* read = nullptr;
    HRESULT result = E_FAIL;
    if (const auto extension = FindExtension(name)) {
        result = extension->UnStream(streamer, options, read);
    } else {
        const auto plain = ZelRef<ZelProtocolVmqStream>::Take(static_cast<ZelProtocolVmqStream*>(
            ZelVizBaseCodeExtension::GetExt(&ZelProtocolVmqStream::_ZelProtocolVmqStreamID, name)));
        if (plain) result = plain->UnStream(streamer, read);
    }
    auto* const made = static_cast<ZelRep*>(read);
    if (result >= 0 && (!made || streamer.IsCorrupted())) result = E_FAIL;
    if (watch.HasSeenAny()) result = E_OUTOFMEMORY; // parts of it may be missing
    if (result >= 0)
        rep = made;
    else if (made)
        made->Destroy();
    return result;
}

template<class Source> HRESULT ReadFrom(Source source, ZelVizUVRStreamOptions& options, ZelRep*& rep)
try {
    const ShortMemoryWatch watch;
    ZelStorage* storage = nullptr;
    HRESULT result = ZelStorage::OpenRootStg(source, 0, storage, 3);
    if (result < 0) return result;
    if (!storage) return E_FAIL;
    ZelWQSContainer main(ZelWqsMain, storage, ZelWQSContainer::Read);
    ZelStreamer* const head = main.GetStreamer(optionsName);
    result = head ? options.UnStream(*head) : E_FAIL;
    if (result < 0) return result;
    if (ZelStreamer* skeleton = main.GetStreamer(skeletonName)) {
        result = ReadRep(*skeleton, options, watch, rep);
        if (result < 0) return result;
    }
    ZelListValZelUnicodeString names;
    options.GetAutoLoadContainerList(names);
    return ZelLoadApplicativeContainers(rep, options.GetUnstreamModelForContainers(), &main,
                                        names.Size() ? &names : nullptr);
} catch (const ZelResourceError&) {
    return E_OUTOFMEMORY;
} catch (const std::bad_alloc&) {
    return E_OUTOFMEMORY;
}
}

HRESULT ZelReadUVR(const ZelUnicodeString& fileName, ZelVizUVRStreamOptions& options, ZelRep*& rep)
{
    return ReadFrom(fileName.ConvertToUCChar(), options, rep);
}
HRESULT ZelReadUVR(const char* block, unsigned int size, ZelVizUVRStreamOptions& options, ZelRep*& rep)
{
    if (!block || size == 0) return E_INVALIDARG;
    ZelILockBytes* bytes = nullptr;
    const HRESULT result = ZelCreateMemILockBytes(bytes, block, size);
    return result < 0 ? result : ReadFrom(ZelRef<ZelILockBytes>::Take(bytes).Get(), options, rep);
}
HRESULT ZelReadUVR(ZelILockBytes2* bytes, ZelVizUVRStreamOptions& options, ZelRep*& rep)
{
    return bytes ? ReadFrom(static_cast<ZelILockBytes*>(bytes), options, rep) : E_INVALIDARG;
}
HRESULT ZelReadUVR(const ZelUnicodeString& fileName, ZelRep*& rep)
{
    ZelVizUVRStreamOptions options;
    return ZelReadUVR(fileName, options, rep);
}
HRESULT ZelReadUVR(const char* block, unsigned int size, ZelRep*& rep)
{
    ZelVizUVRStreamOptions options;
    return ZelReadUVR(block, size, options, rep);
}
HRESULT ZelReadUVR(ZelILockBytes2* bytes, ZelRep*& rep)
{
    ZelVizUVRStreamOptions options;
    return ZelReadUVR(bytes, options, rep);
}
