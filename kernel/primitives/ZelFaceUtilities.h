// Faces from plain triangles, and how much two of them differ.
#pragma once

class Zel3DBoundingGP;
class Zel3DFaceGP;

// A face from plain triangles, regrouped into strips and fans; null when there is no usable triangle. A planar one has
// a single normal.
Zel3DFaceGP* ZelVizCreate3DFaceGPWithStripsAndFansGeneration(float* vertices, int vertexFloats, float* normals,
                                                             int normalFloats, int* triangles, int triangleCount,
                                                             int planar);

// How much two tessellations differ: 0 for equal ones, -1 without one of them.
int Compare2Faces(Zel3DBoundingGP* a, Zel3DBoundingGP* b);
