#include "kernel/streaming/ZelWqsWriter.h"

#include "kernel/reps/ZelRep.h"
#include "kernel/settings/ZelVisBaseEnv.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/WholeScene.h"
#include "kernel/streaming/ZelApplicativeContainers.h"
#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelIVmqStream.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelSceneGraphWQSContainer.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelUVRFiles.h"
#include "kernel/streaming/ZelWqsHeader.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelError.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/ZelStorage.h"

#include <climits>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <new>

using namespace zel;

ZelWQSSetting ZelMakeWqsSetting(const ZelWQSSetting* given, const ZelSettingWqs* word)
{
    constexpr int edgesAndTextures = 3;
    ZelWQSSetting setting = given ? ZelWQSSetting(given) : ZelWQSSetting(edgesAndTextures);
    bool isLineic = ZelGetLineicWqsMode() == 1;
    if (word) {
        setting.SetAxisFlag(1); // no bit of the word stands for axes
        if (word->Has(ZelSettingWqs::Keep3DCustomRep)) setting.SetNo3DCustomRepFlag(0);
        if (word->Has(ZelSettingWqs::ShowAndNoShow)) setting.SetShowAndNoShowFlag(1);
        if (word->Has(ZelSettingWqs::ShowFreeMode)) setting.SetShowFreeModeFlag(1);
        isLineic |= word->Has(ZelSettingWqs::Lineic);
    }
    if (isLineic) {
        setting.SetLineicFlag(1);
        setting.SetNo3DCustomRepFlag(0);
        setting.SetAxisFlag(1);
    }
    return setting;
}

namespace {
using Storage = std::unique_ptr<ZelStorage, StorageCloser>;

// --- What is refused ---

int CheckSession(ZelVizTargetWQS target)
{
    constexpr float leastAccuracy = 0.01f;
    static const bool checksAccuracy = ZelGetEnv("ZEL_ALLOWED_ACCURACY_MICRON_ONLYFOR_RNQ_WVD") != nullptr;
    static const bool checksStep = ZelGetEnv("ZEL_ALLOWED_TESS_STEP_ONLYFOR_RNQ_WVD") != nullptr;
    if (checksAccuracy && (ZelGet3DFixedAccuracy() < leastAccuracy || ZelGet3DCurveAccuracy() < leastAccuracy)) {
        std::puts("Accuracy 3D  < 0.01f. WQS SAVING NOT ALLOWED");
        return ZelWqsAccuracyRefused;
    }
    if (checksStep) {
        std::puts("Step forced to finite value WQS SAVING NOT ALLOWED");
        return ZelWqsAccuracyRefused;
    }
    const bool isKnown = target >= unsigned(ZelWqsLowestTarget) && target <= unsigned(ZelWqsCurrentVersion);
    return isKnown ? ZelWqsWritten : ZelWqsTooOld;
}

// --- Sessions that save UVR files ---

int WriteUVR(ZelRep& rep, const char* fileName, char** buffer, int* size, ZelWQSSetting setting)
{
    static const bool isTessellated = ZelGetEnv("WriteUVRWQMode") != nullptr;
    ZelVizUVRStreamOptions options(isTessellated && !buffer ? ZelUVRTessellated : ZelUVRExact);
    options.SetWQSSettings(&setting);
    options.SetUVOptions(0);
    if (!buffer) return ZelWriteUVR(rep, ZelUnicodeString(fileName), options) < 0 ? ZelWqsNoRep : ZelWqsWritten;
    char* block = nullptr;
    unsigned int length = 0;
    if (ZelWriteUVR(rep, block, length, options) < 0 || length > INT_MAX) {
        std::free(block);
        return ZelWqsNoRep;
    }
    *buffer = block;
    *size = int(length);
    return ZelWqsWritten;
}

// --- The parts of a file ---

class WqsWriter {
public:
    WqsWriter(ZelRep& rep, ZelStorage* storage, unsigned long mode, const ZelWQSSetting& setting)
        : m_rep(rep), m_main(ZelWqsMain, storage, mode | ZelWQSContainer::Write), m_setting(setting)
    {
        m_main.containerVersion = 1;
    }
    int Write(const ZelSettingWqs& word, ZelWqsHeader& header);

private:
    int WriteDescription(const ZelSettingWqs& word);
    int WriteHeader(ZelWqsHeader& header);
    int WriteScene();

