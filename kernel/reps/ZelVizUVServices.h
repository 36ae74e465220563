// What can be done with whole UV reps: solids and wires that know their exact geometry.
#pragma once

#include "platform/framework/ZelResult.h"

class ZelGraphicPrimitive;
class ZelMonoWireRep;
class ZelRefinementLevel;
class ZelRep;
class ZelSurfacicRep;
class ZelUVGeometry;
class ZelVizMonoWireRep;
class ZelVizRefinementLevel;
class ZelVizUV3DRep;

// A rep of classic primitives with the same content, refined; exact surfaces and curves become measurable geometry. The
// caller's; null for other reps, and when there is no refiner.
ZelRep* ZelVizConvertUVRepToStdRep(ZelRep& rep, float& sag);

// --- Its steps ---
HRESULT ZelVizCreateMesh0RefinementLevel(ZelVizUV3DRep& rep, ZelVizRefinementLevel& level); // the rep's own primitives
HRESULT ZelVizCreateMesh0RefinementLevel(ZelVizMonoWireRep& rep, ZelVizRefinementLevel& level);
HRESULT ZelVizUVRefine(ZelVizUV3DRep& rep, ZelVizRefinementLevel& refined, float& sag); // E_FAIL without a refiner
HRESULT ZelVizUVRefine(ZelVizMonoWireRep& rep, ZelVizRefinementLevel& refined, float& sag);
// These take over the refined primitives.
HRESULT ZelVizCreateSurfacicRepFromRefinedUVRep(ZelVizUV3DRep& rep, ZelVizRefinementLevel& refined,
                                                ZelSurfacicRep*& created);
HRESULT ZelVizCreateMonoWireRepFromRefinedUVRep(ZelVizMonoWireRep& rep, ZelVizRefinementLevel& refined,
                                                ZelMonoWireRep*& created);
HRESULT ZelVizUVDecorate(ZelUVGeometry& geometry, ZelGraphicPrimitive& primitive); // E_FAIL for lines and tori

// --- What a rep holds ---
struct ZelVizRepInfo {
    unsigned int curvedFaces = 0, planarFaces = 0, repEdges = 0;
    unsigned int borderEdges = 0, innerEdges = 0, smoothEdges = 0, curves = 0;
    unsigned int points[5] = {}; // of the types from ZelGeomPoints to ZelGeomSinglePoints
    unsigned int others = 0;
};
HRESULT ZelVizGetRepInfo(ZelRep& rep, ZelVizRepInfo& info);
HRESULT ZelVizIsABody(ZelRep& rep); // S_OK for UV reps
