#include "tests/support/LibraryClasses.h"

#include <cstdint>
#include <cstdlib>
#include <cxxabi.h>
#include <dlfcn.h>
#include <link.h>
#include <memory>
#include <string_view>

namespace {
bool IsBelow(const std::type_info* type, const std::type_info& base)
{
    if (*type == base) return true;
    if (const auto* single = dynamic_cast<const abi::__si_class_type_info*>(type))
        return IsBelow(single->__base_type, base);
    const auto* several = dynamic_cast<const abi::__vmi_class_type_info*>(type);
    for (unsigned int i = 0; several && i < several->__base_count; ++i)
        if (IsBelow(several->__base_info[i].__base_type, base)) return true;
    return false;
}

// Calls visit(name, address) for each symbol that the library defines, by the table that the loader itself uses.
template<class Visit> void ForEachSymbol(const link_map& library, Visit visit)
{
    const ElfW(Sym)* symbols = nullptr;
    const char* names = nullptr;
    const uint32_t* hashes = nullptr;
    for (const ElfW(Dyn)* entry = library.l_ld; entry->d_tag != DT_NULL; ++entry) {
        const auto address = entry->d_un.d_ptr;
        if (entry->d_tag == DT_SYMTAB) symbols = reinterpret_cast<const ElfW(Sym)*>(address);
        if (entry->d_tag == DT_STRTAB) names = reinterpret_cast<const char*>(address);
        if (entry->d_tag == DT_GNU_HASH) hashes = reinterpret_cast<const uint32_t*>(address);
    }
    if (!symbols || !names || !hashes) return;
    const uint32_t bucketCount = hashes[0], first = hashes[1], filterWords = hashes[2];
    const uint32_t* const buckets = hashes + 4 + filterWords * (sizeof(ElfW(Addr)) / sizeof(uint32_t));
    const uint32_t* const chains = buckets + bucketCount;
    for (uint32_t bucket = 0; bucket < bucketCount; ++bucket)
        for (uint32_t i = buckets[bucket]; i != 0; ++i) {
            visit(names + symbols[i].st_name, library.l_addr + symbols[i].st_value);
            if (chains[i - first] & 1) break; // the last one of the bucket
        }
}
}

std::vector<const std::type_info*> GetClassesBelow(const std::type_info& base, const char* library)
{
    std::vector<const std::type_info*> found;
    const auto visit = [&](std::string_view name, ElfW(Addr) address) {
        if (!name.starts_with("_ZTI")) return;
        const auto* type = reinterpret_cast<const std::type_info*>(address);
        if (*type != base && IsBelow(type, base)) found.push_back(type);
    };
    void* const program = dlopen(nullptr, RTLD_LAZY);
    for (const auto* loaded = static_cast<const link_map*>(program); loaded; loaded = loaded->l_next)
        if (std::string_view(loaded->l_name).find(library) != std::string_view::npos) ForEachSymbol(*loaded, visit);
    dlclose(program);
    return found;
}

std::string GetClassName(const std::type_info& type)
{
    int status = 0;
    const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status),
                                                      std::free);
    return name ? name.get() : type.name();
}
