#pragma once

// What a support shows, one bit each. Renders carry a copy of the support's word, and reps impose bits on their
// subtree.
enum ZelViewModeBit : unsigned int {
    ZelViewFaces = 0x1,
    ZelViewEdges = 0x2,
    ZelViewOutlines = 0x4, // of tessellated solids and tubes
    ZelViewMaterials = 0x8,
    ZelViewHiddenLineRemoval = 0x10,
    ZelViewHiddenLineCulling = 0x20, // culls with the hidden-line render; transparent faces may count as opaque
    ZelViewHiddenEdges = 0x40,       // dotted
    ZelViewLineDisplay = 0x80,
    ZelViewIsoparametrics = 0x100,
    ZelViewTransparentScene = 0x400,
    ZelViewLockedRepModes = 0x800, // also obeys the view modes of reps that are locked
    ZelViewSmoothEdgesFirst = 0x1000,
    ZelViewSmoothEdgesSecond = 0x2000, // excludes the first
    ZelViewNoPoints = 0x8000,
    ZelViewEdgesInFaceColors = 0x10000,
    ZelViewContextFilter1 = 0x20000, // any of the three switches the contextual filter on
    ZelViewContextFilter2 = 0x40000,
    ZelViewContextFilter3 = 0x80000,

    ZelViewAnyEdge = ZelViewEdges | ZelViewOutlines | ZelViewHiddenLineRemoval,
    ZelViewAnyHiddenLine = ZelViewHiddenLineRemoval | ZelViewHiddenLineCulling,
    ZelViewHiddenByDepth = ZelViewHiddenLineCulling | ZelViewFaces | ZelViewEdges | ZelViewOutlines,
    ZelViewAnyFilter = ZelViewContextFilter1 | ZelViewContextFilter2 | ZelViewContextFilter3,
    ZelViewRepModesIgnored = 0x394, // while one of these is on, no rep imposes a mode of its own
    ZelViewSeeThrough = ZelViewFaces | ZelViewEdges | ZelViewMaterials,
    ZelViewDefault = ZelViewFaces | ZelViewEdges,
    ZelViewRepBits = 0xFFFF // the part of the word that a rep can impose
};
