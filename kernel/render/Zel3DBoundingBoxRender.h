#pragma once

#include "kernel/core/BoxPyramid.h"
#include "kernel/render/ZelRender.h"
#include "platform/framework/ZelResult.h"

#include <array>
#include <memory>
#include <vector>

class Zel3DArcEllipseGP;
class ZelMathTransformation;
class ZelVizVoxelIterator;
namespace zel {
struct DeferredDestructions;
}

// Measures: a rep draws itself into it, and it answers the box of all that has a size in the model, in a frame of the
// caller's choice. Drawings and what has a size on the screen add nothing, nor do edges: they lie on their faces.
class Zel3DBoundingBoxRender : public ZelRender {
    ZEL_CLASS(Zel3DBoundingBoxRender, ZelRender)
    Zel3DBoundingBoxRender(const ZelSupport& support, const ZelMathTransformation& frame);

    void SetMatrix(const ZelMathTransformation& frame);
    void SetMatrix(const Zel4x4Matrix& toFrame);
    void DisableDynamicElements() { m_withDynamics = false; } // arcs, arrows, voxels
    void DisableMarkerElements() { m_withMarkers = false; }
    void DisableLineicElements() { m_withLines = false; }
    // E_FAIL and two zero points when there was nothing to measure.
    HRESULT GetBoundingBox(ZelMathPoint& min, ZelMathPoint& max) const;
    HRESULT GetBoundingBox(ZelMathPointf& min, ZelMathPointf& max) const;

    // --- For bags that keep how far their children reach: the same for all walks with the same key ---
    struct Key {
        std::array<float, 16> matrix;
        unsigned int viewMode, switches;
        float sag;
        bool operator==(const Key&) const = default;
    };
    Key GetKey() const;
    zel::BoxPyramid::Box GetBox(const Zel3DBoundingSphere& sphere) const; // that a part with these bounds keeps within
    zel::BoxPyramid::Box Measure(ZelRep& rep, int inside);                // it alone; the box so far stays
    void Add(const zel::BoxPyramid::Box& box);
    bool Contains(const zel::BoxPyramid::Box& box) const; // it would add nothing

    // --- What it asks of the walk: everything in 3D ---
    using ZelRender::IsDrawable;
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
    float Get3DModelCulling(const Zel3DBoundingSphere&) override { return m_cullingModelSize; }
    float Get3DModelSag(const Zel3DBoundingSphere&) override { return m_sagModelSize; }
    int Get3DLODNumber(const Zel3DBoundingSphere&, int, const float*) override { return 0; }

    using ZelRender::PushMatrix;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override;
    void PopMatrix(ZelRender* render) override;

    // --- Primitives ---
    void Draw3DFace(Zel3DFaceGP& face) override;
    void DrawSurface(Zel3DBoundingGP& surface) override;
    void Draw3DLine(Zel3DLineGP& line) override;
    void Draw3DIndexedLine(Zel3DIndexedLineGP& line) override;
    void Draw3DEdges(Zel3DEdgeGP** edges, int count, int first) override;
    void DrawZelViz3DFace(ZelViz3DFace* face) override;
    void DrawZelViz3DLine(ZelViz3DLine* line) override;
    void DrawZelViz3DMarker(ZelViz3DMarker* marker) override;
    void DrawZelVizIndexed3DMarker(ZelVizIndexed3DMarker* marker) override;
    void DrawDynamicGP(ZelDynamicGP& primitive) override;
    void ImmediateDraw3DMarker(const float* xyz, int count, ZelSymbolType) override;
    void ImmediateDraw3DPolyline(const float* xyz, int count, TessFlag) override; // of arcs

protected:
    virtual void EvaluateAsNewExtremityPoint(const float* points, const int index); // at that float

    ZelMathPointf m_min, m_max;
    Zel4x4Matrix m_matrix; // of what is walked into the frame
    bool m_moves = false;  // else it is the identity
    bool m_withDynamics = true, m_withMarkers = true, m_withLines = true;

private:
    void Add(const float* points, size_t count);
    void Add(const ZelViz3DFace& face, ZelVizVertexBuffer& buffer);
    void Add(const ZelVizVoxelIterator& cube);
    void Add(Zel3DArcEllipseGP& arc);
    bool IsWithin(const Zel3DBoundingSphere& sphere) const; // the box so far
    bool IsEmpty() const { return m_min.x > m_max.x || m_min.y > m_max.y || m_min.z > m_max.z; }

    std::vector<Zel4x4Matrix> m_outer;                           // of the walk so far: there are no child renders
    const std::shared_ptr<zel::DeferredDestructions> m_deferred; // other threads may bring in solids
};
