// Runs the programs that draw the characters of PostScript fonts.
#include "kernel/fonts/ZelFontResourceError.h"
#include "kernel/fonts/ZelPostScriptFont.h"

#include <algorithm>
#include <cmath>

namespace {
// The characters that accented letters are put together from, by their place in the standard encoding.
unsigned short GetStandardCharacter(int place)
{
    static constexpr unsigned short upper[] = {
        0x00A1, 0x00A2, 0x00A3, 0x2044, 0x00A5, 0x0192, 0x00A7, 0x00A4, 0x0027, 0x201C, 0x00AB, 0x2039, 0x203A, 0xFB01,
        0xFB02, 0,      0x2013, 0x2020, 0x2021, 0x00B7, 0,      0x00B6, 0x2022, 0x201A, 0x201E, 0x201D, 0x00BB, 0x2026,
        0x2030, 0,      0x00BF, 0,      0x0060, 0x00B4, 0x02C6, 0x02DC, 0x00AF, 0x02D8, 0x02D9, 0x00A8, 0,      0x02DA,
        0x00B8, 0,      0x02DD, 0x02DB, 0x02C7, 0x2014, 0,      0,      0,      0,      0,      0,      0,      0,
        0,      0,      0,      0,      0,      0,      0,      0,      0x00C6, 0,      0x00AA, 0,      0,      0,
        0,      0x0141, 0x00D8, 0x0152, 0x00BA, 0,      0,      0,      0,      0,      0x00E6, 0,      0,      0,
        0x0131, 0,      0,      0x0142, 0x00F8, 0x0153, 0x00DF}; // from 161 on
    if (place == '\'') return 0x2019;
    if (place == '`') return 0x2018;
    if (place >= ' ' && place <= '~') return static_cast<unsigned short>(place);
    return place >= 161 && place < 161 + int(std::size(upper)) ? upper[place - 161] : 0;
}
}

class ZelPostScriptFont::Interpreter {
public:
    using Point = ZelBezierGlyph::Point;

    Interpreter(ZelPostScriptFont& font, const ZelPostScriptGlyph& glyph, const Dictionary& dictionary,
                ZelBezierGlyph& outline)
        : m_font(font), m_glyph(glyph), m_dictionary(dictionary), m_outline(outline)
    {
    }
    float GetWidth() const { return m_width; }

    void Run(const std::string& code, int depth)
    {
        constexpr int deepest = 30;
        if (depth > deepest) Fail(FoInPgmCounterStackFull);
        for (size_t i = 0; !m_ended;) {
            const auto next = [&] {
                if (i >= code.size()) Fail(FoInBadPushPopFlow); // it ends without saying so
                return int(static_cast<unsigned char>(code[i++]));
            };
            const int byte = next();
            if (byte >= 32) {
                if (byte <= 246) {
                    Push(float(byte - 139));
                } else if (byte <= 250) {
                    Push(float((byte - 247) * 256 + next() + 108));
                } else if (byte <= 254) {
                    Push(float(-(byte - 251) * 256 - next() - 108));
                } else {
                    uint32_t value = 0;
                    for (int k = 0; k < 4; ++k) value = value << 8 | uint32_t(next());
                    Push(float(int32_t(value)));
                }
                continue;
            }
            constexpr int mostSteps = 100000; // subroutines may call each other without end
            if (++m_steps > mostSteps) Fail(FoInPgmCounterStackFull);
            constexpr int callSubroutine = 10, goBack = 11, escape = 12;
            if (byte == goBack) {
                if (depth == 0) Fail(FoInBadPushPopFlow);
                return;
            }
            if (byte == callSubroutine)
                Call(PopInteger(), depth);
            else
                Execute(byte == escape ? 256 + next() : byte, depth);
        }
    }

private:
    [[noreturn]] void Fail(ZelFontErrorId id, int number = 0) const
    {
        ZelThrowFontError(id, m_font.GetPath(), m_glyph.name.c_str(), number);
    }

    // --- Operands ---

