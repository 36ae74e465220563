#include "kernel/drawing2d/Zel2DImagePixelGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/core/ZelSymbolType.h"
#include "kernel/drawing2d/OwnColor.h"
#include "kernel/images/CCITT.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/PixelSize.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/mathematics/ZelMathTolerance.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

using namespace zel;

namespace {
constexpr int markStep = 1024; // columns of a coded line

// What has a size in the drawing is as sharp as the picture.
class AllPixels {
public:
    explicit AllPixels(ZelRender& render) : m_render(render), m_scale(render.GetPixelScale())
    {
        if (m_scale != 1) m_render.SetPixelScale(1);
    }
    ~AllPixels()
    {
        if (m_scale != 1) m_render.SetPixelScale(m_scale);
    }
    AllPixels(const AllPixels&) = delete;
    AllPixels& operator=(const AllPixels&) = delete;

private:
    ZelRender& m_render;
    const float m_scale;
};

// A pixel of the image's own plane, as the viewpoint sees it
ZelMathPoint2Df GetPixel(const ZelRender& render, ZelViewpoint& viewpoint, float x, float y)
{
    ZelMathPoint2Df pixel;
    viewpoint.ComputePixelFromModel(ZelMathPointf(x, y, 0), pixel, render.GetWidth(), render.GetHeight(),
                                    render.GetPixelsPerMillimeter(), render.GetPixelAspect());
    return pixel;
}

// The part of a rectangle that lies within all planes of a viewport; false: none.
bool ClipRectangle(const Zel3DViewport& viewport, float& x1, float& x2, float& y1, float& y2)
{
    using Corner = std::array<float, 3>;
    std::vector<Corner> corners{{x1, y1, 0}, {x2, y1, 0}, {x2, y2, 0}, {x1, y2, 0}}, kept;
    for (int plane = 0; plane < viewport.GetPlaneCount() && !corners.empty(); ++plane) {
        kept.clear();
        for (size_t i = 0; i < corners.size(); ++i) {
            const Corner &a = corners[i], &b = corners[(i + 1) % corners.size()];
            const float from = viewport.DistanceTo(plane, a.data()), to = viewport.DistanceTo(plane, b.data());
            if (from <= 0) kept.push_back(a);
            if ((from <= 0) == (to <= 0)) continue;
            const float part = from / (from - to);
            kept.push_back({a[0] + part * (b[0] - a[0]), a[1] + part * (b[1] - a[1]), 0});
        }
        corners.swap(kept);
    }
    if (corners.empty()) return false;
    const auto [left, right] = std::minmax_element(corners.begin(), corners.end());
    const auto below = [](const Corner& a, const Corner& b) { return a[1] < b[1]; };
    const auto [bottom, top] = std::minmax_element(corners.begin(), corners.end(), below);
    x1 = (*left)[0], x2 = (*right)[0], y1 = (*bottom)[1], y2 = (*top)[1];
    return true;
}
}

// It notes when its pixels change, since parts and zoomed copies of it are kept.
class Zel2DImagePixelGP::OwnImage : public ZelPixelImage {
public:
    explicit OwnImage(const ZelPixelImage& source) : ZelPixelImage(source) {}
    void SetImagePixelsModification() override { hasChanged = true; }
    bool hasChanged = false;
};

Zel2DImagePixelGP::Zel2DImagePixelGP(const float* position, const ZelPixelImage* image, int zoomQuality, int offsetX,
                                     int offsetY, int offsetUnit)
    : m_position{position[0], position[1]}, m_zoomQuality(zoomQuality), m_offset{offsetX, offsetY},
      m_offsetUnit(offsetUnit)
{
    TakeImage(image);
}

Zel2DImagePixelGP::Zel2DImagePixelGP() = default;
Zel2DImagePixelGP::~Zel2DImagePixelGP() = default;

void Zel2DImagePixelGP::TakeImage(const ZelPixelImage* image)
{
    if (!image || !image->IsValid()) return;
    const auto copy = ZelRef<ZelPixelImage>::Take(
        image->GetFormat() == ZelPixelImageBiLevel ? image->Duplicate() : image->Duplicate(ZelPixelImageRGBA));
    if (!copy) return;
    m_image = ZelRef<OwnImage>::Take(new OwnImage(*copy));
    m_image->GetSize(m_width, m_height);
    m_pixelSize[0] = m_image->GetXPixelSize();
    m_pixelSize[1] = m_image->GetYPixelSize();
}

