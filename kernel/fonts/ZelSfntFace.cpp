#include "kernel/fonts/ZelSfntFace.h"

#include "kernel/fonts/ZelBezierGlyph.h"
#include "kernel/fonts/ZelFontResourceError.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <fstream>

namespace {
constexpr uint32_t collectionTag = 0x74746366; // "ttcf"

void Take(int& budget, int amount)
{
    if ((budget -= amount) < 0) ZelThrowFontError(FoInNotReadable, "glyf");
}
}

ZelSfntFace::ZelSfntFace(const std::string& path, int face) : m_shared(ZelFontFile::Share(path)), m_file(*m_shared)
{
    if (m_file.U32(0) == collectionTag && face < GetFaceCount(path)) m_directory = m_file.U32(12 + 4 * size_t(face));
    m_glyphs = Find("glyf");
    m_locations = Find("loca");
    if (const Table cff = Find("CFF ")) m_cff = std::make_unique<ZelCFFData>(m_file, cff.offset, path.c_str());
    if (!Find("cmap")) ZelThrowFontError(FoInNotReadable, path.c_str());
}

// The registry asks for every collection: the first bytes are enough.
int ZelSfntFace::GetFaceCount(const std::string& path)
{
    constexpr uint32_t mostFaces = 256;
    std::vector<unsigned char> bytes(12 + 4 * mostFaces);
    std::ifstream file(path, std::ios::binary);
    file.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size()));
    bytes.resize(size_t(file.gcount()));
    const ZelFontFile head(std::move(bytes));
    const uint32_t count = head.U32(8);
    const bool isSound = head.U32(0) == collectionTag && count <= mostFaces && head.Has(12, size_t(count) * 4);
    return isSound && count > 0 ? int(count) : 1;
}

ZelSfntFace::Table ZelSfntFace::Find(const char* tag) const
{
    const unsigned int count = m_file.U16(m_directory + 4);
    for (unsigned int i = 0; i < count; ++i) {
        const size_t record = m_directory + 12 + 16 * size_t(i);
        if (!m_file.Has(record, 16)) break;
        if (std::memcmp(m_file.At(record), tag, 4) != 0) continue;
        const size_t offset = m_file.U32(record + 8);
        if (offset < m_file.GetSize())
            return {offset, std::min<size_t>(m_file.U32(record + 12), m_file.GetSize() - offset)};
    }
    return {};
}

// --- Characters ---

// Of the Windows tables the last one counts. Symbol fonts have their characters from 0xF020 on.
int ZelSfntFace::GetGlyphIndex(unsigned short code) const
{
    const size_t cmap = Find("cmap").offset;
    size_t table = 0;
    bool isSymbol = false;
    for (unsigned int i = 0, count = m_file.U16(cmap + 2); i < count; ++i) {
        const size_t record = cmap + 4 + 8 * size_t(i);
        const unsigned int encoding = m_file.U16(record + 2);
        if (m_file.U16(record) != 3 || encoding > 1) continue;
        isSymbol = encoding == 0;
        table = cmap + m_file.U32(record + 4);
    }
    constexpr unsigned int segments = 4; // the only format read
    if (table == 0 || m_file.U16(table) != segments) return 0;
    if (isSymbol && code >= 0x20 && code <= 0xFF) code = static_cast<unsigned short>(code + 0xF000);

    const size_t size = m_file.U16(table + 6) & ~1u; // bytes of each array
    const size_t ends = table + 14, starts = ends + size + 2, deltas = starts + size, ranges = deltas + size;
    size_t low = 0, high = size / 2; // the first segment that reaches the code
    while (low < high) {
        const size_t middle = (low + high) / 2;
        const bool isBehind = code > m_file.U16(ends + 2 * middle);
        (isBehind ? low : high) = isBehind ? middle + 1 : middle;
    }
    const size_t i = 2 * low;
    const unsigned int start = m_file.U16(starts + i);
    if (i == size || code < start) return 0;
    const unsigned int delta = m_file.U16(deltas + i), range = m_file.U16(ranges + i);
    if (range == 0) return int((code + delta) & 0xFFFF);
    const unsigned int glyph = m_file.U16(ranges + i + range + 2 * size_t(code - start));
    return glyph ? int((glyph + delta) & 0xFFFF) : 0;
}

int ZelSfntFace::GetGlyphCount() const
{
    const Table maxp = Find("maxp");
    return maxp ? int(m_file.U16(maxp.offset + 4)) : 0;
}