    void Push(float value)
    {
        if (m_count == int(std::size(m_operands))) Fail(FoInBuildCharStackFull);
        m_operands[m_count++] = value;
    }
    float Pop()
    {
        if (m_count == 0) Fail(FoInBadPushPopFlow);
        return m_operands[--m_count];
    }
    static constexpr float s_largest = 32000; // what a point or number may be
    int PopInteger() { return int(std::clamp(Pop(), -s_largest, s_largest)); }
    template<int Count> struct Values {
        float v[Count];
        float operator[](int i) const { return v[i]; }
    };
    template<int Count> Values<Count> Take() // in the order in which they were pushed
    {
        Values<Count> values;
        for (int i = Count; i-- > 0;) values.v[i] = Pop();
        return values;
    }

    // --- Calls ---

    void Call(int index, int depth)
    {
        const std::vector<std::string>& subroutines = m_dictionary.subroutines;
        if (index < 0 || index >= int(subroutines.size())) Fail(FoInBadSubrIndexRef);
        if (subroutines[size_t(index)].empty()) Fail(FoInUnknownSubr, index);
        Run(subroutines[size_t(index)], depth + 1);
    }

    // The procedures that every interpreter brings with it: 0 to 2 draw flat curves, the others serve the hints.
    void CallOther()
    {
        const int number = PopInteger(), count = PopInteger();
        constexpr int flexEnd = 0, flexStart = 1, flexPoint = 2, flexPoints = 7;
        if (number == flexEnd ? count != 3 : (number == flexStart || number == flexPoint) && count != 0)
            Fail(FoInOtherSubrOperandCount);
        if (number == flexStart) {
            m_inFlex = true;
            m_flex.clear();
        } else if (number == flexPoint) {
            if (m_flex.size() >= flexPoints) Fail(FoInBadSubr2Count);
            m_flex.push_back(m_flexMove);
        } else if (number == flexEnd) {
            Take<3>();
            if (m_flex.size() != flexPoints) Fail(FoInBadSubr2Count);
            m_inFlex = false;
            const std::vector<Point> d = std::exchange(m_flex, {});
            Start();
            m_pen = {m_pen.x + d[0].x, m_pen.y + d[0].y}; // the reference point
            Curve(d[1].x, d[1].y, d[2].x, d[2].y, d[3].x, d[3].y);
            Curve(d[4].x, d[4].y, d[5].x, d[5].y, d[6].x, d[6].y);
            m_returned = {m_pen.y, m_pen.x};
        } else {
            constexpr int hintReplacement = 3, firstCounter = 12, secondCounter = 13, mostValues = 20;
            if (number > hintReplacement && number != firstCounter && number != secondCounter)
                Fail(FoInOtherSubrUnknown, number);
            if (count < 0 || count > mostValues) Fail(FoInOtherSubrOperandCount);
            m_returned.clear();
            for (int i = 0; i < count; ++i) m_returned.push_back(Pop());
        }
    }

    // --- Commands ---

    void Execute(int command, int depth)
    {
        switch (command) {
        case 1: // hints
        case 3: Take<2>(); return;
        case 257:
        case 258: Take<6>(); return;
        case 15:
        case 256: return;

        case 4: Move(0, Pop()); return;
        case 22: Move(Pop(), 0); return;
        case 21: {
            const auto v = Take<2>();
            return Move(v[0], v[1]);
        }
        case 6: Line(Pop(), 0); return;
        case 7: Line(0, Pop()); return;
        case 5: {
            const auto v = Take<2>();
            return Line(v[0], v[1]);
        }
        case 8: {
            const auto v = Take<6>();
            return Curve(v[0], v[1], v[2], v[3], v[4], v[5]);
        }
        case 30: {
            const auto v = Take<4>();
            return Curve(0, v[0], v[1], v[2], v[3], 0);
        }
        case 31: {
            const auto v = Take<4>();
            return Curve(v[0], 0, v[1], v[2], 0, v[3]);
        }
        case 9: m_isDrawing = false; return; // contours close themselves; the pen stays
        case 14: m_ended = true; return;

        case 13: {
            const auto v = Take<2>();
            return Begin({v[0], 0}, v[1]);
        }
        case 263: {
            const auto v = Take<4>();
            return Begin({v[0], v[1]}, v[2]);
        }
        case 262: return DrawAccented(depth);
        case 268: {
            const auto v = Take<2>();
            if (v[1] != 0) Push(std::clamp(v[0] / v[1], -s_largest, s_largest));
            return;
        }
        case 272: return CallOther();
        case 273:
            if (m_returned.empty()) Fail(FoInBadPushPopFlow);
            Push(m_returned.back());
            m_returned.pop_back();
            return;
        case 289: {
            const auto v = Take<2>();
            m_pen = {v[0], v[1]};
            return;
        }
        default: Fail(FoInUnknownCommand, command);
        }
    }

