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
    ForgetBox();
}

void Zel3DBagRepWithBox::CoverChanged()
{
    Zel3DBagRep::CoverChanged();
    ForgetBox();
}

void Zel3DBagRepWithBox::ForgetBox()
{
    m_hasBox = false;
    ++m_changeCount;
}
