#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "platform/framework/ZelList.h"

class Zel3DBagRep;
class Zel3DBoundingGP;
class Zel3DViewpoint;
class ZelRep;
class ZelSupport;

// Finds for the surfaces of one scene the elements of another scene that lie at the same places, as where a light and a
// full tessellation show one model. Each surface looks along the normal of its first triangle, three times as far as
// its tessellation may be off.
class ZelRepMapping : public ZelBaseUnknown {
public:
    ZelRepMapping();
    ZelRepMapping(const ZelRepMapping&) = delete;
    ZelRepMapping& operator=(const ZelRepMapping&) = delete;
    ~ZelRepMapping() override;

    int DoColorMapping(const int on) // the mapped elements take the colours of what they find
    {
        m_mapsColors = on != 0;
        return 0;
    }
    HRESULT DoMapping(Zel3DBagRep* reference, Zel3DBagRep* mapped); // E_FAIL without one of them

    // Four lists side by side, an entry for each surface that has found something: the rep and its element, -1 for the
    // whole rep, and the surface by its rep and number. Custom reps have one entry at most.
    int GetMapping(const list<ZelRep>** hitReps, const list<int>** hitIndices, const list<ZelRep>** mappedReps,
                   const list<int>** mappedIndices) const;

private:
    void Empty();
    void Map(Zel3DBagRep& bag, const Zel4x4Matrix& above);
    void MapLeaf(ZelRep& rep, const Zel4x4Matrix& toScene);
    bool Pick(ZelRep& rep, int index, Zel3DBoundingGP* surface, float sag, const Zel4x4Matrix& toScene);
    void TakeColor(ZelRep& from, int fromIndex, ZelRep& to, int toIndex) const;

    ZelRef<Zel3DViewpoint> m_viewpoint;
    ZelRef<ZelSupport> m_support;
    bool m_mapsColors = false;
    list<ZelRep> m_hitReps, m_mappedReps;
    list<int> m_hitIndices, m_mappedIndices; // owned
};
