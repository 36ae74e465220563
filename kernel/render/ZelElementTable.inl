// The primitives that a culling walk records and a drawing render replays. Whoever includes this defines the macros
// first, and gets them undefined.
//
// ELEMENT      (operation of ZelRender, its argument, the switch that leaves it out)
// FACE         (operation, argument): followed by the same for textures of one and of two dimensions
// VIEWED       (operation, argument, switch): depends on the view, and is replayed with the views of its place
// VIEWED_IN_3D the same, in 3D viewpoints only
//
// What is drawn otherwise than it was recorded, or with more than the primitive, stands in ZelCullingRecording.cpp and
// ZelDrawRenderReplay.cpp.
// clang-format off
ELEMENT(Draw3DMarker, Zel3DMarkerGP&, Markers)
ELEMENT(Draw3DLine, Zel3DLineGP&, Lines)
ELEMENT(Draw3DIndexedLine, Zel3DIndexedLineGP&, Lines)
ELEMENT(Draw3DBufferedIndexedLine, Zel3DIndexedLineGPVBO&, Lines)
ELEMENT(Draw3DEdge, Zel3DEdgeGP&, Lines)
ELEMENT(Draw3DBufferedEdge, Zel3DEdgeGP&, Lines)
FACE(Draw3DFace, Zel3DFaceGP&)
FACE(Draw3DPlanarFace, Zel3DPlanarFaceGP&)
FACE(Draw3DCurvedPipe, Zel3DCurvedPipeGP&)
VIEWED(DrawDynamicGP, ZelDynamicGP&, element.IsArea() ? DynamicAreas : Dynamics)

ELEMENT(DrawZelViz3DMarker, ZelViz3DMarker*, Markers)
ELEMENT(DrawZelVizIndexed3DMarker, ZelVizIndexed3DMarker*, Nothing)
ELEMENT(DrawZelViz3DLine, ZelViz3DLine*, Lines)
ELEMENT(DrawZelViz3DEdge, ZelViz3DEdge*, Lines)
FACE(DrawZelViz3DFace, ZelViz3DFace*)
VIEWED_IN_3D(DrawZelVizUV3DLine, ZelVizUV3DLine*, Lines)
VIEWED_IN_3D(DrawZelVizUV3DEdge, ZelVizUV3DEdge*, Lines)
VIEWED_IN_3D(DrawZelVizUV3DFace, ZelVizUV3DFace*, Nothing)
VIEWED(DrawZelVizDynamicPrimitive, ZelVizDynamicPrimitive&, Dynamics)
VIEWED_IN_3D(DrawPrimitiveSet, ZelVizPrimitiveSet*, Nothing)

ELEMENT(Draw2DMarker, Zel2DMarkerGP&, Markers)
ELEMENT(Draw2DRectangle, Zel2DRectangleGP&, element.IsFilled() ? Nothing : Lines)
ELEMENT(Draw2DQuadStrip, Zel2DQuadStripGP&, Nothing)
ELEMENT(Draw2DPolygon, Zel2DPolygonGP&, element.GetFill() ? Nothing : Lines)
// clang-format on
#undef ELEMENT
#undef FACE
#undef VIEWED
#undef VIEWED_IN_3D
