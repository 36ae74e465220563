#include "kernel/primitives/Zel3DLightSourceGP.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>

Zel3DLightSourceGP::Zel3DLightSourceGP(ZelLightSourceType type, ZelLightSourceMode mode, const ZelMathPointf& position,
                                       const ZelMathDirectionf& direction, float cutOff, float exponent,
                                       float attenuation1, float attenuation2, float attenuation3)
    : m_light{.type = type,
              .mode = mode,
              .position = position,
              .direction = direction,
              .up = ZelMathDirectionf::Raw(0, 0, 0),
              .right = ZelMathDirectionf::Raw(0, 0, 0),
              .diffuse = {1, 1, 1, 1},
              .specular = {1, 1, 1, 1},
              .cutOff = cutOff,
              .exponent = exponent,
              .innerAngle = cutOff,
              .attenuation = {attenuation1, attenuation2, attenuation3}}
{
}

Zel3DLightSourceGP::Zel3DLightSourceGP(ZelLightSourceType type, ZelLightSourceMode mode, const ZelMathPointf& position,
                                       const ZelMathDirectionf& direction, const ZelMathDirectionf& up,
                                       const ZelMathDirectionf& right, const float* ambient, const float* diffuse,
                                       const float* specular, float cutOff, float exponent, float innerAngle,
                                       float attenuation1, float attenuation2, float attenuation3, float falloff1,
                                       float falloff2, float area1, float area2, const float* areaArray)
    : m_light{.type = type,
              .mode = mode,
              .position = position,
              .direction = direction,
              .up = up,
              .right = right,
              .cutOff = cutOff,
              .exponent = exponent,
              .innerAngle = innerAngle,
              .attenuation = {attenuation1, attenuation2, attenuation3},
              .falloff = {falloff1, falloff2},
              .area = {area1, area2},
              .areaArray = {areaArray[0], areaArray[1]}}
{
    std::copy_n(ambient, 4, m_light.ambient);
    std::copy_n(diffuse, 4, m_light.diffuse);
    std::copy_n(specular, 4, m_light.specular);
}

void Zel3DLightSourceGP::Get(ZelLightSourceType& type, ZelLightSourceMode& mode, ZelMathPointf& position,
                             ZelMathDirectionf& direction, ZelMathDirectionf& up, ZelMathDirectionf& right,
                             float* ambient, float* diffuse, float* specular, float* cutOff, float* exponent,
                             float* innerAngle, float* attenuation1, float* attenuation2, float* attenuation3,
                             float* falloff1, float* falloff2, float* area1, float* area2, float* areaArray) const
{
    type = m_light.type;
    mode = m_light.mode;
    position = m_light.position;
    direction = m_light.direction;
    up = m_light.up;
    right = m_light.right;
    std::copy_n(m_light.ambient, 4, ambient);
    std::copy_n(m_light.diffuse, 4, diffuse);
    std::copy_n(m_light.specular, 4, specular);
    const auto give = [](float* out, float value) {
        if (out) *out = value;
    };
    give(cutOff, m_light.cutOff);
    give(exponent, m_light.exponent);
    give(innerAngle, m_light.innerAngle);
    give(attenuation1, m_light.attenuation[0]);
    give(attenuation2, m_light.attenuation[1]);
    give(attenuation3, m_light.attenuation[2]);
    give(falloff1, m_light.falloff[0]);
    give(falloff2, m_light.falloff[1]);
    give(area1, m_light.area[0]);
    give(area2, m_light.area[1]);
    std::copy_n(m_light.areaArray, 2, areaArray);
}

void Zel3DLightSourceGP::Draw(ZelRender& render) { render.DrawLightSource(*this); }

void Zel3DLightSourceGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagLightSource);
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteInt(m_light.type, 0);
    streamer.WriteInt(m_light.mode, 0);
    streamer.WriteFloat(m_light.position.Data(), 3);
    streamer.WriteFloat(m_light.direction.Data(), 3);
    for (const float* color : {m_light.ambient, m_light.diffuse, m_light.specular}) streamer.WriteFloat(color, 4);
    streamer.WriteFloat(m_light.cutOff);
    streamer.WriteFloat(m_light.exponent);
    streamer.WriteFloat(m_light.attenuation, 3);
}

void Zel3DLightSourceGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    int type = 0, mode = 0;
    streamer.ReadInt(type);
    streamer.ReadInt(mode);
    m_light.type = ZelLightSourceType(type);
    m_light.mode = ZelLightSourceMode(mode);
    streamer.ReadFloat(m_light.position.Data(), 3);
    streamer.ReadFloat(m_light.direction.Data(), 3);
    for (float* color : {m_light.ambient, m_light.diffuse, m_light.specular}) streamer.ReadFloat(color, 4);
    streamer.ReadFloat(m_light.cutOff);
    streamer.ReadFloat(m_light.exponent);
    streamer.ReadFloat(m_light.attenuation, 3);
}
