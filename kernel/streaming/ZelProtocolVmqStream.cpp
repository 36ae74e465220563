#include "kernel/streaming/ZelProtocolVmqStream.h"

#include "kernel/reps/ZelRep.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelLibraries.h"

bool ZelLoadRepStreams() { return ZelGetEntryPoint("libZelVisVmqStream") != nullptr; }

HRESULT ZelStreamRep(ZelRep& rep, ZelStreamer& streamer, const ZelWQSSetting& setting, int tag)
{
    ZelLoadRepStreams();
    const auto extension =
        ZelRef<ZelProtocolVmqStream>::Take(static_cast<ZelProtocolVmqStream*>(ZelVizBaseCodeExtension::GetExt(
            &ZelProtocolVmqStream::_ZelProtocolVmqStreamID, static_cast<ZelBaseUnknown*>(&rep))));
    return extension ? extension->Stream(streamer, &setting, tag) : E_FAIL;
}

ZelRep* ZelUnStreamRep(ZelStreamer& streamer, const char** className)
{
    ZelLoadRepStreams();
    const char* const name = ZelStreamer::_classNames[streamer.ReadClassIndex()]; // nothing but these is ever asked for
    if (className) *className = name;
    const auto extension = ZelRef<ZelProtocolVmqStream>::Take(static_cast<ZelProtocolVmqStream*>(
        ZelVizBaseCodeExtension::GetExt(&ZelProtocolVmqStream::_ZelProtocolVmqStreamID, name)));
    void* rep = nullptr;
    if (extension && extension->UnStream(streamer, rep) < 0 && rep) streamer.SetCorrupted(); // a part of one
    return static_cast<ZelRep*>(rep);
}