ZelPixelImage* Zel2DImagePixelGP::GetImage() const { return m_image.Get(); }

bool Zel2DImagePixelGP::IsZoomed() const { return m_zoomQuality != 0 && m_pixelSize[0] > 0 && m_pixelSize[1] > 0; }

// --- What is seen ---

// Whether the picture has the image's rectangle elsewhere than the image, which always stands upright on its corner.
bool Zel2DImagePixelGP::IsTurned(const ZelRender& render, ZelViewpoint& viewpoint, const View& view) const
{
    const float columns = float(m_width) * view.xScale, rows = float(m_height) * view.yScale;
    const auto at = [&](float column, float row) {
        return GetPixel(render, viewpoint, m_position[0] + column * view.ratio * view.aspect,
                        m_position[1] + row * view.ratio);
    };
    const ZelMathPoint2Df corner = at(0, 0), right = at(columns, 0), top = at(0, rows);
    const float apart = std::abs(right.x - corner.x - columns) + std::abs(right.y - corner.y) +
                        std::abs(top.x - corner.x) + std::abs(corner.y - top.y - rows);
    return !(apart < 1 + 1e-3f * (columns + rows));
}

bool Zel2DImagePixelGP::FindView(ZelRender& render, ZelViewpoint* viewpoint, const ZelViewport* viewport,
                                 View& view) const
{
    const auto* const inSpace = viewport && viewport->IsAKindOf(Zel3DViewport::MetaObject())
                                    ? static_cast<const Zel3DViewport*>(viewport)
                                    : nullptr;
    view.ratio = inSpace ? render.GetPixelFromModelRatio(ZelMathPointf(m_position[0], m_position[1], 0))
                         : render.GetPixelFromModelRatio();
    view.aspect = render.GetPixelAspect();
    const float width = view.ratio * view.aspect, height = view.ratio;
    if (!(width > 0) || !(height > 0)) return false;
    view.xScale = IsZoomed() ? m_pixelSize[0] / width : 1 / view.aspect;
    view.yScale = IsZoomed() ? m_pixelSize[1] / height : 1;
    const float pixel = IsZoomed() && render.GetSupport() ? render.GetSupport()->GetPixelScale() : 1; // of the screen
    view.xOffset = float(m_offset[0]) * (m_offsetUnit ? view.xScale : pixel);
    view.yOffset = float(m_offset[1]) * (m_offsetUnit ? view.yScale : pixel);

    const float columns = float(m_width) * view.xScale, rows = float(m_height) * view.yScale;
    const auto shows = [&](float left, float right, float bottom, float top) {
        view.window = {std::max(0.f, left), std::min(columns, right), std::max(0.f, bottom), std::min(rows, top)};
        return view.window.left <= columns && view.window.bottom <= rows && view.window.right >= 0 &&
               view.window.top >= 0;
    };
    if (viewpoint && IsTurned(render, *viewpoint, view)) {
        view.isTurned = true;
        const ZelMathPoint2Df point = GetPixel(render, *viewpoint, m_position[0], m_position[1]);
        const float x = point.x + view.xOffset, y = render.GetHeight() - point.y + view.yOffset;
        return shows(-x, render.GetWidth() - x, -y, render.GetHeight() - y);
    }
    const float x = view.x = m_position[0] + view.xOffset * width, y = view.y = m_position[1] + view.yOffset * height;
    float x1 = x, x2 = x + columns * width, y1 = y, y2 = y + rows * height;
    if (inSpace) {
        if (!ClipRectangle(*inSpace, x1, x2, y1, y2)) return false;
    } else if (viewport) {
        static_cast<const Zel2DViewport*>(viewport)->GetParameter(&x1, &x2, &y1, &y2);
    }
    return shows((x1 - x) / width, (x2 - x) / width, (y1 - y) / height, (y2 - y) / height);
}

// --- Drawing ---

