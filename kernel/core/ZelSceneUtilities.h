// Small services for applications, over reps, faces, viewpoints and viewers.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

class Zel3DBoundingGP;
class Zel3DFaceGP;
class Zel3DViewpoint;
class ZelRep;
class ZelViewer;
class ZelVizViewer;

// How the viewer behind an application's viewer is found: null until the application says it.
using ZelVizViewerAccessFunc = ZelVizViewer* (*)(ZelViewer*);
int ZelVizSetViewerAccessFunc(ZelVizViewerAccessFunc function);
ZelVizViewer* ZelVizGetVizViewer(ZelViewer* viewer);

// What stands in the middle of the picture at the focus, also in an oblique view. The point stays when such a view
// runs along its own picture.
void GetVizAssymTarget(const Zel3DViewpoint& viewpoint, ZelMathPointf& target);

// Filters all semantic bags of a type, from the root down; bit 0 of filtered counts.
int ZelVisSetSemanticFilter(ZelRep* root, unsigned char type, unsigned int filtered);

// A face from plain triangles, regrouped into strips and fans; null when there is no usable triangle. A planar one has
// a single normal.
Zel3DFaceGP* ZelVizCreate3DFaceGPWithStripsAndFansGeneration(float* vertices, int vertexFloats, float* normals,
                                                             int normalFloats, int* triangles, int triangleCount,
                                                             int planar);

// How much two tessellations differ: 0 for equal ones, -1 without one of them. Of triangles a sample is compared.
int Compare2Faces(Zel3DBoundingGP* a, Zel3DBoundingGP* b);
