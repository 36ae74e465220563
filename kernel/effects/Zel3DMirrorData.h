#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "kernel/reps/ZelRepPath.h"
#include "platform/framework/ZelRef.h"

class Zel3DBagRep;
class Zel3DMirrorGP;
class Zel3DMirrorRep;
class Zel3DViewpoint;

// A mirror of a scene at its place there: what it takes to see the scene in it.
class Zel3DMirrorData : public ZelVizBaseIUnknown {
    ZEL_CLASS(Zel3DMirrorData, ZelVizBaseIUnknown)
    // The path to the mirror, which is copied, and the matrix from its frame into the scene may both be null.
    Zel3DMirrorData(Zel3DMirrorRep* mirror, ZelRepPath* path, const Zel4x4Matrix* matrix);
    static Zel3DMirrorData* Create(Zel3DMirrorRep* mirror, ZelRepPath* path, const Zel4x4Matrix* matrix);
    void Update(const Zel4x4Matrix* matrix);

    // The view behind the mirror, for the caller; null when there is none. The lights join reps that a mirror shows
    // alone.
    Zel3DViewpoint* CreateMirrorViewpoint(const Zel3DViewpoint& viewpoint, Zel3DBagRep* lights) const;
    int IsLinkToGP(const Zel3DMirrorGP* surface) const;
    bool IsAt(const Zel4x4Matrix& place) const; // one mirror may stand in several
    int IsBlurred() const;                      // the number of passes, or 0
    bool IsAlive() const { return GetMirror() != nullptr; }

    ZelRepPath* GetPath() const { return m_path.Get(); }
    const ZelMathPointf& GetPlanePoint() const { return m_point; } // in the scene
    const ZelMathVectorf& GetPlaneNormal() const { return m_normal; }
    const Zel4x4Matrix& GetMirrorMatrix() const { return m_mirrorMatrix; }
    const Zel4x4Matrix& GetInverseTransformation() const { return m_inverse; } // back into the mirror's frame

private:
    Zel3DMirrorRep* GetMirror() const;

    ZelRep_WR m_mirror;
    ZelRef<ZelRepPath> m_path;
    Zel4x4Matrix m_place, m_mirrorMatrix, m_inverse;
    ZelMathPointf m_point;
    ZelMathVectorf m_normal{1, 0, 0};
    bool m_isFlat = false; // its matrix leaves nothing to look at
};
