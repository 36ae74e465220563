// What sections keep of space, made once for questions that come by the million. Planes part it again and again until
// each part is kept or removed as a whole; a point finds its part on a short way down, wherever the sections end.
#pragma once

#include "platform/framework/ZelList.h"
#include "platform/mathematics/ZelMathVector.h"

#include <array>
#include <vector>

class ZelVisClippingGeom;
class ZelVisTetrahedron;
namespace zel {
class VisZones;

class VisKeptSpace {
public:
    struct Plane {
        ZelMathVector normal; // of length 1
        double distance = 0;  // of the origin; points over the plane have a positive one
        double DistanceTo(const ZelMathPoint& p) const { return normal * (p - ZelMathPoint()) + distance; }
        bool operator==(const Plane& o) const { return normal == o.normal && distance == o.distance; }
    };
    enum Part { Kept = -1, Removed = -2 }; // else the number of a division
    struct Division {
        Plane plane;
        int over, under; // parts
    };
    // A piece of a border between the two, seen counter-clockwise from what is kept.
    struct Surface {
        std::array<ZelMathPoint, 3> corners;
        Plane plane; // what is kept lies over it
    };
    // Around surfaces that follow each other, in front of the smaller boxes in it.
    struct Box {
        ZelMathPoint low, high;
        int end;                  // the box behind those in it
        int first = 0, count = 0; // its own surfaces, when it holds no boxes
    };

    VisKeptSpace(const list<ZelVisTetrahedron>& cells, const VisZones& zones,
                 const list<ZelVisClippingGeom>& geometries);

    bool Contains(const ZelMathPoint& point) const;
    bool ContainsSphere(const ZelMathPoint& center, double radius) const
    {
        return ContainsSphere(m_root, center, radius);
    }
    bool MeetsSphere(const ZelMathPoint& center, double radius) const // false: surely not
    {
        return MeetsSphere(m_root, center, radius);
    }
    int GetRoot() const { return m_root; }
    const std::vector<Division>& GetDivisions() const { return m_divisions; }
    const std::vector<Surface>& GetSurfaces() const { return m_surfaces; }
    const std::vector<Box>& GetBoxes() const { return m_boxes; }

private:
    struct Piece;
    using Pieces = std::vector<Piece>;
    bool ContainsSphere(int part, const ZelMathPoint& center, double radius) const;
    bool MeetsSphere(int part, const ZelMathPoint& center, double radius) const;
    int Divide(const Pieces& pieces);
    void Add(int first, int count);

    double m_band = 0; // corners this near to a plane lie on it
    std::vector<Surface> m_surfaces;
    std::vector<Division> m_divisions;
    std::vector<Box> m_boxes;
    int m_root = Removed;
};
}
