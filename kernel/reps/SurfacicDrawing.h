#pragma once

#include "kernel/reps/SurfacicVisit.h"

class Zel3DFaceGP;
class Zel3DIndexedLineGPVBO;
class ZelVisGPUStorageManager;
class ZelVizVertexBuffer;

namespace zel {
// Draws a whole surfacic rep: edges, GP sets, isoparametric lines, outlines and faces, in this order, as far as the
// view mode asks for them.
class SurfacicDrawing : SurfacicVisit {
public:
    SurfacicDrawing(ZelSurfacicRep& rep, ZelRender& render) : SurfacicVisit(rep, render) {}
    void Draw(int inside);

private:
    bool HasDetailInBox() const;
    void ChooseAttributes();

    // --- Edges, lines and points ---
    void DrawEdges();
    void DrawEdgesInFaceColors();
    void DrawGPSets();
    void DrawLineSet(ZelGeomGPSet& set, int first); // first: the sub-element number of the set's first element
    void DrawLines(ZelGeomGPSet& set, int first, const ZelGraphicAttributeSet& attributes);
    void DrawPointSet(ZelGeomGPSet& set, int first);
    void DrawElements(ZelGeomGPSet& set, int first, bool inOwnAttributes);
    void DrawSingleElements(ZelGeomGPSet& set, int first);
    void DrawIsoparametrics();
    void DrawOutlines();

    // --- Faces (SurfacicFaceDrawing.cpp) ---
    void DrawFaces(int inside);
    void DrawSomeLevel(int inside, bool buffered);
    void DrawOwnFaces(int inside);
    void DrawSingleFace(const SurfacicRepFace& single, bool buffered);
    ZelGraphicAttributeSet GetFaceAttributes(const SurfacicRepFace& face) const;

    // --- Copies merged for the GPU, made when they are missing; false when there are none to draw ---
    bool DrawMergedEdges();
    bool DrawMergedLines(ZelGeomGPSet& set);
    bool DrawMergedFaces();
    void MergeFaces();
    bool AreMergedFacesUsable() const;
    bool IsUsable(const Zel3DIndexedLineGPVBO* line) const;
    bool NeedsUpdate(Zel3DFaceGP& face, bool mustExist) const;

    // Whether a storage has to be built anew. mustExist: also when there was none yet.
    static bool DoUpdateMergeFace(ZelVisGPUStorageManager& manager, const Zel3DFaceGP& face, bool mustExist);
    static bool DoUpdateMergeVertexBuffer(ZelVisGPUStorageManager& manager, const ZelVizVertexBuffer& buffer,
                                          bool mustExist);
    static bool DoUpdateMergeEdge(ZelVisGPUStorageManager& manager, const Zel3DIndexedLineGPVBO& line);

    enum SmoothEdges { SmoothEdgesAsOthers, SmoothEdgesFaint, SmoothEdgesOnlyPicked };
    bool m_buffersFaces = false, m_buffersLines = false; // the driver keeps them in GPU storages
    bool m_inBox = false;                                // tested, and some of the rep lies there
    bool m_seenThrough = false;
    SmoothEdges m_smoothEdges = SmoothEdgesAsOthers;
    ZelGraphicAttributeSet m_edges; // what edges are drawn with
};
}
