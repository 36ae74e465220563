#include "kernel/reps/Zel3DBagRep.h"

#include "kernel/reps/ZelChildIndex.h"

#include <typeinfo>

Zel3DBagRep::~Zel3DBagRep() { delete m_index.exchange(nullptr); }

ZelChildIndex* Zel3DBagRep::GetIndex()
{
    if (m_children.Count() < ZelChildIndex::Worthwhile || typeid(*this) != typeid(Zel3DBagRep)) return nullptr;
    ZelChildIndex* index = m_index.load(std::memory_order_acquire);
    if (index) return index;
    auto made = std::make_unique<ZelChildIndex>(*this);
    return m_index.compare_exchange_strong(index, made.get()) ? made.release() : index;
}

void Zel3DBagRep::ForgetKept(const ZelRep* child)
{
    ZelChildIndex* const index = m_index.load(std::memory_order_acquire);
    if (index) child ? index->Forget(*child) : index->Forget();
}

int Zel3DBagRep::IsUVMeshToCompute() const
{
    for (int i = 0; i < m_children.Count(); ++i)
        if (const int answer = static_cast<Zel3DRep*>(m_children[i])->IsUVMeshToCompute()) return answer;
    return 0;
}
