#include "kernel/reps/ZelSorted3DBagRep.h"

#include "kernel/reps/RepClimb.h"
#include "kernel/reps/SemanticLevelScope.h"

using namespace zel;

HRESULT ZelSorted3DBagRep::AddChild(ZelRep& child)
{
    if (&child == this || !child.IsA3DRep()) return E_FAIL;
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly); // a light scene stays light
    const list<ZelRep>* const below = child.GetChildren();
    if (below && below->Count() > 0 && RepClimb().Reaches(child, *this)) return E_FAIL;
    if (!m_index.insert(&child).second) return E_FAIL;
    if (m_leaving.erase(&child) == 0) {
        try {
            child.AddNewParent(*this);
            m_children.Append(&child);
        } catch (...) { // both know each other, or neither does
            m_index.erase(&child);
            child.ZelRep::RemoveParent(*this);
            throw;
        }
    }
    AddBoundingElement(static_cast<Zel3DRep&>(child).GetBoundingElement());
    return S_OK;
}

void ZelSorted3DBagRep::RemoveChild(ZelRep& child)
{
    if (m_index.erase(&child) + m_leaving.erase(&child) == 0) return;
    Zel3DBagRep::RemoveChildren(child); // its RemoveChild would only come back here for that
    SetInvalid();
}

void ZelSorted3DBagRep::RemoveChildren(ZelRep& child)
{
    m_leaving.insert(m_index.extract(&child)); // moves over without new memory
}

void ZelSorted3DBagRep::EndRemoveChildren()
{
    list<ZelRep> children;
    for (ZelRep* child : m_index) children.Append(child);
    std::swap(m_children, children);
    std::set<ZelRep*> leaving;
    leaving.swap(m_leaving);
    for (ZelRep* child : leaving) child->RemoveParent(*this);
    SetInvalid();
}

void ZelSorted3DBagRep::Empty()
{
    m_index.clear();
    m_leaving.clear();
    Zel3DBagRep::Empty();
}

void ZelSorted3DBagRep::EmptyHighlightBag()
{
    Empty();
    SetInvalid();
}

void ZelSorted3DBagRep::Destroy()
{
    m_index.clear();
    m_leaving.clear();
    Zel3DBagRep::Destroy();
}

void ZelSorted3DBagRep::ForgetChild(ZelRep& child)
{
    m_index.erase(&child);
    m_leaving.erase(&child);
    Zel3DBagRep::ForgetChild(child);
}