ZelSfntFace::Bearings ZelSfntFace::GetBearings(int glyph, bool vertical) const
{
    const Table header = Find(vertical ? "vhea" : "hhea"), metrics = Find(vertical ? "vmtx" : "hmtx");
    const int full = header ? int(m_file.U16(header.offset + 34)) : 0; // the others have the last advance
    if (!metrics || full == 0 || glyph < 0) return {};
    const size_t record = metrics.offset + 4 * size_t(std::min(glyph, full - 1));
    const size_t bearing = glyph < full ? record + 2 : metrics.offset + 4 * size_t(full) + 2 * size_t(glyph - full);
    return {int(m_file.U16(record)), m_file.S16(bearing)};
}

int ZelSfntFace::GetAdvance(int glyph) const
{
    constexpr unsigned int useMyMetrics = 0x200;
    const size_t offset = m_cff ? 0 : GetGlyphOffset(glyph);
    if (offset && m_file.S16(offset) < 0)
        ForEachComponent(offset, [&](int component, unsigned int flags, const float(&)[4], ZelBezierGlyph::Point) {
            if (flags & useMyMetrics) glyph = component;
        });
    return GetBearings(glyph, false).advance;
}

// --- Outlines ---

size_t ZelSfntFace::GetGlyphOffset(int glyph) const
{
    const Table head = Find("head");
    if (!m_glyphs || !m_locations || !head || glyph < 0 || glyph >= GetGlyphCount()) return 0;
    const bool isLong = m_file.U16(head.offset + 50) != 0;
    const auto at = [&](int i) {
        return isLong ? size_t(m_file.U32(m_locations.offset + 4 * size_t(i)))
                      : 2 * size_t(m_file.U16(m_locations.offset + 2 * size_t(i)));
    };
    const size_t start = at(glyph), end = at(glyph + 1);
    constexpr size_t headerSize = 10;
    return end > start && start + headerSize <= m_glyphs.length ? m_glyphs.offset + start : 0;
}

ZelSfntFace::Box ZelSfntFace::GetBox(int glyph) const
{
    if (m_cff) {
        ZelBezierGlyph outline;
        m_cff->LoadOutline(glyph, outline);
        const auto box = outline.GetBox();
        return {int(box.left), int(box.bottom), int(box.right), int(box.top)};
    }
    const size_t offset = GetGlyphOffset(glyph);
    if (!offset) return {};
    return {m_file.S16(offset + 2), m_file.S16(offset + 4), m_file.S16(offset + 6), m_file.S16(offset + 8)};
}

void ZelSfntFace::LoadOutline(int glyph, ZelBezierGlyph& outline) const
{
    Work work;
    if (m_cff)
        m_cff->LoadOutline(glyph, outline);
    else
        LoadOutline(glyph, outline, 0, work);
}

// Answers false to end.
template<class Visit> void ZelSfntFace::ForEachComponent(size_t offset, const Visit& visit) const
{
    enum Flag { Words = 1, Offsets = 2, OneScale = 8, More = 0x20, TwoScales = 0x40, Matrix = 0x80 };
    size_t at = offset + 10;
    constexpr int mostComponents = 256;
    for (int i = 0; i < mostComponents && m_file.Has(at, 4); ++i) {
        const unsigned int flags = m_file.U16(at);
        const int component = int(m_file.U16(at + 2));
        at += 4;
        ZelBezierGlyph::Point shift{0, 0}; // one that fits points onto each other instead stays where it is
        if (flags & Words) {
            if (flags & Offsets) shift = {float(m_file.S16(at)), float(m_file.S16(at + 2))};
            at += 4;
        } else {
            if (flags & Offsets) shift = {float(m_file.S8(at)), float(m_file.S8(at + 1))};
            at += 2;
        }
        const auto scale = [&] {
            at += 2;
            return float(m_file.S16(at - 2)) / 16384;
        };
        float matrix[4] = {1, 0, 0, 1};
        if (flags & OneScale) {
            matrix[0] = matrix[3] = scale();
        } else if (flags & TwoScales) {
            matrix[0] = scale();
            matrix[3] = scale();
        } else if (flags & Matrix) {
            matrix[0] = scale();
            matrix[2] = scale();
            matrix[1] = scale();
            matrix[3] = scale();
        }
        visit(component, flags, matrix, shift);
        if (!(flags & More)) break;
    }
}

