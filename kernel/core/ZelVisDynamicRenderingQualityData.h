// How far each effect is cut down in the frames that are drawn while the view moves.
#pragma once

#include <cstdint>

class ZelVisDynamicRenderingQualityData;

struct ZelVisSSAOQualityData {
    bool _deactivated = false;
    uint8_t _maxSamplingQuality = 2; // 0 to 3
    bool _noBlur = false;
    uint8_t _maxBlurLevel = 10; // 0 to 15
    bool operator==(const ZelVisSSAOQualityData&) const = default;
};

struct ZelVisMirrorQualityData {
    bool _noRedraw = false; // the mirrored scene stays as it was
    bool _noBlur = false;
    uint8_t _maxBlurNumPass = 31; // 0 to 31
};

struct ZelVisPlaneQualityData {
    bool _postponeShadows = true;
    bool _skipPositionUpdate = true;
};

struct ZelVisGlowQualityData {
    bool _deactivated = false;
    uint8_t _maxNumPass = 31; // 0 to 31
};

// What every new record starts with.
class ZelVisDefaultDynamicRenderingQualityData {
public:
    static void SetDefault(const ZelVisDynamicRenderingQualityData& quality);

    static inline ZelVisMirrorQualityData _mirror;
    static inline ZelVisPlaneQualityData _plane;
    static inline ZelVisGlowQualityData _glowOnScene, _glowOnBackground;
    static inline ZelVisSSAOQualityData _ssao;
};

class ZelVisDynamicRenderingQualityData {
    using Defaults = ZelVisDefaultDynamicRenderingQualityData;

public:
    ZelVisMirrorQualityData _mirror = Defaults::_mirror;
    ZelVisPlaneQualityData _plane = Defaults::_plane;
    ZelVisGlowQualityData _glowOnScene = Defaults::_glowOnScene;
    ZelVisGlowQualityData _glowOnBackground = Defaults::_glowOnBackground;
    ZelVisSSAOQualityData _ssao = Defaults::_ssao;
};

inline void ZelVisDefaultDynamicRenderingQualityData::SetDefault(const ZelVisDynamicRenderingQualityData& quality)
{
    _mirror = quality._mirror;
    _plane = quality._plane;
    _glowOnScene = quality._glowOnScene;
    _glowOnBackground = quality._glowOnBackground;
    _ssao = quality._ssao;
}
