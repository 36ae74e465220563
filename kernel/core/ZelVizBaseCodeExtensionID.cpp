#include "kernel/core/ZelVizBaseCodeExtensionID.h"

#include "kernel/core/ZelVizBaseCodeExtension.h"
#include "platform/threads/ZelMutex.h"

#include <cstring>
#include <mutex>

// Both exist before the first record does, whichever library defines that.
constinit ZelMutex CodeExtensionMutex;
constinit ZelVizBaseCodeExtensionID* ZelVizBaseCodeExtensionID::_first = nullptr;

static bool isSameName(const char* a, const char* b) { return a == b || (a && b && std::strcmp(a, b) == 0); }

ZelVizBaseCodeExtensionID::ZelVizBaseCodeExtensionID(const char* classId, const char* implId, const char* protocolId,
                                                     Creator create)
    : m_classId(classId), m_implId(implId), m_protocolId(protocolId), m_create(create)
{
    if (implId && protocolId) ChainExtensionID(this);
}

ZelVizBaseCodeExtensionID::ZelVizBaseCodeExtensionID(const ZelVizBaseCodeExtensionID& other) : ZelVizBaseIUnknown(other)
{
}

ZelVizBaseCodeExtensionID::~ZelVizBaseCodeExtensionID()
{
    std::scoped_lock lock(CodeExtensionMutex);
    for (ZelVizBaseCodeExtensionID** link = &_first; *link; link = &(*link)->m_next)
        if (*link == this) {
            *link = m_next;
            break;
        }
    if (m_instance) m_instance->m_record = nullptr; // its holders release it
}

void ZelVizBaseCodeExtensionID::ChainExtensionID(ZelVizBaseCodeExtensionID* record)
{
    std::scoped_lock lock(CodeExtensionMutex);
    if (!record || record->m_registered) return;
    record->m_registered = true;
    record->m_next = _first;
    _first = record;
}

ZelVizBaseCodeExtensionID* ZelVizBaseCodeExtensionID::RetrieveID(const char* implId, const char* protocolId)
{
    if (!implId || !protocolId) return nullptr;
    std::scoped_lock lock(CodeExtensionMutex);
    ZelVizBaseCodeExtensionID* record = _first;
    while (record && !(isSameName(record->m_implId, implId) && isSameName(record->m_protocolId, protocolId)))
        record = record->m_next;
    return record;
}

bool ZelVizBaseCodeExtensionID::IsAnyRegistered(const char* protocolId)
{
    std::scoped_lock lock(CodeExtensionMutex);
    const ZelVizBaseCodeExtensionID* record = _first;
    while (record && !isSameName(record->m_protocolId, protocolId)) record = record->m_next;
    return record != nullptr;
}

ZelVizBaseCodeExtension* ZelVizBaseCodeExtensionID::GetInstance()
{
    std::scoped_lock lock(CodeExtensionMutex);
    if (m_instance)
        m_instance->AddRef();
    else if (m_create)
        SetInstance(m_create()); // its first reference is the caller's
    return m_instance;
}

void ZelVizBaseCodeExtensionID::SetInstance(ZelVizBaseCodeExtension* instance)
{
    std::scoped_lock lock(CodeExtensionMutex);
    if (m_instance) m_instance->m_record = nullptr;
    m_instance = instance;
    if (m_instance) m_instance->m_record = this;
}
