#include "kernel/reps/ZelOldRep.h"

#include "kernel/core/Zel3DBoundingSphere.h"

ZelOld3DBoundingSphere::ZelOld3DBoundingSphere() : m_sphere(std::make_unique<Zel3DBoundingSphere>()) {}
ZelOld3DBoundingSphere::~ZelOld3DBoundingSphere() = default;
ZelBoundingElement* ZelOld3DBoundingSphere::GetBoundingElement() { return m_sphere.get(); }

ZelOldRep::~ZelOldRep()
{
    for (int i = 0; i < m_parents.Count(); ++i)
        if (list<ZelOldRep>* siblings = m_parents[i]->GetChildren()) siblings->Remove(this);
}

void ZelOldRep::AddParent(ZelOldRep& parent)
{
    if (&parent != this && m_parents.Locate(&parent) < 0) m_parents.Append(&parent);
}
