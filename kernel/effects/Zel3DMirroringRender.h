#pragma once

#include "kernel/render/ZelRepRender.h"
#include "platform/framework/ZelRef.h"

class Zel3DBagRep;
class Zel3DMirrorData;
class ZelRepPath;

// Looks for the mirrors of a scene, and for its lights, which light mirrored reps too. It draws nothing and leaves out
// nothing in 3D.
class Zel3DMirroringRender : public ZelRepRender {
    ZEL_CLASS(Zel3DMirroringRender, ZelRepRender)
    Zel3DMirroringRender(const ZelSupport& support, std::vector<ZelRef<Zel3DMirrorData>>& mirrors, Zel3DBagRep& lights);

    int FilterRepresentation(ZelRep& rep) override;
    int EndFilterRepresentation(ZelRep& rep) override;
    using ZelRepRender::PushMatrix;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override; // the same render
    void PopMatrix(ZelRender*) override;
    void Draw3DMirror(Zel3DMirrorGP& surface) override;
    void DrawLightSource(Zel3DLightSourceGP&) override;

    using ZelRepRender::IsDrawable;
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel2DBoundingBox&, const ZelRep&) override { return 0; }
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel2DBoundingBox&, int) override { return 0; }
    int IsDrawable(const ZelGraphicAttributeSet&, const float*, float, int) override { return 1; }
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel3DBoundingSphere& sphere, const ZelRep&,
                   ZelGraphicMaterial*) override;
    int IsDrawable(const ZelGraphicAttributeSet&) override { return 1; }
    int IsSeen(const float*, const float*) override { return 1; }
    int IsToSmall(const Zel3DBoundingSphere&) override { return 0; }
    int IsToSmall(const Zel2DBoundingBox&) override { return 1; }
    int IsInside(const Zel3DBoundingSphere&) override { return 0; }
    int IsInside(const Zel2DBoundingBox&) override { return 1; }
    int Get3DLODNumber(const Zel3DBoundingSphere&, int, const float*) override { return 0; }

private:
    std::vector<ZelRef<Zel3DMirrorData>>& m_mirrors;
    Zel3DBagRep& m_lights;
    ZelRef<ZelRepPath> m_path;            // from below the viewpoint's own bag
    std::vector<ZelRep*> m_reps;          // the same, with that bag
    std::vector<Zel4x4Matrix> m_matrices; // into the scene
};
