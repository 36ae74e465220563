#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/primitives/ZelLightSourceType.h"
#include "platform/mathematics/ZelMathVector.h"

// One light of a scene.
class Zel3DLightSourceGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel3DLightSourceGP, ZelGraphicPrimitive)
    ZEL_VIZ_KIND(Zel3DLightSourceGP, ZelVizMetaLight)

    struct Light {
        ZelLightSourceType type = ZelDirectionalLight;
        ZelLightSourceMode mode{};
        ZelMathPointf position{0, 0, 1};
        ZelMathDirectionf direction = ZelMathDirectionf::Raw(0, 0, -1);
        ZelMathDirectionf up = ZelMathDirectionf::Raw(0, 1, 0), right = ZelMathDirectionf::Raw(-1, 0, 0);
        float ambient[4] = {0, 0, 0, 1}, diffuse[4] = {0.5f, 0.5f, 0.5f, 1}, specular[4] = {0.7f, 0.7f, 0.7f, 1};
        float cutOff = 180, exponent = 0, innerAngle = 180; // of the spot, in degrees; 180: no cone
        float attenuation[3] = {1, 1, 1}, falloff[2] = {0, 1};
        float area[2] = {}, areaArray[2] = {};
    };

    Zel3DLightSourceGP() = default;
    Zel3DLightSourceGP(ZelLightSourceType type, ZelLightSourceMode mode, const ZelMathPointf& position,
                       const ZelMathDirectionf& direction, float cutOff, float exponent, float attenuation1,
                       float attenuation2, float attenuation3);
    Zel3DLightSourceGP(ZelLightSourceType type, ZelLightSourceMode mode, const ZelMathPointf& position,
                       const ZelMathDirectionf& direction, const ZelMathDirectionf& up, const ZelMathDirectionf& right,
                       const float* ambient, const float* diffuse, const float* specular, float cutOff, float exponent,
                       float innerAngle, float attenuation1, float attenuation2, float attenuation3, float falloff1,
                       float falloff2, float area1, float area2, const float* areaArray);

    const Light& GetLight() const { return m_light; }
    // The same in the order of the constructor; single floats may be null.
    void Get(ZelLightSourceType& type, ZelLightSourceMode& mode, ZelMathPointf& position, ZelMathDirectionf& direction,
             ZelMathDirectionf& up, ZelMathDirectionf& right, float* ambient, float* diffuse, float* specular,
             float* cutOff, float* exponent, float* innerAngle, float* attenuation1, float* attenuation2,
             float* attenuation3, float* falloff1, float* falloff2, float* area1, float* area2, float* areaArray) const;

    void SetApplicativeMode(unsigned int mode) { m_applicativeMode = mode; } // the application's
    unsigned int GetApplicativeMode() const { return m_applicativeMode; }

    void Draw(ZelRender& render) override;
    // Files keep type, mode, position, direction, colours, cut-off, exponent and attenuation.
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    Light m_light;
    unsigned int m_applicativeMode = 0;
};
