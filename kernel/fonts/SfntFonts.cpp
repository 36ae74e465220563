#include "kernel/fonts/ZelSfntFonts.h"

#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "platform/framework/ZelLetters.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

using namespace zel;

SfntFont::SfntFont(const FontRecord& record) : ZelOutlineFont(record), m_face(record.path, record.face)
{
    const SfntFace::Metrics metrics = m_face.GetMetrics();
    m_ascent = short(metrics.ascent);
    m_descent = short(-std::abs(metrics.descent));
    constexpr double widestToAverage = 1.15;
    m_cellRight = short(widestToAverage * metrics.averageWidth);
    try {
        ZelBezierGlyph outline;
        const Extents capital = m_face.LoadOutline(m_face.GetGlyphIndex('A'), outline);
        m_capHeight = short(capital.top - capital.bottom);
    } catch (const ZelError&) { // a damaged letter
    }
    if (m_capHeight == 0) m_capHeight = short(metrics.ascent - metrics.internalLeading);
    m_pitch = m_face.GetStyle().isFixedPitch ? 0 : 1;
    SetFontType(ZelFontType(record.kind));
}

bool SfntFont::LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents)
{
    // A missing character is drawn as the font's box for such.
    extents = m_face.LoadOutline(m_face.GetGlyphIndex(code), outline);
    return true;
}

// --- Information ---

HRESULT SfntFont::GetFontNames(ZelFontNames& names)
{
    const auto lock = Lock();
    names = m_face.GetNames();
    return m_face.Has("name") ? S_OK : E_FAIL;
}

HRESULT SfntFont::GetFontMetrics(ZelFontMetrics& metrics)
{
    metrics = {};
    const auto lock = Lock();
    const SfntFace::Metrics values = m_face.GetMetrics();
    if (!values.isKnown) return E_FAIL;
    const SfntFace::Style style = m_face.GetStyle();
    metrics.widthClass = style.widthClass;
    metrics.weight = style.weight;
    metrics.firstCharacter = values.firstCharacter;
    metrics.lastCharacter = values.lastCharacter;
    metrics.ascender = values.ascent;
    metrics.descender = values.descent;
    metrics.capHeight = values.ascent + values.descent - std::abs(values.descent) - values.internalLeading;
    if (m_face.Has("CFF ")) metrics.stemWidth = m_face.GetStemWidth();
    const int count = m_face.GetGlyphCount();
    metrics.widths = static_cast<int*>(std::malloc(size_t(std::max(count, 1)) * sizeof(int)));
    if (!metrics.widths) return E_OUTOFMEMORY;
    metrics.widthCount = static_cast<unsigned short>(count);
    for (int i = 0; i < count; ++i) metrics.widths[i] = m_face.GetAdvance(i);
    return S_OK;
}

HRESULT SfntFont::GetFontHorHeader(ZelFontHorHeader& header)
{
    unsigned short values[4];
    const auto lock = Lock();
    if (m_face.GetHeader(false, values) != S_OK) return E_FAIL;
    header = {values[0], short(values[1]), short(values[2]), short(values[3])};
    return S_OK;
}

HRESULT SfntFont::GetFontVerHeader(ZelFontVerHeader& header)
{
    unsigned short values[4];
    const auto lock = Lock();
    if (m_face.GetHeader(true, values) != S_OK) return E_FAIL;
    header = {values[0], short(values[1]), short(values[2]), short(values[3])};
    return S_OK;
}

HRESULT SfntFont::GetGlyphHorHeader(unsigned short code, ZelGlyphHorHeader& header)
{
    short values[4];
    if (Measure(code, false, values) != S_OK) return E_FAIL;
    header = {values[0], values[1], values[2], values[3]};
    return S_OK;
}

HRESULT SfntFont::GetGlyphVerHeader(unsigned short code, ZelGlyphVerHeader& header)
{
    short values[4];
    if (Measure(code, true, values) != S_OK) return E_FAIL;
    header = {values[0], values[1], values[2], values[3]};
    return S_OK;
}

