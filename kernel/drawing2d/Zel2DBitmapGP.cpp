#include "kernel/drawing2d/Zel2DBitmapGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/drawing2d/OwnColor.h"
#include "kernel/render/ZelRender.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/ZelViewpoint.h"

#include <algorithm>

namespace {
constexpr unsigned char endOfPackets = 128;
constexpr int longestPacket = 128;

void DrawBox(ZelRender& render, double x1, double y1, double x2, double y2)
{
    const float corners[] = {float(x1), float(y1), float(x2), float(y1), float(x2), float(y2), float(x1), float(y2)};
    render.ImmediateDraw2DPolygon(corners, 4, 1, 0, nullptr, nullptr, nullptr, ZelTessPlain);
}
}

Zel2DBitmapGP::Zel2DBitmapGP(float x, float y, const unsigned char* bits, int width, int height, int onIsWhite,
                             float cellWidth, float cellHeight, float)
    : m_x(x), m_y(y), m_cellWidth(cellWidth), m_cellHeight(cellHeight), m_width(std::max(width, 0)),
      m_height(std::max(height, 0)), m_packed(Convert(bits, width, height, onIsWhite))
{
}

std::vector<unsigned char> Zel2DBitmapGP::Convert(const unsigned char* bits, int width, int height, int onIsWhite)
{
    std::vector<unsigned char> packed;
    if (!bits || width < 1 || height < 1) return packed;
    const size_t rowSize = size_t(width + 7) / 8;
    for (int y = height - 1; y >= 0; --y) {
        const unsigned char* const row = bits + rowSize * size_t(y);
        const auto pixel = [&](int x) -> unsigned char {
            return (row[x / 8] >> (7 - x % 8) & 1) == (onIsWhite != 0) ? 255 : 0;
        };
        for (int x = 0; x < width;) {
            int end = x + 1;
            while (end < width && end - x < longestPacket && pixel(end) == pixel(x)) ++end;
            if (end - x > 1) {
                packed.push_back(static_cast<unsigned char>(257 - (end - x)));
                packed.push_back(pixel(x));
            } else { // single values, until two are equal
                while (end < width && end - x < longestPacket && (end + 1 == width || pixel(end) != pixel(end + 1)))
                    ++end;
                packed.push_back(static_cast<unsigned char>(end - x - 1));
                for (int i = x; i < end; ++i) packed.push_back(pixel(i));
            }
            x = end;
        }
    }
    packed.push_back(endOfPackets);
    packed.shrink_to_fit();
    return packed;
}

Zel2DBoundingBox Zel2DBitmapGP::GetBoundingBox() const
{
    return {m_x, m_x + float(m_width) * m_cellWidth, m_y, m_y + float(m_height) * m_cellHeight};
}

// One draw. Cells smaller than a pixel of the screen become lines; while the view moves, one run for each pixel is
// enough.
struct Zel2DBitmapGP::Drawing {
    ZelRender& render;
    const double cellWidth, cellHeight, pixel;
    const bool lines, moves;
    float x1 = 0, x2 = 0, y1 = 0, y2 = 0; // what the view shows
    bool bounded = false;
    double lastRow = -1e300, lastEnd = -1e300;

    void DrawRun(double from, double to, double y)
    {
        if (bounded && (from > x2 || to < x1 || y > y2 || y + cellHeight < y1)) return;
        if (y != lastRow) {
            if (moves && y + cellHeight - lastRow < pixel) return;
            lastEnd = -1e300;
        } else if (moves && to - lastEnd < pixel) {
            return;
        }
        lastRow = y;
        lastEnd = to;
        if (!lines) return DrawBox(render, from, y, to, y + cellHeight);
        const float line[] = {float(from), float(y), float(to), float(y)};
        render.ImmediateDraw2DPolyline(line, 2, ZelTessPlain);
    }
};

void Zel2DBitmapGP::ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport)
{
    if (m_packed.empty()) return;
    const float pixel = render.GetPixelFromModelRatio();
    Drawing drawing{render,
                    m_cellWidth,
                    m_cellHeight,
                    pixel,
                    m_cellHeight < pixel && !render.IsPrinting(),
                    viewpoint && viewpoint->IsAnimated()};
    if (viewport && viewport->IsAKindOf(Zel2DViewport::MetaObject())) {
        static_cast<const Zel2DViewport*>(viewport)->GetParameter(&drawing.x1, &drawing.x2, &drawing.y1, &drawing.y2);
        drawing.bounded = true;
    }
    const double x = m_x, end = x + double(m_width) * m_cellWidth;
    constexpr int white = -1, black = 0xFF;
    DrawPaper(render, white, [&] { DrawBox(render, x, m_y, end, m_y + double(m_height) * m_cellHeight); });
    render.SetForegroundRGBA(black);
    render.SetLineAttributes(1, 1);

    int column = 0, row = 0;
    const auto pass = [&](int count, unsigned char value) {
        const double from = x + column * drawing.cellWidth;
        if (!value) drawing.DrawRun(from, from + count * drawing.cellWidth, m_y + row * drawing.cellHeight);
        column += count;
        if (column < m_width) return;
        column = 0;
        ++row;
    };
    for (const unsigned char* packet = m_packed.data(); *packet != endOfPackets;) {
        const int head = *packet++;
        if (head > endOfPackets) {
            pass(257 - head, *packet++);
        } else {
            for (int i = 0; i <= head; ++i) pass(1, *packet++);
        }
    }
}
