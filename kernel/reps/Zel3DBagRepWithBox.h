#pragma once

#include "kernel/reps/Zel3DBagRep.h"

// A bag that remembers the box of its content, minimum corner first, until anything below it changes.
class Zel3DBagRepWithBox : public Zel3DBagRep {
    ZEL_CLASS(Zel3DBagRepWithBox, Zel3DBagRep)
    void SetBoundingBox(const float* box); // six floats, copied; null for none
    float* GetBoundingBox() { return m_hasBox ? m_box : nullptr; }
    void SetInvalid() override;
    void CoverChanged() override;
    unsigned GetChangeCount() const { return m_changeCount; }

private:
    void ForgetBox();

    float m_box[6];
    bool m_hasBox = false;
    unsigned m_changeCount = 0;
};
