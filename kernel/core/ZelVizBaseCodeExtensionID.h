#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"

class ZelMutex;
class ZelVizBaseCodeExtension;

// One process-wide, recursive lock around the registry and the life of implementation objects. Never held while a
// library is being loaded: its start-up registers records.
extern ZelMutex CodeExtensionMutex;

// Names one implementation of a protocol for one class, or, without class names, the protocol itself. A static object
// of the library that defines it; registered from construction to destruction. The names must be literals.
class ZelVizBaseCodeExtensionID : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVizBaseCodeExtensionID, ZelVizBaseIUnknown)
    using Creator = ZelVizBaseCodeExtension* (*)();

    ZelVizBaseCodeExtensionID(const char* classId, const char* implId, const char* protocolId, Creator create);
    ZelVizBaseCodeExtensionID(const ZelVizBaseCodeExtensionID&); // an empty record, not registered
    ZelVizBaseCodeExtensionID& operator=(const ZelVizBaseCodeExtensionID&) { return *this; }
    ~ZelVizBaseCodeExtensionID() override;

    static void ChainExtensionID(ZelVizBaseCodeExtensionID* record);
    // The newest record that serves the class for the protocol, or null.
    static ZelVizBaseCodeExtensionID* RetrieveID(const char* implId, const char* protocolId);
    static bool IsAnyRegistered(const char* protocolId); // for whatever class

    ZelVizBaseCodeExtension* GetInstance(); // with a reference for the caller; null for a protocol's record
    void SetInstance(ZelVizBaseCodeExtension* instance);

    const char* GetClassId() const { return m_classId; }
    const char* GetImplId() const { return m_implId; }
    const char* GetProtocolId() const { return m_protocolId; }

private:
    const char* m_classId = nullptr;
    const char* m_implId = nullptr;
    const char* m_protocolId = nullptr;
    Creator m_create = nullptr;
    ZelVizBaseCodeExtension* m_instance = nullptr; // the one now alive; not counted
    ZelVizBaseCodeExtensionID* m_next = nullptr;   // older record
    bool m_registered = false;
    static ZelVizBaseCodeExtensionID* _first; // newest record
};
