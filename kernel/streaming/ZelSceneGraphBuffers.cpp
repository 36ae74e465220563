#include "kernel/streaming/ZelSceneGraphBuffers.h"

#include "kernel/reps/ZelRep.h"
#include "kernel/streaming/WholeScene.h"
#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelError.h"
#include "platform/framework/ZelShortMemory.h"

#include <cstdlib>
#include <cstring>
#include <new>

using namespace zel;

namespace {
constexpr char Magic[] = "KqSceneGraph";
constexpr int MagicSize = sizeof Magic - 1;

ZelWQSSetting MakeSetting(ZelSettingWqs word)
{
    ZelWQSSetting setting(3);
    setting.SetNo3DCustomRepFlag(!word.Has(ZelSettingWqs::Keep3DCustomRep));
    setting.SetAxisFlag(1); // no bit of the word stands for axes
    if (word.Has(ZelSettingWqs::ShowAndNoShow)) setting.SetShowAndNoShowFlag(1);
    if (word.Has(ZelSettingWqs::Lineic)) {
        setting.SetLineicFlag(1);
        setting.SetNo3DCustomRepFlag(0);
    }
    return setting;
}
}

HRESULT ZelWriteTargetReleaseSceneGraph(ZelRep* rep, char*& buffer, int& size, ZelSettingWqs word,
                                        ZelVizTargetWQS target)
try {
    if (!rep || target < unsigned(ZelWqsCompactIntegers) || target > unsigned(ZelWqsCurrentVersion)) return E_FAIL;
    const ZelDescribeWqs::Scope scope;
    ZelDescribeWqs::SetCurrentVersion(int(target));
    ZelStreamer streamer;
    streamer.WriteChar(Magic, MagicSize);
    streamer.WriteUChar(ZelStreamer::NativeByteOrder);
    streamer.WriteInt(int(target), 0);
    const WholeScene scene(*rep, {});
    const ShortMemoryWatch watch;
    if (!word.Has(ZelSettingWqs::Lineic)) streamer.PreProcessWQS(&scene.GetRep());
    if (ZelStreamRep(scene.GetRep(), streamer, MakeSetting(word)) < 0) return E_FAIL;
    if (watch.HasSeenAny()) return E_OUTOFMEMORY;
    const int written = streamer.GetSize();
    std::free(buffer);
    buffer = streamer.DetachBuffer();
    size = written;
    return S_OK;
} catch (const ZelResourceError&) {
    return E_OUTOFMEMORY;
} catch (const std::bad_alloc&) {
    return E_OUTOFMEMORY;
}

HRESULT ZelWriteSceneGraph(ZelRep* rep, char*& buffer, int& size, ZelSettingWqs word)
{
    return ZelWriteTargetReleaseSceneGraph(rep, buffer, size, word,
                                           ZelVizTargetWQS(ZelDescribeWqs::GetCurrentVersion()));
}

ZelRep* ZelReadSceneGraph(const char* buffer, int size)
try {
    if (!buffer || size <= MagicSize || std::memcmp(buffer, Magic, MagicSize) != 0) return nullptr;
    ZelStreamer streamer(const_cast<char*>(buffer), size);
    unsigned char byteOrder = 0;
    int version = 0;
    streamer.SetPosition(MagicSize);
    streamer.ReadUChar(byteOrder);
    streamer.SetByteOrder(byteOrder);
    streamer.ReadInt(version);
    if (version > ZelDescribeWqs::GetCurrentVersion()) return nullptr;
    streamer.SetVersion(version);
    const ShortMemoryWatch watch;
    ZelRep* rep = ZelUnStreamRep(streamer);
    if (!rep || (!streamer.IsCorrupted() && !watch.HasSeenAny())) return rep;
    rep->Destroy();
    return nullptr;
} catch (const ZelResourceError&) {
    return nullptr;
} catch (const std::bad_alloc&) {
    return nullptr;
}
