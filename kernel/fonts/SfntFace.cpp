#include "kernel/fonts/SfntFace.h"

#include "kernel/fonts/ZelFontResourceError.h"

#include <algorithm>
#include <functional>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_SFNT_NAMES_H
#include FT_TRUETYPE_TABLES_H

using namespace zel;

namespace {
FT_ULong MakeTag(const char* tag) { return FT_MAKE_TAG(tag[0], tag[1], tag[2], tag[3]); }

template<class Table> const Table* FindTable(FT_Face face, FT_Sfnt_Tag tag)
{
    return static_cast<const Table*>(FT_Get_Sfnt_Table(face, tag));
}
}

SfntFace::SfntFace(const std::string& path, int face) : m_file(path, face), m_face(m_file.Get())
{
    if (!FT_IS_SFNT(m_face) || m_face->num_charmaps == 0) ZelThrowFontError(FoInNotReadable, path.c_str());
    if (HasOutlines()) m_file.SetUnits(m_face->units_per_EM);
    // Of the Windows tables the last one counts.
    constexpr int windows = 3, unicode = 1;
    m_face->charmap = nullptr;
    for (int i = 0; i < m_face->num_charmaps; ++i)
        if (FT_CharMap map = m_face->charmaps[i]; map->platform_id == windows && map->encoding_id <= unicode)
            m_face->charmap = map;
}

// --- Tables ---

bool SfntFace::Has(const char* table) const
{
    FT_ULong length = 0;
    return FT_Load_Sfnt_Table(m_face, MakeTag(table), 0, nullptr, &length) == 0;
}

FontFile SfntFace::ReadTable(const char* tag) const
{
    FT_ULong length = 0;
    FT_Load_Sfnt_Table(m_face, MakeTag(tag), 0, nullptr, &length);
    std::vector<unsigned char> bytes(length);
    if (length > 0 && FT_Load_Sfnt_Table(m_face, MakeTag(tag), 0, bytes.data(), &length)) bytes.clear();
    return FontFile(std::move(bytes));
}

int SfntFace::ReadNumber(const char* tag, int offset) const
{
    FT_Byte bytes[2] = {};
    FT_ULong length = 2;
    FT_Load_Sfnt_Table(m_face, MakeTag(tag), offset, bytes, &length);
    return short(bytes[0] << 8 | bytes[1]);
}

// --- Characters ---

int SfntFace::GetGlyphIndex(unsigned short code) const
{
    const bool isSymbol = m_face->charmap && m_face->charmap->encoding_id == 0; // these begin at 0xF020
    return int(FT_Get_Char_Index(m_face, isSymbol && code >= 0x20 && code <= 0xFF ? code + 0xF000u : code));
}

int SfntFace::GetGlyphCount() const { return int(m_face->num_glyphs); }

SfntFace::Bearings SfntFace::GetBearings(int glyph, bool vertical) const
{
    const char* const metrics = vertical ? "vmtx" : "hmtx";
    const int full = ReadNumber(vertical ? "vhea" : "hhea", 34) & 0xFFFF; // the others have the last advance
    if (full == 0) return {};
    const int record = 4 * std::min(glyph, full - 1), bearing = glyph < full ? record + 2 : 2 * (glyph + full);
    return {ReadNumber(metrics, record) & 0xFFFF, ReadNumber(metrics, bearing)};
}

std::vector<int> SfntFace::GetComponents(int glyph) const
{
    std::vector<int> components;
    const FT_GlyphSlot slot = m_face->glyph;
    if (!Has("glyf") || WithMemory([&] { return FT_Load_Glyph(m_face, FT_UInt(glyph), FT_LOAD_NO_RECURSE); }))
        return components;
    for (FT_UInt i = 0; slot->format == FT_GLYPH_FORMAT_COMPOSITE && i < slot->num_subglyphs; ++i) {
        FT_Int component = 0, first, second;
        FT_UInt flags;
        FT_Matrix matrix;
        FT_Get_SubGlyph_Info(slot, i, &component, &flags, &first, &second, &matrix);
        components.push_back(component);
    }
    return components;
}

