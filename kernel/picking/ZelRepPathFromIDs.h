// Finds reps and primitives again by the numbers that files carry for them.
#pragma once

class ZelPickPath;
class ZelRep;

// Reps from the root down, each with the next number; reps without one are passed through. What matches is appended to
// the path, down to the deepest rep that does. 0: nothing matches, and the path is as before.
int ZelFindRepsFromIDs(ZelRep* rep, int count, const unsigned int* ids, ZelPickPath& path, int depth);
// The last of the rep's primitives with one of the numbers becomes the path's sub-element. 0: nothing to look for.
int ZelFindGPsFromIDs(ZelRep* rep, int count, const unsigned int* ids, ZelPickPath& path, int = 0);
// Both.
void ZelDecodeRepPathFromIDs(ZelPickPath& path, ZelRep* root, int repCount, const unsigned int* repIds, int gpCount,
                             const unsigned int* gpIds);
