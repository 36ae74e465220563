#pragma once

#include "kernel/reps/ZelRepWeakRef.h"
#include "platform/framework/ZelBaseUnknown.h"
#include "platform/framework/ZelList.h"

// Stands in path elements for a rep that shows nothing of the application's model. The rep's identificator names this
// object as long as both live and no other rep is set.
class ZelModelForRep : public ZelBaseUnknown {
    ZEL_CLASS(ZelModelForRep, ZelBaseUnknown)
    ZelModelForRep() = default;
    ZelModelForRep(const ZelModelForRep&) = delete;
    ZelModelForRep& operator=(const ZelModelForRep&) = delete;
    ~ZelModelForRep() override;

    virtual void SetRep(ZelRep* rep); // null changes nothing
    virtual ZelRep* GiveRep() { return m_rep.GiveRep(); }
    void UnreferenceRep() { m_rep = nullptr; } // its identificator stays

    void SetSubElementList(const list<int>& indices); // copied, up to the first null item
    const list<int>& GetSubElementList() const { return m_subElements; }

private:
    void Disown();
    void EmptySubElements();

    ZelRep_WR m_rep;
    list<int> m_subElements; // owned
};
