// Scenes from files and memory blocks.
//
// Files may come from anywhere: counts, sizes, names and depths in them are never trusted. ZelReadWqsWithStatus hands
// over what could be read together with an honest status; the other forms answer null unless all is well.
#pragma once

#include "kernel/streaming/ZelWqsFormat.h"

class ZelDescribeWqs;
class ZelILockBytes2;
class ZelRep;
class ZelWqsHeader;

enum ZelWqsReadStatus : int {
    ZelWqsRead = 0,
    ZelWqsUnreadable = 1, // there is no such file, or none of ours
    ZelWqsForeign = 2,
    ZelWqsNoParts = 4,
    ZelWqsNoDescription = 6,
    ZelWqsNoLibrary = 7, // of rep streams
    ZelWqsBadDescription = 8,
    ZelWqsNoHeaderData = 9,
    ZelWqsBadHeader = 11,
    ZelWqsNoSceneData = 12,
    ZelWqsUnknownClass = 13, // of the root
    ZelWqsNoScene = 14,
    ZelWqsTooNew = 15,
    ZelWqsOutOfMemory = 16,
    ZelWqsNothingToRead = 17,
    // The scene is whole, but its tolerance scale isn't that of the session: unknown or 1, larger, smaller, several.
    ZelWqsScaleUnknown = 18,
    ZelWqsScaleLarger = 19,
    ZelWqsScaleSmaller = 20,
    ZelWqsScalesDiffer = 21,
    ZelWqsDamaged = 22 // the rep holds what came before the damage
};

struct ZelWqsReadResult {
    int status = ZelWqsRead;
    ZelRep* rep = nullptr; // the caller's. Drawings come inside a Zel2DTo3DRep, but for scaled bags and single 2D reps
};

// A name that begins with "http://" or "https://" is fetched.
ZelWqsReadResult ZelReadWqsWithStatus(const char* name, ZelSettingWqs = ZelSettingWqs(),
                                      ZelVizWQSAccessMode mode = ZelWqsMemory);
ZelRep* ZelReadWqs(const char* name, ZelSettingWqs, ZelVizWQSAccessMode mode = ZelWqsMemory);
ZelRep* ZelReadWqs(const char* buffer, int size); // the buffer stays the caller's
// The header isn't filled; ZelReadWqsWithHeader gives one.
inline ZelRep* ZelReadWqs(const char* buffer, int size, ZelWqsHeader*) { return ZelReadWqs(buffer, size); }
ZelRep* ZelReadWqs(ZelILockBytes2* bytes);

// The header comes whatever becomes of the scene, with a reference for the caller; null when there is none.
ZelRep* ZelReadWqs(const char* name, ZelSettingWqs, ZelWqsHeader*& header, ZelVizWQSAccessMode mode = ZelWqsMemory);
ZelRep* ZelReadWqsWithHeader(const char* buffer, int size, ZelWqsHeader*& header);
ZelWqsHeader* ZelReadWqsHeader(const char* name, ZelSettingWqs, ZelVizWQSAccessMode mode = ZelWqsMemory);
ZelWqsHeader* ZelReadWqsHeader(const char* buffer, int size);

// --- Several files: new arrays in the order of the names. The next ones are fetched while one is decoded ---

ZelWqsReadResult* ZelReadWqsWithStatus(const char* const* names, int count, ZelSettingWqs);
ZelRep** ZelReadWqs(const char* const* names, int count, ZelSettingWqs);
ZelRep** ZelReadWqs(const char* const* names, int count, ZelSettingWqs, ZelWqsHeader**& headers);

// Files of the generation before these: by a library of its own. Null without it, and for what it can't read.
ZelRep* ReadOldWqs(const char* name, ZelSettingWqs);

// --- Before reading ---

void ZelForceWqsLibraryLoading(int kind); // 0: the library for old files, else that of rep streams

// 1: a scene file; 0: another one; -1: nothing that could be read, or a web address.
int ZelCheckWqsType(const char* name);
int ZelCheckWqsType(const char* buffer, int size);
// The description of a file without containers, and the size of what follows its first byte, or -1.
int ZelReadWqsInfo(const char* name, ZelDescribeWqs*& description, int& versionByte);
