#include "plugins/opengl/ZelOpenGLSymbols.h"

#include "kernel/core/ZelSymbolType.h"

#include <algorithm>
#include <cstdlib>

namespace {
enum class Ink { None, Own, Blank };

// Whether the pixel (x, y) from the symbol's middle belongs to it; y goes up.
struct Pixel {
    int x, y;

    int Square() const { return std::max(std::abs(x), std::abs(y)); }
    int Diamond() const { return std::abs(x) + std::abs(y); }
    bool InDisc(int radius) const { return x * x + y * y <= radius * (radius + 1); }
    bool OnCircle(int radius) const { return InDisc(radius) && !InDisc(radius - 1); }
    bool OnCross(int radius) const { return Square() <= radius && std::abs(x) == std::abs(y); }
    bool OnPlus(int radius) const { return Square() <= radius && (x == 0 || y == 0); }
    bool InTriangle(int size) const { return std::abs(y) <= size && 2 * std::abs(x) <= size - y; }
    bool OnTriangle(int size) const { return InTriangle(size) && (y == -size || 2 * (std::abs(x) + 1) > size - y); }
    Pixel Moved(int dx, int dy) const { return {x + dx, y + dy}; }
};

Ink Filled(bool inside, bool border) { return border ? Ink::Own : inside ? Ink::Blank : Ink::None; }
Ink Plain(bool on) { return on ? Ink::Own : Ink::None; }

Ink Draw(ZelSymbolType symbol, Pixel p)
{
    const bool shaft = p.x == 0 && p.y >= -6 && p.y <= 6;
    const Pixel head = p.Moved(0, -3);
    switch (symbol) {
    case CROSS: return Plain(p.OnCross(3));
    case PLUS: return Plain(p.OnPlus(4));
    case CONCENTRIC: return Plain(p.OnCircle(5) || p.OnCircle(2));
    case COINCIDENT: return Plain(p.OnCircle(4) || p.Square() == 0);
    case FULLCIRCLE: return Plain(p.InDisc(3));
    case FULLSQUARE: return Plain(p.Square() <= 3);
    case STAR: return Plain(p.OnCross(3) || p.OnPlus(4));
    case DOT: return Plain(p.Square() <= 1);
    case SMALLDOT: return Plain(p.Square() == 0);
    case MISC1: return Plain(p.OnCircle(5) || p.OnPlus(4));
    case MISC2: return Plain(p.Square() == 5 || p.OnCross(4));
    case FULLCIRCLE2: return Plain(p.InDisc(5));
    case FULLSQUARE2: return Plain(p.Square() <= 5);
    case OPEN_ARROW: return Plain(shaft || (p.y >= 3 && p.y <= 6 && std::abs(p.x) == 6 - p.y));
    case UNFILLED_ARROW: return Plain((shaft && p.y < 0) || head.OnTriangle(3));
    case BLANKED_ARROW: return Filled(head.InTriangle(3), (shaft && p.y < 0) || head.OnTriangle(3));
    case FILLED_ARROW: return Plain(shaft || head.InTriangle(3));
    case UNFILLED_CIRCLE: return Plain(p.OnCircle(4));
    case BLANKED_CIRCLE: return Filled(p.InDisc(4), p.OnCircle(4));
    case FILLED_CIRCLE: return Plain(p.InDisc(4));
    case CROSSED_CIRCLE: return Filled(p.InDisc(5), p.OnCircle(5) || p.OnCross(3));
    case BLANKED_SQUARE: return Filled(p.Square() <= 4, p.Square() == 4);
    case FILLED_SQUARE: return Plain(p.Square() <= 4);
    case BLANKED_TRIANGLE: return Filled(p.InTriangle(5), p.OnTriangle(5));
    case FILLED_TRIANGLE: return Plain(p.InTriangle(5));
    case MANIPULATOR_SQUARE: return Plain(p.Square() <= 4);
    case MANIPULATOR_DIAMOND: return Plain(p.Diamond() <= 5);
    case MANIPULATOR_CIRCLE: return Plain(p.InDisc(5));
    case MANIPULATOR_TRIANGLE: return Plain(Pixel{p.x, -p.y}.InTriangle(5));
    case DOUBLE_OPEN_ARROW:
        return Plain(shaft || (std::abs(p.y) >= 3 && std::abs(p.y) <= 6 && std::abs(p.x) == 6 - std::abs(p.y)));
    case WAVE_ARROW: return Plain((p.x <= 0 && p.Moved(0, -3).OnCircle(3)) || (p.x >= 0 && p.Moved(0, 3).OnCircle(3)));
    case DOUBLE_FILLED_ARROW: return Plain(shaft || head.InTriangle(3) || Pixel{p.x, -p.y - 3}.InTriangle(3));
    default: return Ink::None;
    }
}
}

std::array<uint8_t, 2 * ZelOpenGLSymbols::Size * ZelOpenGLSymbols::Size * ZelOpenGLSymbols::Count>
ZelOpenGLSymbols::Draw()
{
    std::array<uint8_t, 2 * Size * Size * Count> pixels{};
    auto pixel = pixels.begin();
    for (int symbol = 0; symbol < Count; ++symbol)
        for (int row = 0; row < Size; ++row) // the top one first, as point coordinates run
            for (int column = 0; column < Size; ++column, pixel += 2) {
                const Ink ink = ::Draw(ZelSymbolType(symbol), {column - Size / 2, Size / 2 - row});
                pixel[0] = ink == Ink::Own ? 255 : 0;
                pixel[1] = ink == Ink::Blank ? 255 : 0;
            }
    return pixels;
}
