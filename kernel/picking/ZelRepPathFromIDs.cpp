/*
 * Follows a list of numbers down a tree of reps into a pick path, then looks for a sub-element
 * among the primitives of the last rep reached. The second search runs only when the first has
 * matched.
 */
#include "kernel/picking/ZelRepPathFromIDs.h"

#include "kernel/picking/ZelPickPath.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/reps/ZelRep.h"

#include <algorithm>

int ZelFindRepsFromIDs(ZelRep* rep, int count, const unsigned int* ids, ZelPickPath& path, int depth)
{
    if (!rep || !ids || depth >= count) return 0;
    const unsigned int id = rep->GetGqmId();
    if (id != 0 && id != ids[depth]) return 0;

    path.AddRep(rep, 0);
    const list<ZelRep>* const children = rep->GetChildren();
    // The first child that matches ends the search, even if a later one would lead deeper. With
    // numbers 5 and 7, a rep 5 without a child 7 still matches, and the path ends there.
    for (int i = 0; children && i < children->Count(); ++i)
        if (ZelFindRepsFromIDs((*children)[i], count, ids, path, id != 0 ? depth + 1 : depth)) return 1;
    // A rep without a number is taken back if nothing below it matched.
    if (id == 0) path.RemoveRep(rep);
    return id != 0;
}

int ZelFindGPsFromIDs(ZelRep* rep, int count, const unsigned int* ids, ZelPickPath& path, int)
{
    if (!rep || !ids || count == 0) return 0;
    const unsigned int* const end = ids + std::max(count, 0);
    for (int i = 0; const ZelGraphicPrimitive* gp = rep->GetGeomElement(i); ++i)
        if (std::find(ids, end, gp->GetWord()) != end) path.Load(i);
    return 1;
}

void ZelDecodeRepPathFromIDs(ZelPickPath& path, ZelRep* root, int repCount, const unsigned int* repIds, int gpCount,
                             const unsigned int* gpIds)
{
    if (!root || !repIds || !gpIds || !ZelFindRepsFromIDs(root, repCount, repIds, path, 0)) return;
    if (path.Size() > 0) ZelFindGPsFromIDs(path[path.Size() - 1], gpCount, gpIds, path);
}
