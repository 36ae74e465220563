#pragma once

#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DRep.h"

// A square piece of ground with a grid, for scenes that want one of a given size. It slides along its vertical.
class ZelGroundRep : public Zel3DRep {
    ZEL_CLASS(ZelGroundRep, Zel3DRep)
    // The size is that from the middle to a side. onGround 0: the origin lies in the middle of a cube on the ground.
    // Colours of the grid: 0 white, 1 to 6 dark ones, others as the background asks.
    ZelGroundRep(const ZelMathPointf& origin, const ZelMathDirectionf& vertical, const float size, const int withFace,
                 const int onGround, const int colors, const int withAxes, const int seenFromBelow);
    ZelGroundRep(const ZelGroundRep& other) : Zel3DRep(), m_shape(other.m_shape) { Build(); }
    void DrawShading(ZelRender& render, int inside) override;

    void Translate(const float distance); // from the last origin, not from the last translation
    void SetOrigin(const ZelMathPointf& origin);
    void SetVertical(const ZelMathDirectionf& vertical); // another one brings it back to its first origin
    const ZelMathDirectionf& GetVertical() const { return m_shape.vertical; }
    const ZelMathPointf& GetNewOrigin() const { return m_shape.newOrigin; } // the middle of the square

private:
    void Build();

    struct Shape {
        bool withFace, withAxes, seenFromBelow;
        float size;
        ZelMathPointf origin, currentOrigin, newOrigin;
        ZelMathDirectionf vertical;
        ZelGraphicAttributeSet gridLooks[2];
    } m_shape;
    ZelPrimitivePtr<Zel3DPlanarFaceGP> m_face;
    ZelPrimitivePtr<Zel3DLineGP> m_grid[2], m_axes;
};