    ZelRep& m_rep;
    ZelWQSContainer m_main;
    const ZelWQSSetting m_setting;
};

int WqsWriter::Write(const ZelSettingWqs& word, ZelWqsHeader& header)
{
    const ShortMemoryWatch watch;
    int code = WriteDescription(word);
    if (!code) code = WriteHeader(header);
    if (!code) code = WriteScene();
    if (code) return code;
    if (ZelFetchApplicativeContainers(&m_rep, &m_main, nullptr) < 0) return ZelWqsNotCommitted;
    if (ZelVisBaseEnv::IsCheckUpWQSContainer()) {
        std::puts("ZELWRITEWQS as a container WQS");
        m_main.Dump();
        std::puts("");
    }
    if (watch.HasSeenAny()) return ZelWqsNoMemory; // parts of it may be missing
    return m_main.Commit() < 0 ? ZelWqsNotCommitted : ZelWqsWritten;
}

int WqsWriter::WriteDescription(const ZelSettingWqs& word)
{
    ZelWQSContainer* container = m_main.CreateChildContainer(ZelWqsDescribe);
    if (!container) return ZelWqsNoDescribeContainer;
    ZelStreamer* streamer = container->GetDataStreamer();
    if (!streamer) return ZelWqsNoDescribeStream;
    const auto description = ZelRef<ZelDescribeWqs>::Take(new ZelDescribeWqs(word));
    const ZelRef<ZelIVmqStream> stream = ZelQuery<ZelIVmqStream>(description.Get());
    return stream && stream->Stream(*streamer, &m_setting) >= 0 ? ZelWqsWritten : ZelWqsNoDescribeForm;
}

int WqsWriter::WriteHeader(ZelWqsHeader& header)
{
    header.SetRep(&m_rep);
    header.SetAccuracy(WqsAccuracy::OfSession());
    ZelWQSContainer* container = m_main.CreateChildContainer(ZelWqsHeaderName);
    if (!container) return ZelWqsNoHeaderContainer;
    ZelStreamer* streamer = container->GetDataStreamer();
    if (!streamer) return ZelWqsNoHeaderStream;
    const auto extension =
        ZelRef<ZelProtocolVmqStream>::Take(static_cast<ZelProtocolVmqStream*>(ZelVizBaseCodeExtension::GetExt(
            &ZelProtocolVmqStream::_ZelProtocolVmqStreamID, static_cast<ZelVizBaseIUnknown*>(&header))));
    return extension && extension->Stream(*streamer, &m_setting) >= 0 ? ZelWqsWritten : ZelWqsNoHeaderForm;
}

int WqsWriter::WriteScene()
{
    auto owned = std::make_unique<ZelSceneGraphWQSContainer>(ZelWqsSceneGraph);
    if (m_main.RegisterChildContainer(owned.get()) < 0) return ZelWqsNoSceneContainer;
    ZelWQSContainer* const container = owned.release();
    ZelListValZelUnicodeString filters;
    filters.Append("RW&K");
    if (!ZelGetWQSAdhesionActivated()) filters.Append("2DLayout");
    container->SetApplicativeFilters(filters);
    ZelStreamer* streamer = container->GetDataStreamer();
    if (!streamer) return ZelWqsNoSceneStream;
    if (!m_setting.GetLineicFlag()) streamer->PreProcessWQS(&m_rep);
    return ZelStreamRep(m_rep, *streamer, m_setting) < 0 ? ZelWqsNoRepForm : ZelWqsWritten;
}

enum class Form { OfSession, Wqs }; // sessions may save UVR files

int Write(Form form, ZelRep* rep, ZelVizWQSAccessMode mode, ZelVizTargetWQS target, ZelStorage* storage,
          const char* fileName, char** buffer, int* size, const ZelWQSSetting* setting,
          const ZelSettingWqs* settingWord, ZelColorMap* colors, ZelWqsHeader* header)
try {
    Storage root(storage);
    static const bool writesUVR = ZelGetEnv("WriteUVRMode") != nullptr;
    const bool toMemory = buffer && size;
    if (toMemory && !root && !fileName) *buffer = nullptr, *size = 0; // after a failure, too
    if (writesUVR && form == Form::OfSession && rep && !root && (toMemory || fileName))
        return WriteUVR(*rep, fileName, toMemory ? buffer : nullptr, size, ZelMakeWqsSetting(setting, settingWord));
    if (const int refusal = CheckSession(target)) return refusal;
    if (!rep) return ZelWqsNoRep;
    if (ZelGetWysiwygMode()) {
        std::puts("WYSIWYG MODE ON. WQS SAVING NOT ALLOWED");
        return ZelWqsWysiwyg;
    }
    const WholeScene scene(*rep, root ? ZelGetFileOf(*root) : fileName ? fileName : "");
    if (scene.WouldLoseSolids()) return ZelWqsOwnSource;

    ZelRef<ZelILockBytes> memory;
    ZelStorage* opened = nullptr;
    if (!root && fileName) {
        if (ZelStorage::OpenRootStg(ZelUnicodeString(fileName).ConvertToUCChar(), 1, opened, 0) < 0)
            return ZelWqsNoFile;
    } else if (!root && buffer && size) {
        ZelILockBytes* bytes = nullptr;
        if (ZelCreateMemILockBytes(bytes, nullptr, 0) < 0 || !bytes) return ZelWqsNoMemoryBytes;
        memory = ZelRef<ZelILockBytes>::Take(bytes);
        if (ZelStorage::OpenRootStg(bytes, 1, opened, 3) < 0) return ZelWqsNoMemoryStorage;
    }
    if (opened) root.reset(opened);
    if (!root) return ZelWqsNoTarget;

    // Whatever is set from here on concerns this thread, and ends with the call.
    const ZelDescribeWqs::Scope scope;
    ZelDescribeWqs::SetCurrentVersion(int(target));
    ZelDescribeWqs::SetColorMap(colors);
    ZelLoadRepStreams();
    ZelWqsHeader own;
    const ZelSettingWqs word = settingWord ? *settingWord : ZelSettingWqs();
    const int code = WqsWriter(scene.GetRep(), root.release(), mode, ZelMakeWqsSetting(setting, settingWord))
                         .Write(word, header ? *header : own);
    if (code || !memory) return code;

    char* block = nullptr;
    uint64_t length = 0;
    if (ZelGetMemFromILockBytes(memory.Get(), block, length) < 0 || length > INT_MAX) {
        std::free(block);
        return ZelWqsNoBlock;
    }
    *buffer = block;
    *size = int(length);
    return ZelWqsWritten;
} catch (const ZelResourceError&) {
    return ZelWqsNoMemory;
} catch (const std::bad_alloc&) {
    return ZelWqsNoMemory;
}
}

