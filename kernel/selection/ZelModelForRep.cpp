#include "kernel/selection/ZelModelForRep.h"

#include "kernel/reps/ZelRep.h"

ZelModelForRep::~ZelModelForRep()
{
    Disown();
    EmptySubElements();
}

void ZelModelForRep::SetRep(ZelRep* rep)
{
    if (!rep) return;
    Disown();
    m_rep = rep;
    ZelModelIdentificator id(this);
    rep->SetNewId(id);
}

void ZelModelForRep::Disown()
{
    ZelRep* const rep = m_rep.GiveRep();
    if (!rep || rep->GetIdentificator()->GetVoidId() != static_cast<void*>(GetImpl(0))) return;
    ZelModelIdentificator nobody(0);
    rep->SetNewId(nobody);
}

void ZelModelForRep::SetSubElementList(const list<int>& indices)
{
    list<int> copies; // first: the indices may be our own
    for (int i = 0; const int* index = indices[i]; ++i) copies.Append(new int(*index));
    EmptySubElements();
    m_subElements = copies;
}

void ZelModelForRep::EmptySubElements()
{
    for (int i = 0; i < m_subElements.Count(); ++i) delete m_subElements[i];
    m_subElements.Empty();
}