void ZelSfntFace::LoadOutline(int glyph, ZelBezierGlyph& outline, int depth, Work& work) const
{
    constexpr int deepest = 8;
    const size_t offset = GetGlyphOffset(glyph);
    if (!offset || depth > deepest) return;
    const int contours = m_file.S16(offset);
    if (contours >= 0) return LoadContours(offset + 10, contours, outline, work);
    ForEachComponent(offset, [&](int component, unsigned int, const float(&matrix)[4], ZelBezierGlyph::Point shift) {
        Take(work.components, 1);
        ZelBezierGlyph part;
        LoadOutline(component, part, depth + 1, work);
        outline.Append(part, matrix, shift);
    });
}

std::vector<int> ZelSfntFace::GetComponentContours(int glyph) const
{
    std::vector<int> contours;
    const size_t offset = m_cff ? 0 : GetGlyphOffset(glyph);
    if (!offset || m_file.S16(offset) >= 0) return contours;
    ForEachComponent(offset, [&](int component, unsigned int, const float(&)[4], ZelBezierGlyph::Point) {
        const size_t part = GetGlyphOffset(component);
        contours.push_back(part ? std::max(m_file.S16(part), 0) : 0);
    });
    return contours;
}

void ZelSfntFace::LoadContours(size_t offset, int contourCount, ZelBezierGlyph& outline, Work& work) const
{
    if (contourCount == 0) return;
    const size_t ends = offset;
    const size_t pointCount = m_file.U16(ends + 2 * size_t(contourCount - 1)) + 1;
    Take(work.points, int(pointCount));
    size_t at = ends + 2 * size_t(contourCount);
    at += 2 + m_file.U16(at); // the instructions

    enum Flag : unsigned char { OnCurve = 1, ShortX = 2, ShortY = 4, Repeat = 8, SameX = 0x10, SameY = 0x20 };
    std::vector<unsigned char> flags;
    flags.reserve(pointCount);
    while (flags.size() < pointCount && m_file.Has(at, 1)) {
        const auto flag = static_cast<unsigned char>(m_file.U8(at++));
        const size_t count = flag & Repeat ? m_file.U8(at++) + 1 : 1;
        flags.insert(flags.end(), std::min(count, pointCount - flags.size()), flag);
    }
    if (flags.size() < pointCount) return;
    std::vector<ZelBezierGlyph::Point> points(pointCount);
    const auto readAxis = [&](unsigned char isShort, unsigned char same, float ZelBezierGlyph::Point::*axis) {
        int value = 0;
        for (size_t i = 0; i < pointCount; ++i) {
            if (flags[i] & isShort) {
                const int step = int(m_file.U8(at++));
                value += flags[i] & same ? step : -step;
            } else if (!(flags[i] & same)) {
                value += m_file.S16(at);
                at += 2;
            }
            points[i].*axis = float(value);
        }
    };
    readAxis(ShortX, SameX, &ZelBezierGlyph::Point::x);
    readAxis(ShortY, SameY, &ZelBezierGlyph::Point::y);

    // Between two control points lies a point of the curve that the file leaves out.
    const auto middle = [](const ZelBezierGlyph::Point& a, const ZelBezierGlyph::Point& b) {
        return ZelBezierGlyph::Point{(a.x + b.x) / 2, (a.y + b.y) / 2};
    };
    size_t first = 0;
    for (int contour = 0; contour < contourCount; ++contour) {
        const size_t end = m_file.U16(ends + 2 * size_t(contour)) + 1;
        if (end <= first || end > pointCount) return;
        const size_t count = end - first;
        const auto point = [&](size_t i) { return points[first + i % count]; };
        const auto isOn = [&](size_t i) { return (flags[first + i % count] & OnCurve) != 0; };
        size_t begin = 0;
        while (begin < count && !isOn(begin)) ++begin;
        const bool hasOn = begin < count;
        if (!hasOn) begin = 0;
        const ZelBezierGlyph::Point start = hasOn ? point(begin) : middle(point(count - 1), point(0));
        outline.AddMove(start);
        for (size_t i = hasOn ? 1 : 0; i < count + (hasOn ? 1 : 0); ++i) {
            const size_t k = begin + i;
            if (isOn(k)) {
                outline.AddLine(point(k));
                continue;
            }
            const bool isLast = i + 1 >= count + (hasOn ? 1 : 0);
            if (isOn(k + 1) && !isLast) {
                outline.AddQuadratic(point(k), point(k + 1));
                ++i;
            } else {
                outline.AddQuadratic(point(k), isLast ? start : middle(point(k), point(k + 1)));
            }
        }
        first = end;
    }
}

// --- Kerning ---

