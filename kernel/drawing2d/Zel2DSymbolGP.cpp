#include "kernel/drawing2d/Zel2DSymbolGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/drawing2d/OwnColor.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/viewpoints/Zel2DViewport.h"

#include <cmath>
#include <initializer_list>
#include <numbers>
#include <vector>

namespace {

constexpr int manipulatorFill = 248, manipulatorEdge = 249, blanking = 254; // entries of the colour map
constexpr float diagonal = 0.70710677f;

// Draws shapes around a point, given in units of half the symbol's size.
struct Pen {
    ZelRender& render;
    const ZelViewpoint* viewpoint;
    const ZelViewport* viewport;
    const ZelMathPoint2Df centre;
    const float half;
    const bool hasFixedSize; // on the screen

    using Shape = std::initializer_list<ZelMathPoint2Df>;
    void Place(Shape shape, float* xy) const
    {
        for (const ZelMathPoint2Df& p : shape) {
            *xy++ = centre.x + half * p.x;
            *xy++ = centre.y + half * p.y;
        }
    }
    void Segment(Shape ends) const
    {
        float xy[4];
        Place(ends, xy);
        render.ImmediateDraw2DLine(xy, 2, 0, ZelTessPlain);
    }
    void Polyline(Shape points) const
    {
        float xy[6];
        Place(points, xy);
        render.ImmediateDraw2DPolyline(xy, int(points.size()), ZelTessPlain);
    }
    void Polygon(Shape corners, int fill) const
    {
        float xy[8];
        Place(corners, xy);
        render.ImmediateDraw2DPolygon(xy, int(corners.size()), fill, 0, nullptr, nullptr, nullptr, ZelTessPlain);
    }
    void Arc(const ZelMathPoint2Df& middle, double radius, double start, double end, int fill) const
    {
        if (!hasFixedSize)
            return Zel2DArcCircleGP(middle, radius, start, end, fill, 0).ImmediateDraw(render, viewpoint, viewport);
        constexpr int segments = 32; // as round in any unit, whatever the accuracy of the drawing
        float xy[2 * (segments + 1)];
        for (int i = 0; i <= segments; ++i) {
            const double angle = start + (end - start) * i / segments;
            xy[2 * i] = float(middle.x + radius * std::cos(angle));
            xy[2 * i + 1] = float(middle.y + radius * std::sin(angle));
        }
        if (fill)
            render.ImmediateDraw2DPolygon(xy, segments + 1, fill, 0, nullptr, nullptr, nullptr, ZelTessCurve);
        else
            render.ImmediateDraw2DPolyline(xy, segments + 1, ZelTessCurve);
    }
    void Circle(int fill) const { Arc(centre, double(half), 0, 2 * std::numbers::pi, fill); }
    void SetColor(int index) const { render.SetForeground(index); }
    template<class Fill> void Blank(const Fill& fill) const // hides what lies below
    {
        ZelGraphicAttributeSet set = render.GetCurrentAttribute();
        set.SetColor(blanking);
        DrawInOwnColor(render, set, fill);
    }
    void Blanked(Shape corners) const
    {
        Blank([&] { Polygon(corners, 1); });
        Polygon(corners, 0);
    }
    void BlankedCircle() const
    {
        Blank([&] { Circle(1); });
        Circle(0);
    }
    void Outlined(Shape corners) const // over a fill in the colour that is set
    {
        Polygon(corners, 1);
        SetColor(manipulatorEdge);
        Polygon(corners, 0);
    }
};

} // namespace

float Zel2DSymbolGP::GetDrawnSize(ZelRender& render, const ZelViewport* viewport) const
{
    if (!viewport || m_sizeMode != 0) return m_size;
    const bool in2D = viewport->IsAKindOf(Zel2DViewport::MetaObject());
    return m_size * (in2D ? render.GetMMFromModelRatio()
                          : render.GetMMFromModelRatio(ZelMathPointf(m_position.x, m_position.y, 0)));
}

