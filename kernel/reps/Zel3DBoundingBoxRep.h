#pragma once

#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelRepWeakRef.h"

class ZelRepPath;

// A wire cube around a sphere or that of another rep, as they are when it is made: it doesn't follow them. Nothing of
// it can be picked.
class Zel3DBoundingBoxRep : public Zel3DBagRep {
    ZEL_CLASS(Zel3DBoundingBoxRep, Zel3DBagRep)
    Zel3DBoundingBoxRep() = default; // without a box
    // With a path to the rep, the box may hang at the top of the scene: it takes over all matrices above the rep.
    Zel3DBoundingBoxRep(Zel3DRep* rep, ZelRepPath* path);
    explicit Zel3DBoundingBoxRep(const Zel3DBoundingSphere* sphere);
    ~Zel3DBoundingBoxRep() override;

    void CreateBox(const ZelMathPointf& center, float dx, float dy, float dz); // one more, of any shape
    Zel3DRep* GetEnclosedRep() const; // itself around a sphere; null once the rep has died

private:
    bool Enclose(const Zel3DBoundingSphere& sphere); // false: without an extent there is no box

    ZelRep_WR m_box, m_enclosed;
};
