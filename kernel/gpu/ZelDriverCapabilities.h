#pragma once

// What a driver can be asked for.
enum ZelDriverCapability : int {
    ZelDriverIsFull = 0,             // 1: it draws
    ZelDriverTakesEdgeRuns = 4,      // whole arrays of edges
    ZelDriverTakesFaceRuns = 5,      // and of faces
    ZelDriverWantsCulledFaces = 100, // single faces are tested against the view before they are drawn,
    ZelDriverCullsFaces = 103,       // unless the driver does that itself
    ZelDriverKeepsFaces = 110,       // in storages of its own, so faces of a rep are merged
    ZelDriverSmallFace = 112,        // merged faces with fewer vertices may be merged anew
    ZelDriverKeepsLines = 120
};

// The driver's answer to a capability code, asked once for the whole process. -1: not known yet, since no full driver
// has answered; code 0 (1: a full driver is active) is asked again as long as none has.
int GetDriverCapability(int code); // a ZelDriverCapability
void ResetDriverCapabilities();    // for tests that change the driver
