// Space around the clipping geometries in convex cells. A section cuts only the cells that it enters; the cells beside
// them just see a face or an edge in two parts. So a curve of n sections makes about n cells.
#pragma once

#include "kernel/clipping/l_ZelVisClippingGeom.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"

#include <array>
#include <span>
#include <vector>

class ZelVisClippingGeom;

namespace zel {
class VisConvexPartition {
public:
    VisConvexPartition(double halfSize, int cube); // one cell, whose sides are sections of the geometry `cube`
    ~VisConvexPartition();
    VisConvexPartition(const VisConvexPartition&) = delete;
    VisConvexPartition& operator=(const VisConvexPartition&) = delete;

    // E_FAIL, with some cells cut, when there are too many.
    HRESULT Cut(const ZelVisClippingGeom& geometry, int geometryNumber, int section);
    // Appends all cells in pieces that know their neighbours. One reference on each goes to the caller.
    void GetTetrahedra(list<ZelVisTetrahedron>& tetrahedra);

private:
    enum Sides : char { On = 0, Over = 1, Under = 2, Across = Over | Under };
    struct Corner {
        ZelRef<ZelVisPolyhedronVertex> vertex;
        double distance = 0; // from the plane that cuts
        Sides side = On;
    };
    struct Face {
        std::vector<int> corners; // around it; some lie on the straight between others
        int cells[2];             // -1 outside the cube
        int sides = On;           // of all its corners
    };
    using Cell = std::vector<int>; // faces
    using Triangle = std::array<int, 3>;

    int AddCorner(const ZelRef<ZelVisPolyhedronVertex>& vertex);
    int AddCentre(const std::vector<int>& corners);
    const ZelMathPoint& At(int corner) const;

    bool IsEntered(const Cell& cell, std::span<const l_ZelVisClippingGeom::Limit> limits) const;
    void SplitEdges(const std::vector<int>& cells, unsigned int pair);
    void SplitFace(int face);
    bool SplitCell(int cell);

    ZelMathPoint MiddleOf(const std::vector<int>& corners) const;
    bool IsOver(const Triangle& triangle, int corner, const ZelMathPoint& inside) const;
    std::vector<Triangle> CutIntoTriangles(const std::vector<int>& corners);

    double m_band;       // corners this near to a plane lie on it
    size_t m_visits = 0; // of faces, by all cuts
    std::vector<Corner> m_corners;
    std::vector<Face> m_faces;
    std::vector<Cell> m_cells;
};
}
