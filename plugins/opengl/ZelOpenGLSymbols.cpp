#include "plugins/opengl/ZelOpenGLSymbols.h"

#include "kernel/core/ZelSymbolType.h"

#include <algorithm>
#include <cmath>

namespace {
enum class Ink { None, Own, Blank };

// The middle of a pixel, from the symbol's; y goes up. Symbols are described by the pixels that they have in the
// window, each as wide as a stroke. Strokes are whole pixels apart at any scale, so they are equally wide.
struct Pixel {
    float x, y;
    float scale, stroke;

    float At(int size) const { return std::round(float(size) * scale); } // the middle of a stroke
    float To(int size) const { return At(size) + stroke / 2; }           // its outer border
    float Distance() const { return std::hypot(x, y); }
    float Square() const { return std::max(std::abs(x), std::abs(y)); }

    bool InSquare(int size) const { return Square() < To(size); }
    bool OnSquare(int size) const { return InSquare(size) && Square() > To(size) - stroke; }
    bool InDiamond(int size) const { return std::abs(x) + std::abs(y) < To(size); }
    bool InDisc(int radius) const { return Distance() < To(radius); }
    bool OnCircle(int radius) const { return InDisc(radius) && Distance() > To(radius) - stroke; }
    bool OnPlus(int size) const { return InSquare(size) && std::min(std::abs(x), std::abs(y)) < stroke / 2; }
    bool OnRoof(int size) const { return InSquare(size) && std::abs(std::abs(x) + y) < stroke * std::sqrt(0.5f); }
    bool OnCross(int size) const { return OnRoof(size) || Flipped().OnRoof(size); }
    bool OnShaft(int from, int to) const
    {
        return std::abs(x) < stroke / 2 && y > At(from) - stroke / 2 && y < At(to) + stroke / 2;
    }
    float FromSide(int size) const { return (To(size) - y - 2 * std::abs(x)) / std::sqrt(5.f); } // of the triangle
    bool InTriangle(int size) const { return FromSide(size) > 0 && y > -To(size); }
    bool OnTriangle(int size) const { return InTriangle(size) && (FromSide(size) < stroke || y < stroke - To(size)); }
    Pixel Flipped() const { return {x, -y, scale, stroke}; }
    Pixel From(int height) const { return {x, y - At(height), scale, stroke}; }
};

Ink Filled(bool inside, bool border) { return border ? Ink::Own : inside ? Ink::Blank : Ink::None; }
Ink Plain(bool on) { return on ? Ink::Own : Ink::None; }

Ink Draw(ZelSymbolType symbol, Pixel p)
{
    const Pixel head = p.From(3), otherHead = p.Flipped().From(3);
    const bool tail = p.OnShaft(-6, 0);
    switch (symbol) {
    case CROSS: return Plain(p.OnCross(3));
    case PLUS: return Plain(p.OnPlus(4));
    case CONCENTRIC: return Plain(p.OnCircle(5) || p.OnCircle(2));
    case COINCIDENT: return Plain(p.OnCircle(4) || p.InSquare(0));
    case FULLCIRCLE: return Plain(p.InDisc(3));
    case FULLSQUARE: return Plain(p.InSquare(3));
    case STAR: return Plain(p.OnCross(3) || p.OnPlus(4));
    case DOT: return Plain(p.InSquare(1));
    case SMALLDOT: return Plain(p.InSquare(0));
    case MISC1: return Plain(p.OnCircle(5) || p.OnPlus(5));
    case MISC2: return Plain(p.OnSquare(5) || p.OnCross(5));
    case FULLCIRCLE2: return Plain(p.InDisc(5));
    case FULLSQUARE2: return Plain(p.InSquare(5));
    case OPEN_ARROW: return Plain(p.OnShaft(-6, 5) || p.From(6).OnRoof(3));
    case UNFILLED_ARROW: return Plain(tail || head.OnTriangle(3));
    case BLANKED_ARROW: return Filled(head.InTriangle(3), tail || head.OnTriangle(3));
    case FILLED_ARROW: return Plain(tail || head.InTriangle(3));
    case UNFILLED_CIRCLE: return Plain(p.OnCircle(4));
    case BLANKED_CIRCLE: return Filled(p.InDisc(4), p.OnCircle(4));
    case FILLED_CIRCLE: return Plain(p.InDisc(4));
    case CROSSED_CIRCLE: return Filled(p.InDisc(5), p.OnCircle(5) || p.OnCross(3));
    case BLANKED_SQUARE: return Filled(p.InSquare(4), p.OnSquare(4));
    case FILLED_SQUARE: return Plain(p.InSquare(4));
    case BLANKED_TRIANGLE: return Filled(p.InTriangle(5), p.OnTriangle(5));
    case FILLED_TRIANGLE: return Plain(p.InTriangle(5));
    case MANIPULATOR_SQUARE: return Plain(p.InSquare(4));
    case MANIPULATOR_DIAMOND: return Plain(p.InDiamond(5));
    case MANIPULATOR_CIRCLE: return Plain(p.InDisc(5));
    case MANIPULATOR_TRIANGLE: return Plain(p.Flipped().InTriangle(5));
    case DOUBLE_OPEN_ARROW: return Plain(p.OnShaft(-5, 5) || p.From(6).OnRoof(3) || p.Flipped().From(6).OnRoof(3));
    case WAVE_ARROW:
        return Plain((p.x < p.stroke / 2 && head.OnCircle(3)) || (p.x > -p.stroke / 2 && otherHead.OnCircle(3)));
    case DOUBLE_FILLED_ARROW: return Plain((p.y < 0 ? otherHead : head).InTriangle(3));
    default: return Ink::None;
    }
}
}

int ZelOpenGLSymbols::GetStroke(float scale) { return int(std::lround(scale)); }

// Around a stroke in the middle there is as much room on both sides.
int ZelOpenGLSymbols::GetSize(float scale) { return GetStroke(scale) + 2 * int(std::ceil(7 * scale)); }

std::vector<uint8_t> ZelOpenGLSymbols::Draw(float scale)
{
    const int size = GetSize(scale);
    const float middle = float(size - 1) / 2, stroke = float(GetStroke(scale));
    std::vector<uint8_t> pixels;
    pixels.reserve(2 * size_t(size) * size_t(size) * Count);
    for (int symbol = 0; symbol < Count; ++symbol)
        for (int row = 0; row < size; ++row) // the top one first, as point coordinates run
            for (int column = 0; column < size; ++column) {
                const Ink ink =
                    ::Draw(ZelSymbolType(symbol), {float(column) - middle, middle - float(row), scale, stroke});
                pixels.push_back(ink == Ink::Own ? 255 : 0);
                pixels.push_back(ink == Ink::Blank ? 255 : 0);
            }
    return pixels;
}
