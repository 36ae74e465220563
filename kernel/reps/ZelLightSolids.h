// Solids that stay in their file until somebody needs them: light scenes show proxies in their places.
#pragma once

#include "platform/storage/SourceFile.h"

#include <memory>
#include <vector>

class ZelRep;
class ZelVizSurfacicRepProxy;

// For all proxies of a scene that has just been read.
void ZelSetSolidsFile(ZelRep& scene, const std::shared_ptr<const zel::SourceFile>& file);

namespace zel {
// What couldn't be read any more, and so stays a proxy.
struct MissingSolids {
    HRESULT result = S_OK; // of the first one
    int count = 0;
    std::vector<std::shared_ptr<const SourceFile>> files;
};
}

// Puts the solids into the places of all proxies below a rep, whichever files they are from; not of the rep itself.
// Both throw when memory is short: a proxy that waits for that is no lost solid.
zel::MissingSolids ZelBringInSolids(ZelRep& rep);
ZelRep* ZelReadSolid(ZelVizSurfacicRepProxy& proxy); // the solid that it stands for, for the caller; null: not any more
