#include "kernel/hiddenlines/ZelVisChangeManager.h"

#include "kernel/core/ZelVizBaseCodeExtensionID.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"

namespace {
ZelVizBaseCodeExtensionID s_protocol(nullptr, nullptr, "ZelVisChangeManager", nullptr);
ZelVisChangeManager* s_found; // with a reference, until it ends
bool s_hasEnded;
}

ZelVisChangeManager* ZelVisChangeManager::GetChangeManager()
{
    if (!s_found && !s_hasEnded) s_found = static_cast<ZelVisChangeManager*>(GetExt(&s_protocol, "VisEChangeManager"));
    return s_found ? s_found->GetInstance() : nullptr;
}

ZelVisChangeManager* ZelVisChangeManager::GetWatching()
{
    const bool isWatched = ZelRecord::IsRecording() && ZelGetEnv("VIS_DEBUG_DUMPDL_HRV");
    return isWatched ? GetChangeManager() : nullptr;
}

ZelVisChangeManager::~ZelVisChangeManager()
{
    s_found = nullptr;
    s_hasEnded = true;
}

ZelVizBaseCodeExtensionID* ZelVisChangeManager::GetID() { return GetIDFor(s_protocol); }
