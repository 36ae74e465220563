#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/viewpoints/ZelVisuAnimation.h"

#include <map>

class ZelRep;
class ZelRepWeakRef;

namespace zel {
struct RepLook {
    ZelGraphicAttributeSet attributes;
    unsigned int inheritance = 0;
};
}

// Fades a rep in: a white veil that gets denser, until the rep has its own look again, with all that others have
// changed meanwhile. Another fade of the same rep ends this one. While it lasts, the attributes of the rep are those of
// the veil: whoever keeps them must not give them back after its end. In views with materials, parts that have one are
// there at once.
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
    std::map<int, ZelGraphicAttributeSet> m_covers; // what it lay over, by its alpha: looks may be kept and given back
    zel::RepLook m_own;                             // as of the last step
};
