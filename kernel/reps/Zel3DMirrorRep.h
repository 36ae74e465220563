#pragma once

#include "kernel/core/ZelOwned.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMirrorGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DRep.h"

class Zel3DBagRep;
class ZelRepPath;

// A plane mirror. It reflects the whole scene, or only the reps that it was given, in supports with
// ActivateMirroring(1).
class Zel3DMirrorRep : public Zel3DRep {
    ZEL_CLASS(Zel3DMirrorRep, Zel3DRep)
    // A face in one plane, which is that of the first vertex and the normal.
    Zel3DMirrorRep(const float* vertices, const int vertexFloats, const float* normal, const int* triangles,
                   const int triangleCount, const int* strips, const int stripCount, const int* stripSizes,
                   const int* fans, const int fanCount, const int* fanSizes);
    ~Zel3DMirrorRep() override;

    void DefineMirroredRep(const ZelRepPath& path); // the only one
    void AddMirroredRep(const ZelRepPath& path);
    void EmptyMirroredRep(); // the whole scene again
    Zel3DBagRep* GetMirroredReps() const { return m_mirroredReps.get(); }

    void SetBlurring(float level, unsigned int passes); // level 0: a clear image
    float GetBlurringLevel() const;
    unsigned int GetBlurringNumPass() const;

    const ZelMathPointf& GetPlanePoint() const { return m_point; } // in the rep's frame
    const ZelMathVectorf& GetPlaneNormal() const { return m_normal; }
    Zel3DMirrorGP* GetSurface() const { return m_surface.get(); }

    void UpdateTextureCoordinates(ZelMappingOperator* mapping) override;
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;

private:
    void DrawBorder(ZelRender& render);

    ZelMathPointf m_point;
    ZelMathVectorf m_normal{1, 0, 0};
    ZelPrimitivePtr<Zel3DMirrorGP> m_surface;
    ZelPrimitivePtr<Zel3DLineGP> m_border; // null: it has none
    ZelOwned<Zel3DBagRep> m_mirroredReps;  // as paths
};
