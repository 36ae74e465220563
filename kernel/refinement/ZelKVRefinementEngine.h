#pragma once

#include "kernel/refinement/ZelRefinementEngine.h"

#include <memory>

// The built-in engine: triangles become curved patches and segments curves, cut as finely at each end of each side as
// the side is bent and near there.
//
// How a side is cut depends on its two ends only, never on the rest of the triangle: so neighbours agree, and no cracks
// open.
class ZelKVRefinementEngine final : public ZelRefinementEngine {
public:
    ZelKVRefinementEngine();
    ~ZelKVRefinementEngine() override;
    HRESULT Refine(ZelVizUV3DFace& face, ZelVizVertexBuffer& buffer) override;
    HRESULT Refine(ZelVizUV3DEdge& edge, ZelVizVertexBuffer& buffer) override;
    HRESULT Refine(ZelVizUV3DLine& line) override;

    // The most that a side of a primitive bends away from its curve: with this as the quality, views in which it is
    // good enough as it stands needn't look at its triangles. 0 for what is never refined.
    float GetDeviation(ZelVizUV3DFace& face, ZelVizVertexBuffer& buffer);
    float GetDeviation(ZelVizUV3DEdge& edge, ZelVizVertexBuffer& buffer);
    float GetDeviation(ZelVizUV3DLine& line);

private:
    class View;
    class Borders;
    class Triangles;
    class Segments;
    struct Room;
    template<class Pieces> HRESULT Refine(Pieces& pieces);
    template<class Pieces> float GetDeviation(Pieces& pieces);
    static bool HasNormals(ZelVizUV3DFace& face, ZelVizVertexBuffer& buffer);
    template<class Visit> auto WithSegments(ZelVizUV3DEdge& edge, ZelVizVertexBuffer& buffer, Visit visit);
    template<class Visit> auto WithSegments(ZelVizUV3DLine& line, Visit visit);

    std::unique_ptr<Room> m_room; // for arrays, used again by the next call
};