int ZelSfntFace::GetKerning(int left, int right) const
{
    const Table kern = Find("kern");
    if (!kern) return 0;
    const size_t pairs = kern.offset + 18;
    size_t low = 0, high = m_file.U16(kern.offset + 10);
    const uint32_t wanted = uint32_t(left) << 16 | uint32_t(right);
    while (low < high) {
        const size_t middle = (low + high) / 2;
        const uint32_t pair = m_file.U32(pairs + 6 * middle);
        if (pair == wanted) return m_file.S16(pairs + 6 * middle + 4);
        (pair < wanted ? low : high) = pair < wanted ? middle + 1 : middle;
    }
    return 0;
}

int ZelSfntFace::FindInCoverage(size_t coverage, int glyph) const
{
    const unsigned int format = m_file.U16(coverage);
    if (format != 1 && format != 2) return -1;
    const size_t size = format == 1 ? 2 : 6; // a glyph; or the first, the last and the number of the first
    for (size_t low = 0, high = m_file.U16(coverage + 2); low < high;) {
        const size_t middle = (low + high) / 2, record = coverage + 4 + size * middle;
        const int first = int(m_file.U16(record)), last = format == 1 ? first : int(m_file.U16(record + 2));
        if (glyph < first)
            high = middle;
        else if (glyph > last)
            low = middle + 1;
        else
            return format == 1 ? int(middle) : int(m_file.U16(record + 4)) + glyph - first;
    }
    return -1;
}

std::optional<int> ZelSfntFace::GetPairAdjustment(int left, int right, const char* script) const
{
    const Table gpos = Find("GPOS");
    if (!gpos) return {};
    const auto offsetAt = [&](size_t base, size_t field) { return base + m_file.U16(base + field); };
    const size_t scripts = offsetAt(gpos.offset, 4), features = offsetAt(gpos.offset, 6),
                 lookups = offsetAt(gpos.offset, 8);
    size_t language = 0;
    for (const char* tag : {script, "DFLT"}) {
        for (unsigned int i = 0, count = m_file.U16(scripts); i < count && !language; ++i) {
            const size_t record = scripts + 2 + 6 * size_t(i);
            if (!m_file.Has(record, 6) || std::memcmp(m_file.At(record), tag, 4) != 0) continue;
            const size_t table = scripts + m_file.U16(record + 4);
            if (m_file.U16(table)) language = offsetAt(table, 0);
        }
    }
    if (!language) return {};

    // Placement and advance are what a record says about the pen.
    const auto readValue = [&](size_t record, unsigned int format) {
        int value = 0;
        for (unsigned int bit = 1; bit <= 4; bit <<= 1)
            if (format & bit) {
                if (bit != 2) value += m_file.S16(record);
                record += 2;
            }
        return value;
    };
    int adjustment = 0, steps = 10000;
    bool foundPair = false;
    for (unsigned int i = 0, count = m_file.U16(language + 4); i < count; ++i) {
        const unsigned int index = m_file.U16(language + 6 + 2 * size_t(i));
        const size_t record = features + 2 + 6 * size_t(index);
        if (index >= m_file.U16(features) || !m_file.Has(record, 6)) continue;
        const auto is = [&](const char* tag) { return std::memcmp(m_file.At(record), tag, 4) == 0; };
        if (!is("halt") && !is("palt") && !is("kern")) continue;
        const size_t feature = features + m_file.U16(record + 4);
        for (unsigned int k = 0, uses = m_file.U16(feature + 2); k < uses; ++k) {
            const unsigned int use = m_file.U16(feature + 4 + 2 * size_t(k));
            if (--steps < 0) return {}; // shared tables of a damaged file
            if (use >= m_file.U16(lookups)) continue;
            const size_t lookup = offsetAt(lookups, 2 + 2 * size_t(use));
            const unsigned int type = m_file.U16(lookup);
            for (unsigned int s = 0, subtables = m_file.U16(lookup + 4); s < subtables; ++s) {
                if (--steps < 0) return {};
                const size_t table = offsetAt(lookup, 6 + 2 * size_t(s));
                const unsigned int format = m_file.U16(table);
                const int covered = type > 2 ? -1 : FindInCoverage(offsetAt(table, 2), left);
                if (covered < 0) continue;
                const unsigned int values = m_file.U16(table + 4);
                const size_t size = 2 * size_t(std::popcount(values));
                if (type == 1) {
                    adjustment += readValue(format == 1 ? table + 6 : table + 8 + size * size_t(covered), values);
                    if (format == 1) break;
                } else if (format == 1 && covered < int(m_file.U16(table + 8))) {
                    const unsigned int seconds = m_file.U16(table + 6);
                    const size_t set = offsetAt(table, 10 + 2 * size_t(covered));
                    const size_t pairSize = 2 + size + 2 * size_t(std::popcount(seconds));
                    for (size_t low = 0, high = m_file.U16(set); low < high;) { // sorted by the second glyph
                        const size_t middle = (low + high) / 2, pair = set + 2 + pairSize * middle;
                        const int second = int(m_file.U16(pair));
                        if (second == right) {
                            adjustment += readValue(pair + 2, values);
                            foundPair = foundPair || is("kern");
                            break;
                        }
                        (second < right ? low : high) = second < right ? middle + 1 : middle;
                    }
                }
            }
        }
    }
    return foundPair ? std::optional(adjustment) : std::nullopt;
}

