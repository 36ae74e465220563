#pragma once

#include "kernel/render/ZelRepRender.h"

#include <functional>
#include <memory>

class Zel3DBoundingGP;

// Draws nothing: it measures how far a sphere, the probe, enters the faces of a scene. Each triangle that it reaches
// pushes it away along the triangle's plane normal, as far as it has gone in; the answer is their mean, by the area
// that the probe cuts out of each triangle. What the support and its filters leave out or cut away pushes nobody.
//
// A render serves one walk: range and position first, then BeginDraw, the reps, the result, EndDraw.
class ZelCollisionRender : public ZelRepRender {
    ZEL_CLASS(ZelCollisionRender, ZelRepRender)
    explicit ZelCollisionRender(const ZelSupport& support);
    ZelCollisionRender(const ZelCollisionRender& parent); // for what lies below a matrix; the parent gets its contacts

    void SetRangeGainDevice(float range, float /*gain*/) { m_range = range; } // the radius of the probe
    void SetPositionDevice(const Zel4x4Matrix& position);                     // its origin is the probe's centre
    int GetResultRendering(float scale,
                           ZelMathVectorf& repulsion) const; // divided by the scale; how many push: 0, none

    using ZelRepRender::BeginDraw;
    void BeginDraw(ZelViewpoint& viewpoint) override;
    using ZelRepRender::PushMatrix;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override;
    void PopMatrix(ZelRender* child) override;
    using ZelRepRender::operator*=;
    void operator*=(const Zel4x4Matrix& matrix) override;

    // --- Cuts ---
    void AddClippingPlanes(float* record) override;
    void RemoveClippingPlanes(float*) override { m_kept = m_kept->outer; }
    void AddClippingSections(l_ZelVisClippingSectionsFilter* filter) override;
    void RemoveClippingSections(l_ZelVisClippingSectionsFilter*) override { m_kept = m_kept->outer; }

    // --- Culling: what the probe can't reach isn't visited ---
    int FilterRepresentation(ZelRep& rep) override;
    using ZelRepRender::IsDrawable;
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
    int IsOutside(float, float, float) override { return 0; }

    // --- Surfaces; those with textures and in buffers lead here, too ---
    void DrawSurface(Zel3DBoundingGP& surface) override { Touch(surface); }
    void DrawZelViz3DFace(ZelViz3DFace* face) override;

private:
    struct Contacts {
        int count = 0;
        ZelMathVector push; // the sum of all, each by its area
        double area = 0;
    };

    struct Kept { // by a cut, which may stand inside another one
        std::function<bool(const ZelMathPoint&)> holds;
        Zel4x4Matrix fromWorld; // to where it was made
        std::shared_ptr<const Kept> outer;
    };

    void Keep(std::function<bool(const ZelMathPoint&)> holds);
    void KeepBefore(int count, const float* points, const float* normals);
    bool IsCutAway(const ZelMathPoint& point) const;
    bool IsInBox(const Zel3DBoundingSphere& sphere) const; // of the support, or there is none
    bool Reaches(const ZelMathPointf& center, float radius) const;
    void Touch(Zel3DBoundingGP& surface);
    void Touch(const ZelViz3DFace& face, const float* vertices, unsigned int vertexCount);
    void TouchTriangle(const ZelMathPoint (&corners)[3]);

    ZelMathPoint m_center;
    double m_range = 0.1;
    Zel4x4Matrix m_toWorld;
    Contacts m_contacts;
    std::shared_ptr<const Kept> m_kept; // by the innermost cut
};
