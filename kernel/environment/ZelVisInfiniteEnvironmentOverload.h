// What changes the environment that a support shows without changing the environment itself. Each Create answers an
// object for the caller.
#pragma once

#include "kernel/core/Bits.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/environment/VisEnvironmentSource.h"
#include "platform/mathematics/ZelMathVector.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <optional>

class ZelVisInfiniteEnvironmentExtendedData;

class ZelVisInfiniteEnvironmentOverload : public zel::VisEnvironmentSource {
    ZEL_CLASS(ZelVisInfiniteEnvironmentOverload, ZelVizBaseIUnknown)
    void ApplicateOverload(ZelVisInfiniteEnvironmentExtendedData& data) const { Overload(data); }
    virtual void Overload(ZelVisInfiniteEnvironmentExtendedData&) const {}
};

// Takes parts of the environment away.
class ZelVisInfiniteEnvDeactivationOverload : public ZelVisInfiniteEnvironmentOverload {
    ZEL_CLASS(ZelVisInfiniteEnvDeactivationOverload, ZelVisInfiniteEnvironmentOverload)
    static ZelVisInfiniteEnvDeactivationOverload* Create() { return new ZelVisInfiniteEnvDeactivationOverload; }
    void Overload(ZelVisInfiniteEnvironmentExtendedData& data) const override;

    void DeactivateGrid() { Set(m_noGrid, true); }
    void RestoreGridActivation() { Set(m_noGrid, false); }
    void DeactivatePlane() { Set(m_noPlane, true); }
    void RestorePlaneActivation() { Set(m_noPlane, false); }
    void DeactivateLighting() { Set(m_noLighting, true); } // the support keeps its own lights and material
    void RestoreLightingActivation() { Set(m_noLighting, false); }
    void DeactivateBackground() { Set(m_noBackground, true); } // the support keeps its own colour
    void RestoreBackgroundActivation() { Set(m_noBackground, false); }
    void DeactivateGlow() { Set(m_noGlow, true); }
    void RestoreGlowActivation() { Set(m_noGlow, false); }

private:
    void Set(bool& part, bool isOff);
    bool m_noGrid = false, m_noPlane = false, m_noLighting = false, m_noBackground = false, m_noGlow = false;
};

// A grid with a place of its own. What isn't set is as the ground of the environment has it.
class ZelVisInfiniteEnvGridOverload : public ZelVisInfiniteEnvironmentOverload {
    ZEL_CLASS(ZelVisInfiniteEnvGridOverload, ZelVisInfiniteEnvironmentOverload)
    explicit ZelVisInfiniteEnvGridOverload(unsigned int keepGround) : m_keepGround(keepGround) {}
    static ZelVisInfiniteEnvGridOverload* Create(const ZelMathPointf& position, const ZelMathDirectionf& normal,
                                                 const ZelMathDirectionf& direction, float radius,
                                                 unsigned int keepGround); // 0: the environment loses its own
    void Overload(ZelVisInfiniteEnvironmentExtendedData& data) const override;

