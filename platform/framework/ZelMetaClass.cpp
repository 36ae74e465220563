#include "platform/framework/ZelMetaClass.h"

#include "platform/threads/ZelMutex.h"

#include <cstring>
#include <string>
#include <unordered_map>

namespace {
// Static objects of every library register here while the system's loader holds its own lock: nothing below may load
// a library or call back.
struct Registry {
    ZelMutex mutex;
    std::unordered_map<std::string, ZelMetaClass*> classes; // each name once; null for one that no class bears yet
};
Registry& GetRegistry()
{
    static Registry* const registry = new Registry;
    return *registry;
}

// The one copy of a name. It outlives the library that the text came from, and equal names are equal pointers.
const char* Intern(const char* name)
{
    Registry& registry = GetRegistry();
    std::scoped_lock lock(registry.mutex);
    return registry.classes.try_emplace(name ? name : "").first->first.c_str();
}
}

ZelMetaClass::ZelMetaClass(const IID* id, const char* name, ZelMetaClass* base, ZelMetaClass* implementation,
                           ENUMTypeOfClass kind, const char* extendedClass)
    : m_line(nullptr), m_depth(base ? base->m_depth + 1 : 0), m_name(Intern(name)), m_base(base),
      m_implementation(implementation), m_extendedName(Intern(extendedClass)), m_id(id ? *id : ZelNameId(m_name)),
      m_kind(kind)
{
    m_nameLength = unsigned(std::strlen(m_name));
    m_line = new const ZelMetaClass*[m_depth + 1];
    if (base) std::memcpy(m_line, base->m_line, m_depth * sizeof *m_line);
    m_line[m_depth] = this;
}

ZelMetaClass::~ZelMetaClass() { delete[] m_line; }

const char* ZelMetaClass::FindName(const char* name)
{
    if (!name) return nullptr;
    Registry& registry = GetRegistry();
    std::scoped_lock lock(registry.mutex);
    const auto found = registry.classes.find(name);
    return found == registry.classes.end() ? nullptr : found->first.c_str();
}

int ZelMetaClass::IsAKindOf(const char* className) const
{
    if (!className) return 0;
    const size_t length = std::strlen(className);
    for (const ZelMetaClass* record = this; record; record = record->m_base)
        if (record->m_nameLength == length && std::memcmp(record->m_name, className, length) == 0) return 1;
    return 0;
}

ZelMetaClass* fct_RetrieveMetaObject(const char* name, ENUMTypeOfClass kind, ZelMetaClass* base,
                                     const char* extendedClass, const char*, long, const IID* id)
{
    Registry& registry = GetRegistry();
    std::scoped_lock lock(registry.mutex);
    ZelMetaClass*& record = registry.classes[name];
    if (!record) record = new ZelMetaClass(id, name, base, nullptr, kind, extendedClass);
    return record;
}

ZelMetaClass* QueryMetaObject(const char* className)
{
    if (!className) return nullptr;
    Registry& registry = GetRegistry();
    std::scoped_lock lock(registry.mutex);
    const auto found = registry.classes.find(className);
    return found == registry.classes.end() ? nullptr : found->second;
}
