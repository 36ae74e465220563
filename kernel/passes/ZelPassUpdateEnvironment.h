#pragma once

#include "kernel/frames/ZelPass.h"
#include "platform/framework/ZelRef.h"

#include <cstdint>
#include <vector>

class Zel3DViewpoint;
class ZelVisInfinitePlane;
class ZelVisInfinitePlaneShadow;
class ZelVisInfinitePlaneUpdateData;
class l_ZelVisInfiniteEnvironment;

// Keeps the infinite environment in step with the scene: before the culling it finds the place of the ground, before
// the drawing it applies what was found and draws the shadows on the ground anew when they are due.
class ZelPassUpdateEnvironment : public ZelPass {
    ZEL_CLASS(ZelPassUpdateEnvironment, ZelPass)
    enum ZelPassUpdateEnvType : int { Geometry = 0, Drawing = 1 };
    ZelPassUpdateEnvironment(ZelSupport* support, ZelPassUpdateEnvType type, const char* name);
    ~ZelPassUpdateEnvironment() override;

    void UpdatePlaneShadows(ZelVisInfinitePlane& plane, const ZelVisInfinitePlaneUpdateData& data,
                            l_ZelVisInfiniteEnvironment& environment);

    // A square picture of what was drawn (255: nothing) becomes a soft shadow of four bytes a pixel in that colour.
    // blurType 0: the mean of a square; else weights that fall towards its border, those of type 2 faster.
    void SmoothTextureSoft(unsigned char* target, const unsigned char* coverage, int size, unsigned int blurType,
                           unsigned int blurSize, unsigned int red, unsigned int green, unsigned int blue,
                           unsigned int alphaReduction);

protected:
    void Execute(ZelFrameData* frame) override;

private:
    void DrawShadow(ZelVisInfinitePlane& plane, ZelVisInfinitePlaneShadow& shadow, bool showSpace,
                    l_ZelVisInfiniteEnvironment& environment);

    const ZelPassUpdateEnvType m_type;
    ZelRef<Zel3DViewpoint> m_light; // keeps its display lists, as the next one its memory
    std::vector<float> m_smoothing;
};
