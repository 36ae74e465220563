// What belongs to the application around the kernel: types that are only handed through, clock and session scale.
#pragma once

#include <cstdint>

class ZelViewer;            // the application's own viewer object: stored, copied into events, handed back
class ZelVisuController;    // second argument of some rep constructors, unused
class ZelDlgWindow;         // popup father of ZelEdit, always null here
class ZelDlgContextualMenu; // menu of ZelContext, always null here
class ZelUVDecoder;         // handed through to the UV codec, never looked into
enum ZelVisInteractiveContext : int32_t {
    ZelVisInteractiveContextNone = 0
}; // the application's value, stored and handed back

int64_t gethrtime(); // monotonic clock in nanoseconds

struct ZelGqmSessionScale { // the scale that a file's own scale is compared with
    static double GetSessionScale() { return 1.0; }
    static int IsStandardScaleSession() { return 1; }
};
