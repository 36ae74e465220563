#pragma once

#include "kernel/vertexbuffers/Outward.h"
#include "platform/mathematics/ZelMathVector.h"
#include "platform/threads/ZelMutex.h"

#include <array>
#include <memory>
#include <optional>
#include <vector>

class Zel3DBoundingGP;
class Zel3DEdgeGP;
class Zel3DLineGP;
class Zel3DViewpoint;

// The silhouette of a solid for any eye: where a triangle that faces the eye meets one that doesn't, and the free
// borders. It takes the solid's mesh once; several threads may ask it at the same time.
class ZelOutlineBuilder {
public:
    // In the solid's own space. In a perspective the position counts, else the direction.
    struct Eye {
        explicit Eye(const Zel3DViewpoint& viewpoint);
        Eye(const ZelMathPointf& position, const ZelMathVectorf& sight, bool perspective)
            : position(position), sight(sight), perspective(perspective)
        {
        }
        bool SeesTheSame(const Eye& other) const;
        ZelMathPointf position;
        ZelMathVectorf sight;
        bool perspective;
    };
    struct Outline {
        int GetCount() const { return int(owners.size() / 2); }
        std::vector<float> points;          // two for each segment
        std::vector<const void*> owners;    // the surfaces on both sides of each segment; null: none
        std::vector<zel::Outward> outwards; // of each segment; none when they don't enclose a solid
    };

    // Edges and closed lines that are drawn anyway, with points of the surfaces.
    explicit ZelOutlineBuilder(const std::vector<Zel3DBoundingGP*>& surfaces,
                               const std::vector<Zel3DEdgeGP*>& drawnEdges = {},
                               const std::vector<std::vector<float>>& drawnRings = {}, bool areOfSolid = true);
    Outline ComputeOutlines(const Eye& eye, bool alsoDrawnEdges = true) const;
    // The same as one line, which stays for the next frame until another eye asks. Null: there is no outline.
    std::shared_ptr<Zel3DLineGP> GetLine(const Eye& eye, bool alsoDrawnEdges) const;

private:
    struct Triangle {
        ZelMathVectorf normal; // unit, or null for one without height
        int point;             // a corner
        bool looksInwards;     // as in mirrored copies that have kept their triangles
    };
    struct Edge {
        int points[2], triangles[2]; // -1: no second triangle
        bool isDrawn = false;
    };
    struct Surface {
        int firstTriangle;
        const void* owner;
    };
    void AddTriangle(const std::array<int, 3>& corners, const std::vector<ZelMathPoint>& points, double tolerance,
                     const float* outward);
    void PairTriangles();
    void JoinFlatTriangles();
    Outline Chain(const std::vector<const Edge*>& edges) const;
    const void* GetOwner(int triangle) const;
    ZelMathVectorf GetOutward(int triangle) const;

    std::vector<ZelMathPointf> m_points;
    std::vector<Triangle> m_triangles;
    std::vector<Edge> m_edges; // those that some eye may see as an outline
    bool m_isSolid;            // without free borders, so that its outside is known
    std::vector<Surface> m_surfaces;

    struct Kept {
        Eye eye;
        bool hasDrawnEdges;
        std::shared_ptr<Zel3DLineGP> line;
    };
    mutable ZelMutex m_lock; // of the last one
    mutable std::optional<Kept> m_last;
};