void Zel2DSymbolGP::ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport)
{
    const Pen pen{render, viewpoint, viewport, m_position, GetDrawnSize(render, viewport) / 2, m_sizeMode == 0};
    const Pen::Shape square = {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}}, triangle = {{0, 1}, {-1, -1}, {1, -1}};
    const Pen::Shape rising = {{diagonal, diagonal}, {-diagonal, -diagonal}};
    const Pen::Shape falling = {{diagonal, -diagonal}, {-diagonal, diagonal}};
    switch (m_type) {
    case CROSS:
        pen.Segment(falling);
        pen.Polyline(rising);
        break;
    case PLUS:
        pen.Segment({{1, 0}, {-1, 0}});
        pen.Polyline({{0, 1}, {0, -1}});
        break;
    case UNFILLED_CIRCLE: pen.Circle(0); break;
    case BLANKED_CIRCLE: pen.BlankedCircle(); break;
    case FILLED_CIRCLE: pen.Circle(1); break;
    case CROSSED_CIRCLE:
        pen.BlankedCircle();
        pen.Polyline(rising);
        pen.Polyline(falling);
        break;
    case BLANKED_SQUARE: pen.Blanked(square); break;
    case FILLED_SQUARE: pen.Polygon(square, 1); break;
    case BLANKED_TRIANGLE: pen.Blanked(triangle); break;
    case FILLED_TRIANGLE: pen.Polygon(triangle, 1); break;
    case MANIPULATOR_SQUARE:
        pen.SetColor(manipulatorFill);
        pen.Outlined(square);
        break;
    case MANIPULATOR_DIAMOND:
        render.SetForegroundRGBA(int(0xFFFF00FF));
        pen.Outlined({{0, 1}, {1, 0}, {0, -1}, {-1, 0}});
        break;
    case MANIPULATOR_CIRCLE:
        render.SetForegroundRGBA(0x00FF00FF);
        pen.Circle(1);
        pen.SetColor(manipulatorEdge);
        pen.Circle(0);
        break;
    case MANIPULATOR_TRIANGLE:
        render.SetForegroundRGBA(int(0xFF0000FF));
        pen.Outlined({{0, -1}, {1, 1}, {-1, 1}});
        break;
    default: break; // arrows need a direction
    }
}

void Zel2DSymbolGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTag2DSymbol);
    ZelGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteInt(m_sizeMode, 0);
    streamer.WriteFloat(&m_position.x, 2);
    streamer.WriteFloat(m_size);
    streamer.WriteInt(m_type, 0);
}

void Zel2DSymbolGP::UnStream(ZelStreamer& streamer)
{
    ZelGraphicPrimitive::UnStream(streamer);
    int type = 0;
    streamer.ReadInt(m_sizeMode);
    streamer.ReadFloat(&m_position.x, 2);
    streamer.ReadFloat(m_size);
    streamer.ReadInt(type);
    m_type = ZelSymbolType(type);
}

// --- Arrows ---

void Zel2DArrowSymbolGP::Get(float** position, float** direction, float* size, float* angle, ZelSymbolType* type,
                             int* sizeMode) const
{
    *position = const_cast<float*>(&m_position.x);
    *direction = const_cast<float*>(&m_direction.x);
    *size = m_size;
    *angle = m_angle;
    *type = m_type;
    *sizeMode = m_sizeMode;
}

void Zel2DArrowSymbolGP::ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport)
{
    const float norm = std::hypot(m_direction.x, m_direction.y);
    const float x = norm > 0 ? m_direction.x / norm : 1, y = norm > 0 ? m_direction.y / norm : 0;
    const float length = GetDrawnSize(render, viewport), width = std::tan(m_angle);
    const Pen pen{render, viewpoint, viewport, m_position, length, m_sizeMode == 0};
    // Both corners of the base around the tip; a second arrowhead has its tip on the base of the first.
    const auto corner = [&](float back, float side) {
        return ZelMathPoint2Df(-back * x + side * width * y, -back * y - side * width * x);
    };
    const ZelMathPoint2Df tip(0, 0), middle = corner(1, 0);
    const Pen::Shape first = {corner(1, 1), tip, corner(1, -1)}, second = {corner(2, 1), middle, corner(2, -1)};
    switch (m_type) {
    case OPEN_ARROW: pen.Polyline(first); break;
    case UNFILLED_ARROW: pen.Polygon(first, 0); break;
    case BLANKED_ARROW: pen.Blanked(first); break;
    case FILLED_ARROW: pen.Polygon(first, 1); break;
    case DOUBLE_OPEN_ARROW:
        pen.Polyline(first);
        pen.Polyline(second);
        break;
    case DOUBLE_FILLED_ARROW:
        pen.Polygon(first, 1);
        pen.Polygon(second, 1);
        break;
    case WAVE_ARROW: // half circles on both sides of the tip, one bent back and one forward
        for (const int side : {1, -1}) {
            constexpr double halfTurn = std::numbers::pi;
            const double radius = length / 2, start = std::atan2(double(x), double(-y)) + (side > 0 ? 0 : halfTurn);
            const ZelMathPoint2Df centre(m_position.x + float(side * radius) * y,
                                         m_position.y - float(side * radius) * x);
            pen.Arc(centre, radius, start, start + halfTurn, 0);
        }
        break;
    default: break;
    }
}

static constexpr int SymbolBodySince = 1101411; // arrows in older streams have none

void Zel2DArrowSymbolGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTag2DArrowSymbol);
    if (streamer.GetVersion() < SymbolBodySince)
        ZelGraphicPrimitive::Stream(streamer, 0);
    else
        Zel2DSymbolGP::Stream(streamer, 0);
    streamer.WriteFloat(&m_direction.x, 2);
    streamer.WriteFloat(m_angle);
}

void Zel2DArrowSymbolGP::UnStream(ZelStreamer& streamer)
{
    if (streamer.GetVersion() < SymbolBodySince)
        ZelGraphicPrimitive::UnStream(streamer);
    else
        Zel2DSymbolGP::UnStream(streamer);
    streamer.ReadFloat(&m_direction.x, 2);
    streamer.ReadFloat(m_angle);
}
