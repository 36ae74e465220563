// Backgrounds as frames draw them: a shape in a cube from -1 to 1 around the eye, with its materials.
#pragma once

#include "kernel/core/ZelUseRef.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelVisBackgroundEnvExtendedData;
class ZelVisInfinitePlane;
class ZelVisLightEnvExtendedData;
class ZelVisPlaneEnvData;

class ZelVisInfiniteBackground : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisInfiniteBackground, ZelVizBaseIUnknown)
    void SetPriority(unsigned int priority) { _priority = priority; } // lower ones are drawn first

    unsigned int _kind = 0;
    unsigned int _priority = 0;
};

// Each Create answers an object for the caller, or null when the record is of another kind.
class ZelVisInfiniteBgBasic : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgBasic* Create(const ZelVisBackgroundEnvExtendedData& data);
};

class ZelVisInfiniteBgWithShaderForSky : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgWithShaderForSky* Create(const ZelVisBackgroundEnvExtendedData& data);
};

class ZelVisInfiniteBgWithTextures : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgWithTextures* Create(const ZelVisBackgroundEnvExtendedData& data);
};

class ZelVisInfiniteBgWithCustomShader : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgWithCustomShader* Create(const ZelVisBackgroundEnvExtendedData& data);
};

class ZelVisInfiniteBg2DTexture : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBg2DTexture* Create(const ZelVisBackgroundEnvExtendedData& data);
};

class ZelVisInfiniteBgWithShaderForSun : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgWithShaderForSun* Create(const ZelVisLightEnvExtendedData& light,
                                                    const ZelVisPlaneEnvData& plane);
};

// The ground's colour from its rim up to the horizon.
class ZelVisInfiniteBgForPlane : public ZelVisInfiniteBackground {
public:
    static ZelVisInfiniteBgForPlane* Create(const ZelVisInfinitePlane& plane, const ZelVisPlaneEnvData& data);
};
