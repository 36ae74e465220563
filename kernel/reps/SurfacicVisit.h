#pragma once

#include "kernel/reps/RepDrawing.h"
#include "kernel/reps/SurfacicRepGeometry.h"

#include <utility>

class Zel3DBoundingGP;
class ZelColorMap;
class ZelGeomGPSet;
class ZelSurfacicRep;

// The level of the software that made the recording being replayed: older ones are drawn as they were then. Asked once
// for the process; without a replay it is above all levels.
int GetReplayedLevel();

namespace zel {
// The colours that edges take from their faces.
class SurfacicEdgeColors {
public:
    SurfacicEdgeColors(const SurfacicRepGeometry& geometry, const ZelRender& render);
    uint32_t Get(const Zel3DEdgeGP& edge, bool isBorder) const; // 0 without a face
    void Apply(ZelGraphicAttributeSet& set, const Zel3DEdgeGP& edge, bool isBorder) const;

private:
    int Find(const Zel3DBoundingGP* face) const;
    uint32_t GetFaceColor(int face) const;

    const SurfacicRepGeometry& m_geometry;
    const ZelColorMap* m_map;
    std::vector<std::pair<const Zel3DBoundingGP*, int>> m_numbers; // places of faces, by face
};

// A visit of a surfacic rep by a render: what drawing it whole and drawing it along a path have in common.
class SurfacicVisit : protected RepDrawing {
protected:
    SurfacicVisit(ZelSurfacicRep& rep, ZelRender& render);
    ZelMutex& GetLock() const; // of merged copies and computed colours
    void DropOutdatedCopies();
    void MarkCopied();

    // Faces and edges drawn without hidden lines: edges keep their own colours.
    bool IsShaded() const;
    ZelGraphicAttributeSet GetEdgeAttributes() const;
    ZelGraphicAttributeSet GetOutlineAttributes(const ZelGraphicAttributeSet& edges);
    void GiveDominantColor(ZelGraphicAttributeSet& edges); // when they have no colour worth showing
    ZelGraphicAttributeSet GetHidden(const ZelGraphicAttributeSet& set) const;
    ZelGeomGPSet* FindLineSet() const; // the first that holds lines
    bool HasLines() const;

    // The faces of a volume show their backs when one of them is transparent.
    bool IsSeenThrough();
    int ChooseLevelOfDetail() const; // 0: the full geometry

    ZelSurfacicRep& m_rep;
    SurfacicRepGeometry& m_geometry;
    ZelGraphicAttributeSet* m_dominant = nullptr; // of the faces, once somebody has asked for it
};
}