HRESULT SfntFont::Measure(unsigned short code, bool vertical, short (&values)[4])
{
    const auto lock = Lock();
    if (!m_face.HasOutlines() || (vertical && !m_face.HasVerticalMetrics())) return E_FAIL;
    const int glyph = m_face.GetGlyphIndex(code);
    ZelBezierGlyph outline;
    Extents box;
    try {
        box = m_face.LoadOutline(glyph, outline);
    } catch (const ZelError&) {
        return E_FAIL;
    }
    const SfntFace::Bearings bearings = m_face.GetBearings(glyph, vertical);
    const int extent = bearings.first + (vertical ? box.top - box.bottom : box.right - box.left);
    const int all[] = {bearings.advance, bearings.first, bearings.advance - extent, extent};
    std::transform(all, all + 4, values, [](int value) { return short(value); });
    return S_OK;
}

int SfntFont::GetAdvance(unsigned short code) const { return m_face.GetAdvance(m_face.GetGlyphIndex(code)); }

HRESULT SfntFont::GetFontPanoseInfo(ZelFontPanose& panose)
{
    const auto lock = Lock();
    return m_face.GetPanose(panose);
}

HRESULT SfntFont::GetFontPostscriptInfo(ZelFontPostScriptInfo& information)
{
    const auto lock = Lock();
    if (!m_face.Has("post")) return E_FAIL;
    const SfntFace::Style style = m_face.GetStyle();
    information = {float(style.italicAngle), style.underlinePosition, style.underlineThickness, style.isFixedPitch};
    return S_OK;
}

int SfntFont::HasCharacter(unsigned short code)
{
    const auto lock = Lock();
    return m_face.GetGlyphIndex(code) > 0 && ZelFont::HasCharacter(code);
}

double SfntFont::GetQuality() const
{
    constexpr double coarsest = 0.001;
    return std::min(ZelOutlineFont::GetQuality(), coarsest);
}

HRESULT SfntFont::GetGlyphOutline(unsigned short code, ZelBezierGlyph& outline)
{
    const auto lock = Lock();
    outline = {};
    if (!GetGlyph(code)) return E_FAIL;
    m_face.LoadOutline(m_face.GetGlyphIndex(code), outline);
    return S_OK;
}

HRESULT SfntFont::GetGlyphMetrics(unsigned short code, int* font, int* glyph)
{
    if (!font || !glyph || !ZelFont::HasCharacter(code)) return E_FAIL;
    const int values[] = {GetAscent(), GetCapHeight(), GetDescent()};
    std::copy_n(values, 3, font);
    std::fill_n(glyph, 3, 0);
    return S_OK;
}

HRESULT SfntFont::GetGlyphCompositeInfo(unsigned short code, int& isComposite, int& componentCount,
                                        std::vector<int>& contourCounts)
{
    const auto lock = Lock();
    isComposite = componentCount = 0;
    contourCounts.clear();
    ZelBezierGlyph outline;
    if (GetGlyphOutline(code, outline) != S_OK) return E_FAIL;
    contourCounts = m_face.GetComponentContours(m_face.GetGlyphIndex(code));
    isComposite = !contourCounts.empty();
    if (!isComposite) contourCounts.push_back(outline.GetContourCount());
    componentCount = int(contourCounts.size());
    return S_OK;
}

namespace {
// The family without words of width: "Sample Narrow" is of the family "Sample".
std::string GetBaseFamily(std::string family)
{
    constexpr size_t longest = 59;
    family.resize(std::min(family.size(), longest));
    for (const char* word :
         {"compressed", "compact", "narrow", "condensed", "extended", "ultra-condensed", "extra-condensed",
          "semi-condensed", "semi-expanded", "expanded", "extra-expanded", "ultra-expanded"}) {
        for (size_t at = family.find(' '); at != std::string::npos; at = family.find(' ', at + 1))
            if (at > 0 && ZelEqualsIgnoringCase(std::string_view(family).substr(at + 1, std::strlen(word)), word)) {
                family.resize(at);
                break;
            }
    }
    return family;
}
}

