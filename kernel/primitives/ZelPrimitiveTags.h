#pragma once

// The byte that introduces a graphic primitive in a stream.
enum ZelPrimitiveTag : unsigned char {
    ZelTagFace = 80,
    ZelTagPlanarFace = 81,
    ZelTagLine = 82, // also polylines, lines with curve parameters and indexed lines
    ZelTagMarker = 84,
    ZelTagFixedArrow = 85,
    ZelTagFixedPlan = 86,
    ZelTagCylinder = 87,
    ZelTagCurvedPipe = 88,
    ZelTagAnnotationText = 89,
    ZelTagEdge = 96,
    ZelTag2DGeometricText = 105,
    ZelTagArrow = 119,
    ZelTag2DArcCircle = 121,
    ZelTag2DArcEllipse = 128,
    ZelTag2DLine = 129,
    ZelTag2DMarker = 130,
    ZelTag2DPolygon = 131,
    ZelTag2DRectangle = 132,
    ZelTagInternalSmoothEdge = 134,
    ZelTag2DArrowSymbol = 135,
    ZelTag2DSymbol = 136,
    ZelTagLightSource = 144,
    ZelTagArcEllipse = 156,
    ZelTagArcCircle = 157,
    ZelTag3DImagePixel = 160,
    ZelTagEdgeWithCrvParams = 162,
    ZelTag2DAnnotationText = 164,
    ZelTag2DFixedArrow = 165,
    ZelTag2DImagePixel = 166,
    ZelTag2DNurbsCurve = 167,
    ZelTag2DPolyBezierCurve = 168,
    ZelTag2DPolyPolygon = 169,
    ZelTag2DPerforatedPolygon = 180,
    ZelTagNoForm = 255 // the class, or the version asked for, has no form of its own
};

// The same inside the sets of a vertex-buffer rep, and in front of the sets themselves.
enum ZelVizPrimitiveTag : unsigned char {
    ZelVizTagFace = 1,
    ZelVizTagEdge = 2,
    ZelVizTagLine = 3,
    ZelVizTagLODFace = 4,
    ZelVizTagMarker = 5,
    ZelVizTagFixedPlan = 6
};
enum ZelVizPrimitiveSetTag : unsigned char { ZelVizTagSimpleSet = 1, ZelVizTagExtendedSet = 2 };
