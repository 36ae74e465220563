// The disc and the grid of the ground, and their colours.
#include "kernel/environment/ZelVisInfiniteEnvironmentExtendedData.h"
#include "kernel/environment/ZelVisInfiniteLight.h"
#include "kernel/environment/ZelVisInfinitePlane.h"
#include "kernel/render/ZelRender.h"
#include "kernel/supports/ZelSupport.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {
// Alpha, the fourth float of a colour, stays as it is, because the fade towards the rim and the
// ends lives there. The array needs at least 4 * count floats.
void SetRGB(std::vector<float>& colors, const ZelVisColorf& color, size_t count)
{
    for (size_t i = 0; i < count; ++i) {
        colors[4 * i] = color.red;
        colors[4 * i + 1] = color.green;
        colors[4 * i + 2] = color.blue;
    }
}

bool AreEqual(const ZelVisColorf& a, const ZelVisColorf& b)
{
    return a.red == b.red && a.green == b.green && a.blue == b.blue && a.alpha == b.alpha;
}
}

// --- Colours ---

void ZelVisInfinitePlane::SetColors(const ZelVisPlaneEnvData& data, const list<ZelVisInfiniteLight>& lights,
                                    const ZelVisColorf& ambient)
{
    _mainGrid._color = data._gridCol;
    _subGrid._color = data._subGridCol;
    _groundColor = data._color;
    // In the automatic modes InitDraw derives the colours from the background, so lights and
    // ambient don't count there.
    _autoColor = data._colorMode != ZelVisPlaneEnvData::ZelVisColorManual &&
                 data._colorMode != ZelVisPlaneEnvData::ZelVisBiColorManual;
    if (_autoColor) return;

    const bool hasTwo = data._colorMode == ZelVisPlaneEnvData::ZelVisBiColorManual;
    _horizonColor = hasTwo ? data._colorBackgound : data._color;
    if (!data._lightColorActivation) return;
    ZelVisInfiniteLight::Diffuse sum{0, 0, 0, 1};
    for (int i = 0; i < lights.Count(); ++i) {
        // This reads _normal, which therefore has to be set before the colours.
        const auto light = lights[i]->ComputeDiffuseLight(ZelMathDirectionf(_normal));
        sum.red += light.red, sum.green += light.green, sum.blue += light.blue;
    }
    // Without lights the sum is black and only the ambient part remains. The alpha is put back
    // afterwards, so that lighting changes nothing but red, green and blue.
    for (ZelVisColorf* const color : {&_groundColor, &_horizonColor}) {
        const float alpha = color->alpha;
        const ZelVisColorf lit(sum.red * color->red, sum.green * color->green, sum.blue * color->blue, 1);
        *color = lit * data._kDiff + ambient * data._kAmb;
        color->alpha = alpha;
    }
}

