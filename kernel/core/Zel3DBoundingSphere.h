#pragma once

#include "kernel/core/ZelBoundingElement.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel2DBoundingBox;
class Zel4x4Matrix;
class ZelMathAxis;

class Zel3DBoundingSphere : public ZelBoundingElement {
    ZEL_CLASS(Zel3DBoundingSphere, ZelBoundingElement)
    Zel3DBoundingSphere() = default; // empty: SetState(Finite) after setting the fields
    Zel3DBoundingSphere(const ZelMathPointf& center, float radius, float pixelSize);
    explicit Zel3DBoundingSphere(const Zel2DBoundingBox& box);

    void operator+=(const Zel3DBoundingSphere& other);
    void operator*=(const Zel4x4Matrix& matrix); // the radius grows with the largest stretch
    void Stream(ZelStreamer& streamer, int reserved) override;
    void UnStream(ZelStreamer& streamer) override;

    // A sphere around what clipping planes leave of this one, maybe a larger one: the sides that the normals point to,
    // three floats for each point and normal. Planes that aren't orthogonal to each other leave it whole.
    void GetClippedBoundingSphere(Zel3DBoundingSphere& out, const float* points, const float* normals, int count) const;

    ZelMathPointf center;
    float radius = 1;
    float pixelSize = 0; // more radius on the screen, in millimetres: notes without it vanish from afar
};

// One orthonormal frame for clipping planes that are orthogonal to each other. Answers 1 and fills, for each plane, its
// offset along one of the frame's axes, that axis, and on which side the plane keeps: -1 above the offset, 1 below, 0
// undecided. Answers 0 for oblique planes.
int GetOrthoClipPlanes(ZelMathAxis& frame, float* offsets, int* axes, int* sides, const float* points,
                       const float* normals, int count);
