#include "kernel/interaction/ZelManipulator.h"

#include "kernel/reps/ZelRep.h"

ZelManipulator::ZelManipulator(ZelCommand* father, const ZelString& name, ZelRep* rep)
    : ZelCommand(father, name), m_rep(rep)
{
    if (rep) rep->SetManipulator(this);
}

ZelManipulator::~ZelManipulator()
{
    if (m_rep) m_rep->SetManipulator(nullptr);
}

void ZelManipulator::DereferenceRep(ZelRep* rep)
{
    if (m_rep == rep) m_rep = nullptr;
}
