#pragma once

#include "platform/framework/ZelResult.h"

#include <memory>
#include <string>
#include <vector>

class ZelStorage;
class ZelStream;
class ZelStreamer;

// One storage of a Wqs file: the main stream, which bears the container's name and begins with its header, and the
// streams beside it.
class ZelWQSContainer {
public:
    enum Access : unsigned long {
        Read = 1,
        Write = 2,
        Direct = 16,
        Memory = 32
    }; // the last two as ZelVizWQSAccessMode

    ZelWQSContainer(const char* name, ZelStorage* storage, unsigned long mode); // the storage is the container's now
    virtual ~ZelWQSContainer();                                                 // what wasn't committed is lost
    ZelWQSContainer(const ZelWQSContainer&) = delete;
    ZelWQSContainer& operator=(const ZelWQSContainer&) = delete;

    // The container's own, opened on first use; null when there is none. They take byte order and version from the
    // header.
    ZelStreamer* GetStreamer(const char* name);
    ZelStreamer* CreateStreamer(const char* name); // an existing one is not created again
    HRESULT AddChildStreamer(ZelStreamer* streamer);

    HRESULT StreamHeader();
    HRESULT UnStreamHeader();

    unsigned int formatVersion, containerVersion = 0;

private:
    std::unique_ptr<ZelStreamer> InitStreamer(ZelStream* stream, const char* name);
    std::unique_ptr<ZelStreamer> OpenStreamer(const char* name, int create);

    std::string m_name;
    ZelStorage* m_storage; // ours until Close
    unsigned long m_mode;
    std::unique_ptr<ZelStreamer> m_main;
    std::vector<std::unique_ptr<ZelStreamer>> m_streamers;
};
