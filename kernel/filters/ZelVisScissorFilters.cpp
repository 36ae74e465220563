#include "kernel/filters/ZelVisScissorFilters.h"

#include "kernel/filters/l_ZelVisScissorFilter.h"
#include "kernel/settings/ZelVisualizationSettings.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

const unsigned int ZelVisPolygonalScissorFilter::_sZelVisPolygonalScissorFilterType = NewType();
const unsigned int ZelVisCircularScissorFilter::_sZelVisCircularScissorFilterType = NewType();

ZelVisScissorFilter::ZelVisScissorFilter()
{
    SetLetter(ZelRef<l_ZelVisScissorFilter>::Take(new l_ZelVisScissorFilter).Get());
}

l_ZelVisScissorFilter* ZelVisScissorFilter::Letter() const { return static_cast<l_ZelVisScissorFilter*>(GetLetter()); }

void ZelVisScissorFilter::SetBoundariesVisible(const unsigned int visible)
{
    Letter()->SetBoundariesVisible(visible);
    Changed();
}

// --- Polygons ---

ZelVisPolygonalScissorFilter::ZelVisPolygonalScissorFilter(const int count, const float* points,
                                                           const ZelMathPointf& origin, const ZelMathDirectionf& first,
                                                           const ZelMathDirectionf& second,
                                                           const ZelGraphicAttributeSet& attributes)
{
    SetPolygonAndPlane(count, points, origin, first, second, attributes);
}

bool ZelVisPolygonalScissorFilter::IsATypeOfFilter(unsigned int type)
{
    return type == _sZelVisPolygonalScissorFilterType || ZelVisFilter::IsATypeOfFilter(type);
}

void ZelVisPolygonalScissorFilter::SetPolygonAndPlane(const int count, const float* points, const ZelMathPointf& origin,
                                                      const ZelMathDirectionf& first, const ZelMathDirectionf& second,
                                                      const ZelGraphicAttributeSet& attributes)
{
    Letter()->SetData(count, points, origin, first, second, attributes);
    Changed();
}

void ZelVisPolygonalScissorFilter::GetPolygonAndPlane(int* count, float** points, ZelMathPointf& origin,
                                                      ZelMathDirectionf& first, ZelMathDirectionf& second,
                                                      ZelGraphicAttributeSet* attributes)
{
    Letter()->GetData(count, points, origin, first, second, attributes);
}

// --- Circles ---

namespace {
// On the circle, so that no side is farther from it than the accuracy asks.
std::vector<float> MakeCircle(const float* centre, float radius)
{
    const double sag = ZelGet2DAccuracyMode() == 1 ? ZelGet2DFixedAccuracy() : ZelGet2DProportionnalAccuracy();
    constexpr double mostSides = 10000;
    const double half = std::acos(std::clamp(1 - sag / double(radius), -1., 1.)); // the angle of half a side
    const int count = int(std::clamp(std::numbers::pi / half + 0.5, 3., mostSides));
    const float step = float(std::numbers::pi / count);
    std::vector<float> points;
    for (int i = 0; i < count; ++i) {
        const float angle = step * float(2 * i + 1);
        points.push_back(centre[0] + radius * std::cos(angle));
        points.push_back(centre[1] + radius * std::sin(angle));
    }
    return points;
}
}

ZelVisCircularScissorFilter::ZelVisCircularScissorFilter(const float* centre, const float radius,
                                                         const ZelMathPointf& origin, const ZelMathDirectionf& first,
                                                         const ZelMathDirectionf& second,
                                                         const ZelGraphicAttributeSet& attributes)
{
    SetCircleAndPlane(centre, radius, origin, first, second, attributes);
}

bool ZelVisCircularScissorFilter::IsATypeOfFilter(unsigned int type)
{
    return type == _sZelVisCircularScissorFilterType || ZelVisFilter::IsATypeOfFilter(type);
}

void ZelVisCircularScissorFilter::SetCircleAndPlane(const float* centre, const float radius,
                                                    const ZelMathPointf& origin, const ZelMathDirectionf& first,
                                                    const ZelMathDirectionf& second,
                                                    const ZelGraphicAttributeSet& attributes)
{
    if (!centre || !(radius > 0) || !std::isfinite(radius)) return;
    std::copy_n(centre, 2, m_centre);
    m_radius = radius;
    const std::vector<float> points = MakeCircle(centre, radius);
    Letter()->SetData(int(points.size() / 2), points.data(), origin, first, second, attributes);
    Changed();
}

void ZelVisCircularScissorFilter::GetCircleAndPlane(float** centre, float* radius, ZelMathPointf& origin,
                                                    ZelMathDirectionf& first, ZelMathDirectionf& second,
                                                    ZelGraphicAttributeSet* attributes)
{
    *centre = m_centre;
    *radius = m_radius;
    int count;
    float* points;
    Letter()->GetData(&count, &points, origin, first, second, attributes);
}
