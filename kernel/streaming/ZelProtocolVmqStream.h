#pragma once

#include "kernel/core/ZelVizBaseCodeExtension.h"
#include "kernel/core/ZelVizBaseCodeExtensionID.h"

class ZelRep;
class ZelStreamer;
class ZelWQSSetting;

// Writes and reads the reps of a class, and ZelWqsHeader. The library of rep streams implements it, see
// ZelLoadRepStreams.
class ZelProtocolVmqStream : public ZelVizBaseCodeExtension {
    ZEL_CLASS(ZelProtocolVmqStream, ZelVizBaseCodeExtension)
    inline static ZelVizBaseCodeExtensionID _ZelProtocolVmqStreamID{nullptr, nullptr, "ZelProtocolVmqStream", nullptr};
    ZelVizBaseCodeExtensionID* GetID() override { return GetIDFor(_ZelProtocolVmqStreamID); }

    // The object that the extension was asked for; a rep with all that lies below it, behind its class tag unless tag
    // is 0. S_FALSE: what has no form in files was left out.
    virtual HRESULT Stream(ZelStreamer& streamer, const ZelWQSSetting* setting, int tag = 1) = 0;
    // A new object: a ZelRep or a ZelWqsHeader, as the class asked for. The class tag has been read. Damaged data leave
    // the streamer corrupted, and the object holds what came before the damage.
    virtual HRESULT UnStream(ZelStreamer& streamer, void*& object) = 0;
};

bool ZelLoadRepStreams(); // loads the library, once; false when it isn't there

// A whole rep, in the same way. E_FAIL when its class has no form in files.
HRESULT ZelStreamRep(ZelRep& rep, ZelStreamer& streamer, const ZelWQSSetting& setting, int tag = 1);
ZelRep* ZelUnStreamRep(ZelStreamer& streamer, const char** className = nullptr); // null for an unknown class
