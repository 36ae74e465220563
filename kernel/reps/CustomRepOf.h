#pragma once

#include "kernel/core/ZelBoundingElement.h"
#include "kernel/reps/PrimitiveList.h"

class ZelModelIdentificator;

namespace zel {
// What 2D and 3D custom reps share: an ordered list of graphic primitives of any class, each with attributes of its
// own. The rep owns the primitives that it holds. Its bounds are unlimited until somebody sets them, so that it is
// never culled, and framing a view leaves it out.
template<class Base> class CustomRepOf : public Base {
public:
    // A primitive may be held several times; the last one counts. What is removed or replaced is the caller's again.
    // Each call looks through the list: a new rep is quicker than taking thousands out one by one.
    virtual void AddGP(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set)
    {
        m_list.Add(gp, set);
        this->SetIsValidTC(0);
        this->CoverChanged();
    }
    virtual void RemoveGP(ZelGraphicPrimitive* gp)
    {
        m_list.Remove(gp);
        this->CoverChanged();
    }
    virtual void Modify(ZelGraphicPrimitive* former, ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet* set)
    {
        m_list.Replace(former, gp, set);
        this->SetIsValidTC(0);
        this->CoverChanged();
    }
    void IncreaseLists(int count) { m_list.Reserve(count); } // makes room for as many

    virtual int GetGPSize() const { return m_list.GetCount(); }
    virtual ZelGraphicPrimitive* GetGP(const int index) const { return m_list.Get(index); }
    virtual ZelGraphicAttributeSet* GetAttribut(const int index) const // outside: of the first one, or a default
    {
        return m_list.GetAttributes(index);
    }
    ZelGraphicPrimitive* GetGeomElement(int index) override { return GetGP(index); }

protected:
    CustomRepOf() { this->m_bounds.SetState(ZelBoundingElement::Unbounded); }
    CustomRepOf(ZelModelIdentificator& id, void* controller) : Base(id, controller)
    {
        this->m_bounds.SetState(ZelBoundingElement::Unbounded);
    }

    PrimitiveList m_list;
};
}