void Zel2DImagePixelGP::ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport)
{
    if (!m_image) return;
    if (std::exchange(m_image->hasChanged, false)) {
        m_zoomed = {};
        m_marks.clear();
    }
    std::optional<AllPixels> all;
    if (IsZoomed()) all.emplace(render);
    const bool isBilevel = m_image->GetFormat() == ZelPixelImageBiLevel, isPrint = render.IsPrinting();
    const bool isStraight =
        isPrint && isBilevel && viewpoint && LiesAlongScreen(render, const_cast<ZelViewpoint&>(*viewpoint));
    if (isPrint && (isStraight || !isBilevel) && ImmediateDrawPrint(render, viewpoint, viewport)) return;
    if (isBilevel && !isStraight)
        BILEVELImmediateDraw(render, viewpoint, viewport);
    else if (!IsZoomed() || isPrint)
        render.ImmediateDraw2DImagePixel(m_position, m_image.Get(), m_alphaMode, m_offset[0], m_offset[1]);
    else
        DrawZoomed(render, viewpoint, viewport);
}

void Zel2DImagePixelGP::DrawZoomed(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport)
{
    View view;
    if (!viewport) return;
    if (!FindView(render, const_cast<ZelViewpoint*>(viewpoint), viewport, view)) {
        m_zoomed = {};
        return;
    }
    const float width = float(m_width) * view.xScale, height = float(m_height) * view.yScale;
    if (width <= render.GetWidth() && height <= render.GetHeight()) {
        const int columns = int(width + 0.5f), rows = int(height + 0.5f);
        int oldColumns = 0, oldRows = 0;
        if (m_zoomed) m_zoomed->GetSize(oldColumns, oldRows);
        if (!m_zoomed || m_zoomRatio != view.ratio || oldColumns != columns || oldRows != rows) {
            m_zoomed = ZelRef<ZelPixelImage>::Take(m_image->CreateZoomedImage(columns, rows, m_zoomQuality));
            m_zoomRatio = view.ratio;
            m_sharpened = false;
        }
        m_zoomWindow = {};
        m_zoomOffset[0] = m_zoomOffset[1] = 0;
    } else if (!m_zoomed || m_zoomRatio != view.ratio || !(m_zoomWindow == view.window)) {
        ZoomPart(render, view);
    }
    if (!m_zoomed) return;

    const bool isMoving = viewpoint && viewpoint->IsAnimated();
    if (m_zoomQuality == 3 && !isMoving && !m_sharpened && view.xScale < 1) {
        m_zoomed->Sharpen(int(2 / view.xScale + 0.5f));
        m_sharpened = true;
    }
    float position[] = {m_position[0], m_position[1]}, x = view.xOffset, y = view.yOffset;
    if (view.isTurned) {
        x += m_zoomOffset[0];
        y += m_zoomOffset[1];
    } else { // a point in the picture is more exact
        position[0] += m_zoomOffset[0] * view.ratio * view.aspect;
        position[1] += m_zoomOffset[1] * view.ratio;
    }
    render.ImmediateDraw2DImagePixel(position, m_zoomed.Get(), m_alphaMode, int(std::floor(x + 0.5f)),
                                     int(std::floor(y + 0.5f)));
}

// Only what is seen, and never much more than the window has pixels
void Zel2DImagePixelGP::ZoomPart(const ZelRender& render, const View& view)
{
    m_zoomed = {};
    m_zoomRatio = view.ratio;
    m_zoomWindow = view.window;
    m_sharpened = false;
    const int x0 = int(std::floor(view.window.left / view.xScale)),
              y0 = int(std::floor(view.window.bottom / view.yScale));
    const int x1 = std::min(int(std::ceil(view.window.right / view.xScale)), m_width);
    const int y1 = std::min(int(std::ceil(view.window.top / view.yScale)), m_height);
    const float width = std::ceil(float(x1 - x0) * view.xScale), height = std::ceil(float(y1 - y0) * view.yScale);
    if (width >= 3 * render.GetWidth() || height >= 3 * render.GetHeight()) return MagnifyPart(view);
    const auto part = ZelRef<ZelPixelImage>::Take(m_image->CreateSubImage(x0, y0, x1, y1));
    if (!part) return;
    m_zoomed = ZelRef<ZelPixelImage>::Take(part->CreateZoomedImage(int(width), int(height), m_zoomQuality));
    m_zoomOffset[0] = float(x0) * view.xScale;
    m_zoomOffset[1] = float(y0) * view.yScale;
}

