#include "kernel/effects/Zel3DMirroring.h"

#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

Zel3DMirroring::Zel3DMirroring(Zel3DViewpoint& viewpoint)
{
    if (Zel3DBagRep* const scene = viewpoint.GetMainBag()) AddChild(*scene);
    m_changed = false;
}

Zel3DMirroring* Zel3DMirroring::Create(Zel3DViewpoint* viewpoint)
{
    return viewpoint ? new Zel3DMirroring(*viewpoint) : nullptr;
}

Zel3DMirroring::~Zel3DMirroring() = default;

void Zel3DMirroring::Destroy()
{
    Empty();
    Zel3DBagRep::Destroy();
}

l_Zel3DMirroring* Zel3DMirroring::GenerateLetter()
{
    if (m_letter && (m_changed || m_letter->IsInvalid())) m_letter = {};
    m_changed = false;
    if (!m_letter) {
        m_letter = ZelRef<l_Zel3DMirroring>::Take(l_Zel3DMirroring::Create());
        m_letter->SetFastUpdateMode(m_fastUpdate);
    }
    return m_letter.Get();
}

void Zel3DMirroring::SetInvalid()
{
    if (!m_fastUpdate || (m_letter && m_letter->HasBlurredMirror())) m_changed = true;
}
