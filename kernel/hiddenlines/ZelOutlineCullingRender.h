#pragma once

#include "kernel/render/ZelCullingRender.h"

// Records silhouettes, too, as a line for each rep that reports itself.
class ZelOutlineCullingRender : public ZelCullingRender {
    ZEL_CLASS(ZelOutlineCullingRender, ZelCullingRender)
    explicit ZelOutlineCullingRender(const ZelSupport& support) : ZelCullingRender(support) {}
    // A rep's silhouette as the render sees it where it walks now; null when there is none. Where it runs along an edge
    // of the rep, the edge may do.
    static std::shared_ptr<Zel3DLineGP> GetOutline(ZelRep& rep, ZelRender& render, bool alsoEdges);

    int IsSeen(const float*, const float*) override { return 1; } // a face that looks away has a part in the outline
    void SetPolygonMode(int mode) override;
    void AddInstance(ZelRep* rep) override;

protected:
    void RecordSurface(Zel3DBoundingGP& surface, const void* element, zel::DisplayListOpcode opcode) override;
    bool AreFacesLines() const { return m_asLines; }

private:
    bool m_asLines = false;
};

// The same for views without hidden lines, where nothing is culled by its attributes but transparent faces. The lines
// of a transparent rep stay. Surfaces only hide lines, so they have no part in highlights.
class ZelHRDCullingRender : public ZelOutlineCullingRender {
    ZEL_CLASS(ZelHRDCullingRender, ZelOutlineCullingRender)
    using ZelOutlineCullingRender::IsDrawable;
    using ZelOutlineCullingRender::ZelOutlineCullingRender;
    int IsDrawable(const ZelGraphicAttributeSet& set, const float*, float, int) override { return IsDrawable(set); }
    int IsDrawable(const ZelGraphicAttributeSet& set, int) override { return IsDrawable(set); }
    int IsDrawable(const ZelGraphicAttributeSet& set) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep&, ZelGraphicMaterial*) override
    {
        SetCurrentAttribute(set);
        return 1;
    }
    void Draw3DMirror(Zel3DMirrorGP& mirror) override;

protected:
    void RecordSurface(Zel3DBoundingGP& surface, const void* element, zel::DisplayListOpcode opcode) override;

private:
    bool IsInHighlight() const;
};