void Zel2DImagePixelGP::MagnifyPart(const View& view)
{
    const Window& window = view.window;
    const int width = int(std::ceil(window.right - window.left)), height = int(std::ceil(window.top - window.bottom));
    auto picture = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, ZelPixelImageRGBA));
    if (!picture->IsValid()) return;
    const unsigned char* const from = m_image->GetPixelsToRead();
    unsigned char* to = picture->GetPixelsToModify();
    for (int row = 0; row < height; ++row) {
        const int y = std::min(int((window.bottom + float(row)) / view.yScale), m_height - 1);
        for (int column = 0; column < width; ++column, to += 4) {
            const int x = std::min(int((window.left + float(column)) / view.xScale), m_width - 1);
            std::copy_n(from + 4 * (size_t(y) * size_t(m_width) + size_t(x)), 4, to);
        }
    }
    m_zoomed = picture;
    m_zoomOffset[0] = window.left;
    m_zoomOffset[1] = window.bottom;
}

// --- On paper ---

bool Zel2DImagePixelGP::LiesAlongScreen(const ZelRender& render, ZelViewpoint& viewpoint) const
{
    const float x = m_position[0], y = m_position[1];
    const ZelMathPoint2Df origin = GetPixel(render, viewpoint, x, y);
    const auto direction = [&](const ZelMathPoint2Df& pixel) { // rows of the screen count downwards
        return ZelMathVector2Df(pixel.x - origin.x, origin.y - pixel.y);
    };
    const ZelMathVector2Df right = direction(GetPixel(render, viewpoint, x + float(m_width), y));
    const ZelMathVector2Df up = direction(GetPixel(render, viewpoint, x, y + float(m_height)));
    const double tolerance = ZelGetDefaultTolerance().small;
    const double turn = double(ZelMathVector2Df(1, 0).AngleTo(right)) / ZelPIBY2;
    return std::abs(turn - std::round(turn)) * ZelPIBY2 < tolerance &&
           std::abs(double(right.AngleTo(up)) - ZelPIBY2) < tolerance;
}

// A copy that knows its size on the paper
bool Zel2DImagePixelGP::ImmediateDrawPrint(ZelRender& render, const ZelViewpoint* viewpoint,
                                           const ZelViewport* viewport)
{
    if (!viewport || (!IsZoomed() && !viewpoint)) return false;
    float xSize = m_pixelSize[0], ySize = m_pixelSize[1];
    if (!IsZoomed()) {
        const PixelSize size(render, const_cast<ZelViewpoint&>(*viewpoint),
                             ZelMathPointf(m_position[0], m_position[1], 0), m_width, m_height);
        xSize = size.x;
        ySize = size.y;
    }
    const auto copy = ZelRef<ZelPixelImage>::Take(m_image->Duplicate());
    if (!copy) return true;
    copy->SetXPixelSize(xSize);
    copy->SetYPixelSize(ySize);
    render.ImmediateDraw2DImagePixel(m_position, copy.Get(), m_alphaMode, m_offset[0], m_offset[1]);
    return true;
}

// --- Black and white ---

// Long lines are read on from the last mark in front of the part that is seen.
template<class Visit> void Zel2DImagePixelGP::ForEachRun(int row, int firstColumn, int endColumn, const Visit& visit)
{
    const int lineSize = m_image->GetBiLevelLineSize(row);
    if (lineSize < 1) return;
    const int marks = m_width / markStep;
    BlackRuns runs(m_image->GetBiLevelLine(row), lineSize, m_width);
    BlackRuns* const own = marks ? &m_marks[size_t(row) * size_t(marks)] : nullptr;
    int known = 0;
    for (; known < std::min(marks, firstColumn / markStep) && own[known].HasLine(); ++known) runs = own[known];
    int next = known;
    for (BlackRuns before = runs; runs.Next() && int(runs.Begin()) < endColumn; before = runs) {
        for (; next < marks && int(runs.End()) >= (next + 1) * markStep; ++next) own[next] = before;
        if (int(runs.End()) >= firstColumn) visit(float(runs.Begin()), float(runs.End()));
    }
}

void Zel2DImagePixelGP::DrawRectangles(ZelRender& render, const View& view, const int (&part)[4])
{
    const float width = view.xScale * view.ratio * view.aspect, height = view.yScale * view.ratio;
    for (int row = part[2]; row < part[3]; ++row)
        ForEachRun(row, part[0], part[1], [&](float begin, float end) {
            const float x1 = view.x + begin * width, x2 = view.x + end * width;
            const float y1 = view.y + float(row) * height, y2 = y1 + height;
            const float corners[] = {x1, y1, x2, y1, x2, y2, x1, y2};
            render.ImmediateDraw2DPolygon(corners, 4, 1, 0, nullptr, nullptr, nullptr, ZelTessPlain);
        });
}

