#include "kernel/fonts/ZelCFFData.h"

#include "kernel/fonts/ZelBezierGlyph.h"
#include "kernel/fonts/ZelFontResourceError.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <string>

// --- Tables ---

ZelCFFData::Index ZelCFFData::ReadIndex(size_t& offset)
{
    Index index;
    const unsigned int count = m_file.U16(offset);
    const int width = int(m_file.U8(offset + 2));
    if (count == 0) {
        offset += 2;
        return index;
    }
    const size_t offsets = offset + 3, data = offsets + size_t(count + 1) * size_t(width) - 1;
    if (width < 1 || width > 4 || !m_file.Has(offsets, size_t(count + 1) * size_t(width)) || count > m_entriesLeft)
        ZelThrowFontError(FoInNotReadable, "CFF");
    m_entriesLeft -= count;
    index.reserve(count);
    size_t start = m_file.Number(offsets, width);
    for (unsigned int i = 1; i <= count; ++i) {
        const size_t end = m_file.Number(offsets + size_t(i) * size_t(width), width);
        if (end < start || !m_file.Has(data + start, end - start)) ZelThrowFontError(FoInNotReadable, "CFF");
        index.push_back({data + start, end - start});
        start = end;
    }
    offset = data + start;
    return index;
}

// Operands by operator; two-byte operators count from 1200.
struct ZelCFFData::Dictionary {
    Dictionary(const ZelFontFile& file, Bytes bytes)
    {
        std::vector<double> operands;
        for (size_t i = bytes.offset, end = bytes.offset + bytes.length; i < end;) {
            const int first = int(file.U8(i++));
            if (first >= 32 && first <= 246) {
                operands.push_back(first - 139);
            } else if (first >= 247 && first <= 250) {
                operands.push_back((first - 247) * 256 + int(file.U8(i++)) + 108);
            } else if (first >= 251 && first <= 254) {
                operands.push_back(-(first - 251) * 256 - int(file.U8(i++)) - 108);
            } else if (first == 28) {
                operands.push_back(file.S16(i));
                i += 2;
            } else if (first == 29) {
                operands.push_back(int32_t(file.U32(i)));
                i += 4;
            } else if (first == 30) {
                operands.push_back(ReadReal(file, i, end));
            } else {
                const int code = first == 12 ? 1200 + int(file.U8(i++)) : first;
                values[code] = std::exchange(operands, {});
            }
        }
    }
    static double ReadReal(const ZelFontFile& file, size_t& i, size_t end)
    {
        static constexpr const char* digits[] = {"0", "1", "2", "3", "4",  "5", "6", "7",
                                                 "8", "9", ".", "E", "E-", "",  "-", ""};
        std::string text;
        for (bool ended = false; !ended && i < end; ++i)
            for (const unsigned int nibble : {file.U8(i) >> 4, file.U8(i) & 15}) {
                ended = ended || nibble == 15;
                if (!ended) text += digits[nibble];
            }
        double value = 0;
        std::from_chars(text.data(), text.data() + text.size(), value);
        return value;
    }
    double Get(int code, double otherwise = 0, size_t operand = 0) const
    {
        const auto found = values.find(code);
        return found != values.end() && operand < found->second.size() ? found->second[operand] : otherwise;
    }
    size_t GetOffset(int code, size_t operand = 0) const // 0: none
    {
        return size_t(std::clamp(Get(code, 0, operand), 0., 4e9));
    }
    std::map<int, std::vector<double>> values;
};

namespace {
enum Operator {
    CharStrings = 17,
    PrivateData = 18, // size, offset
    Subroutines = 19,
    DefaultWidth = 20,
    NominalWidth = 21,
    StandardStem = 11,
    RegistryOrdering = 1230, // the font is keyed by character numbers
    FontDictionaries = 1236,
    DictionaryChoice = 1237
};
}

ZelCFFData::Private ZelCFFData::ReadPrivate(const Dictionary& font)
{
    Private data;
    const size_t size = font.GetOffset(PrivateData), offset = font.GetOffset(PrivateData, 1);
    if (offset == 0 || !m_file.Has(m_start + offset, size)) return data;
    const Dictionary values(m_file, {m_start + offset, size});
    data.defaultWidth = int(values.Get(DefaultWidth));
    data.nominalWidth = int(values.Get(NominalWidth));
    if (m_stemWidth < 0) m_stemWidth = int(values.Get(StandardStem, -1));
    if (const size_t subroutines = values.GetOffset(Subroutines)) {
        size_t at = m_start + offset + subroutines;
        data.subroutines = ReadIndex(at);
    }
    return data;
}