// Components may name each other again and again, which FreeType follows for seconds.
bool SfntFace::HasFewComponents(int glyph) const
{
    int most = 1000;
    const std::function<bool(int)> areFew = [&](int part) {
        return --most >= 0 && std::ranges::all_of(GetComponents(part), areFew);
    };
    return areFew(glyph);
}

bool SfntFace::Load(int glyph) const
{
    return HasFewComponents(glyph) &&
           WithMemory([&] { return FT_Load_Glyph(m_face, FT_UInt(glyph), FT_LOAD_NO_SCALE); }) == 0;
}

int SfntFace::GetAdvance(int glyph) const
{
    const bool mayHaveComponents = Has("glyf") && Load(glyph);
    return mayHaveComponents ? int(m_face->glyph->metrics.horiAdvance) : GetBearings(glyph, false).advance;
}

FontFace::Extents SfntFace::LoadOutline(int glyph, ZelBezierGlyph& outline) const
{
    if (!HasOutlines()) return {0, 0, 0, 0, GetAdvance(glyph)};
    if (!HasFewComponents(glyph)) ZelThrowFontError(FoInNotReadable, m_file.GetPath());
    return m_file.LoadOutline(glyph, outline);
}

std::vector<int> SfntFace::GetComponentContours(int glyph) const
{
    std::vector<int> contours;
    for (const int component : GetComponents(glyph))
        contours.push_back(Load(component) ? m_face->glyph->outline.n_contours : 0);
    return contours;
}

int SfntFace::GetKerning(int left, int right) const
{
    FT_Vector distance{0, 0};
    FT_Get_Kerning(m_face, FT_UInt(left), FT_UInt(right), FT_KERNING_UNSCALED, &distance);
    return int(distance.x);
}

std::optional<int> SfntFace::GetPairAdjustment(int left, int right, const char* script) const
{
    if (!m_pairs) m_pairs = std::make_unique<PairPositions>(ReadTable("GPOS"));
    return m_pairs->GetAdjustment(left, right, script);
}

// --- The face ---

bool SfntFace::HasOutlines() const { return Has("glyf") || Has("CFF ") || Has("CFF2"); }
bool SfntFace::HasVerticalMetrics() const { return FT_HAS_VERTICAL(m_face); }

SfntFace::Metrics SfntFace::GetMetrics() const
{
    Metrics metrics;
    if (const auto* os2 = FindTable<TT_OS2>(m_face, FT_SFNT_OS2)) {
        metrics.isKnown = true;
        metrics.averageWidth = os2->xAvgCharWidth;
        metrics.firstCharacter = os2->usFirstCharIndex;
        metrics.lastCharacter = os2->usLastCharIndex;
        metrics.ascent = short(os2->usWinAscent);
        metrics.descent = short(os2->usWinDescent);
    }
    metrics.internalLeading = metrics.ascent + metrics.descent - m_face->units_per_EM;
    if (const auto* header = FindTable<TT_VertHeader>(m_face, FT_SFNT_VHEA)) {
        metrics.verticalAscent = header->Ascender;
        metrics.verticalDescent = header->Descender;
    }
    return metrics;
}

SfntFace::Style SfntFace::GetStyle() const
{
    Style style;
    if (const auto* os2 = FindTable<TT_OS2>(m_face, FT_SFNT_OS2)) {
        style.weight = os2->usWeightClass;
        style.widthClass = os2->usWidthClass;
    }
    if (const auto* post = FindTable<TT_Postscript>(m_face, FT_SFNT_POST)) {
        style.italicAngle = int(post->italicAngle >> 16);
        style.underlinePosition = post->underlinePosition;
        style.underlineThickness = post->underlineThickness;
        style.isFixedPitch = static_cast<unsigned int>(post->isFixedPitch);
    }
    return style;
}

ZelFontNames SfntFace::GetNames() const
{
    ZelFontNames names;
    ZelUnicodeString* const fields[] = {&names.copyright, &names.family,  &names.style,          &names.identifier,
                                        &names.fullName,  &names.version, &names.postScriptName, &names.trademark};
    for (FT_UInt i = 0, count = FT_Get_Sfnt_Name_Count(m_face); i < count; ++i) {
        constexpr int windows = 3, english = 0x409;
        FT_SfntName name;
        if (WithMemory([&] { return FT_Get_Sfnt_Name(m_face, i, &name); })) continue;
        if (name.platform_id != windows || name.language_id != english || name.name_id > 7) continue;
        std::vector<unsigned short> units;
        for (FT_UInt k = 0; k + 1 < name.string_len; k += 2)
            units.push_back(static_cast<unsigned short>(name.string[k] << 8 | name.string[k + 1]));
        fields[name.name_id]->BuildFromUCChar(units.data(), int(units.size()));
    }
    return names;
}

