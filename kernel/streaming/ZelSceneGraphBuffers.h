// One rep with all below it as plain bytes in memory, without a file around it. Custom reps and hidden ones go along
// only when the setting names them.
#pragma once

#include "kernel/streaming/ZelWqsFormat.h"
#include "platform/framework/ZelResult.h"

class ZelRep;

// For versions before ZelWqsCompactIntegers, or none that exists, they fail: nobody could read them.
// The block that comes in, null or one from malloc, gives way to a new one. After a failure it is as it was.
HRESULT ZelWriteSceneGraph(ZelRep* rep, char*& buffer, int& size, ZelSettingWqs word);
HRESULT ZelWriteTargetReleaseSceneGraph(ZelRep* rep, char*& buffer, int& size, ZelSettingWqs word,
                                        ZelVizTargetWQS target);
ZelRep* ZelReadSceneGraph(const char* buffer, int size); // null for anything but a whole one
