// Scenes into files, memory blocks and storages.
//
// All forms of ZelWriteWqs answer 0 for success; what the other codes mean stands in ZelWqsWriteCode. A file is
// replaced only when everything has been written: after any failure the former one is still there, whole.
//
// Hidden reps are written only with ZelSettingWqs::ShowAndNoShow. What is lit up when the scene is written is lit up
// when it is read again. What the settings leave out, or what has no form in files, is named on standard error.
#pragma once

#include "kernel/streaming/ZelWqsFormat.h"
#include "platform/framework/ZelResult.h"

class ZelColorMap;
class ZelILockBytes2;
class ZelRep;
class ZelStorage;
class ZelWqsHeader;

enum ZelWqsWriteCode : int {
    ZelWqsWritten = 0,
    ZelWqsNoRep = 1,  // also for what can't be written in the UVR form, where "WriteUVRMode" is set
    ZelWqsNoFile = 2, // it can't be written there
    ZelWqsNoMemoryBytes = 3,
    ZelWqsNoMemoryStorage = 4,
    ZelWqsNoTarget = 5,
    ZelWqsNoDescribeContainer = 7,
    ZelWqsNoDescribeStream = 9,
    ZelWqsNoDescribeForm = 10, // the library of rep streams is missing
    ZelWqsNoHeaderContainer = 12,
    ZelWqsNoHeaderStream = 14,
    ZelWqsNoHeaderForm = 15,
    ZelWqsNoSceneContainer = 16,
    ZelWqsNoSceneStream = 18,
    ZelWqsNoRepForm = 19, // the class of the rep has none
    ZelWqsNoMemory = 20,
    ZelWqsOwnSource = 21, // solids of a light scene are missing, which only the file of this name had
    ZelWqsNoBlock = 22,
    ZelWqsNotCommitted = 29, // the disk is full, or the file can't be replaced
    ZelWqsWysiwyg = 30,      // refused in that mode of tessellation
    ZelWqsTooOld = 31,       // a version that isn't written any more, or doesn't exist yet
    ZelWqsAccuracyRefused = 32
};

// What a scene is written with, when a setting and a word are given, or null.
ZelWQSSetting ZelMakeWqsSetting(const ZelWQSSetting* given, const ZelSettingWqs* word);

// The target is the storage, which is closed in any case, else the file, else a block for free(). Without a setting
// edges and textures are written; the word adds to it. A header that is given is filled and written.
int ZelWriteWqs(ZelRep* rep, unsigned char, ZelVizWQSAccessMode mode, ZelVizTargetWQS target, ZelStorage* storage,
                const char* fileName, char** buffer, int* size, const ZelWQSSetting* setting,
                const ZelSettingWqs* settingWord, ZelColorMap* colors, ZelWqsHeader* header);

int ZelWriteWqs(ZelRep* rep, const char* fileName, ZelSettingWqs word = ZelSettingWqs(), ZelColorMap* colors = nullptr,
                ZelVizWQSAccessMode mode = ZelWqsMemory);
int ZelWriteWqs(ZelRep* rep, const char* fileName, ZelSettingWqs word, ZelColorMap* colors, ZelWqsHeader& header,
                ZelVizWQSAccessMode mode = ZelWqsMemory);
int ZelWriteWqs(ZelRep* rep, char*& buffer, int& size, ZelSettingWqs word = ZelSettingWqs(),
                ZelColorMap* colors = nullptr);
int ZelWriteWqs(ZelRep* rep, char*& buffer, int& size, ZelSettingWqs word, ZelColorMap* colors, ZelWqsHeader& header);
int ZelWriteWqs(ZelRep* rep, ZelStorage* storage, ZelSettingWqs word = ZelSettingWqs(), ZelColorMap* colors = nullptr,
                ZelVizWQSAccessMode mode = ZelWqsMemory);
int ZelWriteWqs(ZelRep* rep, const char* fileName, const ZelWQSSetting* setting, ZelColorMap* colors = nullptr,
                ZelVizWQSAccessMode mode = ZelWqsMemory);
int ZelWriteWqs(ZelRep* rep, const char* fileName, ZelWqsHeader& header, const ZelWQSSetting* setting,
                ZelColorMap* colors = nullptr, ZelVizWQSAccessMode mode = ZelWqsMemory);

// For readers of an older version. ZelWriteTargetWqs never writes the UVR form.
int ZelWriteTargetReleaseWqs(ZelRep* rep, const char* fileName, ZelSettingWqs word, ZelColorMap* colors,
                             ZelVizTargetWQS target, ZelVizWQSAccessMode mode = ZelWqsMemory);
HRESULT ZelWriteTargetWqs(ZelRep* rep, ZelILockBytes2* bytes, ZelSettingWqs word, ZelVizTargetWQS target,
                          ZelVizWQSAccessMode mode = ZelWqsMemory);
HRESULT ZelWriteTargetWqs(ZelRep* rep, void*& block, unsigned int& size, ZelSettingWqs word, ZelVizTargetWQS target,
                          ZelVizWQSAccessMode mode = ZelWqsMemory);
HRESULT ZelWriteTargetWqs(ZelRep* rep, const char* fileName, ZelSettingWqs word, ZelVizTargetWQS target,
                          ZelVizWQSAccessMode mode = ZelWqsMemory);
