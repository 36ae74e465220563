#pragma once

#include "kernel/reps/Zel3DBagRep.h"
#include "platform/framework/ZelRef.h"

class Zel3DViewpoint;
class l_Zel3DMirroring;

// A support's mirrors. It lies above the scene, so that every change there reaches it and the next frame looks for the
// mirrors anew.
class Zel3DMirroring : public Zel3DBagRep {
    ZEL_CLASS(Zel3DMirroring, Zel3DBagRep)
    explicit Zel3DMirroring(Zel3DViewpoint& viewpoint);
    static Zel3DMirroring* Create(Zel3DViewpoint* viewpoint); // null without viewpoint
    ~Zel3DMirroring() override;
    void Destroy() override; // the scene stays

    l_Zel3DMirroring* GenerateLetter(); // of the next frame; the same until something changes
    void SetInvalid() override;
    void CoverChanged() override { SetInvalid(); }
    void ForceInvalid() { m_changed = true; }
    // 1: only the environment has mirrors; scene changes count while one of them is blurred.
    void SetFastUpdateMode(int on)
    {
        m_changed |= m_fastUpdate != (on != 0);
        m_fastUpdate = on != 0;
    }

private:
    bool m_changed = false, m_fastUpdate = false;
    ZelRef<l_Zel3DMirroring> m_letter;
};