ZelCFFData::ZelCFFData(const ZelFontFile& file, size_t start, const char* fontName)
    : m_file(file), m_start(start), m_entriesLeft(file.GetSize())
{
    size_t offset = start + file.U8(start + 2);
    ReadIndex(offset); // names
    const Index fonts = ReadIndex(offset);
    ReadIndex(offset); // strings
    m_subroutines = ReadIndex(offset);
    if (fonts.empty()) ZelThrowFontError(FoInNotReadable, fontName);
    const Dictionary font(file, fonts.front());
    size_t characters = font.GetOffset(CharStrings);
    if (characters == 0) ZelThrowFontError(FoInNotReadable, fontName);
    characters += start;
    m_characters = ReadIndex(characters);

    if (!font.values.count(RegistryOrdering)) {
        m_privates.push_back(ReadPrivate(font));
        return;
    }
    size_t dictionaries = start + font.GetOffset(FontDictionaries);
    if (dictionaries == start) ZelThrowFontError(FoInNotReadable, fontName);
    constexpr size_t mostDictionaries = 256; // characters name theirs with a byte
    Index fontDictionaries = ReadIndex(dictionaries);
    fontDictionaries.resize(std::min(fontDictionaries.size(), mostDictionaries));
    for (const Bytes& bytes : fontDictionaries) m_privates.push_back(ReadPrivate(Dictionary(file, bytes)));
    m_privateOf.assign(m_characters.size(), 0);
    const size_t choice = start + font.GetOffset(DictionaryChoice);
    if (file.U8(choice) == 0) {
        for (size_t i = 0; i < m_privateOf.size(); ++i)
            m_privateOf[i] = static_cast<unsigned char>(file.U8(choice + 1 + i));
    } else if (file.U8(choice) == 3) {
        const unsigned int ranges = file.U16(choice + 1);
        for (unsigned int i = 0; i < ranges; ++i) {
            const size_t range = choice + 3 + 3 * size_t(i);
            for (size_t k = file.U16(range), end = file.U16(range + 3); k < end && k < m_privateOf.size(); ++k)
                m_privateOf[k] = static_cast<unsigned char>(file.U8(range + 2));
        }
    }
}

// --- Characters ---

class ZelCFFData::Interpreter {
public:
    Interpreter(const ZelCFFData& font, const Private& data, ZelBezierGlyph& outline)
        : m_font(font), m_private(data), m_outline(outline), m_width(data.defaultWidth)
    {
    }
    int GetWidth() const { return m_width; }

    void Run(Bytes code, int depth)
    {
        constexpr int deepest = 16;
        if (depth > deepest) return;
        const ZelFontFile& file = m_font.m_file;
        for (size_t i = code.offset, end = code.offset + code.length; i < end && !m_ended;) {
            if (--m_steps < 0) ZelThrowFontError(FoInNotReadable, "CFF"); // subroutines call one another for ever
            const int byte = int(file.U8(i++));
            if (byte >= 32 || byte == 28) {
                float value = 0;
                if (byte == 28) {
                    value = float(file.S16(i));
                    i += 2;
                } else if (byte <= 246) {
                    value = float(byte - 139);
                } else if (byte <= 250) {
                    value = float((byte - 247) * 256 + int(file.U8(i++)) + 108);
                } else if (byte <= 254) {
                    value = float(-(byte - 251) * 256 - int(file.U8(i++)) - 108);
                } else {
                    value = float(int32_t(file.U32(i))) / 65536;
                    i += 4;
                }
                if (m_count < mostArguments) m_arguments[m_count++] = value;
                continue;
            }
            switch (byte) {
            case 10: Call(m_private.subroutines, depth); continue;
            case 29: Call(m_font.m_subroutines, depth); continue;
            case 11: return;
            case 12: Flex(int(file.U8(i++))); break;
            case 19:
            case 20: // masks, of one bit for each stem
                CountStems();
                i += size_t(m_stems + 7) / 8;
                break;
            case 14: // the end
                TakeWidth(m_count % 2 == 1);
                m_ended = true;
                return;
            default: Draw(byte);
            }
            m_count = 0;
        }
    }

private:
    static constexpr int mostArguments = 48;

    // An argument more than the operator takes is the width, once.
    void TakeWidth(bool isGiven)
    {
        if (!m_widthTaken && isGiven) {
            m_width = int(m_arguments[0]) + m_private.nominalWidth;
            std::copy(m_arguments + 1, m_arguments + m_count, m_arguments);
            --m_count;
        }
        m_widthTaken = true;
    }
    void CountStems()
    {
        TakeWidth(m_count % 2 == 1);
        m_stems += m_count / 2;
    }

    void Call(const Index& subroutines, int depth)
    {
        if (m_count == 0) return;
        const int count = int(subroutines.size()), bias = count < 1240 ? 107 : count < 33900 ? 1131 : 32768;
        const int index = int(m_arguments[--m_count]) + bias;
        if (index >= 0 && index < count) Run(subroutines[size_t(index)], depth + 1);
    }

