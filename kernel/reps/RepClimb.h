#pragma once

#include "kernel/reps/ZelRep.h"

#include <cstddef>
#include <memory_resource>
#include <unordered_set>

namespace zel {
inline bool IsChildOf(const ZelRep& rep, const ZelRep& bag) // asks the parents, who are few
{
    for (int i = 0; const ZelRep* const parent = rep.GetRepParents(i); ++i)
        if (parent == &bag) return true;
    return false;
}

// Takes a climb from a rep to its roots past each ancestor once, however many ways lead there. It costs nothing until
// the ways part: reps above each other that have one parent each can't be met twice.
class RepClimb {
public:
    bool Enters(const ZelRep& parent, const ZelRep& from)
    {
        return (m_met.empty() && from.GetNbParents() <= 1) || m_met.insert(&parent).second;
    }
    bool Reaches(const ZelRep& ancestor, const ZelRep& from) // also a rep itself
    {
        if (&from == &ancestor) return true;
        for (int i = 0; const ZelRep* parent = from.GetRepParents(i); ++i)
            if (Enters(*parent, from) && Reaches(ancestor, *parent)) return true;
        return false;
    }

private:
    std::byte m_room[1024]; // enough for most climbs
    std::pmr::monotonic_buffer_resource m_memory{m_room, sizeof m_room};
    std::pmr::unordered_set<const ZelRep*> m_met{&m_memory};
};
}
