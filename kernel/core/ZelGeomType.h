#pragma once

// The groups that the primitives of a geometric rep are held in; written to files. Any value up to 31 may occur.
enum ZelGeomType : int {
    ZelGeomBorderEdges = 0,
    ZelGeomInnerEdges = 1,
    ZelGeomSmoothEdges = 2,
    ZelGeomPoints = 3,       // 3 to 5 are point groups alike
    ZelGeomMarkers = 6,      // of solids: picked, never drawn
    ZelGeomSinglePoints = 7, // 7 to 9: each primitive with attributes of its own
    ZelGeomCurves = 8,
    ZelGeomOthers = 9,
    // Only in reps that live in a vertex buffer:
    ZelGeomFaces = 10,
    ZelGeomRepEdges = 11,
    ZelGeomNone = 12
};
using ZelVizGeomType = ZelGeomType;
