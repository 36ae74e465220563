#pragma once

#include "kernel/core/ZelVizMetaClass.h"
#include "platform/framework/ZelList.h"

// The kinds that a caller looks for; it owns none of them.
class ZelVizMetaClassList : public list<const ZelVizMetaClass> {};
