#pragma once

#include "kernel/reps/Zel3DRep.h"

#include <vector>

// Several versions of the same thing, of which a render draws the one that is good enough for its view. Add the finest
// first; its bounds are those of the rep.
class Zel3DLodRep : public Zel3DRep {
    ZEL_CLASS(Zel3DLodRep, Zel3DRep)
    Zel3DLodRep() = default;
    ~Zel3DLodRep() override;

    int AddLod(Zel3DRep* rep, float sag);              // becomes the rep's; answers its number
    void ReplaceLod(const ZelRep& old, Zel3DRep& rep); // in the list alone: parents are the caller's
    void SuppressLod(int index);                       // a single one in any case
    int GetNumberOfLods() const { return int(m_reps.size()); }
    Zel3DRep* GetLod(int index) const { return m_reps[size_t(index)]; }
    float GetSag(int index) const { return m_sags[size_t(index)]; }
    void ForgetChild(ZelRep& child) override;

    void ComputeBoundingElement(int shownOnly) override;
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;

private:
    void End(Zel3DRep& rep);
    template<class Visit> void DrawLevel(ZelRender& render, Visit visit);

    std::vector<Zel3DRep*> m_reps;
    std::vector<float> m_sags; // ascending
};
