#pragma once

#include "kernel/reps/Zel3DBagRep.h"

#include <set>

// A root bag without matrix that finds its children fast and removes them in batches: viewpoints keep what is
// highlighted in one.
class ZelSorted3DBagRep : public Zel3DBagRep {
    ZEL_CLASS(ZelSorted3DBagRep, Zel3DBagRep)
    HRESULT AddChild(ZelRep& child) override;
    void RemoveChild(ZelRep& child) override;
    void RemoveChildren(ZelRep& child) override; // they leave, and stop being drawn, with EndRemoveChildren
    void EndRemoveChildren();
    void EmptyHighlightBag();
    void Empty() override;
    void Destroy() override;
    void ForgetChild(ZelRep& child) override;

private:
    std::set<ZelRep*> m_index;   // the children that stay
    std::set<ZelRep*> m_leaving; // still linked, so that one that dies meanwhile is forgotten
};