int ZelWriteWqs(ZelRep* rep, unsigned char, ZelVizWQSAccessMode mode, ZelVizTargetWQS target, ZelStorage* storage,
                const char* fileName, char** buffer, int* size, const ZelWQSSetting* setting,
                const ZelSettingWqs* settingWord, ZelColorMap* colors, ZelWqsHeader* header)
{
    return Write(Form::OfSession, rep, mode, target, storage, fileName, buffer, size, setting, settingWord, colors,
                 header);
}

// --- The other forms ---

namespace {
ZelVizTargetWQS CurrentVersion() { return ZelVizTargetWQS(ZelDescribeWqs::GetCurrentVersion()); }
}

int ZelWriteWqs(ZelRep* rep, const char* fileName, ZelSettingWqs word, ZelColorMap* colors, ZelVizWQSAccessMode mode)
{
    return ZelWriteWqs(rep, 0, mode, CurrentVersion(), nullptr, fileName, nullptr, nullptr, nullptr, &word, colors,
                       nullptr);
}

int ZelWriteWqs(ZelRep* rep, const char* fileName, ZelSettingWqs word, ZelColorMap* colors, ZelWqsHeader& header,
                ZelVizWQSAccessMode mode)
{
    return ZelWriteWqs(rep, 0, mode, CurrentVersion(), nullptr, fileName, nullptr, nullptr, nullptr, &word, colors,
                       &header);
}