// --- The face ---

ZelSfntFace::Metrics ZelSfntFace::GetMetrics() const
{
    Metrics metrics;
    const Table os2 = Find("OS/2"), head = Find("head"), vhea = Find("vhea");
    if (os2) {
        metrics.averageWidth = int(m_file.U16(os2.offset + 2));
        metrics.firstCharacter = int(m_file.U16(os2.offset + 64));
        metrics.lastCharacter = int(m_file.U16(os2.offset + 66));
        metrics.ascent = m_file.S16(os2.offset + 74);
        metrics.descent = m_file.S16(os2.offset + 76);
    }
    if (head) metrics.internalLeading = metrics.ascent + metrics.descent - int(m_file.U16(head.offset + 18));
    metrics.hasVerticalHeader = bool(vhea);
    if (vhea) {
        metrics.verticalAscent = m_file.S16(vhea.offset + 4);
        metrics.verticalDescent = m_file.S16(vhea.offset + 6);
    }
    return metrics;
}

ZelSfntFace::Style ZelSfntFace::GetStyle() const
{
    Style style;
    if (const Table os2 = Find("OS/2")) {
        style.weight = int(m_file.U16(os2.offset + 4));
        style.widthClass = int(m_file.U16(os2.offset + 6));
    }
    if (const Table post = Find("post")) {
        style.italicAngle = m_file.S16(post.offset + 4);
        style.underlinePosition = m_file.S16(post.offset + 8);
        style.underlineThickness = m_file.S16(post.offset + 10);
        style.isFixedPitch = m_file.U32(post.offset + 12);
    }
    return style;
}

ZelFontNames ZelSfntFace::GetNames() const
{
    ZelFontNames names;
    ZelUnicodeString* const fields[] = {&names.copyright, &names.family,  &names.style,          &names.identifier,
                                        &names.fullName,  &names.version, &names.postScriptName, &names.trademark};
    const size_t table = Find("name").offset;
    const size_t texts = table + m_file.U16(table + 4);
    for (unsigned int i = 0, count = table ? m_file.U16(table + 2) : 0; i < count; ++i) {
        const size_t record = table + 6 + 12 * size_t(i);
        constexpr unsigned int windows = 3, english = 0x409;
        const unsigned int id = m_file.U16(record + 6);
        if (m_file.U16(record) != windows || m_file.U16(record + 4) != english || id > 7) continue;
        const size_t length = m_file.U16(record + 8), text = texts + m_file.U16(record + 10);
        if (!m_file.Has(text, length)) continue;
        std::vector<unsigned short> units;
        for (size_t k = 0; k + 1 < length; k += 2) units.push_back(static_cast<unsigned short>(m_file.U16(text + k)));
        fields[id]->BuildFromUCChar(units.data(), int(units.size()));
    }
    return names;
}

HRESULT ZelSfntFace::GetHeader(bool vertical, unsigned short* values) const
{
    const Table header = Find(vertical ? "vhea" : "hhea");
    if (!header || header.length < 18) return E_FAIL;
    for (size_t i = 0; i < 4; ++i) values[i] = static_cast<unsigned short>(m_file.U16(header.offset + 10 + 2 * i));
    return S_OK;
}

HRESULT ZelSfntFace::GetPanose(ZelFontPanose& panose) const
{
    const Table os2 = Find("OS/2");
    if (!os2 || os2.length < 42) return E_FAIL;
    unsigned int* const fields[] = {&panose.familyType, &panose.serifStyle,      &panose.weight,   &panose.proportion,
                                    &panose.contrast,   &panose.strokeVariation, &panose.armStyle, &panose.letterform,
                                    &panose.midline,    &panose.xHeight};
    for (size_t i = 0; i < 10; ++i) *fields[i] = m_file.U8(os2.offset + 32 + i);
    return S_OK;
}
