#pragma once

#include "kernel/vertexbuffers/ZelViz3DFace.h"

// Triangles for the GPU: their indices are vertex numbers and stay so.
class ZelViz3DFaceForBufferedFace : public ZelViz3DFace {
    ZEL_VIZ_KIND(ZelViz3DFaceForBufferedFace, ZelVizMetaFace)
    // From three vertex numbers a triangle, in this width or the one that they need.
    ZelViz3DFaceForBufferedFace(const unsigned int* vertexNumbers, unsigned int triangleCount, unsigned int width);
    ZelVizPrimitive* Duplicate() override { return new ZelViz3DFaceForBufferedFace(*this); }
    void Get(void*& triangles, unsigned int& triangleCount, void*& strips, unsigned int& stripCount,
             unsigned int*& stripSizes, void*& fans, unsigned int& fanCount, unsigned int*& fanSizes,
             unsigned int& width, int /*unpack*/)
    {
        ZelViz3DFace::Get(triangles, triangleCount, strips, stripCount, stripSizes, fans, fanCount, fanSizes, width, 0);
    }
};
