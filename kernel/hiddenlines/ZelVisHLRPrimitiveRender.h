#pragma once

#include "kernel/render/ZelRepRender.h"

class Zel3DBoundingGP;

// Visits what topologies are made of: every surface of a rep, and the lines of reps that consist of lines. Nothing is
// too small or out of view, and the finest level counts. All renders for topologies see the same primitives in one
// order.
class ZelVisHLRPrimitiveRender : public ZelRepRender {
    ZEL_CLASS(ZelVisHLRPrimitiveRender, ZelRepRender)
    explicit ZelVisHLRPrimitiveRender(const ZelSupport& support);

    using ZelRepRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;

    using ZelRepRender::IsDrawable;
    int IsDrawable(const ZelGraphicAttributeSet&, const float*, float, int) override { return 1; }
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel3DBoundingSphere&, const ZelRep&,
                   ZelGraphicMaterial*) override
    {
        return 1;
    }
    int IsDrawable(const ZelGraphicAttributeSet&) override { return 1; }
    int IsSeen(const float*, const float*) override { return 1; }
    using ZelRepRender::IsInside;
    int IsInside(const Zel3DBoundingSphere&) override { return 1; }
    using ZelRepRender::IsToSmall;
    int IsToSmall(const Zel3DBoundingSphere&) override { return 0; }
    int Get3DLODNumber(const Zel3DBoundingSphere&, int, const float*) override { return 0; }

    // In the rep's own space.
    using ZelRepRender::PushMatrix;
    ZelRender* PushMatrix(Zel4x4Matrix&) override { return this; }
    void PopMatrix(ZelRender*) override {}
    void PushReference() override {}

    void DrawSurface(Zel3DBoundingGP& surface) override { AddSurface(surface); }
    void Draw3DLine(Zel3DLineGP& line) override;
    void DrawDynamicGP(ZelDynamicGP& primitive) override;
    void ImmediateDraw3DPolyline(const float* xyz, int count, TessFlag flag) override;

protected:
    virtual void AddSurface(Zel3DBoundingGP& surface) = 0;
    virtual void AddLine(const float* points, int count, int lineType) = 0; // ZelLineJoin

private:
    bool m_ofLines = false; // the rep being visited
};
