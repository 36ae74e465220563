#pragma once

#include "platform/framework/ZelBaseUnknown.h"

class ZelStreamer;
class ZelWQSSetting;

// Writes and reads the description of a Wqs file. The library of rep streams implements it for ZelDescribeWqs.
inline constexpr IID IID_ZelIVmqStream = ZelNameId("ZelIVmqStream");
class ZelIVmqStream : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIVmqStream, IID_ZelIVmqStream)
    virtual HRESULT Stream(ZelStreamer& streamer, const ZelWQSSetting* setting, int = 0) = 0;
    // A new object that knows the version which wrote the file, and the file's setting as the current one.
    virtual HRESULT UnStream(ZelStreamer& streamer, ZelBaseUnknown*& object) = 0;
};