// Light on dark backgrounds, dark on light ones.
void ZelVisInfinitePlane::InitDraw(const ZelRender& render)
{
    // This comes before the early return, since a material needs it with manual colours, too.
    if (_material) _material->UpdateForDraw();
    const ZelSupport* const support = render.GetSupport();
    if (!_autoColor || !support) return;
    float r = 0, g = 0, b = 0;
    support->GetBackgroundColor(&r, &g, &b);
    // The weights add up to about 1, so black gives 0 and white nearly 1.
    const float light = 0.3083f * r + 0.52583f * g + 0.16583f * b;
    // Mixes an alpha for white with one for black, both on a scale of bytes: at a light of 0.5 the
    // ground gets (204 + 116) / 2 = 160 before the scaling.
    const auto alpha = [light](float onLight, float onDark) {
        return (onLight * light + onDark * (1 - light)) * ZelVisColor::_ratioToFloat;
    };
    const bool isLight = light > 0.39f;
    // A part of the background plus some white: with 0.25 and 0.75, a channel of 0.2 becomes 0.8.
    const auto tint = [&](float part, float white) {
        return ZelVisColorf(part * r + white, part * g + white, part * b + white, 1);
    };
    ZelVisColorf ground = isLight ? ZelVisColorf(1, 1, 1, 1) : tint(0.25f, 0.75f);
    ZelVisColorf main = isLight ? ZelVisColorf(0, 0, 0, 1) : ZelVisColorf(1, 1, 1, 1);
    ZelVisColorf sub = tint(isLight ? 0.5f : 1, 0);
    ground.alpha = alpha(204, 116);
    main.alpha = alpha(116, 71);
    sub.alpha = alpha(61, 61);

    // The arrays are rewritten only when the background has changed the colour. The -1 makes the
    // next UpdatePlaneAlpha write the alphas again, as the colour's own alpha may differ now.
    if (!AreEqual(ground, _groundColor)) {
        _groundColor = ground;
        _planeAlpha = -1;
        if (!_groundColors.empty()) SetRGB(_groundColors, ground, 2 * GroundSegments);
    }
    const auto change = [this](Grid& grid, const ZelVisColorf& color) {
        if (AreEqual(color, grid._color)) return;
        grid._color = color;
        _gridAlpha = -1;
        SetRGB(grid._colors, color, grid._colors.size() / 4);
    };
    change(_mainGrid, main);
    change(_subGrid, sub);
}

namespace {
// Compares with the alpha applied last, not the one asked for last, so that small steps add up:
// from 0.5, 0.503 is skipped but 0.504 is applied.
bool IsVisibleChange(float before, float after) { return std::abs(before - after) * 255 >= 1; }
}

void ZelVisInfinitePlane::UpdatePlaneAlpha(float alpha)
{
    if (!IsVisibleChange(_planeAlpha, alpha)) return;
    _planeAlpha = alpha;
    // An eighth of the floats is half of the colours, the inner polygon. The rim comes after it
    // and must keep its alpha of 0.
    for (size_t i = 0; i < _groundColors.size() / 8; ++i) _groundColors[4 * i + 3] = _groundColor.alpha * alpha;
}

void ZelVisInfinitePlane::UpdateGridAlpha(float alpha)
{
    if (!IsVisibleChange(_gridAlpha, alpha)) return;
    _gridAlpha = alpha;
    // A line has three colours of four floats, and 7 is the alpha of the middle one. Both ends
    // stay at 0.
    for (Grid* const grid : {&_mainGrid, &_subGrid})
        for (size_t i = 0; i < grid->_weights.size(); ++i)
            grid->_colors[12 * i + 7] = grid->_weights[i] * grid->_color.alpha * alpha;
}

// --- The disc ---

void ZelVisInfinitePlane::BuildGround(const ZelVisPlaneEnvData& data)
{
    constexpr unsigned int n = GroundSegments;
    // The rim lies inside the unit disc, and the fading ratio is a percentage of it: 50 puts the
    // inner polygon at a radius of 0.4.
    constexpr float rim = 0.8f;
    const auto addRing = [&](float radius, float alpha) {
        for (unsigned int i = 0; i < n; ++i) {
            const double angle = 2 * std::numbers::pi * i / n;
            const float place[] = {float(radius * std::cos(angle)), float(radius * std::sin(angle)), 0};
            const float color[] = {_groundColor.red, _groundColor.green, _groundColor.blue, alpha};
            _groundVertices.insert(_groundVertices.end(), place, place + 3);
            _groundColors.insert(_groundColors.end(), color, color + 4);
        }
    };
    addRing(rim * float(data._radialRatioFading) * 0.01f, _groundColor.alpha);
    addRing(rim, 0);

    // The inner polygon from side to side, which ends opposite to its beginning; there the ring begins.
    for (unsigned int k = 0; k < n; ++k) _groundIndices.push_back(k % 2 ? (k + 1) / 2 : (n - k / 2) % n);
    // The inner strip runs 0, 1, 49, 2, 48 and so on to 25, so the ring starts with 25 and 75. It
    // takes n + 1 pairs, because the first has to come again to close it.
    for (unsigned int k = 0; k <= n; ++k) {
        const unsigned int i = (n / 2 + k) % n;
        _groundIndices.push_back(i);
        _groundIndices.push_back(i + n);
    }
}

