/*
 * Adds blur settings to a planar face and gives it a drawing operation of its own. The settings
 * are only stored here and have no effect on the geometry.
 */
#pragma once

#include "kernel/primitives/Zel3DPlanarFaceGP.h"

// The surface of a mirror: renders that draw show the reflected scene on it.
class Zel3DMirrorGP : public Zel3DPlanarFaceGP {
    ZEL_CLASS(Zel3DMirrorGP, Zel3DPlanarFaceGP)
    Zel3DMirrorGP(const float* vertices, const int vertexFloats, const float* normal, const int* triangles,
                  const int triangleCount, const int* strips, const int stripCount, const int* stripSizes,
                  const int* fans, const int fanCount, const int* fanSizes, const float* textures,
                  const int textureDimension);
    void Draw(ZelRender& render) override;

    // Takes both values as they come, without a range check.
    void SetBlurring(float level, unsigned int passes) { m_blurLevel = level, m_blurPasses = passes; }
    float GetBlurringLevel() const { return m_blurLevel; } // 0: a clear image
    unsigned int GetBlurringNumPass() const { return m_blurPasses; }

private:
    float m_blurLevel = 0;
    // With level 0 above, a new mirror shows a clear image until SetBlurring is called.
    unsigned int m_blurPasses = 1;
};
