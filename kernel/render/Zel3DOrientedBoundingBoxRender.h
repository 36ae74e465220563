#pragma once

#include "kernel/render/Zel3DBoundingBoxRender.h"

#include <vector>

// Measures the box of a rep along the principal axes of its points: let the rep draw itself into it, then ask.
class Zel3DOrientedBoundingBoxRender : public Zel3DBoundingBoxRender {
    ZEL_CLASS(Zel3DOrientedBoundingBoxRender, Zel3DBoundingBoxRender)
    explicit Zel3DOrientedBoundingBoxRender(const ZelSupport& support);

    // The corners are in the frame, which is a rotation with the thinnest direction as x. S_FALSE when nothing was
    // drawn, E_FAIL when all points coincide.
    HRESULT GetOrientedBoundingBox(ZelMathPointf& min, ZelMathPointf& max, Zel4x4Matrix& frame);
    HRESULT GetOrientedBoundingBox(ZelMathPoint& min, ZelMathPoint& max, Zel4x4Matrix& frame);

    using Zel3DBoundingBoxRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    using Zel3DBoundingBoxRender::IsDrawable;
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel3DBoundingSphere&, const ZelRep&,
                   ZelGraphicMaterial*) override;
    void Draw3DFace(Zel3DFaceGP& face) override;
    void DrawZelViz3DFace(ZelViz3DFace* face) override;

protected:
    void EvaluateAsNewExtremityPoint(const float* points, const int index) override;

private:
    void AddVertices(const ZelViz3DFace& face, ZelVizVertexBuffer& buffer);

    std::vector<float> m_points; // all that were met
    bool m_hasDrawn = false;
};
