#pragma once

#include "kernel/core/ZelVizBaseCodeExtension.h"

class ZelComputeHRV;
class ZelUnicodeString;

// Takes values by name, then writes them.
class ZelVisDumpChannel {
public:
    virtual ~ZelVisDumpChannel() = default;
    virtual void SetValue(const ZelUnicodeString& name, void* value) = 0;
    virtual void Dump() = 0;
};

// Watches visibility computations while sessions are recorded or replayed. A library may bring one, under the name
// "VisEChangeManager"; it is asked while VIS_DEBUG_DUMPDL_HRV is set.
class ZelVisChangeManager : public ZelVizBaseCodeExtension {
    ZEL_CLASS(ZelVisChangeManager, ZelVizBaseCodeExtension)
    static ZelVisChangeManager* GetChangeManager(); // null: none, or it has ended
    static ZelVisChangeManager* GetWatching();      // the same while it is to be asked
    ~ZelVisChangeManager() override;
    ZelVizBaseCodeExtensionID* GetID() override;

    virtual void RegisterComputation(ZelComputeHRV* computation) = 0; // it has begun to live
    virtual void UnregisterComputation(ZelComputeHRV* computation) = 0;
    virtual ZelVisDumpChannel*
    CreateDumpChannel(ZelComputeHRV* computation, const ZelUnicodeString& channelSet,
                      const ZelUnicodeString& channelName) = 0; // stays the manager's; or null
    virtual ZelVisChangeManager* GetInstance() = 0;
};