    void Begin(Point sideBearing, float width)
    {
        m_pen = m_sideBearing = sideBearing;
        if (!m_isPart) m_width = m_dictionary.matrix[0] * width;
    }

    void DrawAccented(int depth)
    {
        const auto v = Take<5>(); // side bearing and place of the accent, then both characters
        const float left = m_sideBearing.x;
        const bool baseStays = v[1] >= 1;
        const Point origins[] = {{left + (baseStays ? v[1] : 0) - v[0], v[2]}, {baseStays ? 0 : -v[1], 0}};
        const float places[] = {v[4], v[3]};
        if (m_isPart) Fail(FoInUnknownSeacGlyph);
        m_isPart = true;
        for (int i = 0; i < 2; ++i) {
            const unsigned short code = GetStandardCharacter(int(std::clamp(places[i], 0.f, 255.f)));
            if (!code) Fail(FoInUnknownSeacCode);
            const ZelPostScriptGlyph* const part = m_font.FindGlyph(code);
            if (!part) Fail(FoInUnknownSeacGlyph);
            m_origin = origins[i];
            m_count = 0;
            m_returned.clear();
            m_inFlex = m_isDrawing = m_ended = false;
            Run(part->description, depth + 1);
        }
        m_ended = true;
    }

    // --- The path ---

    Point Place(Point p) const
    {
        const float x = m_origin.x + p.x, y = m_origin.y + p.y, *const m = m_dictionary.matrix;
        return {m[0] * x + m[1] * y, m[2] * x + m[3] * y};
    }
    void Move(float dx, float dy)
    {
        if (m_inFlex) {
            m_flexMove = {dx, dy};
            return;
        }
        m_pen = {m_pen.x + dx, m_pen.y + dy};
        m_isDrawing = false;
    }
    void Start()
    {
        if (!std::exchange(m_isDrawing, true)) m_outline.AddMove(Place(m_pen));
    }
    void Line(float dx, float dy)
    {
        Start();
        m_pen = {m_pen.x + dx, m_pen.y + dy};
        m_outline.AddLine(Place(m_pen));
    }
    void Curve(float ax, float ay, float bx, float by, float cx, float cy)
    {
        Start();
        const Point a{m_pen.x + ax, m_pen.y + ay}, b{a.x + bx, a.y + by};
        m_pen = {b.x + cx, b.y + cy};
        m_outline.AddCurve(Place(a), Place(b), Place(m_pen));
    }

    ZelPostScriptFont& m_font;
    const ZelPostScriptGlyph& m_glyph;
    const Dictionary& m_dictionary;
    ZelBezierGlyph& m_outline;

    float m_operands[30];
    int m_count = 0, m_steps = 0;
    std::vector<float> m_returned; // by the last procedure
    std::vector<Point> m_flex;     // moves
    Point m_flexMove{0, 0}, m_pen{0, 0}, m_sideBearing{0, 0}, m_origin{0, 0};
    float m_width = 0;
    bool m_inFlex = false, m_isDrawing = false, m_ended = false, m_isPart = false;
};

int ZelPostScriptFont::InterpretDescription(const ZelPostScriptGlyph& glyph, const Dictionary& dictionary,
                                            ZelBezierGlyph& outline)
{
    Interpreter interpreter(*this, glyph, dictionary, outline);
    try {
        interpreter.Run(glyph.description, 0);
    } catch (const ZelError& error) {
        sSendErrorMessage("ZelFont", &error);
    }
    constexpr float widest = 30000;
    return int(std::clamp(interpreter.GetWidth(), -widest, widest));
}
