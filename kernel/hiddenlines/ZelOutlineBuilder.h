#pragma once

#include "platform/mathematics/ZelMathVector.h"

#include <vector>

class Zel3DBoundingGP;
class ZelViz3DFace;

// The silhouette of a tessellation for one eye: where a triangle that faces the eye meets one that doesn't, and the
// free borders.
//
// A rep keeps its builder. In each cycle the caller sets the eye, hands over all faces and asks for the outline; the
// first cycle pairs the triangles along their edges, the later ones only ask which of them face the eye. Whoever
// changes the tessellation calls ClearOutlinesTables.
class ZelOutlineBuilder {
public:
    ZelOutlineBuilder() = default;
    ZelOutlineBuilder(const ZelOutlineBuilder&) = delete;
    ZelOutlineBuilder& operator=(const ZelOutlineBuilder&) = delete;
    virtual ~ZelOutlineBuilder() = default;

    // In the tessellation's own space. The position counts in a perspective, the direction without one.
    void SetEye(const ZelMathPointf& position, const ZelMathVectorf& sight, bool perspective);
    void SetToleranceScale(float scale) { m_toleranceScale = scale; } // for edges that should coincide

    // Indices are float offsets, as faces hand them out. The owner comes back with each segment of its triangles.
    void AddTesselation(const float* vertices, const int* triangles, int triangleCount, const int* strips,
                        const int* stripSizes, int stripCount, const int* fans, const int* fanSizes, int fanCount,
                        const void* owner);
    void AddTesselation(Zel3DBoundingGP& gp); // its mesh; it becomes the owner
    virtual void ComputeOutlines();
    void ClearOutlines();
    void ClearOutlinesTables();

    int GetOutlineCount() const { return int(m_outlineOwners.size() / 2); }
    const float* GetOutlines() const { return m_outlines.data(); }                 // two points a segment
    const void* const* GetOutlineOwners() const { return m_outlineOwners.data(); } // two a segment; null: no triangle

protected:
    ZelMathVectorf SightVector(const ZelMathPointf& point) const;
    bool IsFacing(const ZelMathVectorf& normal, const ZelMathPointf& point) const;
    void AddOutline(const float* points, const void* firstOwner, const void* secondOwner);

private:
    struct Triangle {
        ZelMathPointf point;
        ZelMathVectorf normal; // unit, or null for a flat one
    };
    struct Edge {
        float points[6]; // the smaller end first, so that coinciding edges are neighbours once sorted
        int triangles[2];
        const void* owners[2];
    };
    void AddTesselation(const float* vertices, const ZelViz3DFace& face, const void* owner);
    void AddTriangle(const float* a, const float* b, const float* c, const void* owner);
    void AddEdge(const float* a, const float* b, int triangle, const void* owner);
    void PairTriangles();

    ZelMathPointf m_eye;
    ZelMathVectorf m_sight;
    float m_toleranceScale = 1;
    bool m_perspective = false;
    bool m_paired = false;
    size_t m_handedOver = 0; // triangles in this cycle
    std::vector<Triangle> m_triangles;
    std::vector<Edge> m_edges;
    std::vector<float> m_outlines;
    std::vector<const void*> m_outlineOwners;
};
