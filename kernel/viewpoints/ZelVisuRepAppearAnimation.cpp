#include "kernel/viewpoints/ZelVisuRepAppearAnimation.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/reps/ZelRepWeakRef.h"

#include <atomic>
#include <mutex>
#include <unordered_map>

using namespace zel;

namespace {
using Fades = std::unordered_map<const ZelRep*, ZelVisuRepAppearAnimation*>; // by the reps that they cover

Fades& GetFades()
{
    static auto* const fades = new Fades;
    return *fades;
}

std::mutex s_lock;                   // files may be written on other threads
std::atomic<size_t> s_fadeCount = 0; // there are none nearly all the time
}

ZelVisuRepAppearAnimation::ZelVisuRepAppearAnimation(float duration, unsigned char backAndForth, int minimumSteps,
                                                     float delay, ZelRepWeakRef* rep)
    : ZelVisuAnimation(duration, backAndForth, minimumSteps, delay), m_reference(rep)
{
    m_veil.SetColorRGBA(255, 255, 255, 0);
    if (!m_reference) return;
    if (ZelRep* const shown = m_reference->GiveRep()) {
        const std::scoped_lock lock(s_lock);
        if (const auto former = GetFades().find(shown); former != GetFades().end()) former->second->GiveBack();
        GetFades()[shown] = this;
        s_fadeCount = GetFades().size();
        m_covered = shown;
        m_own = {shown->GetGraphicAttributes(), shown->GetInheritanceMode()};
        Cover(*shown);
        shown->SetInvalid(); // its shadow goes
    }
    m_reference->AddRef();
}

ZelVisuRepAppearAnimation::~ZelVisuRepAppearAnimation()
{
    if (!m_reference) return;
    {
        const std::scoped_lock lock(s_lock);
        GiveBack();
    }
    m_reference->Release();
}

ZelRep* ZelVisuRepAppearAnimation::GetRep() const { return m_covered ? m_reference->GiveRep() : nullptr; }

void ZelVisuRepAppearAnimation::GoToStep()
{
    const std::scoped_lock lock(s_lock);
    ZelRep* const shown = GetRep();
    if (!shown) return;
    m_own = Unveil(*shown);
    m_veil.SetAlpha(unsigned(GetValue() * 2)); // never opaque: the rep's own colour follows
    Cover(*shown);
}

// --- The veil: a colour. All else is the rep's ---

void ZelVisuRepAppearAnimation::Cover(ZelRep& rep)
{
    m_covers[m_veil.GetAlpha()] = m_own.attributes;
    ZelGraphicAttributeSet look = m_own.attributes;
    look.SetColorOf(m_veil);
    look.SetGeometryKind(ZelKindVolume);
    look.attributes |= look.Transparent;
    rep.SetGraphicAttributes(look);
    rep.SetInheritanceMode(ZelInheritTransparency); // what lies below appears with it
}

RepLook ZelVisuRepAppearAnimation::Unveil(const ZelRep& rep) const
{
    RepLook look{rep.GetGraphicAttributes(), rep.GetInheritanceMode()};
    ZelGraphicAttributeSet& set = look.attributes;
    ZelGraphicAttributeSet veil = m_veil;
    veil.SetAlpha(unsigned(set.GetAlpha()));
    const auto covered = m_covers.find(set.GetAlpha());
    const bool isPainted = set.rgba != veil.rgba || covered == m_covers.end();
    if (!isPainted) {
        const ZelGraphicAttributeSet& own = set.rgba == m_veil.rgba ? m_own.attributes : covered->second;
        set.rgba = own.rgba;
        if (set.GetColor() == m_veil.GetColor()) set.SetColor(unsigned(own.GetColor()));
    }
    if (set.GetGeometryKind() == ZelKindVolume) set.SetGeometryKind(m_own.attributes.GetGeometryKind());
    if (isPainted && set.GetAlpha() < 255) return look; // whoever gives it such a colour wants it to be seen through
    if (!m_own.attributes.IsTransparent()) set.SetTransparentMode(0);
    if (!(m_own.inheritance & ZelInheritTransparency)) look.inheritance &= ~ZelInheritTransparency;
    return look;
}

void ZelVisuRepAppearAnimation::GiveBack()
{
    ZelRep* const shown = GetRep();
    if (const auto own = GetFades().find(m_covered); own != GetFades().end() && own->second == this)
        s_fadeCount = (GetFades().erase(own), GetFades().size());
    m_covered = nullptr;
    if (shown) {
        const RepLook own = Unveil(*shown);
        shown->SetGraphicAttributes(own.attributes);
        if (!(own.inheritance & ZelInheritTransparency)) shown->SetInheritanceMode(ZelEndTransparency);
        shown->SetInvalid(); // its shadow comes back
    }
}

RepLook ZelVisuRepAppearAnimation::GetOwnLook(const ZelRep& rep)
{
    if (s_fadeCount > 0) {
        const std::scoped_lock lock(s_lock);
        const auto fade = GetFades().find(&rep);
        if (fade != GetFades().end() && fade->second->GetRep() == &rep) return fade->second->Unveil(rep);
    }
    return {rep.GetGraphicAttributes(), rep.GetInheritanceMode()};
}
