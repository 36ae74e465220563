#pragma once

#include "platform/framework/ZelResult.h"

class Zel3DFaceGP;

// For callers that only understand plain triangles.
class ZelVisMeshServices {
public:
    // Three float offsets a triangle, for operator delete: those of the triangles, then of the fans, then of the
    // strips, all with the same winding. The array pointer must come in as null.
    static HRESULT TransformFaceIntoSimpleTriangles(Zel3DFaceGP* face, unsigned int& triangleCount,
                                                    unsigned int** offsets);
};
