// What the picture of a viewpoint leaves of its scene: all picks ask here whether something is seen at all.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

#include <memory>
#include <vector>

namespace zel {
// Cuts stand inside one another, as filters and scissors do, and only what all of them keep is seen. Everything lies in
// the frame in which the walk of the viewpoint begins, or in pixels where the viewpoint shows a drawing. Copies are
// cheap.
class VisibleSpace {
public:
    struct Plane { // keeps the points on it and behind it
        ZelMathDirection normal;
        double constant;
        double DistanceTo(const ZelMathPointf& point) const { return normal * ZelMathPoint(point) + constant; }
    };
    using Cell = std::vector<Plane>; // convex
    using Outline = std::vector<ZelMathPointf>;

    // Through some cuts solids still look solid; scissors cut what is on the screen.
    enum Kind { Open, Solid, Scissor };
    void Cut(std::vector<Cell> kept, Kind kind = Open); // cells side by side; without any nothing is seen
    void EndCut();                                      // the innermost one

    bool IsWhole() const { return !m_innermost; } // then nobody needs to ask
    // Cuts may leave out less, or more where the slack is below 0.
    bool Contains(const ZelMathPointf& point, float slack = 0) const { return HasAll(point, -slack); }
    // Calls visit(outline) for each visible part of a point, a segment or a convex outline.
    template<class Visit> void ForEachPart(const Outline& outline, Visit visit, float slack = 0) const
    {
        VisitParts(m_innermost.get(), outline, slack, visit);
    }
    bool HasAll(const ZelMathPointf& center, float radius) const;  // surely
    bool HasNone(const ZelMathPointf& center, float radius) const; // surely
    // What has a size on the screen is seen whole where its place is, but for scissors.
    bool HasPlace(const ZelMathPointf& place, float slack) const;
    VisibleSpace GetScissors() const;
    // Where a segment enters what is seen through such cuts, in order.
    struct Entry {
        double part; // of its length
        ZelMathDirection normal;
    };
    std::vector<Entry> FindSurfaces(const ZelMathPointf& from, const ZelMathPointf& to) const;
    bool HasSurfaces() const { return m_innermost && m_innermost->hasSurfaces; }

private:
    struct Kept {
        std::vector<Cell> cells;
        std::shared_ptr<const Kept> outer;
        Kind kind;
        bool hasSurfaces;                                            // any up to here
        bool Holds(const ZelMathPointf& center, float radius) const; // surely
    };
    static bool CutBy(const Cell& cell, float slack, Outline& outline); // false: nothing is left

    template<class Visit> static void VisitParts(const Kept* kept, const Outline& outline, float slack, Visit& visit)
    {
        if (!kept) return visit(outline);
        for (const Cell& cell : kept->cells)
            if (Outline part = outline; CutBy(cell, slack, part)) VisitParts(kept->outer.get(), part, slack, visit);
    }

    std::shared_ptr<const Kept> m_innermost;
};
}
