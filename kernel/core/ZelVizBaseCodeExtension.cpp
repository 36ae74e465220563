#include "kernel/core/ZelVizBaseCodeExtension.h"

#include "kernel/core/ZelVizBaseCodeExtensionID.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelString.h"
#include "platform/threads/ZelMutex.h"
#include "platform/threads/ZelThreads.h"

#include <mutex>

namespace {

// The implementation among the registered ones, working for the given object.
ZelVizBaseCodeExtension* findRegistered(const char* protocolId, const char* className, void* impl)
{
    std::scoped_lock lock(CodeExtensionMutex);
    ZelVizBaseCodeExtensionID* record = ZelVizBaseCodeExtensionID::RetrieveID(className, protocolId);
    ZelVizBaseCodeExtension* extension = record ? record->GetInstance() : nullptr;
    if (extension) extension->SetImpl(impl);
    return extension;
}

// The same, after loading the library that the catalogue names for the pair.
ZelVizBaseCodeExtension* find(const char* protocolId, const char* className, void* impl)
{
    if (ZelVizBaseCodeExtension* extension = findRegistered(protocolId, className, impl)) return extension;

    ZelString library;
    if (ZelSysGetLibNameFromCtlg(className, protocolId, library) < 0 || library == "") return nullptr;
    ZelGetEntryPoint(library);
    return findRegistered(protocolId, className, impl);
}

template<class Object>
ZelVizBaseCodeExtension* findForClassOf(const ZelVizBaseCodeExtensionID* protocol, Object* object)
{
    if (!protocol || !protocol->GetProtocolId() || !object) return nullptr;
    for (const ZelMetaClass* kind = object->GetMetaObject(); kind; kind = kind->GetBase())
        if (ZelVizBaseCodeExtension* extension = find(protocol->GetProtocolId(), kind->GetName(), object))
            return extension;
    return nullptr;
}

template<class Object>
ZelVizBaseCodeExtension* findForObject(const ZelVizBaseCodeExtensionID* protocol, const char* className, Object* object)
{
    if (!protocol || !object) return nullptr;
    return findRegistered(protocol->GetProtocolId(), className, object);
}

} // namespace

ZelVizBaseCodeExtension::~ZelVizBaseCodeExtension()
{
    std::scoped_lock lock(CodeExtensionMutex);
    if (m_record) m_record->SetInstance(nullptr);
}

uint32_t ZelVizBaseCodeExtension::Release()
{
    std::scoped_lock lock(CodeExtensionMutex); // nobody may get the object from its record while it ends
    return ZelVizBaseIUnknown::Release();
}

void* ZelVizBaseCodeExtension::GetImpl()
{
    std::scoped_lock lock(CodeExtensionMutex);
    for (const Asked& asked : m_asked)
        if (asked.thread == ZelThreads::GetCurrentThreadId()) return asked.impl;
    return m_impl;
}

void ZelVizBaseCodeExtension::SetImpl(void* impl)
{
    std::scoped_lock lock(CodeExtensionMutex);
    m_impl = impl;
    for (Asked& asked : m_asked)
        if (asked.thread == ZelThreads::GetCurrentThreadId()) {
            asked.impl = impl;
            return;
        }
    m_asked.push_back({ZelThreads::GetCurrentThreadId(), impl});
}

ZelVizBaseCodeExtension* ZelVizBaseCodeExtension::GetExt(const ZelVizBaseCodeExtensionID* protocol,
                                                         const char* className)
{
    if (!protocol || !protocol->GetProtocolId() || !className) return nullptr;
    return find(protocol->GetProtocolId(), className, nullptr);
}

ZelVizBaseCodeExtension* ZelVizBaseCodeExtension::GetExt(const ZelVizBaseCodeExtensionID* protocol,
                                                         const char* className, ZelVizBaseIUnknown* object)
{
    return findForObject(protocol, className, object);
}

ZelVizBaseCodeExtension* ZelVizBaseCodeExtension::GetExt(const ZelVizBaseCodeExtensionID* protocol,
                                                         const char* className, ZelBaseUnknown* object)
{
    return findForObject(protocol, className, object);
}

ZelVizBaseCodeExtension* ZelVizBaseCodeExtension::GetExt(const ZelVizBaseCodeExtensionID* protocol,
                                                         ZelVizBaseIUnknown* object)
{
    return findForClassOf(protocol, object);
}

ZelVizBaseCodeExtension* ZelVizBaseCodeExtension::GetExt(const ZelVizBaseCodeExtensionID* protocol,
                                                         ZelBaseUnknown* object)
{
    return findForClassOf(protocol, object);
}
