#pragma once

#include "kernel/streaming/ZelWqsReader.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelRef.h"

#include <memory>
#include <string_view>
#include <vector>

class ZelILockBytes;
class ZelStorage;
class ZelStreamer;
class ZelWQSContainer;

inline constexpr int LargestVersionByte = 10; // storages begin with a letter

// Files without containers: a byte that tells the byte order, reserved ones, then the parts.
inline bool IsPlainFile(const char* data, size_t size)
{
    return size > 0 && static_cast<unsigned char>(data[0]) <= LargestVersionByte;
}

ZelStorage* OpenSceneStorage(const char* name); // null for a file that is none
bool IsWebAddress(std::string_view name);

namespace zel {
class SourceFile;

// Reads one scene: opens its source, then takes the parts out of it. When memory is short, its status says so.
class WqsReader {
public:
    WqsReader();
    ~WqsReader();
    // What is read: one of them.
    void OpenFile(const char* name, unsigned long mode);
    void OpenMemory(const char* buffer, int size);
    void OpenBytes(ZelILockBytes2& bytes);
    // All of it is in memory then, for whichever thread reads the parts. False: it has changed meanwhile.
    bool LetGoOfFile();

    ZelWqsReadResult Read(ZelWqsHeader** header, bool headerOnly);
    bool HasChanged() const; // the file, since it was opened: parts of what was read may be from before, others not

private:
    template<class Open> void Try(Open open);
    void TakeFile(const char* name, unsigned long mode);
    void TakeMemory(const char* buffer, int size);
    void TakeBytes(ZelILockBytes2& bytes);
    ZelWqsReadResult ReadParts(ZelRef<ZelWqsHeader>& header, bool headerOnly);
    void SetContainer(ZelStorage* storage, unsigned long mode);
    void SetPlain(const char* data, size_t size);
    void Fetch(const char* address);
    ZelStreamer* FindPart(const char* name, int withoutData, int& status); // null: the status tells why
    int ReadDescription();
    int ReadHeader(ZelRef<ZelWqsHeader>& header);
    int CheckScale(const ZelWqsHeader& header) const;
    ZelWqsReadResult ReadScene();
    ZelWqsReadResult ReadUVR() const;

    int m_status = ZelWqsRead;
    std::vector<char> m_data;
    ZelRef<ZelILockBytes> m_memory; // outlives the storage over it
    std::unique_ptr<ZelWQSContainer> m_main;
    std::unique_ptr<ZelStreamer> m_plain;
    int m_version = 0;
    const char* m_name = nullptr;
    ZelFileInfo m_file; // as it was found
    std::string_view m_memoryImage;
    std::shared_ptr<const SourceFile> m_source; // from which solids may come later; null: all come at once
    const char* m_oldName = nullptr;            // of a file that isn't ours
};
}
