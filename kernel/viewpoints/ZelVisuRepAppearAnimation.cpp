#include "kernel/viewpoints/ZelVisuRepAppearAnimation.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/reps/ZelRepWeakRef.h"

ZelVisuRepAppearAnimation::ZelVisuRepAppearAnimation(float duration, unsigned char backAndForth, int minimumSteps,
                                                     float delay, ZelRepWeakRef* rep)
    : ZelVisuAnimation(duration, backAndForth, minimumSteps, delay), m_rep(rep)
{
    m_veil.SetColorRGBA(255, 255, 255, 0);
    m_veil.SetGeometryKind(ZelKindVolume);
    m_veil.SetTransparentMode(1);
    if (!m_rep) return;
    m_rep->AddRef();
    ZelRep* const shown = m_rep->GiveRep();
    if (!shown) return;
    m_ownAttributes = shown->GetGraphicAttributes();
    m_ownInheritance = shown->GetInheritanceMode();
    shown->SetGraphicAttributes(m_veil);
    shown->SetTransparentMode(1);
    shown->SetInheritanceMode(ZelInheritTransparency); // what lies below appears with it
}

ZelVisuRepAppearAnimation::~ZelVisuRepAppearAnimation()
{
    if (!m_rep) return;
    if (ZelRep* const shown = m_rep->GiveRep()) {
        shown->SetGraphicAttributes(m_ownAttributes);
        shown->SetInheritanceMode(0); // the next call only adds
        shown->SetInheritanceMode(m_ownInheritance);
    }
    m_rep->Release();
}

void ZelVisuRepAppearAnimation::GoToStep()
{
    m_veil.SetAlpha(unsigned(GetValue() * 2)); // never opaque: the rep's own attributes follow
    if (ZelRep* const shown = m_rep ? m_rep->GiveRep() : nullptr) shown->SetGraphicAttributes(m_veil);
}
