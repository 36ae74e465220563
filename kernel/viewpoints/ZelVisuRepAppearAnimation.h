#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/viewpoints/ZelVisuAnimation.h"

class ZelRep;
class ZelRepWeakRef;

namespace zel {
struct RepLook {
    ZelGraphicAttributeSet attributes;
    unsigned int inheritance = 0;
};
}

// Fades a rep in: a white veil that gets denser, until the rep has its own look again, with all that others have
// changed meanwhile. Another fade of the same rep ends this one.
class ZelVisuRepAppearAnimation : public ZelVisuAnimation {
public:
    ZelVisuRepAppearAnimation(float duration, unsigned char backAndForth, int minimumSteps, float delay,
                              ZelRepWeakRef* rep); // takes a reference of its own
    ~ZelVisuRepAppearAnimation() override;
    void GoToStep() override;

    static zel::RepLook GetOwnLook(const ZelRep& rep); // without a veil: for files and copies, on any thread

private:
    ZelRep* GetRep() const; // null: it has died, or another fade covers it
    zel::RepLook Unveil(const ZelRep& rep) const;
    void Cover(ZelRep& rep);
    void GiveBack();

    ZelRepWeakRef* const m_reference;
    const ZelRep* m_covered = nullptr; // it may have died
    ZelGraphicAttributeSet m_veil;
    zel::RepLook m_own; // as of the last step
};