    void SetPosition(const ZelMathPointf& position, const ZelMathDirectionf& normal, const ZelMathDirectionf& direction,
                     float radius);
    void SetDeltaPosition(const ZelMathVector2Df& delta) { Set(m_delta, delta); } // within the plane; (1, 0) at first
    void SetRadius(float radius) { Set(m_radius, radius); }
    void SetFaddingStrength(unsigned int strength) { Set(m_fadingStrength, zel::Bits<4>(strength)); }
    void RestoreFaddingStrenght() { Set(m_fadingStrength, std::nullopt); }
    void SetRadialFadding(unsigned int fading) { Set(m_radialFading, zel::Bits<7>(fading)); }
    void RestoreRadialFadding() { Set(m_radialFading, std::nullopt); }
    // Only kept: planes cut the scene, never its ground and grid.
    void SetClippingMode(unsigned int mode) { Set(m_clipping, zel::Bits<1>(mode)); }
    void RestoreClippingMode() { Set(m_clipping, std::nullopt); }
    void SetGridStepNum(unsigned int main, unsigned int sub) { Set(m_steps, Steps{main, sub, 0}); }
    void SetGridStepSize(float step, unsigned int sub) { Set(m_steps, Steps{0, sub, std::abs(step)}); }
    void RestoreGridNum() { Set(m_steps, std::nullopt); }
    void SetColor(const ZelVisColor& main, const ZelVisColor& sub, const ZelVisColor& ground)
    {
        Set(m_colors, Colors{main, sub, ground});
    }
    void RestoreColor() { Set(m_colors, std::nullopt); }
    void SetWidth(unsigned int main, unsigned int sub) { Set(m_widths, Pair{main, sub}); }
    void RestoreWidth() { Set(m_widths, std::nullopt); }
    void SetLineType(unsigned int main, unsigned int sub) { Set(m_lineTypes, Pair{main, sub}); }
    void RestoreLineType() { Set(m_lineTypes, std::nullopt); }
    void SetGroundActivation(unsigned int on) { Set(m_ground, zel::Bits<1>(on)); }
    void RestoreGroundActivation() { Set(m_ground, std::nullopt); }

private:
    struct Steps {
        zel::Bits<12> main, sub;
        float size; // 0: by their number
    };
    struct Colors {
        ZelVisColor main, sub, ground;
    };
    struct Pair {
        zel::Bits<8> main, sub;
    };
    template<class T, class Value> void Set(T& member, const Value& value)
    {
        member = value;
        SetModify();
    }

    zel::Bits<1> m_keepGround;
    ZelMathPointf m_position;
    ZelMathDirectionf m_normal, m_direction;
    ZelMathVector2Df m_delta{1, 0};
    float m_radius = 0;
    std::optional<zel::Bits<4>> m_fadingStrength;
    std::optional<zel::Bits<7>> m_radialFading;
    std::optional<zel::Bits<1>> m_clipping, m_ground;
    std::optional<Steps> m_steps;
    std::optional<Colors> m_colors;
    std::optional<Pair> m_widths, m_lineTypes;
};

// The look of the space of hidden objects: greyed, below a veil of its colour.
class ZelVisInfiniteEnvNoShowSpaceOverload : public ZelVisInfiniteEnvironmentOverload {
    ZEL_CLASS(ZelVisInfiniteEnvNoShowSpaceOverload, ZelVisInfiniteEnvironmentOverload)
    static ZelVisInfiniteEnvNoShowSpaceOverload* Create() { return new ZelVisInfiniteEnvNoShowSpaceOverload; }
    void Overload(ZelVisInfiniteEnvironmentExtendedData& data) const override;
};

// For paper. Set it up before it is pushed.
class ZelVisInfiniteEnvPrintOverload : public ZelVisInfiniteEnvironmentOverload {
    ZEL_CLASS(ZelVisInfiniteEnvPrintOverload, ZelVisInfiniteEnvironmentOverload)
    static ZelVisInfiniteEnvPrintOverload* Create() { return new ZelVisInfiniteEnvPrintOverload; }
    void Overload(ZelVisInfiniteEnvironmentExtendedData& data) const override;

    void SetBasicMode(); // the environment as it is
    void SetWhiteBackgroundMode() { SetUniformBackgroundMode(255, 255, 255, 255); }
    void SetUniformBackgroundMode(int red, int green, int blue, int alpha); // and nothing else of the environment
    // For a picture drawn in tiles: size of a tile, width and height of the picture, all in pixels.
    void SetTileMode(unsigned int tile, unsigned int width, unsigned int height);

private:
    std::optional<ZelVisColor> m_background;
    float m_tileRatio = 0; // 0: no tiles
};

// Without the effects that are slow while a view moves.
class ZelVisInfiniteEnvRenderingQualityOverload : public ZelVisInfiniteEnvironmentOverload {
    ZEL_CLASS(ZelVisInfiniteEnvRenderingQualityOverload, ZelVisInfiniteEnvironmentOverload)
    static ZelVisInfiniteEnvRenderingQualityOverload* CreateDynamicQualityOverload(); // the same while someone has it
    ~ZelVisInfiniteEnvRenderingQualityOverload() override { _dynamicOverload = nullptr; }
    void Overload(ZelVisInfiniteEnvironmentExtendedData& data) const override;

private:
    static inline ZelVisInfiniteEnvRenderingQualityOverload* _dynamicOverload = nullptr;
};
