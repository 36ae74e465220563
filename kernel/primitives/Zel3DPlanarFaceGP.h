#pragma once

#include "kernel/primitives/Zel3DFaceGP.h"

// A face in one plane, with one normal. Renders that cull back faces leave it out when it looks away.
class Zel3DPlanarFaceGP : public Zel3DFaceGP {
    ZEL_CLASS(Zel3DPlanarFaceGP, Zel3DFaceGP)
    Zel3DPlanarFaceGP() = default;
    Zel3DPlanarFaceGP(const float* vertices, int vertexFloats, const float* normal, const int* triangles,
                      int triangleCount, const int* strips, int stripCount, const int* stripSizes, const int* fans,
                      int fanCount, const int* fanSizes, const float* textures, int textureDimension,
                      char allocationMode, float sag = 1)
        : Zel3DFaceGP(vertices, vertexFloats, normal, 3, triangles, triangleCount, strips, stripCount, stripSizes, fans,
                      fanCount, fanSizes, textures, textureDimension, allocationMode, nullptr, sag)
    {
    }
    Zel3DFaceGP* Clone() const override;
    void Draw(ZelRender& render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
};