int ZelWriteWqs(ZelRep* rep, char*& buffer, int& size, ZelSettingWqs word, ZelColorMap* colors)
{
    return ZelWriteWqs(rep, 0, ZelWqsMemory, CurrentVersion(), nullptr, nullptr, &buffer, &size, nullptr, &word, colors,
                       nullptr);
}

int ZelWriteWqs(ZelRep* rep, char*& buffer, int& size, ZelSettingWqs word, ZelColorMap* colors, ZelWqsHeader& header)
{
    return ZelWriteWqs(rep, 0, ZelWqsMemory, CurrentVersion(), nullptr, nullptr, &buffer, &size, nullptr, &word, colors,
                       &header);
}

int ZelWriteWqs(ZelRep* rep, ZelStorage* storage, ZelSettingWqs word, ZelColorMap* colors, ZelVizWQSAccessMode mode)
{
    return ZelWriteWqs(rep, 0, mode, CurrentVersion(), storage, nullptr, nullptr, nullptr, nullptr, &word, colors,
                       nullptr);
}

int ZelWriteWqs(ZelRep* rep, const char* fileName, const ZelWQSSetting* setting, ZelColorMap* colors,
                ZelVizWQSAccessMode mode)
{
    return ZelWriteWqs(rep, 0, mode, CurrentVersion(), nullptr, fileName, nullptr, nullptr, setting, nullptr, colors,
                       nullptr);
}

int ZelWriteWqs(ZelRep* rep, const char* fileName, ZelWqsHeader& header, const ZelWQSSetting* setting,
                ZelColorMap* colors, ZelVizWQSAccessMode mode)
{
    return ZelWriteWqs(rep, 0, mode, CurrentVersion(), nullptr, fileName, nullptr, nullptr, setting, nullptr, colors,
                       &header);
}

int ZelWriteTargetReleaseWqs(ZelRep* rep, const char* fileName, ZelSettingWqs word, ZelColorMap* colors,
                             ZelVizTargetWQS target, ZelVizWQSAccessMode mode)
{
    return ZelWriteWqs(rep, 0, mode, target, nullptr, fileName, nullptr, nullptr, nullptr, &word, colors, nullptr);
}

HRESULT ZelWriteTargetWqs(ZelRep* rep, ZelILockBytes2* bytes, ZelSettingWqs word, ZelVizTargetWQS target,
                          ZelVizWQSAccessMode mode)
{
    if (!rep || !bytes) return E_INVALIDARG;
    ZelStorage* storage = nullptr;
    if (const HRESULT result = ZelStorage::OpenRootStg(bytes, 1, storage, 0); result < 0) return result;
    if (!storage) return E_FAIL;
    const int code =
        ZelWriteWqs(rep, 0, mode, target, storage, nullptr, nullptr, nullptr, nullptr, &word, nullptr, nullptr);
    return code ? E_FAIL : S_OK;
}

HRESULT ZelWriteTargetWqs(ZelRep* rep, void*& block, unsigned int& size, ZelSettingWqs word, ZelVizTargetWQS target,
                          ZelVizWQSAccessMode mode)
{
    block = nullptr;
    size = 0;
    if (!rep) return E_INVALIDARG;
    char* written = nullptr;
    int length = 0;
    if (Write(Form::Wqs, rep, mode, target, nullptr, nullptr, &written, &length, nullptr, &word, nullptr, nullptr))
        return E_FAIL;
    block = written;
    size = unsigned(length);
    return S_OK;
}

HRESULT ZelWriteTargetWqs(ZelRep* rep, const char* fileName, ZelSettingWqs word, ZelVizTargetWQS target,
                          ZelVizWQSAccessMode mode)
{
    if (!rep || !fileName) return E_INVALIDARG;
    const int code =
        Write(Form::Wqs, rep, mode, target, nullptr, fileName, nullptr, nullptr, nullptr, &word, nullptr, nullptr);
    return code ? E_FAIL : S_OK;
}
