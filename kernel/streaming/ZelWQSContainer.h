#pragma once

#include "platform/framework/ZelResult.h"

#include <memory>
#include <string>
#include <vector>

class ZelListValZelUnicodeString;
class ZelStorage;
class ZelStream;
class ZelStreamer;

// One storage of a Wqs file: the main stream, which bears the container's name and begins with its header, the streams
// beside it, and the containers of the storages below. A container owns all of them; one that is deleted leaves the
// container above it.
class ZelWQSContainer {
public:
    enum Access : unsigned long {
        Read = 1,
        Write = 2,
        Direct = 16,
        Memory = 32
    }; // the last two as ZelVizWQSAccessMode

    explicit ZelWQSContainer(const char* name); // without a place, until another container registers it
    ZelWQSContainer(const char* name, ZelStorage* storage, unsigned long mode); // the storage is the container's now
    ZelWQSContainer(const char* name, ZelStream* stream, unsigned long mode);   // of this stream alone
    virtual ~ZelWQSContainer();                                                 // what wasn't committed is lost
    void Open(ZelStorage* storage, unsigned long mode);                         // the same for one without a place
    ZelWQSContainer(const ZelWQSContainer&) = delete;
    ZelWQSContainer& operator=(const ZelWQSContainer&) = delete;

    const char* GetName() const { return m_name.c_str(); }
    unsigned long GetMode() const { return m_mode; }

    // --- Containers below: opened on first use; null when there is none ---
    ZelWQSContainer* GetChildContainer(const char* name);
    ZelWQSContainer* CreateChildContainer(const char* name); // an existing one is not created again
    HRESULT RegisterChildContainer(ZelWQSContainer* child);  // gives one without a place a storage, and takes it
    HRESULT AddChildContainer(ZelWQSContainer* child);       // takes it
    std::unique_ptr<ZelWQSContainer> TakeOut(ZelWQSContainer* child); // null when it isn't here

    // --- Streams: the container's own, opened on first use; null when there is none. They take byte order and version
    // from the header ---
    ZelStreamer* GetStreamer(const char* name);
    ZelStreamer* CreateStreamer(const char* name); // an existing one is not created again
    HRESULT AddChildStreamer(ZelStreamer* streamer);
    ZelStreamer* GetDataStreamer(); // what the container is there for; made when it can be written

    HRESULT StreamHeader();
    HRESULT UnStreamHeader();

    // Which data others are to leave out: the container's own names, or those of the nearest one above that has any.
    HRESULT SetApplicativeFilters(const ZelListValZelUnicodeString& names); // adds them
    const ZelListValZelUnicodeString* GetApplicativeFilter() const;

    HRESULT Commit();                    // of the root: all that was written arrives, or nothing does
    HRESULT MakeStandalone(int subTree); // brings all streams into memory and lets the file go

    // For diagnosis, on the standard output: what is open, or what the storage holds.
    void Dump() const { RankDump(0); }
    void RankDump(int rank) const;
    void DumpStructure() const { RankDumpStructure(m_storage, 0); }
    static void RankDumpStructure(ZelStorage* storage, int rank);

    unsigned int formatVersion, containerVersion = 0;

private:
    std::unique_ptr<ZelStreamer> InitStreamer(ZelStream* stream, const char* name);
    std::unique_ptr<ZelStreamer> OpenStreamer(const char* name, int create);
    void Open(std::unique_ptr<ZelStreamer> main); // and reads its header, or writes one
    ZelStorage* OpenStorage(const char* name, int create) const;
    bool OpenBelow(const ZelWQSContainer& parent, int create);
    ZelWQSContainer* OpenChild(const char* name, int create);
    HRESULT CommitStreams();
    void CloseStorage();

    std::string m_name;
    ZelStorage* m_storage = nullptr; // ours until Close
    unsigned long m_mode;
    ZelWQSContainer* m_parent = nullptr;
    std::unique_ptr<ZelStreamer> m_main;
    std::vector<std::unique_ptr<ZelStreamer>> m_streamers;
    std::vector<std::unique_ptr<ZelWQSContainer>> m_children;
    std::unique_ptr<ZelListValZelUnicodeString> m_filters;
};
