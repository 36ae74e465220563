#pragma once

#include "kernel/core/ZelGeomType.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelResult.h"
#include "platform/framework/ZelShortMemory.h"

class ZelPickPath;
class ZelVizPrimitive;
class ZelVizVertexBufferRep;

enum ZelPickPriority : int { ZelPickByDepth = 0, ZelPickByDimension = 1 }; // what decides first among visible things

// What a pick has found, with a reference on each path.
class ZelPickPathList {
public:
    ZelPickPathList() = default;
    ZelPickPathList(const ZelPickPathList&) = delete;
    ZelPickPathList& operator=(const ZelPickPathList& other); // shares the paths, whatever the limit
    virtual ~ZelPickPathList() { Reset(); }

    void SetMaxPickLimit(const int limit) { m_limit = limit; }
    int GetMaxPickLimit() const { return m_limit; }
    void operator+=(ZelPickPath& path);         // takes over the reference; beyond the limit nothing happens
    void operator-=(ZelPickPath& path);         // hands it back
    void Replace(int place, ZelPickPath& path); // takes over the reference
    int GetPathCount() const { return m_paths.Count(); }
    const list<ZelPickPath>& GetPickPathList() const { return m_paths; }
    void Reset();
    int IsContained(ZelPickPath* path) const { return m_paths.Locate(path) >= 0; }
    int GetOverlapInformation() const; // the first two lie at the same depth

    void SortGraphicAttributeSet(ZelPickPriority priority); // what one sees first comes first
    // Of the visible faces only those stay that a picked edge bounds; nothing changes without faces or edges.
    void SelectFacesFromConnectedEdges();

private:
    list<ZelPickPath> m_paths;
    int m_limit = 1000;
};

// When memory is short, a pick finds nothing: half an answer could name what lies behind.
template<class Pick> void ZelFindAllOrNothing(ZelPickPathList& list, Pick&& pick)
{
    if (!ZelFailWhenMemoryIsShort(false, [&] { return pick(), true; })) list.Reset();
}

// Positions in the list: those of the edges, then of the faces that they lead to.
HRESULT ComputeRepPathesAdjacency(ZelPickPathList& list, const ZelRawCollint& edges, const ZelRawCollint& faces,
                                  ZelRawCollint& result);
// The primitive that a sub-element of such a rep means; null when there is none.
ZelVizPrimitive* GetVizPrimitiveFromIndex(ZelVizVertexBufferRep* rep, unsigned int index, ZelVizGeomType& type);
