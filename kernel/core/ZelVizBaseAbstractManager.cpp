#include "kernel/core/ZelVizBaseAbstractManager.h"

#include <atomic>

static std::atomic<ZelVizBaseAbstractManager*> s_manager;

ZelVizBaseAbstractManager* sGetVizBaseManager() { return s_manager; }
void sSetVizBaseManager(ZelVizBaseAbstractManager* manager) { s_manager = manager; }