HRESULT SfntFace::GetHeader(bool vertical, unsigned short* values) const
{
    const FontFile header = ReadTable(vertical ? "vhea" : "hhea");
    if (header.GetSize() < 18) return E_FAIL;
    for (size_t i = 0; i < 4; ++i) values[i] = static_cast<unsigned short>(header.U16(10 + 2 * i));
    return S_OK;
}

HRESULT SfntFace::GetPanose(ZelFontPanose& panose) const
{
    const auto* os2 = FindTable<TT_OS2>(m_face, FT_SFNT_OS2);
    if (!os2) return E_FAIL;
    const FT_Byte* const p = os2->panose;
    panose = {p[0], p[1], p[2], p[3], p[4], p[5], p[6], p[7], p[8], p[9]};
    return S_OK;
}

// --- The stems of PostScript outlines, which FreeType keeps to itself ---

namespace {
struct Bytes {
    size_t begin = 0, end = 0;
};

// The first entry of a list of texts, dictionaries and the like; the offset moves behind the list.
Bytes TakeFirst(const FontFile& cff, size_t& offset)
{
    const size_t count = cff.U16(offset), size = cff.U8(offset + 2), ends = offset + 3;
    const auto getEnd = [&](size_t entry) {
        return ends + (count + 1) * size - 1 + cff.Number(ends + entry * size, int(size));
    };
    offset = count ? getEnd(count) : offset + 2;
    return count ? Bytes{getEnd(0), getEnd(1)} : Bytes{};
}

// What stands before an operator, without fractions. Two-byte operators count from 1200.
std::vector<int> FindOperands(const FontFile& cff, Bytes dictionary, int wanted)
{
    std::vector<int> operands;
    for (size_t i = dictionary.begin; i < std::min(dictionary.end, cff.GetSize());) {
        const int first = int(cff.U8(i++));
        if (first >= 32) {
            const int second = first > 246 ? int(cff.U8(i++)) : 0;
            operands.push_back(first <= 246   ? first - 139
                               : first <= 250 ? (first - 247) * 256 + second + 108
                                              : -(first - 251) * 256 - second - 108);
        } else if (first == 28 || first == 29) {
            operands.push_back(first == 28 ? cff.S16(i) : int(cff.U32(i)));
            i += first == 28 ? 2 : 4;
        } else if (first == 30) { // decimal digits, two a byte
            int value = 0;
            bool isWhole = true;
            for (unsigned int digit = 0; digit != 15 && i < cff.GetSize(); ++i)
                for (const unsigned int next : {cff.U8(i) >> 4, cff.U8(i) & 15}) {
                    digit = next;
                    isWhole = isWhole && digit <= 9 && value < 10000;
                    if (isWhole) value = 10 * value + int(digit);
                }
            operands.push_back(value);
        } else {
            const int code = first == 12 ? 1200 + int(cff.U8(i++)) : first;
            if (code == wanted) return operands;
            operands.clear();
        }
    }
    return {};
}
}

int SfntFace::GetStemWidth() const
{
    constexpr int standardStem = 11, privateData = 18, fontDictionaries = 1236;
    const FontFile cff = ReadTable("CFF ");
    size_t offset = cff.U8(2);
    TakeFirst(cff, offset); // names
    Bytes font = TakeFirst(cff, offset);
    if (const std::vector<int> fonts = FindOperands(cff, font, fontDictionaries); !fonts.empty()) {
        offset = size_t(fonts[0]);
        font = TakeFirst(cff, offset);
    }
    const std::vector<int> place = FindOperands(cff, font, privateData); // size, offset
    if (place.size() < 2) return -1;
    const std::vector<int> stem =
        FindOperands(cff, {size_t(place[1]), size_t(place[1]) + size_t(place[0])}, standardStem);
    return stem.empty() ? -1 : stem[0];
}