OutlineFontHeader SfntFont::ReadHeader(const FontRecord& record)
{
    const SfntFace face(record.path, record.face);
    const ZelFontNames names = face.GetNames();
    const SfntFace::Style style = face.GetStyle();
    const std::string fileName = record.name.substr(0, record.name.rfind('.'));
    const auto orFileName = [&](const ZelUnicodeString& name) {
        return name.IsEmpty() ? fileName : std::string(name.ConvertToChar());
    };

    OutlineFontHeader header;
    header.longName = header.shortName = orFileName(names.family);
    header.fullName = orFileName(names.fullName);
    header.fontName = orFileName(names.postScriptName);
    header.family = GetBaseFamily(header.longName);
    static constexpr const char* weights[] = {"Thin", "Ultra-light", "Light",      "Regular", "Medium",
                                              "Demi", "Bold",        "Ultra-bold", "Heavy"};
    const bool isNamed = style.weight % 100 == 0 && style.weight >= 100 && style.weight <= 900;
    header.weight = isNamed ? weights[style.weight / 100 - 1] : "Regular";
    header.bold = isNamed && style.weight >= 600;
    header.widthClass = style.widthClass >= 1 && style.widthClass <= 9 ? style.widthClass - 5 : 0;
    header.italicAngle = float(style.italicAngle);
    header.italic = style.italicAngle != 0;
    header.variablePitch = style.isFixedPitch == 0;
    return header;
}

// --- TrueType ---

ZelTrueTypeFont::ZelTrueTypeFont(const FontRecord& record) : SfntFont(record)
{
    const SfntFace::Metrics metrics = m_face.GetMetrics();
    const int height = metrics.verticalAscent - metrics.verticalDescent;
    if (height <= 0) return; // many fonts have no vertical header, and some an empty one
    m_capHeight = short(height);
    m_ascent = short(m_capHeight - std::abs(metrics.verticalDescent));
    m_descent = short(-std::abs(metrics.verticalDescent));
}

ZelFont* ZelTrueTypeFont::GetFontForVersion(unsigned int version)
{
    constexpr unsigned int firstOfOpenType = 18000;
    if (version >= firstOfOpenType) {
        ZelFont* const newer = ZelOpenTypeFont::sGetOTFForTTF(GetRegistryIndex());
        return newer ? newer : this;
    }
    const auto lock = Lock();
    const FontRegistry* const registry = FontRegistry::Get();
    if (version > 0 || (registry && registry->keepsTrueTypeRules)) return this;
    ZelFont* const usual = sGetFont(sGetDefaultFont(), 0);
    return usual && usual->GetKind() != ZelTrueTypeKind ? usual : this;
}

// --- OpenType ---

ZelOpenTypeFont* ZelOpenTypeFont::sGetOTFForTTF(int fontIndex)
{
    const auto lock = Lock();
    FontRegistry* const registry = FontRegistry::Get();
    if (!registry || registry->keepsTrueTypeRules) return nullptr;
    if (fontIndex < 0 || fontIndex >= int(registry->GetRecords().size())) return nullptr;
    FontRecord& record = registry->GetRecords()[size_t(fontIndex)];
    if (record.kind != ZelTrueTypeKind) return nullptr;
    if (!record.openTypeFont) {
        try {
            record.openTypeFont = std::make_unique<ZelOpenTypeFont>(record);
        } catch (const ZelError& error) {
            registry->Report(record.path, error);
        }
    }
    return static_cast<ZelOpenTypeFont*>(record.openTypeFont.get());
}

int ZelOpenTypeFont::CheckIfAllCharactersPresent(int count, const unsigned short* codes)
{
    const auto lock = Lock();
    for (int i = 0; codes && i < count; ++i)
        if (codes[i] >= 256 && m_face.GetGlyphIndex(codes[i]) == 0) return 0;
    return 1;
}

int ZelOpenTypeFont::GetKerning(unsigned short left, unsigned short right)
{
    const uint32_t pair = uint32_t(left) << 16 | right;
    if (const auto known = m_kerning.find(pair); known != m_kerning.end()) return known->second;
    const int leftGlyph = m_face.GetGlyphIndex(left), rightGlyph = m_face.GetGlyphIndex(right);
    const std::optional<int> adjustment = m_face.GetPairAdjustment(leftGlyph, rightGlyph, GetCharScript(left));
    return m_kerning[pair] = adjustment ? *adjustment : m_face.GetKerning(leftGlyph, rightGlyph);
}

