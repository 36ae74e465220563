#include "platform/framework/ZelLibraries.h"

#include "platform/framework/ZelFiles.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <mutex>
#include <new>
#include <string>
#include <unordered_map>

namespace {
// Which library brings a protocol for a class, where no call names that library. Class names come out of files: this
// table alone decides what gets loaded for them.
constexpr struct {
    const char *className, *protocol, *library;
} catalogue[] = {
    {"Zel3DBagRep", "ZelProtocolXMLStream", "libZelVisXMLStream"},
    {"ZelSurfacicRep", "ZelProtocolXMLStream", "libZelVisXMLStream"},
    {"Zel3DLightSourceRep", "ZelProtocolXMLStream", "libZelVisXMLStream"},
};

// "libX", "X" and "libX.so" all mean libX.so; empty for a name that can't be one.
std::string FileName(const char* library)
{
    std::string name(library ? library : "");
    if (name.starts_with("lib")) name.erase(0, 3);
    if (name.ends_with(".so")) name.erase(name.size() - 3);
    return name.empty() || name.find('/') != std::string::npos ? "" : "lib" + name + ".so";
}

// Also false for as long as the process may open no more files.
bool CanOpenFiles()
{
    std::FILE* const file = std::fopen("/dev/null", "re");
    if (file) std::fclose(file);
    return file;
}

// The static objects of a library register its classes, where nothing can catch a lack of memory.
bool HasRoom()
{
    constexpr size_t enough = size_t(4) << 20;
    void* const room = ::operator new(enough, std::nothrow);
    ::operator delete(room);
    return room;
}

// By full path first: under the sanitizer a plain name is sought from the sanitizer's own library.
struct Loaded {
    explicit Loaded(const std::string& file)
    {
        if (!HasRoom()) return; // whoever asks later may be luckier
        ZelString path = ZelMakePath(ZelGetOwnFolder(), file.c_str());
        if (ZelGetFileInfo(path) != 0) path = ZelMakePath(ZelGetLibraryFolder(), file.c_str()); // not installed yet
        library = dlopen(path, RTLD_NOW | RTLD_LOCAL);
        if (library) return;
        const char* const reason = dlerror();
        if (ZelGetFileInfo(path) == 0) failure = reason ? reason : file;
        library = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
        isAbsent = !library && failure.empty() && CanOpenFiles();
    }
    void* library = nullptr;
    std::string failure;   // of one that is there
    bool isAbsent = false; // which is normal, and stays so
};

void* Library(const std::string& file)
{
    static std::mutex mutex;
    static auto* const libraries = new std::unordered_map<std::string, Loaded>;
    {
        std::scoped_lock lock(mutex);
        const auto known = libraries->find(file);
        if (known != libraries->end() && (known->second.library || known->second.isAbsent))
            return known->second.library;
    }
    const Loaded loaded(file); // without the lock: its static objects may ask for libraries themselves
    std::scoped_lock lock(mutex);
    const auto [known, isNew] = libraries->try_emplace(file, loaded);
    if (!loaded.failure.empty() && (isNew || known->second.failure != loaded.failure))
        std::fprintf(stderr, "%s\n", loaded.failure.c_str());
    if (!known->second.library) known->second = loaded;
    return known->second.library;
}

// Asked once at load, before the process can change its folder under a relative path.
[[maybe_unused]] const ZelString& ownFolder = ZelGetLibraryFolder();
}

const ZelString& ZelGetLibraryFolder()
{
    static const ZelString* const folder = [] {
        auto* found = new ZelString;
        Dl_info info;
        char* path =
            dladdr(reinterpret_cast<void*>(&ZelGetLibraryFolder), &info) ? realpath(info.dli_fname, nullptr) : nullptr;
        if (path) *found = ZelString(path).SubString(0, int(std::strrchr(path, '/') - path));
        std::free(path);
        return found;
    }();
    return *folder;
}

ZelString ZelGetOwnFolder() { return ZelMakePath(ZelGetLibraryFolder(), "ZelVizBase-" ZEL_VERSION); }

void* ZelGetEntryPoint(const char* library, const char* entry, void*, int, int, int)
{
    const std::string file = FileName(library);
    if (file.empty()) return nullptr;
    void* loaded = Library(file);
    return loaded && entry ? dlsym(loaded, entry) : loaded;
}

int ZelSysGetLibNameFromCtlg(const char* className, const char* protocol, ZelString& library)
{
    if (!className || !protocol) return -1;
    for (const auto& line : catalogue)
        if (std::strcmp(line.className, className) == 0 && std::strcmp(line.protocol, protocol) == 0) {
            library = line.library;
            return 0;
        }
    return -1;
}
