#include "kernel/environment/ZelVisInfiniteEnvironmentOverload.h"

#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"
#include "kernel/settings/ZelVisualizationSettings.h"

#include <algorithm>

// --- Deactivation ---

void ZelVisInfiniteEnvDeactivationOverload::Set(bool& part, bool isOff)
{
    part = isOff;
    SetModify();
}

void ZelVisInfiniteEnvDeactivationOverload::Overload(ZelVisInfiniteEnvironmentExtendedData& data) const
{
    if (m_noGrid) data._plane._gridActivation = 0;
    if (m_noPlane) data._plane._activation = 0;
    if (m_noLighting) {
        data._lights.clear();
        data._overloadLights = false;
        data._globalIllumination._activation = 0;
    }
    if (m_noBackground) {
        data._backgrounds.clear();
        data._overloadBackground = false;
    }
    if (m_noGlow) data._glow._activationOnBackground = data._glow._activationOnScene = 0;
}

// --- Grid ---

ZelVisInfiniteEnvGridOverload* ZelVisInfiniteEnvGridOverload::Create(const ZelMathPointf& position,
                                                                     const ZelMathDirectionf& normal,
                                                                     const ZelMathDirectionf& direction, float radius,
                                                                     unsigned int keepGround)
{
    auto* overload = new ZelVisInfiniteEnvGridOverload(keepGround);
    overload->SetPosition(position, normal, direction, radius);
    return overload;
}

void ZelVisInfiniteEnvGridOverload::SetPosition(const ZelMathPointf& position, const ZelMathDirectionf& normal,
                                                const ZelMathDirectionf& direction, float radius)
{
    m_position = position;
    m_normal = normal;
    m_direction = direction;
    SetRadius(radius);
}

void ZelVisInfiniteEnvGridOverload::Overload(ZelVisInfiniteEnvironmentExtendedData& data) const
{
    ZelVisPlaneEnvExtendedData& grid = *data._plane.GridOverload(1);
    if (!m_keepGround) data._plane._groundActivation = 0;

    grid._positionMode = ZelVisPlaneEnvData::ZelVisPositionManualWithZBuffer;
    grid._origin = m_position;
    grid._normal = m_normal;
    grid._direction = m_direction;
    grid._radius = m_radius;
    grid._deltaPosition = m_delta;
    grid._backgroundGeneration = grid._lightColorActivation = 0;
    grid._backFaceActivation = grid._gridActivation = 1;

    grid._gridClipping = m_clipping.value_or(0);
    if (m_fadingStrength) grid._fadingStrength = *m_fadingStrength;
    if (m_radialFading) grid._radialRatioFading = *m_radialFading;
    if (m_ground) grid._groundActivation = *m_ground;
    if (m_steps) {
        grid._gridNum = m_steps->main;
        grid._subGridNum = m_steps->sub;
        grid._gridStepSize = m_steps->size;
    }
    if (m_colors) {
        grid._colorMode = ZelVisPlaneEnvData::ZelVisBiColorManual;
        grid._gridCol = m_colors->main;
        grid._subGridCol = m_colors->sub;
        grid._color = m_colors->ground;
    }
    if (m_widths) {
        grid._gridWidth = m_widths->main;
        grid._subGridWidth = m_widths->sub;
    }
    if (m_lineTypes) {
        grid._gridLineType = m_lineTypes->main;
        grid._subGridLineType = m_lineTypes->sub;
    }
}

// --- Hidden objects ---

void ZelVisInfiniteEnvNoShowSpaceOverload::Overload(ZelVisInfiniteEnvironmentExtendedData& data) const
{
    unsigned int red = 150, green = 185, blue = 165;
    ZelGetNoShowBackgroundRGB(&red, &green, &blue);
    const ZelVisColor veil{int(red), int(green), int(blue), 128};

    for (ZelVisBackgroundEnvExtendedData& background : data._backgrounds) {
        background._color.Desaturate();
        if (!background.GetSkyData()) continue;
        ZelVisSkyEnvData sky = *background.GetSkyData();
        sky._color.Desaturate();
        sky._skyLineCol.Desaturate();
        background.Modify(sky);
    }
    if (!data._backgrounds.empty()) {
        ZelVisBackgroundEnvData record;
        record._color = veil;
        data._backgrounds.emplace_back(record).SetPriority(2); // above the others
    }

    const auto tint = [&](ZelVisPlaneEnvData& plane) {
        for (ZelVisColor* color : {&plane._color, &plane._colorBackgound, &plane._gridCol, &plane._subGridCol}) {
            const uint8_t alpha = color->alpha; // the ground stays as opaque as it was
            color->Desaturate().AlphaBlend(veil);
            color->alpha = alpha;
        }
    };
    tint(data._plane);
    if (ZelVisPlaneEnvExtendedData* grid = data._plane.GridOverload(0)) tint(*grid);
}

// --- Paper ---

void ZelVisInfiniteEnvPrintOverload::SetBasicMode()
{
    m_background.reset();
    m_tileRatio = 0;
}

void ZelVisInfiniteEnvPrintOverload::SetUniformBackgroundMode(int red, int green, int blue, int alpha)
{
    m_background = ZelVisColor(red, green, blue, alpha);
}

void ZelVisInfiniteEnvPrintOverload::SetTileMode(unsigned int tile, unsigned int width, unsigned int height)
{
    if (tile > 0 && (width >= tile || height >= tile)) m_tileRatio = float(width) / float(tile);
}

void ZelVisInfiniteEnvPrintOverload::Overload(ZelVisInfiniteEnvironmentExtendedData& data) const
{
    if (m_background) {
        ZelVisPlaneEnvData noPlane;
        noPlane._activation = 0;
        data._plane.Modify(noPlane);
        if (ZelVisPlaneEnvExtendedData* grid = data._plane.GridOverload(0)) grid->_activation = 0;

        ZelVisBackgroundEnvData background;
        background._color = *m_background;
        data._backgrounds.assign(1, ZelVisBackgroundEnvExtendedData(background));
        data._overloadBackground = true;
        data._lights.clear();
        data._overloadLights = false;
        data._globalIllumination._activation = 0;
        data._glow._activationOnBackground = data._glow._activationOnScene = 0;
    }
    if (m_tileRatio > 0) {
        data._plane._tilePrinting = true;
        // Shadows keep their size on paper though each tile shows only a part.
        ZelVisSSAOGIEnvData* occlusion = data._globalIllumination.GetSSAOData();
        if (data._globalIllumination._activation && occlusion && occlusion->_adaptativeRadius)
            occlusion->_adaptativeMaxRadius = std::min(occlusion->_adaptativeMaxRadius * m_tileRatio, 0.33f);
    }
}

// --- Moving views ---

ZelVisInfiniteEnvRenderingQualityOverload* ZelVisInfiniteEnvRenderingQualityOverload::CreateDynamicQualityOverload()
{
    if (_dynamicOverload)
        _dynamicOverload->AddRef();
    else
        _dynamicOverload = new ZelVisInfiniteEnvRenderingQualityOverload;
    return _dynamicOverload;
}

void ZelVisInfiniteEnvRenderingQualityOverload::Overload(ZelVisInfiniteEnvironmentExtendedData& data) const
{
    if (data._globalIllumination.GetSSAOData()) data._globalIllumination.Modify(ZelVisUniformGIEnvData());
    data._glow._activationOnScene = data._glow._activationOnBackground = 0;
    data._plane._mirrorCoef = 0;
}
