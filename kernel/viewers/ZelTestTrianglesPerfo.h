// Scenes to measure the drawing of triangles with.
#pragma once

#include "platform/framework/ZelResult.h"

class Zel3DBagRep;
class Zel3DFaceGP;
class ZelSurfacicRep;

// Puts a cube of equal cylinders in the place of the bag's children. Parts: 4 their discs, 2 their bodies. Mode 0 makes
// single triangles, others make fans and strips, of so many triangles each.
HRESULT ZelTestTrianglesPerfo(Zel3DBagRep* bag, int diskVertices, int diskFanLength, int bodyVertices,
                              int bodyStripLength, int gridSize, int parts, int mode);

// One of them, and its pieces. It stands on the origin, three long in x.
ZelSurfacicRep* TesselateCylinder(const float* origin, int diskVertices, int diskFanLength, int bodyVertices,
                                  int bodyStripLength, int parts, int mode);
Zel3DFaceGP* TesselateDisk(const float* origin, int vertices, int fanLength, int flip, int mode); // 0: looks along x
Zel3DFaceGP* TesselateBody(const float* origin, int vertices, int stripLength, int mode);
// A copy at another place, with its own vertices and without textures. Null when there is nothing to copy.
Zel3DFaceGP* CloneAndMoveFace(const float* offset, Zel3DFaceGP* face);
