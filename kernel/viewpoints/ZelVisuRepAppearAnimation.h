#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/viewpoints/ZelVisuAnimation.h"

class ZelRepWeakRef;

// Fades a rep in: a white veil that gets denser, until the rep has its own attributes again.
class ZelVisuRepAppearAnimation : public ZelVisuAnimation {
public:
    ZelVisuRepAppearAnimation(float duration, unsigned char backAndForth, int minimumSteps, float delay,
                              ZelRepWeakRef* rep); // takes a reference of its own
    ~ZelVisuRepAppearAnimation() override;
    void GoToStep() override;

private:
    ZelRepWeakRef* const m_rep;
    ZelGraphicAttributeSet m_veil, m_ownAttributes;
    unsigned int m_ownInheritance = 0;
};
