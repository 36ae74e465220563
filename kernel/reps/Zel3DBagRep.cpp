#include "kernel/reps/Zel3DBagRep.h"

int Zel3DBagRep::IsUVMeshToCompute() const
{
    for (int i = 0; i < m_children.Count(); ++i)
        if (const int answer = static_cast<Zel3DRep*>(m_children[i])->IsUVMeshToCompute()) return answer;
    return 0;
}
