#include "plugins/opengl/GlyphShape.h"

#include "kernel/fonts/ZelFont.h"
#include "platform/framework/ZelUnicodeString.h"

#include <algorithm>
#include <cmath>

using namespace zel;

namespace {
using Borders = Zel2DGeomTextPolylineList; // closed lines around the ink, in pixels

// The outline in the place of the ink. It may be narrower by part of a pixel: the screen rounds widths, and with them
// those of strokes.
Borders GetOutline(uint16_t letter, const GlyphPixels& glyph)
{
    ZelFont* const font = ZelFont::sGetFont("NimbusSans-Regular.otf", ZelFont::sGetVisuFontCurrentVersion());
    if (!font || !font->HasCharacter(letter)) return {};
    ZelUnicodeString text;
    text.BuildFromUCChar(&letter, 1);
    Borders borders;
    if (font->GetTextPolyLine(text, {}, borders) != S_OK) return {};

    std::vector<float>& points = borders.points;
    Zel2DBoundingBox outline, ink;
    for (size_t i = 0; i < points.size(); i += 2) outline += Zel2DBoundingBox(points[i], points[i + 1], 0);
    for (int y = 0; y < glyph.height; ++y)
        for (int x = 0; x < glyph.width; ++x)
            if (glyph.Has(x, y)) ink += Zel2DBoundingBox(float(x), float(x + 1), float(y), float(y + 1));
    const float width = outline.xmax - outline.xmin, height = outline.ymax - outline.ymin;
    if (!ink.IsFinite() || !(width > 0 && height > 0)) return {};

    const float scale = (ink.ymax - ink.ymin) / height, inkWidth = ink.xmax - ink.xmin;
    const float stretch = std::clamp(width * scale, inkWidth - 0.9f, inkWidth) / width;
    for (size_t i = 0; i < points.size(); i += 2) {
        points[i] = ink.GetCenter().x + (points[i] - outline.GetCenter().x) * stretch;
        points[i + 1] = ink.ymin + (points[i + 1] - outline.ymin) * scale;
    }
    return borders;
}

// --- Borders from pixels ---

constexpr int stepX[] = {1, 0, -1, 0}, stepY[] = {0, 1, 0, -1};

// A straight piece of a border, which has the ink on its left.
struct Side {
    int x, y, direction, length = 0;
    int turn = 0; // at its end: 1 to the left, -1 to the right
};

std::vector<Side> FollowBorder(const GlyphPixels& glyph, int x, int y) // from a lower left corner on
{
    std::vector<Side> sides;
    int direction = 0;
    do {
        Side side{x, y, direction};
        const int left = (direction + 1) % 4;
        const auto hasInkAhead = [&](int onLeft) { // or, with -1, on the right
            return glyph.Has(x + (stepX[direction] + onLeft * stepX[left] - 1) / 2,
                             y + (stepY[direction] + onLeft * stepY[left] - 1) / 2);
        };
        while (!side.turn) {
            x += stepX[direction], y += stepY[direction], ++side.length;
            if (hasInkAhead(-1))
                side.turn = -1; // slanted strokes hang together at corners
            else if (!hasInkAhead(1))
                side.turn = 1;
        }
        direction = (direction + side.turn + 4) % 4;
        sides.push_back(side);
    } while (x != sides[0].x || y != sides[0].y || direction);
    return sides;
}

// Whether both corners of a side may stay: it belongs to a straight stroke. Sides of one pixel are steps of something
// round or slanted, but at the ends of strokes.
bool IsStraight(const std::vector<Side>& sides, size_t i)
{
    const size_t count = sides.size();
    const Side &side = sides[i % count], &before = sides[(i + count - 1) % count], &next = sides[(i + 1) % count];
    const bool isAfterEnd = before.length == 1 && before.turn == sides[(i + count - 2) % count].turn;
    const bool isBeforeEnd = next.length == 1 && next.turn == side.turn;
    return side.length > 1 || side.turn == before.turn || (isAfterEnd && next.length > 1) ||
           (isBeforeEnd && before.length > 1);
}

// Makes slopes and curves of steps: every point moves towards the middle of those beside it, again and again, but for
// the corners of straight strokes.
void Smooth(const std::vector<Side>& sides, std::vector<float>& points)
{
    constexpr int parts = 4;   // of a pixel's side
    constexpr int rounds = 40; // more make small letters shrink
    std::vector<float> line;
    std::vector<bool> stays;
    for (size_t i = 0; i < sides.size(); ++i)
        for (int k = 0; k < parts * sides[i].length; ++k) {
            const float along = float(k) / parts;
            line.push_back(float(sides[i].x) + along * float(stepX[sides[i].direction]));
            line.push_back(float(sides[i].y) + along * float(stepY[sides[i].direction]));
            stays.push_back(k == 0 && IsStraight(sides, i + sides.size() - 1) && IsStraight(sides, i));
        }
    const size_t size = line.size();
    for (int round = 0; round < rounds; ++round) {
        const std::vector<float> old = line;
        for (size_t i = 0; i < size; ++i)
            if (!stays[i / 2]) line[i] = (old[(i + size - 2) % size] + 2 * old[i] + old[(i + 2) % size]) / 4;
    }
    points.insert(points.end(), line.begin(), line.end());
}

Borders TraceBorders(const GlyphPixels& glyph)
{
    Borders borders;
    std::vector<bool> isDone(glyph.ink.size()); // the lower side of the pixel
    for (int y = 0; y < glyph.height; ++y)
        for (int x = 0; x < glyph.width; ++x) {
            if (!glyph.Has(x, y) || glyph.Has(x, y - 1) || isDone[size_t(y * glyph.width + x)]) continue;
            const std::vector<Side> sides = FollowBorder(glyph, x, y);
            for (const Side& side : sides)
                for (int i = 0; side.direction == 0 && i < side.length; ++i)
                    isDone[size_t(side.y * glyph.width + side.x + i)] = true;
            const size_t before = borders.points.size();
            Smooth(sides, borders.points);
            borders.sizes.push_back(int(borders.points.size() - before) / 2);
        }
    return borders;
}

// --- Pixels from borders ---

// To the right of each piece of a border, ink becomes paper and paper ink.
GlyphPixels Fill(const Borders& borders, int width, int height, int detail)
{
    GlyphPixels filled{width * detail, height * detail};
    const auto getTexel = [=](float place, int count) { // the first whose middle lies behind
        return std::clamp(int(std::ceil(place * float(detail) - 0.5f)), 0, count);
    };
    const float* points = borders.points.data();
    for (const int size : borders.sizes) {
        for (int i = 0; i < size; ++i) {
            const float *from = points + 2 * i, *to = points + 2 * ((i + 1) % size);
            if (from[1] > to[1]) std::swap(from, to);
            const int end = getTexel(to[1], filled.height);
            for (int y = getTexel(from[1], filled.height); y < end; ++y) {
                const float part = ((float(y) + 0.5f) / float(detail) - from[1]) / (to[1] - from[1]);
                int x = getTexel(from[0] + part * (to[0] - from[0]), filled.width);
                for (; x < filled.width; ++x) filled.At(x, y) ^= 255;
            }
        }
        points += 2 * size;
    }
    return filled;
}
}

GlyphPixels zel::RefineGlyph(const GlyphPixels& glyph, int detail, uint16_t letter)
{
    Borders borders;
    if (letter) borders = GetOutline(letter, glyph);
    if (borders.sizes.empty()) borders = TraceBorders(glyph);
    return Fill(borders, glyph.width, glyph.height, detail);
}