// A row at a time; what is narrower than half a pixel is a dot. While the view moves, one row is enough for half a
// pixel of the screen.
void Zel2DImagePixelGP::DrawLines(ZelRender& render, const View& view, const int (&part)[4], bool isMoving)
{
    const float width = view.xScale * view.ratio * view.aspect, height = view.yScale * view.ratio;
    const float shortest = IsZoomed() ? 0.5f * view.ratio * view.aspect : 0;
    float last = std::numeric_limits<float>::lowest();
    std::vector<float> lines, dots;
    for (int row = part[2]; row < part[3]; ++row) {
        const float y = view.y + float(row) * height;
        if (isMoving && y - last < 0.5f * view.ratio) continue;
        last = y;
        lines.clear();
        dots.clear();
        ForEachRun(row, part[0], part[1], [&](float begin, float end) {
            const float x1 = view.x + begin * width, x2 = view.x + end * width;
            if (x2 - x1 < shortest)
                dots.insert(dots.end(), {x1, y});
            else
                lines.insert(lines.end(), {x1, y, x2, y});
        });
        if (!lines.empty()) render.ImmediateDraw2DLine(lines.data(), int(lines.size() / 2), 0, ZelTessPlain);
        if (!dots.empty()) render.ImmediateDraw2DMarker(dots.data(), int(dots.size() / 2), SMALLDOT);
    }
}

void Zel2DImagePixelGP::BILEVELImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint,
                                             const ZelViewport* viewport)
{
    View view;
    if (!FindView(render, nullptr, viewport, view)) return;
    const bool isPrint = render.IsPrinting();
    const float x = view.x, y = view.y;
    const float x2 = x + float(m_width) * view.xScale * view.ratio * view.aspect;
    const float y2 = y + float(m_height) * view.yScale * view.ratio;
    const float paper[] = {x, y, x2, y, x2, y2, x, y2};
    constexpr int white = -1, nearlyWhite = int(0xFEFEFEFF), black = 0xFF; // printers leave white out
    DrawPaper(render, isPrint ? nearlyWhite : white,
              [&] { render.ImmediateDraw2DPolygon(paper, 4, 1, 0, nullptr, nullptr, nullptr, ZelTessPlain); });
    render.SetForegroundRGBA(black);
    render.SetLineAttributes(1, 1);

    const Window& window = view.window;
    const int part[] = {std::max(0, int(std::floor(window.left / view.xScale))),
                        std::min(m_width, int(std::ceil(window.right / view.xScale))),
                        std::max(0, int(std::floor(window.bottom / view.yScale))),
                        std::min(m_height, int(std::ceil(window.top / view.yScale)))};
    m_marks.resize(size_t(m_height) * size_t(m_width / markStep));
    if (isPrint || (IsZoomed() && view.yScale > 1))
        DrawRectangles(render, view, part);
    else
        DrawLines(render, view, part, IsZoomed() && viewpoint && viewpoint->IsAnimated());
}

// --- Records ---

void Zel2DImagePixelGP::Stream(ZelStreamer& streamer, int tag)
{
    constexpr int since = 1101810;
    const bool isKnown = streamer.GetVersion() >= since;
    if (tag) streamer.WriteUChar(isKnown ? ZelTag2DImagePixel : ZelTagNoForm);
    if (tag && !isKnown) return;
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteFloat(m_position, 2);
    for (const int value : {m_alphaMode, m_offset[0], m_offset[1], m_offsetUnit, m_zoomQuality})
        streamer.WriteInt(value, 0);
    streamer.WriteBoolean(m_image ? 1 : 0);
    if (m_image) m_image->Stream(streamer, 0);
}

void Zel2DImagePixelGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    streamer.ReadFloat(m_position, 2);
    for (int* value : {&m_alphaMode, &m_offset[0], &m_offset[1], &m_offsetUnit, &m_zoomQuality})
        streamer.ReadInt(*value);
    if (!streamer.ReadBoolean()) return;
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage);
    image->UnStream(streamer);
    TakeImage(image.Get());
}