    void Move(float dx, float dy)
    {
        const auto pen = m_outline.GetCurrentPoint();
        m_outline.AddMove({pen.x + dx, pen.y + dy});
        m_started = true;
    }
    void Line(float dx, float dy)
    {
        const auto pen = m_outline.GetCurrentPoint();
        m_outline.AddLine({pen.x + dx, pen.y + dy});
    }
    void Curve(float ax, float ay, float bx, float by, float cx, float cy)
    {
        const auto pen = m_outline.GetCurrentPoint();
        const ZelBezierGlyph::Point a{pen.x + ax, pen.y + ay}, b{a.x + bx, a.y + by};
        m_outline.AddCurve(a, b, {b.x + cx, b.y + cy});
    }

    void Draw(int code)
    {
        const float* const a = m_arguments;
        switch (code) {
        case 1:
        case 3:
        case 18:
        case 23: return CountStems();
        case 4:
            TakeWidth(m_count > 1);
            if (m_count) Move(0, a[0]);
            return;
        case 22:
            TakeWidth(m_count > 1);
            if (m_count) Move(a[0], 0);
            return;
        case 21:
            TakeWidth(m_count > 2);
            if (m_count > 1) Move(a[0], a[1]);
            return;
        }
        if (!m_started) return;
        int i = 0;
        switch (code) {
        case 5:
            for (; i + 1 < m_count; i += 2) Line(a[i], a[i + 1]);
            break;
        case 6:
        case 7:
            for (bool horizontal = code == 6; i < m_count; ++i, horizontal = !horizontal)
                horizontal ? Line(a[i], 0) : Line(0, a[i]);
            break;
        case 8:
        case 24: // curves; the second one with a line behind them
            for (const int end = m_count - (code == 24 ? 2 : 0); i + 5 < end; i += 6)
                Curve(a[i], a[i + 1], a[i + 2], a[i + 3], a[i + 4], a[i + 5]);
            if (code == 24 && i + 1 < m_count) Line(a[i], a[i + 1]);
            break;
        case 25:
            for (; i + 7 < m_count; i += 2) Line(a[i], a[i + 1]);
            if (i + 5 < m_count) Curve(a[i], a[i + 1], a[i + 2], a[i + 3], a[i + 4], a[i + 5]);
            break;
        case 26:
        case 27: { // curves that begin and end upright, or level
            float extra = m_count % 4 == 1 ? a[i++] : 0;
            for (; i + 3 < m_count; i += 4, extra = 0)
                code == 26 ? Curve(extra, a[i], a[i + 1], a[i + 2], 0, a[i + 3])
                           : Curve(a[i], extra, a[i + 1], a[i + 2], a[i + 3], 0);
            break;
        }
        case 30:
        case 31: // turn by turn
            for (bool level = code == 31; i + 3 < m_count; i += 4, level = !level) {
                const float last = m_count - i == 5 ? a[i + 4] : 0;
                level ? Curve(a[i], 0, a[i + 1], a[i + 2], last, a[i + 3])
                      : Curve(0, a[i], a[i + 1], a[i + 2], a[i + 3], last);
            }
            break;
        }
    }

    void Flex(int code) // two curves each
    {
        const float* const a = m_arguments;
        if (!m_started) return;
        if (code == 34 && m_count >= 7) {
            Curve(a[0], 0, a[1], a[2], a[3], 0);
            Curve(a[4], 0, a[5], -a[2], a[6], 0);
        } else if (code == 35 && m_count >= 12) {
            Curve(a[0], a[1], a[2], a[3], a[4], a[5]);
            Curve(a[6], a[7], a[8], a[9], a[10], a[11]);
        } else if (code == 36 && m_count >= 9) {
            Curve(a[0], a[1], a[2], a[3], a[4], 0);
            Curve(a[5], 0, a[6], a[7], a[8], -(a[1] + a[3] + a[7]));
        } else if (code == 37 && m_count >= 11) {
            const float dx = a[0] + a[2] + a[4] + a[6] + a[8], dy = a[1] + a[3] + a[5] + a[7] + a[9];
            const bool level = std::abs(dx) > std::abs(dy);
            Curve(a[0], a[1], a[2], a[3], a[4], a[5]);
            Curve(a[6], a[7], a[8], a[9], level ? a[10] : -dx, level ? -dy : a[10]);
        }
    }

    const ZelCFFData& m_font;
    const Private& m_private;
    ZelBezierGlyph& m_outline;
    float m_arguments[mostArguments] = {};
    int m_count = 0, m_stems = 0;
    int m_steps = 200000; // for the whole character
    int m_width;
    bool m_widthTaken = false, m_started = false, m_ended = false;
};

int ZelCFFData::LoadOutline(int glyph, ZelBezierGlyph& outline) const
{
    if (glyph < 0 || glyph >= GetGlyphCount()) return 0;
    const size_t choice = m_privateOf.empty() ? 0 : m_privateOf[size_t(glyph)];
    if (choice >= m_privates.size()) return 0;
    Interpreter interpreter(*this, m_privates[choice], outline);
    interpreter.Run(m_characters[size_t(glyph)], 0);
    return interpreter.GetWidth();
}
