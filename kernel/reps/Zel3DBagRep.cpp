#include "kernel/reps/Zel3DBagRep.h"

#include "kernel/reps/ChildIndex.h"
#include "kernel/reps/Zel3DFilterBagRep.h"

#include <typeinfo>

using namespace zel;

Zel3DBagRep::~Zel3DBagRep() { delete m_index.exchange(nullptr); }

ChildIndex* Zel3DBagRep::GetIndex()
{
    const bool isKnown = typeid(*this) == typeid(Zel3DBagRep) || typeid(*this) == typeid(Zel3DFilterBagRep);
    if (m_children.Count() < ChildIndex::Worthwhile || !isKnown) return nullptr;
    ChildIndex* index = m_index.load(std::memory_order_acquire);
    if (index) return index;
    auto made = std::make_unique<ChildIndex>(*this);
    return m_index.compare_exchange_strong(index, made.get()) ? made.release() : index;
}

void Zel3DBagRep::ForgetKept(const ZelRep* child)
{
    ChildIndex* const index = m_index.load(std::memory_order_acquire);
    if (index) child ? index->Forget(*child) : index->Forget();
}

int Zel3DBagRep::IsUVMeshToCompute() const
{
    for (int i = 0; i < m_children.Count(); ++i)
        if (const int answer = static_cast<Zel3DRep*>(m_children[i])->IsUVMeshToCompute()) return answer;
    return 0;
}
