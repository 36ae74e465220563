#pragma once

#include "kernel/render/ZelRepRender.h"

// Tells whether what a rep draws into it lies in a plane. Lines, markers and texts do when their points do; faces, the
// edges of solids and images never do. What depends on the view lies where one of its points does.
class ZelIsInPlaneSupportRender final : public ZelRepRender {
    ZEL_CLASS(ZelIsInPlaneSupportRender, ZelRepRender)
    explicit ZelIsInPlaneSupportRender(const ZelRepRender& walk);             // sees the rep as that one does
    void SetPlane(const ZelMathVectorf& normal, const ZelMathPointf& origin); // in the coordinates of the rep
    int IsOnPlane() const; // 0: it does, also when nothing was drawn; 1: it doesn't

    // Filters of the walk have nothing to do with it.
    using ZelRepRender::BeginDraw;
    void BeginDraw(ZelViewpoint& viewpoint) override { ZelRender::BeginDraw(viewpoint); }
    void EndDraw(ZelViewpoint& viewpoint) override { ZelRender::EndDraw(viewpoint); }
    int FilterRepresentation(ZelRep&) override { return 0; }
    int EndFilterRepresentation(ZelRep&) override { return 1; }

    // --- Everything is looked at, up to the first thing that can't lie in a plane ---
    using ZelRepRender::IsDrawable, ZelRepRender::IsToSmall;
    int IsOutside(float, float, float) override { return 0; }
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel2DBoundingBox&, int) override { return !m_isOff; }
    int IsDrawable(const ZelGraphicAttributeSet&, const float*, float, int) override { return !m_isOff; }
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel3DBoundingSphere&, const ZelRep&,
                   ZelGraphicMaterial*) override
    {
        return !m_isOff;
    }
    int IsDrawable(const ZelGraphicAttributeSet&) override { return !m_isOff; }
    int IsDrawable(int) override { return !m_isOff; }
    int IsDrawable(const list<int>&) override { return !m_isOff; }
    int IsSeen(const float*, const float*) override { return 1; }
    int IsToSmall(const Zel3DBoundingSphere&) override { return 0; }
    int IsToSmall(const Zel2DBoundingBox&) override { return 0; }
    int Get3DLODNumber(const Zel3DBoundingSphere&, int, const float*) override { return 0; }
    // A rep puts only what turns with the view below a matrix.
    ZelRender* PushMatrix(Zel4x4Matrix&) override { return Refuse(), nullptr; }
    ZelRender* PushMatrix(Zel3x3Matrix&) override { return Refuse(), nullptr; }
    void operator*=(const Zel4x4Matrix&) override {}
    void operator*=(const Zel3x3Matrix&) override {}

    // --- Never in a plane ---
    void DrawSurface(Zel3DBoundingGP&) override { Refuse(); }
    void Draw3DBufferedFaces(Zel3DFaceGP&) override { Refuse(); }
    void Draw3DEdge(Zel3DEdgeGP&) override { Refuse(); }
    void DrawZelViz3DFace(ZelViz3DFace*) override { Refuse(); }
    void DrawZelViz3DFace1DTexture(ZelViz3DFace*) override { Refuse(); }
    void DrawZelViz3DFace2DTexture(ZelViz3DFace*) override { Refuse(); }
    void DrawZelViz3DEdge(ZelViz3DEdge*) override { Refuse(); }
    void ImmediateDraw3DImagePixel(const float*, const ZelPixelImage*, int, int, int) override { Refuse(); }

    // --- Where their points are ---
    void Draw3DIndexedLine(Zel3DIndexedLineGP& line) override;
    void DrawZelViz3DLine(ZelViz3DLine* line) override;
    void DrawZelViz3DMarker(ZelViz3DMarker* marker) override;
    void DrawZelVizIndexed3DMarker(ZelVizIndexed3DMarker* marker) override;
    void ImmediateDraw3DMarker(const float* xyz, int count, ZelSymbolType) override { Look(xyz, count); }
    void ImmediateDraw3DLine(const float* xyz, int count, int, TessFlag) override { Look(xyz, count); }
    void ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString&, ZelAnchorPoint, float, int) override;
    void DrawDynamicGP(ZelDynamicGP& primitive) override;
    void DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive& primitive) override;

private:
    void Refuse() { m_isOff = true; }
    void Look(const float* xyz, int count);

    ZelMathVectorf m_normal{1, 0, 0};
    ZelMathPointf m_origin;
    bool m_isOff = false; // for certain
    bool m_hasPointOn = false, m_hasPointOff = false;
    bool m_hasDynamics = false, m_hasOthers = false;
    bool m_inDynamic = false; // which is drawing itself
};
