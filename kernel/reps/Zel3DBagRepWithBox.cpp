#include "kernel/reps/Zel3DBagRepWithBox.h"

#include <algorithm>

void Zel3DBagRepWithBox::SetBoundingBox(const float* box)
{
    m_hasBox = box != nullptr;
    if (box) std::copy_n(box, 6, m_box);
}

void Zel3DBagRepWithBox::SetInvalid()
{
    Zel3DBagRep::SetInvalid();
    m_hasBox = false;
    ++m_changeCount;
}
