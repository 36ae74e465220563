#pragma once

#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/filters/ScissorPolygon.h"

// Shows what lies below it only within a polygon: a detail of a drawing, or a frame. The polygon lies where the bag
// itself does, so the bag's matrix doesn't move it. It cuts while it is active; first it isn't.
class Zel2DScissorBagRep : public Zel2DBagRep {
    ZEL_CLASS(Zel2DScissorBagRep, Zel2DBagRep)
    Zel2DScissorBagRep() = default;
    Zel2DScissorBagRep(const int count, const float* points, const int borderVisible); // x and y of each point
    Zel2DScissorBagRep(const Zel2DScissorBagRep& other);                               // without its children

    virtual void SetBorderVisible(const int visible);
    virtual void SetPolygon(const int count, const float* points, const int borderVisible); // count below 1: none
    virtual void ActivateScissor(const int on);
    int IsAScissorRep() const override { return m_active; }
    float* GetScissorPolygon() const override { return m_polygon.Get(); }
    const zel::ScissorPolygon& GetPolygon() const { return m_polygon; }

    // A border that is drawn counts, whatever it holds.
    void ComputeBoundingElement(int shownOnly) override;
    Zel2DBoundingBox& GetShowBoundingElement() override;
    Zel2DBoundingBox& GetNoshowBoundingElement(int& hidden) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;

private:
    Zel2DBoundingBox& AddBorder();
    zel::ScissorPolygon m_polygon;
    int m_active = 0;
};
