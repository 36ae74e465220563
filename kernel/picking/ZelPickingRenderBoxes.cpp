// What is picked by boxes: texts and images, which keep their size on the screen, characters, and voxels.
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/primitives/ZelVizVoxelIterator.h"
#include "kernel/render/ScreenBox.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <algorithm>
#include <cmath>

using namespace zel;

// --- Texts and images ---

// Two triangles where the picture has the box: around the pixel of its anchor, at the anchor's depth.
void ZelPickingRender::PickBox(const float* anchor, const ScreenBox& box, bool isCovering)
{
    const ZelMathPointf place(anchor[0], anchor[1], anchor[2]);
    const ZelMathPoint2Df pixel = ToPixel(place);
    const Ray through = GetRay(pixel.x, pixel.y);
    float depth = 0;
    if (!IsIn2D()) {
        const float square = through.direction.SquareNorm();
        depth = square > 0 ? through.direction * (place - through.nearPoint) / square : -1;
        if (depth < 0 || depth > 1) return;
        if (!m_seen.HasPlace(m_path->GetMatrix() * place, GetMargin(&place, 1).slack)) return;
    }
    const float left = std::floor(pixel.x + 0.01f) + float(box.x);
    const float bottom = m_height - std::floor(m_height - pixel.y + 0.01f) - float(box.y);
    const float xs[] = {left, left + float(box.width)}, ys[] = {bottom, bottom - float(box.height)};
    ZelMathPointf corners[4];
    for (int i = 0; i < 4; ++i) {
        const Ray ray = GetRay(xs[i == 1 || i == 2], ys[i / 2]);
        corners[i] = ray.nearPoint + depth * ray.direction;
    }

    const VisibleSpace seen = m_seen;
    if (!IsIn2D()) m_seen = m_seen.GetScissors();
    bool isHit = false;
    for (const int i : {1, 2}) {
        const float *const a = corners[0].Data(), *const b = corners[i].Data(), *const c = corners[i + 1].Data();
        isHit = isHit || (IsIn2D() ? PickTriangle2D(a, b, c, 0) : PickTriangle3D(a, b, c, nullptr, 0));
    }
    m_seen = seen;
    if (!isHit) return;
    m_path->SetCovering(isCovering);
    AddPickPath();
}

void ZelPickingRender::ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString& text,
                                                     ZelAnchorPoint anchor, float size, int)
{
    if (!xyz || !m_characterFont || !m_3DViewpoint) return;
    const float pixels = size / GetPixelFromModelRatio(ZelMathPointf(xyz[0], xyz[1], xyz[2]));
    const ScreenBox box = ZelPlaceText(*m_characterFont, text, anchor, pixels, false).box;
    if (!box.IsEmpty()) PickBox(xyz, box, false);
}

void ZelPickingRender::ImmediateDraw2DAnnotationText(const float* xy, const ZelUnicodeString& text,
                                                     ZelAnchorPoint anchor, float height, int option,
                                                     const ZelGraphicAttributeSet*, const ZelGraphicAttributeSet*)
{
    if (!xy || !m_characterFont) return;
    const float point[] = {xy[0], xy[1], 0};
    if (!IsIn2D()) return ImmediateDraw3DAnnotationText(point, text, anchor, height, option);
    const float pixels = height / GetPixelFromModelRatio();
    const ScreenBox box = ZelPlaceText(*m_characterFont, text, anchor, pixels, true).box;
    if (!box.IsEmpty()) PickBox(point, box, false);
}

void ZelPickingRender::ImmediateDraw3DImagePixel(const float* xyz, const ZelPixelImage* image, int dx, int dy,
                                                 int alphaMode)
{
    if (xyz && image && m_viewpoint) PickBox(xyz, ZelPlaceImage(*image, dx, dy, true), !alphaMode);
}

void ZelPickingRender::ImmediateDraw2DImagePixel(const float* xy, const ZelPixelImage* image, int alphaMode, int dx,
                                                 int dy)
{
    if (!xy || !image || !m_viewpoint) return;
    const float point[] = {xy[0], xy[1], 0};
    PickBox(point, ZelPlaceImage(*image, dx, dy, false), !alphaMode);
}

// --- Characters, in texts whose application has set a rectangle for them ---

void ZelPickingRender::Draw2DGeometricText(Zel2DGeometricTextGP& text)
{
    const auto* const rectangle = IsIn2D() ? text.GetApplicativePickingRectangle() : nullptr;
    if (!rectangle) return DrawDynamicGP(text);
    const int count = rectangle->last - rectangle->first + 1;
    const size_t floats = 2 * (size_t(std::max(count, 0)) + 1);
    if (count < 1 || rectangle->lines[0].size() < floats || rectangle->lines[1].size() < floats) return;

    // Along the text and across it, from the start of its first line.
    const auto at = [&](int line, int boundary) {
        const float* const point = rectangle->lines[line].data() + 2 * boundary;
        return ZelMathPoint2Df(point[0], point[1]);
    };
    const ZelMathVector2Df along = at(0, count) - at(0, 0), across = at(1, count) - at(0, count),
                           toCursor = ZelMathPoint2Df(m_ray.nearPoint.x, m_ray.nearPoint.y) - at(0, 0);
    const float area = along.x * across.y - along.y * across.x, length = along.Norm(), height = across.Norm();
    if (area == 0) return;
    const float x = (toCursor.x * across.y - toCursor.y * across.x) / area,
                y = (along.x * toCursor.y - along.y * toCursor.x) / area;
    const float zone = 2 * std::max(m_dx, m_dy) * GetPixelFromModelRatio();
    if (x * length < -zone || (x - 1) * length > zone || y * height < -zone || (y - 1) * height > zone) return;
    if (!m_seen.Contains({m_x, m_y, 0})) return;

    const auto distance = [&](int boundary) { return (at(0, boundary) - at(0, 0)) * along - toCursor * along; };
    int character = 0;
    while (character + 1 < count && distance(character + 1) < 0) ++character;
    const int nearest = character + (std::abs(distance(character + 1)) <= std::abs(distance(character)));
    constexpr float textDimension = 2;
    if (!SetPickPath(m_ray.nearPoint, textDimension)) return;
    m_path->SetId(rectangle->first + character + ((rectangle->first + nearest) << 16));
    AddPickPath();
}

// --- Voxels: the cubes that the picture shows ---

bool ZelPickingRender::IsWorthTesting(const ZelMathPointf& center, float radius)
{
    return !IsOutsideZone(center.Data(), radius) && !IsHidden(center.Data(), radius);
}

void ZelPickingRender::ImmediateDrawVoxelTree(ZelVizVoxelGP* voxels, int stopLevel, int, float value)
{
    if (!voxels || !m_viewpoint) return;
    static constexpr int sides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                        {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
    const auto isWanted = [&](const ZelMathPointf& center, float size) {
        return IsWorthTesting(center, size * std::sqrt(3.0f));
    };
    ZelForEachDrawnCube(*voxels, stopLevel, value, *this, isWanted, [&](const ZelMathPointf& c, float size) {
        const auto corner = [&](int i) {
            return ZelMathPointf(c.x + (i & 1 ? size : -size), c.y + (i & 2 ? size : -size),
                                 c.z + (i & 4 ? size : -size));
        };
        bool isHit = false;
        for (const auto& side : sides)
            for (const int i : {1, 2}) {
                const ZelMathPointf a = corner(side[0]), b = corner(side[i]), d = corner(side[i + 1]);
                if (PickTriangle3D(a.Data(), b.Data(), d.Data(), nullptr, 0)) isHit = true;
            }
        if (isHit) AddPickPath();
    });
}
