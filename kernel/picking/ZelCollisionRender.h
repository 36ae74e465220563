#pragma once

#include "kernel/render/ZelRender.h"

class Zel3DBoundingGP;

// Draws nothing: it measures how far a sphere, the probe, enters the faces of a scene. Each triangle that it reaches
// pushes it away along the triangle's plane normal, as far as it has gone in; the answer is their mean, by the area
// that the probe cuts out of each triangle.
//
// A render serves one walk: range and position first, then BeginDraw, the reps, the result, EndDraw.
class ZelCollisionRender : public ZelRender {
    ZEL_CLASS(ZelCollisionRender, ZelRender)
    explicit ZelCollisionRender(const ZelSupport& support) : ZelRender(support) {}
    ZelCollisionRender(const ZelCollisionRender& parent); // for what lies below a matrix; the parent gets its contacts

    void SetRangeGainDevice(float range, float /*gain*/) { m_range = range; } // the radius of the probe
    void SetPositionDevice(const Zel4x4Matrix& position);                     // its origin is the probe's centre
    int GetResultRendering(float scale,
                           ZelMathVectorf& repulsion) const; // divided by the scale; how many push: 0, none

    using ZelRender::PushMatrix;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override;
    void PopMatrix(ZelRender* child) override;
    using ZelRender::operator*=;
    void operator*=(const Zel4x4Matrix& matrix) override;

    // --- Culling: what the probe can't reach isn't visited ---
    using ZelRender::IsDrawable;
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel2DBoundingBox&, const ZelRep&) override { return 0; }
    int IsDrawable(const ZelGraphicAttributeSet&, const Zel2DBoundingBox&, int) override { return 0; }
    int IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep& rep,
                   ZelGraphicMaterial* material) override;
    int IsSeen(const float*, const float*) override { return 1; }
    int IsToSmall(const Zel3DBoundingSphere&) override { return 0; }
    int IsToSmall(const Zel2DBoundingBox&) override { return 0; }
    int IsInside(const Zel3DBoundingSphere&) override { return 0; }
    int IsInside(const Zel2DBoundingBox&) override { return 0; }

    // --- Surfaces; those with textures and in buffers lead here, too ---
    void DrawSurface(Zel3DBoundingGP& surface) override { Touch(surface); }
    void DrawZelViz3DFace(ZelViz3DFace* face) override;

private:
    struct Contacts {
        int count = 0;
        ZelMathVector push; // the sum of all, each by its area
        double area = 0;
    };

    bool Reaches(const ZelMathPointf& center, float radius) const;
    void Touch(Zel3DBoundingGP& surface);
    void Touch(const ZelViz3DFace& face, const float* vertices, unsigned int vertexCount);
    void TouchTriangle(const ZelMathPoint (&corners)[3]);

    ZelMathPoint m_center;
    double m_range = 0.1;
    Zel4x4Matrix m_toWorld;
    Contacts m_contacts;
};
