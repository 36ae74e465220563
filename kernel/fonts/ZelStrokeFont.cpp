#include "kernel/fonts/ZelStrokeFont.h"

#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "platform/framework/ZelFiles.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

using namespace zel;

void ZelStrokeGlyph::Show2DGlyph(const GlyphPlacement& placement, Zel2DGeomTextPolylineList& list) const
{
    for (size_t i = 0; i + 1 < points.size(); i += 2) placement.Append(list.points, points[i], points[i + 1]);
    list.sizes.insert(list.sizes.end(), sizes.begin(), sizes.end());
}

namespace zel {
// Reads a stroke font:
//     / comment
//     20 24             width and height of the grid; with a third word but VARIABLE, glyphs start at x = 0
//     $ 0041            a character by its code; with VARIABLE anywhere in the line above, four more words follow
//     0 0 5 20 5 -20    steps of the pen; the first one is a move
//     128 0 -7 10 4 0 ; 128 0 lifts the pen, so that the next step is a move; a semicolon ends the character
class StrokeFontReader {
public:
    explicit StrokeFontReader(const std::string& path) : m_path(path), m_file(ZelOpenFile(path.c_str()), std::fclose)
    {
        if (!m_file) ZelThrowFontError(FoInNotReadable, path.c_str());
    }

    void ReadGrid(int& width, int& height)
    {
        do
            if (!ReadLine()) Fail(FoSxIncompFont);
        while (m_line[0] == '/');
        const char *first = NextWord(), *second = NextWord(), *third = NextWord();
        if (!first || !second) Fail(FoSxIncompGrid);
        width = ReadInteger(first);
        height = ReadInteger(second);
        m_startsAtZero = third && std::strcmp(third, "VARIABLE") != 0;
        for (const char* word = third; word; word = NextWord()) m_hasBoxes |= std::strcmp(word, "VARIABLE") == 0;
        if (m_startsAtZero ? width < -127 || width > 128 : width < 0 || width > 255) Fail(FoSxWidthLarge, height);
        if (height < -128 || height > 127) Fail(FoSxTopLarge, height);
        m_x0 = m_startsAtZero ? 0 : -(width / 2);
    }

    // False at the end of the file.
    bool ReadGlyph(unsigned short& code, ZelStrokeGlyph& glyph, int gridWidth, int gridHeight, bool forLineTypes)
    {
        if (!ReadContent()) return false;
        code = ReadCode();
        Box drawn, touched{0, 0, m_x0, m_x0};
        ReadSteps(glyph, drawn, touched);
        if (glyph.sizes.empty()) { // a blank
            const auto part = [](int length) { return std::max(int(float(length) * 0.6666f), 1); };
            glyph.top = std::max(gridHeight, part(gridHeight));
            glyph.bottom = -1;
            glyph.right = part(gridWidth / 2);
            glyph.left = -glyph.right;
        } else { // the gaps at the ends of a line type belong to it
            glyph.top = drawn.top;
            glyph.bottom = drawn.bottom;
            glyph.right = forLineTypes ? touched.right : drawn.right;
            glyph.left = forLineTypes ? touched.left : drawn.left;
        }
        return true;
    }

private:
    struct Box {
        int top = -30000, bottom = 30000, right = -30000, left = 30000;
        void Add(int x, int y)
        {
            top = std::max(top, y);
            bottom = std::min(bottom, y);
            right = std::max(right, x);
            left = std::min(left, x);
        }
    };

    unsigned short ReadCode()
    {
        const char* const mark = NextWord();
        if (!mark || (std::strcmp(mark, "$") != 0 && std::strcmp(mark, "%") != 0)) Fail(FoSxDollar);
        const char* const digits = NextWord();
        if (!digits || std::strlen(digits) != 4) Fail(FoSxCodeLength);
        char* end;
        const auto code = static_cast<unsigned short>(std::strtoul(digits, &end, 16));
        if (*end) Fail(FoSxHexaCode);
        for (int i = 0; m_hasBoxes && i < 4; ++i)
            if (!NextWord()) {
                if (i == 0 && m_startsAtZero) break; // such fonts may do without
                Fail(FoSxVarDescr);
            }
        return code;
    }

    void ReadSteps(ZelStrokeGlyph& glyph, Box& drawn, Box& touched) // of the pen
    {
        int x = m_x0, y = 0;
        bool lifted = true, liftedByWord = true, drawing = false;
        for (;;) {
            const char* const word = NextWord();
            if (!word) {
                if (!ReadContent()) break;
                continue;
            }
            if (word[0] == ';') break;
            const char* const next = NextWord();
            if (!next) Fail(FoSxPartialPair);
            const int dx = int(std::strtol(word, nullptr, 10)), dy = int(std::strtol(next, nullptr, 10));
            constexpr int lift = 128;
            if (dx == lift) {
                if (dy != 0) Fail(FoSx128000);
                if (std::exchange(liftedByWord, true)) Fail(FoSxWrong128);
                lifted = true;
                continue;
            }
            if (dx < -64 || dx > 63) Fail(FoSxOutOfRange, dx);
            if (dy < -64 || dy > 63) Fail(FoSxOutOfRange, dy);
            constexpr size_t mostPoints = 2048;
            if (glyph.points.size() >= 2 * mostPoints) Fail(FoSxTooMany);
            liftedByWord = false;
            if (lifted) {
                drawing = false;
            } else {
                if (!std::exchange(drawing, true)) {
                    glyph.sizes.push_back(1);
                    glyph.points.insert(glyph.points.end(), {short(x), short(y)});
                    drawn.Add(x, y);
                }
                ++glyph.sizes.back();
                glyph.points.insert(glyph.points.end(), {short(x + dx), short(y + dy)});
                drawn.Add(x + dx, y + dy);
            }
            x += dx;
            y += dy;
            touched.Add(x, y);
            lifted = false;
        }
    }