// --- The grid ---

namespace {
// A chord of the unit circle, fading out towards its ends and towards the rim. axis 0: of one x, 1: of one y
void AddLine(ZelVisInfinitePlane::Grid& grid, int axis, float t)
{
    // For t = 0.6 the line reaches 0.8 to both sides and has a weight of 0.4. The maximum keeps
    // the root from a negative value.
    const float half = std::sqrt(std::max(1 - t * t, 0.f)), weight = std::clamp(1 - std::abs(t), 0.f, 1.f);
    for (const float along : {half, 0.f, -half}) {
        const float place[] = {axis ? along : t, axis ? t : along, 0};
        // Only the weight goes in here; UpdateGridAlpha multiplies it by the alphas of the grid
        // and the view.
        const float color[] = {grid._color.red, grid._color.green, grid._color.blue, along == 0 ? weight : 0};
        grid._vertices.insert(grid._vertices.end(), place, place + 3);
        grid._colors.insert(grid._colors.end(), color, color + 4);
    }
    grid._weights.push_back(weight);
}
}

void ZelVisInfinitePlane::BuildGrid(const ZelVisPlaneEnvExtendedData& data)
{
    _mainGrid._width = data._gridWidth;
    _mainGrid._lineType = data._gridLineType;
    _subGrid._width = data._subGridWidth;
    _subGrid._lineType = data._subGridLineType;
    if (data.IsGridOverload()) return; // which has a plane of its own

    constexpr int mostLines = 4096; // in one direction; sub lines go first
    // A positive step is a length in the scene and is divided by _size, so there are no such lines
    // before the size is known. Otherwise the lines divide the disc evenly.
    const float step = data._gridStepSize;
    const bool fixedStep = step > 0;
    if (fixedStep && !(_size > 0)) return;
    int mainCount = data._gridActivation ? int(data._gridNum) : 0;
    if (mainCount == 0) {
        if (!fixedStep) return;
        // One line more on each side than fits, so that a shift by less than a step leaves no gap
        // at the rim: size 10 and step 3 give 9 lines, from 1.2 to -1.2. The limit applies before
        // the conversion, which a tiny step would overflow.
        mainCount = int(std::min(2 * std::trunc(_size / step) + 3, float(mostLines)));
    }
    // At least two, because mainCount - 1 is a divisor below.
    mainCount = std::clamp(mainCount, 2, mostLines);
    const int subCount =
        data._gridActivation ? std::min(int(data._subGridNum), (mostLines - mainCount) / (mainCount - 1)) : 0;
    // 11 main lines with 4 sub lines in each gap make 51.
    const int count = mainCount + (mainCount - 1) * subCount;

    // Lines of a fixed step keep their places in the scene when the plane moves within itself.
    double start[] = {-1, -1}, advance = 2.0 / (count - 1);
    if (fixedStep) {
        const double half = (mainCount - 1) * double(step) * 0.5 / _size;
        const float moved[] = {data._deltaPosition.x, data._deltaPosition.y};
        // Whole steps don't change the pattern, so only the remainder counts: a move of 7 with a
        // step of 3 shifts the lines by 1 / _size.
        for (int axis = 0; axis < 2; ++axis) start[axis] = half - std::fmod(double(moved[axis]), double(step)) / _size;
        advance = -2 * half / (count - 1);
    }
    for (int i = 0; i < count; ++i)
        for (int axis = 0; axis < 2; ++axis) {
            // Computed from i instead of summed up, so that errors don't grow. The tolerance keeps
            // a line that rounding has put just outside the rim, and the clamp brings it back.
            const double t = start[axis] + i * advance;
            if (std::abs(t) <= 1 + 1e-9)
                AddLine(i % (subCount + 1) ? _subGrid : _mainGrid, axis, std::clamp(float(t), -1.f, 1.f));
        }
}
