#pragma once

#include "kernel/core/ZelVizBaseCodeExtension.h"
#include "kernel/core/ZelVizBaseCodeExtensionID.h"

class ZelStreamer;
class ZelVizUVRStreamOptions;

// Writes and reads the root rep of a UVR file, where its class can be kept as exact geometry: solids and wires. Reps of
// other classes are written as in scene files.
class ZelProtocolUVRStream : public ZelVizBaseCodeExtension {
    ZEL_CLASS(ZelProtocolUVRStream, ZelVizBaseCodeExtension)
    inline static ZelVizBaseCodeExtensionID _ZelProtocolUVRStreamID{nullptr, nullptr, "ZelProtocolUVRStream", nullptr};
    ZelVizBaseCodeExtensionID* GetID() override { return GetIDFor(_ZelProtocolUVRStreamID); }

    // The rep that the extension was asked for; behind its class tag unless tag is 0.
    virtual HRESULT Stream(ZelStreamer& streamer, ZelVizUVRStreamOptions& options, int tag) = 0;
    virtual HRESULT UnStream(ZelStreamer& streamer, ZelVizUVRStreamOptions& options, void*& object) = 0; // a new ZelRep
};