    [[noreturn]] void Fail(ZelFontErrorId id, int value = 0) const
    {
        ZelThrowFontError(id, m_path.c_str(), nullptr, m_lineNumber, value);
    }

    bool ReadLine()
    {
        if (!std::fgets(m_line, sizeof m_line, m_file.get())) return false;
        ++m_lineNumber;
        m_next = m_line;
        return true;
    }

    bool ReadContent() // behind comments and empty lines
    {
        do
            if (!ReadLine()) return false;
        while (m_line[0] == '/' || m_line[std::strspn(m_line, " \t\r\n")] == 0);
        return true;
    }

    char* NextWord() // of the line, or null
    {
        m_next += std::strspn(m_next, " \t\r\n");
        if (!*m_next) return nullptr;
        char* const word = m_next;
        m_next += std::strcspn(m_next, " \t\r\n");
        if (*m_next) *m_next++ = 0;
        return word;
    }

    int ReadInteger(const char* word) const
    {
        char* end;
        const long value = std::strtol(word, &end, 10);
        if (end == word || *end) ZelThrowFontError(FoSxInteger, m_path.c_str(), word, m_lineNumber);
        return int(std::clamp(value, -30000L, 30000L));
    }

    const std::string& m_path;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> m_file;
    char m_line[162];
    char* m_next = m_line;
    int m_lineNumber = 0, m_x0 = 0;
    bool m_hasBoxes = false, m_startsAtZero = false;
};
}

ZelStrokeFont::ZelStrokeFont(const FontRecord& record) : ZelFont(record)
{
    StrokeFontReader reader(record.path);
    int width = 0, height = 0;
    reader.ReadGrid(width, height);
    m_ascent = m_capHeight = short(height);
    m_cellRight = short(width / 2);
    m_cellLeft = short(-(width / 2));
    const bool forLineTypes = record.name == "LINE.fontlib";
    for (;;) {
        unsigned short code = 0;
        auto glyph = std::make_unique<ZelStrokeGlyph>();
        if (!reader.ReadGlyph(code, *glyph, width, height, forLineTypes)) break;
        m_glyphs.try_emplace(code, std::move(glyph)); // the first one counts
    }

    const auto has = [this](unsigned short code) { return m_glyphs.count(code) > 0; };
    for (unsigned short code = ' '; !has(m_defaultCharacter) && code <= '~'; ++code) m_defaultCharacter = code;
    if (!has(m_defaultCharacter)) ZelThrowFontError(FoInNoDefaultChar, record.path.c_str());
    m_hasAsianGlyphs = has(0x672D) || has(0xAC1D) || has(0x5F1B) || has(0x96F9);
    m_hasBothScripts = has(0x672D) && has(0xAC1D);
    m_widestKatakana = FindWidest(0xFF61, 0xFF9F);
    m_widestHangul = FindWidest(0xFFA0, 0xFFDC);
    SetFontType(m_hasAsianGlyphs ? ZelUnknownFontType : ZelFontType(ZelStrokeKind));
}

const ZelGlyph* ZelStrokeFont::FindWidest(unsigned short first, unsigned short last) const
{
    const ZelGlyph* widest = nullptr;
    for (int code = first; code <= last; ++code) {
        const auto found = m_glyphs.find(static_cast<unsigned short>(code));
        if (found == m_glyphs.end()) continue;
        const ZelGlyph& glyph = *found->second;
        if (!widest || glyph.right - glyph.left > widest->right - widest->left) widest = &glyph;
    }
    return widest;
}

const ZelGlyph* ZelStrokeFont::GetGlyph(unsigned short code)
{
    const auto found = m_glyphs.find(code);
    return found == m_glyphs.end() ? nullptr : found->second.get();
}

void ZelStrokeFont::FitToCell(unsigned short code, const ZelGlyph* glyph, int& right, int& left)
{
    if (!m_hasAsianGlyphs) return;
    const ZelGlyph* const widest = code >= 0xFF61 && code <= 0xFF9F   ? m_widestKatakana
                                   : code >= 0xFFA0 && code <= 0xFFDC ? m_widestHangul
                                                                      : nullptr;
    if (widest) {
        const int half = (widest->right - widest->left) / 2, middle = (m_cellRight + m_cellLeft) / 2;
        right = middle + half;
        left = middle - half;
    } else if (code < 0x80 && !m_hasBothScripts && glyph) {
        right = glyph->right;
        left = glyph->left;
    }
}
