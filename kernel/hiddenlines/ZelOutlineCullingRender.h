#pragma once

#include "kernel/render/ZelCullingRender.h"

class ZelOutlineBuilder;

// Records silhouettes, too: it hands the faces of a rep to the rep's outline builder, and records the outline as a line
// when the rep reports itself.
class ZelOutlineCullingRender : public ZelCullingRender {
    ZEL_CLASS(ZelOutlineCullingRender, ZelCullingRender)
    explicit ZelOutlineCullingRender(const ZelSupport& support) : ZelCullingRender(support) {}

    int IsSeen(const float*, const float*) override { return 1; } // a face that looks away has a part in the outline
    using ZelCullingRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;
    void Draw3DFace(Zel3DFaceGP& face) override;
    void Draw3DPlanarFace(Zel3DPlanarFaceGP& face) override;
    void Draw3DCylinder(Zel3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(Zel3DCurvedPipeGP& pipe) override;
    void AddInstance(ZelRep* rep) override;

private:
    bool AddMesh(Zel3DBoundingGP& gp); // whether the primitive itself is recorded as well
    ZelOutlineBuilder* GetBuilder();   // of the rep being visited, or null

    ZelRep* m_rep = nullptr;
    bool m_eyeGiven = false;
    bool m_repeats = false; // the outline is kept for the rep's second report, of its hidden edges
};

// The same for views without hidden lines, where nothing is culled by its attributes but transparent faces.
class ZelHRDCullingRender : public ZelOutlineCullingRender {
    ZEL_CLASS(ZelHRDCullingRender, ZelOutlineCullingRender)
    using ZelOutlineCullingRender::IsDrawable;
    using ZelOutlineCullingRender::ZelOutlineCullingRender;
    int IsDrawable(const ZelGraphicAttributeSet& set, const float*, float, int) override { return IsDrawable(set); }
    int IsDrawable(const ZelGraphicAttributeSet& set, int) override { return IsDrawable(set); }
    int IsDrawable(const ZelGraphicAttributeSet& set) override;
};