ZelMathVector2D ZelOpenTypeFont::GetDistanceForGlyph(const ZelUnicodeString& run, ZelOpenTypeFont* nextFont,
                                                     const Zel2DGeomTextAttributeSet& set)
{
    if (!nextFont) return {0, 0};
    const auto lock = Lock();
    float total = 0;
    for (int i = 0; i < run.GetLengthInChar(); ++i)
        total += float(GetAdvance(run[i].ConvertToUC2Bytes())) + float(GetCapHeight()) * set.characterSpacing;
    const auto getScale = [&](const ZelFont& font) {
        return set.height / float(font.GetCapHeight() ? font.GetCapHeight() : 100);
    };
    // In units of the next font, whose letters are as high as these
    const float nextScale = getScale(*nextFont);
    if (total == 0 || nextScale == 0 || set.horizontalScale == 0) return {0, 0};
    const double units = double(int(total * getScale(*this) / nextScale));
    const double stretch = double(set.widthRatio) * double(nextScale) / double(set.horizontalScale);
    return {double(set.glyphMatrix[0]) * stretch * units, double(set.glyphMatrix[2]) * stretch * units};
}

const char* ZelOpenTypeFont::GetCharScript(unsigned short code) const
{
    static constexpr struct {
        unsigned short first, last;
        const char* script;
    } ranges[] = {{0, 687, "latn"},       {880, 1023, "grek"},    {1024, 1327, "cyrl"},   {1328, 1423, "armn"},
                  {1424, 1535, "hebr"},   {1536, 1791, "arab"},   {1792, 1871, "syrc"},   {1920, 1983, "thaa"},
                  {2304, 2431, "deva"},   {2432, 2559, "beng"},   {2560, 2687, "guru"},   {2688, 2815, "gujr"},
                  {2816, 2943, "orya"},   {2944, 3071, "taml"},   {3072, 3199, "telu"},   {3200, 3327, "knda"},
                  {3328, 3455, "mlym"},   {3456, 3583, "sinh"},   {3584, 3711, "thai"},   {3712, 3839, "lao "},
                  {3840, 4095, "tibt"},   {4096, 4255, "mymr"},   {4256, 4351, "geor"},   {4352, 4607, "jamo"},
                  {4608, 4991, "ethi"},   {5024, 5119, "cher"},   {5120, 5759, "cans"},   {5760, 5791, "ogam"},
                  {5792, 5887, "runr"},   {6016, 6143, "khmr"},   {6144, 6319, "mong"},   {7680, 7935, "latn"},
                  {7936, 8191, "grek"},   {10240, 10495, "brai"}, {12352, 12543, "kana"}, {12544, 12591, "bopo"},
                  {19968, 40879, "hani"}, {40960, 42191, "yi  "}, {44032, 55215, "hang"}};
    for (const auto& range : ranges)
        if (code >= range.first && code <= range.last) return range.script;
    return "DFLT";
}

ZelOpenTypeFont* ZelOpenTypeFont::GetSameStyleFont(ZelOpenTypeFont* font, int bold, int italic, unsigned short code,
                                                   int& glyphIndex)
{
    glyphIndex = 0;
    const auto lock = Lock();
    FontRegistry* const registry = FontRegistry::Get();
    if (!font || !registry) return nullptr;
    std::vector<FontRecord>& records = registry->GetRecords();
    const std::string family = GetHeader(records[size_t(font->GetRegistryIndex())]).family;
    for (FontRecord& record : records) {
        if (record.kind != ZelTrueTypeKind && record.kind != ZelOpenTypeKind) continue;
        const OutlineFontHeader& header = GetHeader(record);
        if (header.bold != bold || header.italic != italic || !ZelEqualsIgnoringCase(header.family, family)) continue;
        auto* const found = record.kind == ZelTrueTypeKind ? sGetOTFForTTF(record.index)
                                                           : dynamic_cast<ZelOpenTypeFont*>(registry->Load(record));
        if (found && (glyphIndex = found->m_face.GetGlyphIndex(code)) > 0) return found;
    }
    return nullptr;
}
