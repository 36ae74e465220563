#include "kernel/drawing2d/Zel2DGeometricTextGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/core/ZelSymbolType.h"
#include "kernel/drawing2d/OwnColor.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/fonts/ZelSfntFonts.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/viewpoints/ZelViewpoint.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelUnicodeString.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <numbers>
#include <optional>
#include <span>

using Set = Zel2DGeomTextAttributeSet;
using Box = Zel2DGeomTextBoundingBox;

namespace {
constexpr float strokeSpacing = 1 / 7.f; // more than outline fonts have
constexpr float lean = 15;               // of slanted strokes, degrees
constexpr unsigned int openType = 18000; // the first font version that reads TrueType fonts as OpenType

struct Direction {
    explicit Direction(float angle) : x(std::cos(angle)), y(std::sin(angle)) {}
    float x, y;
};

// On which side of the base line the letters stand: -1 when they are upside down.
float GetLetterSide(const Box& box) { return std::sin(box.upAngle - box.orientationAngle) > 0 ? 1.f : -1.f; }
}

// --- Layout ---

Zel2DGeometricTextGP::Zel2DGeometricTextGP() { InitWithAttributeSet({}); }

Zel2DGeometricTextGP::Zel2DGeometricTextGP(const float* position, const ZelUnicodeString& text, const float height,
                                           const int horizontalAnchor, const int verticalAnchor, const int pitchMode,
                                           const ZelFont* font, const int path, const float orientation,
                                           const float spacing, const float widthRatio, const float slant,
                                           const int kerning, const unsigned int fontVersion)
    : Zel2DTextGP(position, text, font)
{
    Set set;
    std::copy_n(position, 2, set.position);
    set.height = height;
    set.horizontalAnchor = short(horizontalAnchor);
    set.verticalAnchor = short(verticalAnchor);
    set.pitchMode = short(pitchMode);
    set.path = short(path);
    set.orientation = orientation;
    set.characterSpacing = spacing;
    set.widthRatio = widthRatio;
    set.slant = slant;
    set.kerning = kerning;
    set.fontVersion = fontVersion;

    // Texts of this version use their TrueType font if it has all their characters, else the default font.
    constexpr unsigned int undecided = 18300;
    if (m_font && m_font->GetKind() == ZelTrueTypeKind && fontVersion == undecided) {
        auto* const reader = dynamic_cast<ZelOpenTypeFont*>(m_font->GetFontForVersion(openType));
        set.fontVersion = reader && reader->CheckIfAllCharactersPresent(GetLength(), GetCharacters()) ? openType : 0;
    }
    InitWithAttributeSet(set);
}

Zel2DGeometricTextGP::Zel2DGeometricTextGP(const ZelUnicodeString& text, const Set attributes, const ZelFont* font)
    : Zel2DTextGP(attributes.position, text, font)
{
    InitWithAttributeSet(attributes);
}

void Zel2DGeometricTextGP::InitWithAttributeSet(const Set set)
{
    m_original.reset();
    std::copy_n(set.position, 2, m_layout.box.origin); // where an empty text lies, too
    if (!m_font || GetLength() == 0) return;
    if (ZelFont* const font = m_font->GetFontForVersion(set.fontVersion)) m_font = font;
    // Whoever reads the text again takes the font by its version, and an older one wouldn't kern.
    const bool isNewer = m_font->GetKind() == ZelTrueTypeKind && dynamic_cast<const ZelOpenTypeFont*>(m_font);
    const unsigned int fontVersion = isNewer ? std::max(set.fontVersion, openType) : set.fontVersion;

    int bold = 0, italic = 0;
    ZelFont::sGetFontStyle(m_font->GetRegistryIndex(), bold, italic);
    constexpr float upsideDown = 180;
    const bool isUpsideDown = std::abs(set.slant - upsideDown) < 0.01f, isStroke = m_font->GetKind() == ZelStrokeKind;
    float slant = set.slant;
    if (italic && isStroke) slant = isUpsideDown ? upsideDown - lean : lean; // the slanted twin of a stroke font
    if (italic && !isStroke) slant = isUpsideDown ? upsideDown : 0;          // its outlines lean by themselves

    const ZelUnicodeString text = GetText();
    ZelFont::sComputeGeomAttributeSet(m_layout.attributes, set.position, text, set.height, set.horizontalAnchor,
                                      set.verticalAnchor, set.pitchMode, m_font, set.path, set.orientation,
                                      set.characterSpacing, set.widthRatio, slant, set.kerning, fontVersion);
    m_font->Compute2DGeomTextBoundingBox(text, m_layout.attributes, m_layout.box);
    m_stroke.reset();
    if (!isStroke) MakeStrokeCopy();
}

void Zel2DGeometricTextGP::MakeStrokeCopy()
{
    ZelFont* const font = ZelFont::sGetDefaultStrokeFont();
    const Set& set = m_layout.attributes;
    const ZelUnicodeString text = GetText();
    m_stroke = std::make_unique<Layout>();
    Set& stroke = m_stroke->attributes;
    Box& box = m_stroke->box;
    int bold = 0, italic = 0;
    ZelFont::sGetFontStyle(m_font->GetRegistryIndex(), bold, italic);
    constexpr int proportional = 1;
    ZelFont::sComputeGeomAttributeSet(stroke, set.position, text, set.height, set.horizontalAnchor, set.verticalAnchor,
                                      proportional, font, set.path, set.orientation,
                                      set.characterSpacing + strokeSpacing, set.widthRatio, italic ? lean : set.slant,
                                      set.kerning, set.fontVersion);
    const unsigned short* const characters = GetCharacters();
    m_isLegibleInStrokes = font && std::all_of(characters, characters + GetLength(),
                                               [&](unsigned short code) { return font->HasCharacter(code) != 0; });
    if (!font) return;

    // The spacing makes up for what the length differs, or the width of the characters when they would overlap.
    font->Compute2DGeomTextBoundingBox(text, stroke, box);
    if (GetLength() > 1) {
        const bool isVertical = set.path == Set::TopToBottom || set.path == Set::BottomToTop;
        const float unit = font->GetCapHeight() ? font->GetCapHeight() : 100.f;
        const float gaps = float(GetLength() - 1) * unit * (isVertical ? stroke.scale : stroke.verticalScale);
        stroke.characterSpacing += (m_layout.box.length - box.length) / std::max(gaps, 0.001f);
    }
    if (stroke.characterSpacing < 0) {
        stroke.characterSpacing = set.characterSpacing + strokeSpacing;
        const float ratio = box.length > 0 ? m_layout.box.length / box.length : 1;
        for (float* scale :
             {&stroke.horizontalScale, &stroke.verticalScale, &stroke.glyphMatrix[0], &stroke.glyphMatrix[2]})
            *scale *= ratio;
    }
    font->Compute2DGeomTextBoundingBox(text, stroke, box);
}

// --- Questions ---

void Zel2DGeometricTextGP::Get(int* length, char** characters, ZelFont** font, Set* attributes, Box* box)
{
    if (!length || !characters || !font || !attributes || !box) return;
    *length = GetLength();
    *characters = reinterpret_cast<char*>(m_characters.data());
    *font = m_font;
    *attributes = m_layout.attributes;
    *box = m_layout.box;
}

void Zel2DGeometricTextGP::GetStroke(int* length, char** characters, ZelFont** font, Set* attributes, Box* box)
{
    if (!m_stroke || !length || !characters || !font || !attributes || !box) return;
    *length = GetLength();
    *characters = reinterpret_cast<char*>(m_characters.data());
    *font = ZelFont::sGetDefaultStrokeFont();
    *attributes = m_stroke->attributes;
    *box = m_stroke->box;
}

void Zel2DGeometricTextGP::GetBoundingBox(float* corners)
{
    if (corners) sComputeBoundingBox(m_layout.attributes, m_layout.box, corners);
}

void Zel2DGeometricTextGP::sComputeBoundingBox(Set& set, Box& box, float* corners)
{
    if (!corners) return;
    const Direction a(box.orientationAngle), b(box.upAngle);
    const float length = box.length, height = box.extent;
    float* corner = corners;
    const auto start = [&](float along, float up, float x, float y) {
        corner[0] = box.origin[0] + along * a.x + up * x;
        corner[1] = box.origin[1] + along * a.y + up * y;
    };
    const auto go = [&](float distance, float x, float y) {
        corner[2] = corner[0] + distance * x;
        corner[3] = corner[1] + distance * y;
        corner += 2;
    };
    switch (set.path) {
    case Set::TopToBottom:
        start(length / 2, 0, 0, 0);
        go(-height, b.x, b.y);
        go(-length, a.x, a.y);
        go(height, b.x, b.y);
        break;
    case Set::RightToLeft:
        start(0, box.bottom, b.x, b.y);
        go(-length, a.x, a.y);
        go(height, b.x, b.y);
        go(length, a.x, a.y);
        break;
    case Set::BottomToTop:
        start(-length / 2, box.bottom, b.x, b.y);
        go(height, b.x, b.y);
        go(length, a.x, a.y);
        go(-height, b.x, b.y);
        break;
    default:
        const float side = GetLetterSide(box);
        start(0, box.bottom, -side * a.y, side * a.x);
        go(length, a.x, a.y);
        go(height, -side * a.y, side * a.x);
        go(-length, a.x, a.y);
    }
}

void Zel2DGeometricTextGP::GetFontBoundingBox(float* corners)
{
    if (!corners || !m_font) return;
    const Box& box = m_layout.box;
    const Set& set = m_layout.attributes;
    const bool isVertical = set.path == Set::TopToBottom || set.path == Set::BottomToTop; // without a common line
    if (isVertical || GetLength() == 0) return GetBoundingBox(corners);
    const float unit = m_font->GetCapHeight(), scale = unit > 0 ? set.height / unit : 1;
    const float upwards = scale * GetLetterSide(box), lean = std::tan(set.slant * std::numbers::pi_v<float> / 180);
    const float bottom = upwards * m_font->GetDescent(), top = upwards * m_font->GetAscent();
    const float left = std::min(bottom * lean, top * lean) - (set.path == Set::RightToLeft ? box.length : 0);
    const float right = left + box.length + std::abs((top - bottom) * lean);
    const Direction a(box.orientationAngle);
    const float along[] = {left, right, right, left}, up[] = {bottom, bottom, top, top};
    for (int i = 0; i < 4; ++i) {
        corners[2 * i] = box.origin[0] + along[i] * a.x - up[i] * a.y;
        corners[2 * i + 1] = box.origin[1] + along[i] * a.y + up[i] * a.x;
    }
}

void Zel2DGeometricTextGP::GetApplicativeUpValues(float* values)
{
    if (!values || !m_font) return;
    const float unit = m_font->GetCapHeight(), scale = unit > 0 ? m_layout.attributes.height / unit : 1;
    const float descent = scale * m_font->GetDescent(), ascent = scale * m_font->GetAscent();
    const float result[] = {descent, (descent + ascent) / 2, scale * unit, ascent, ascent - descent};
    std::copy_n(result, 5, values);
}

void Zel2DGeometricTextGP::SetApplicativePickingRectangle(float a, float b, float c, float d)
{
    m_picking = std::make_unique<PickingRectangle>();
    const Set& set = m_layout.attributes;
    const Box& box = m_layout.box;
    const Direction along(box.orientationAngle), up(box.upAngle);
    constexpr float quarter = std::numbers::pi_v<float> / 2;
    const float side = GetLetterSide(box);
    const bool isVertical = set.path == Set::TopToBottom || set.path == Set::BottomToTop;
    const float sign = set.path == Set::TopToBottom || set.path == Set::RightToLeft ? -1.f : 1.f;
    const Direction& reading = isVertical ? up : along;
    const Direction normal(isVertical ? box.upAngle - side * quarter : box.orientationAngle + side * quarter);

    // The middle of the text, and the anchor seen from there
    const float half = set.path == Set::TopToBottom ? box.middle - box.top : box.middle;
    const float middle = isVertical ? 0 : sign * box.length / 2;
    const float levels[] = {box.top, box.capLine, box.middle, 0, box.bottom};
    const float rise = levels[std::clamp<int>(set.verticalAnchor, 0, 4)] - box.middle;
    const float shift = set.horizontalAnchor == Set::Left    ? -box.length / 2
                        : set.horizontalAnchor == Set::Right ? box.length / 2
                                                             : 0;
    const float offset[] = {rise * up.x + shift * along.x, rise * up.y + shift * along.y};
    const float across = offset[0] * normal.x + offset[1] * normal.y;
    const float start[] = {box.origin[0] + middle * along.x + half * up.x + offset[0] - across * normal.x,
                           box.origin[1] + middle * along.y + half * up.y + offset[1] - across * normal.y};
    const float values[] = {start[0] + a * sign * reading.x,
                            start[1] + a * sign * reading.y,
                            start[0] + b * sign * reading.x,
                            start[1] + b * sign * reading.y,
                            across + c,
                            across + d};
    std::copy_n(values, 6, m_picking->values);
    if (m_font)
        m_font->ComputeTextApplicativeMetrics(m_picking->first, m_picking->last, m_picking->lines[0],
                                              m_picking->lines[1], GetText(), m_layout.attributes, m_picking->values);
}

void Zel2DGeometricTextGP::SetTextBackground(float* points, int count, int* rgb)
{
    if (!points || !rgb || count <= 0) return;
    m_background = std::make_unique<Background>();
    m_background->points.assign(points, points + 2 * size_t(count));
    std::copy_n(rgb, 3, m_background->rgb);
}

// --- Drawing ---

void Zel2DGeometricTextGP::Draw(ZelRender& render)
{
    if (m_font) render.Draw2DGeometricText(*this);
}

namespace {
// The characters to be drawn in this frame, while the view moves and frames have to be quick.
int GetMovingTexts(ZelRender& render, const ZelViewpoint& viewpoint)
{
    return viewpoint.IsAnimated() && render.IsDrawingRender() ? static_cast<ZelDrawRender&>(render).GetTextTotal() : 0;
}
}

float Zel2DGeometricTextGP::GetMillimetersHigh(ZelRender& render, ZelViewpoint& viewpoint) const
{
    const Set& set = m_layout.attributes;
    const float x = set.position[0], y = set.position[1]; // drawings in a scene are larger where they are near
    return render.GetMillimetersOnScreen(viewpoint, {x, y, 0}, {x, y + set.height, 0});
}

bool Zel2DGeometricTextGP::IsTiny(ZelRender& render, ZelViewpoint& viewpoint) const
{
    constexpr float smallest = 1.5f; // for outlines to be seen as such; prints show them in less
    return GetMillimetersHigh(render, viewpoint) * render.GetPixelScale() < smallest;
}

bool Zel2DGeometricTextGP::IsDrawnInStrokes(ZelRender& render, ZelViewpoint& viewpoint) const
{
    static const bool always = ZelGetEnv("ZelForceStrokeFont"), never = ZelGetEnv("ZelForceNoStrokeFont");
    if (!m_stroke || never || m_font->GetKind() == ZelCIDKind) return false;
    constexpr int many = 1000;
    return always || (m_isLegibleInStrokes && (GetMovingTexts(render, viewpoint) > many || IsTiny(render, viewpoint)));
}

namespace {
// The middle of a stroke that is smaller than a pixel: as a line it may fill none.
std::optional<ZelMathPoint2Df> FindDot(const float* stroke, int count, float pixel)
{
    float low[] = {stroke[0], stroke[1]}, high[] = {stroke[0], stroke[1]};
    for (int i = 2; i < 2 * count; ++i) {
        low[i % 2] = std::min(low[i % 2], stroke[i]);
        high[i % 2] = std::max(high[i % 2], stroke[i]);
    }
    if (high[0] - low[0] >= pixel || high[1] - low[1] >= pixel) return {};
    return ZelMathPoint2Df((low[0] + high[0]) / 2, (low[1] + high[1]) / 2);
}

// Where copies make letters wider: at both sides of their place, two on each diagonal.
struct Side {
    float x, y;
};
constexpr Side sides[] = {{-1, 1}, {1, -1}, {-1, -1}, {1, 1}};

Zel2DGeomTextTriPrimitiveList Widen(const Zel2DGeomTextTriPrimitiveList& letters, std::span<const Side> copies,
                                    float distance)
{
    Zel2DGeomTextTriPrimitiveList wide;
    for (const Side& side : copies) {
        const int first = int(wide.vertices.size()) / 2;
        for (size_t i = 0; i < letters.vertices.size(); ++i)
            wide.vertices.push_back(letters.vertices[i] + distance * (i % 2 ? side.y : side.x));
        for (const int index : letters.indices) wide.indices.push_back(first + index);
        wide.kinds.insert(wide.kinds.end(), letters.kinds.begin(), letters.kinds.end());
        wide.sizes.insert(wide.sizes.end(), letters.sizes.begin(), letters.sizes.end());
    }
    return wide;
}

void DrawFilled(ZelRender& render, const Zel2DGeomTextTriPrimitiveList& list)
{
    if (!list.kinds.empty())
        render.ImmediateDraw2DPolygon(list.vertices.data(), 0, 1, int(list.kinds.size()), list.kinds.data(),
                                      list.sizes.data(), list.indices.data(), ZelTessPlain);
}

// How many pixels wider a character is drawn. A pixel is filled when its middle is: so letters lose what is thinner,
// and numbers their decimal points. Minus signs have nothing else, and raised digits are thinner than others: both get
// lines of a whole pixel, which they have by themselves from some height on.
constexpr float legible = 3, small = 9, large = 16; // pixels high
float GetWidening(unsigned short code, float high)
{
    const auto fillPixel = [=](float wholeFrom) { return std::max(1 - high / wholeFrom, 0.f); };
    const bool isRaised = code == 0xB2 || code == 0xB3 || code == 0xB9 || (code >= 0x2070 && code < 0x20A0);
    const float usual = high < small ? 1 / 3.f : 0;
    if (code == '-' || code == 0x2212) return std::max(fillPixel(11), usual);
    if (code == 0x207B || code == 0x208B) return fillPixel(large);
    if (isRaised) return std::min(fillPixel(14), 1 / 3.f); // more would close them
    return usual;
}

void DrawWider(ZelRender& render, const Zel2DGeomTextTriPrimitiveList& letters, std::span<const Side> copies,
               float widening, float pixel)
{
    if (widening == 0 || widening > 0.4f) DrawFilled(render, letters); // far apart, the others leave a gap
    if (widening > 0) DrawFilled(render, Widen(letters, copies, pixel * widening / 2));
}

void DrawLegibly(ZelRender& render, const Zel2DGeomTextTriPrimitiveList& letters, std::span<const Side> copies,
                 const unsigned short* codes, float high, float pixel)
{
    const float usual = GetWidening('a', high);
    const auto isUsual = [=](unsigned short code) { return GetWidening(code, high) == usual; };
    if (std::all_of(codes, codes + letters.ends.size(), isUsual))
        return DrawWider(render, letters, copies, usual, pixel);

    std::map<float, Zel2DGeomTextTriPrimitiveList> parts; // by their widening
    const int* index = letters.indices.data();
    for (size_t character = 0, primitive = 0; character < letters.ends.size(); ++character)
        for (auto& part = parts[GetWidening(codes[character], high)]; primitive < letters.ends[character];) {
            const int size = letters.sizes[primitive];
            part.kinds.push_back(letters.kinds[primitive++]);
            part.sizes.push_back(size);
            part.indices.insert(part.indices.end(), index, index + size);
            index += size;
        }
    for (auto& [widening, part] : parts) {
        part.vertices = letters.vertices;
        DrawWider(render, part, copies, widening, pixel);
    }
}

void DrawStrokes(ZelRender& render, const Zel2DGeomTextPolylineList& list, float pixel)
{
    std::vector<ZelMathPoint2Df> dots;
    const float* points = list.points.data();
    for (const int count : list.sizes) {
        if (const auto dot = FindDot(points, count, pixel))
            dots.push_back(*dot);
        else
            render.ImmediateDraw2DPolyline(points, count, ZelTessPlain);
        points += 2 * count;
    }
    if (!dots.empty()) render.ImmediateDraw2DMarker(&dots[0].x, int(dots.size()), SMALLDOT);
}
}

void Zel2DGeometricTextGP::ImmediateDraw(ZelRender& render, const ZelViewpoint* view, const ZelViewport*)
{
    if (!view || !m_font) return;
    auto& viewpoint = const_cast<ZelViewpoint&>(*view);
    if (render.IsPrinting()) {
        Set set = m_layout.attributes;
        return render.ImmediateDraw2DGeomText(m_font, GetText(), set, set.height, 0);
    }
    if (m_background) DrawBackground(render);

    const bool inStrokes = IsDrawnInStrokes(render, viewpoint);
    ZelFont* const font = inStrokes ? ZelFont::sGetDefaultStrokeFont() : m_font;
    const Layout& layout = inStrokes ? *m_stroke : m_layout;
    if (!font) return;
    constexpr int tooMany = 4000;
    if (GetMovingTexts(render, viewpoint) > tooMany && IsTiny(render, viewpoint))
        return render.ImmediateDraw2DPolyline(layout.box.frame, 5, ZelTessPlain);
    const bool isFilled = font->GetKind() != ZelStrokeKind && ZelFont::IsTextFilled();
    const intptr_t drawing = font->Show2DText(isFilled ? ZelFont::Filled : ZelFont::Outlined, nullptr, GetLength(),
                                              GetCharacters(), layout.attributes, layout.box);
    if (!drawing) return;

    const float high = GetMillimetersHigh(render, viewpoint) * render.GetPixelsPerMillimeter();
    const float pixel = high < legible ? 0 : m_layout.attributes.height / high;
    if (!isFilled) return DrawStrokes(render, *reinterpret_cast<const Zel2DGeomTextPolylineList*>(drawing), pixel);
    const auto& letters = *reinterpret_cast<const Zel2DGeomTextTriPrimitiveList*>(drawing);
    if (high < legible || high >= large) return DrawFilled(render, letters);
    // Where glass lies over glass it is darker: so it has only the copies across the text. Small letters need all.
    std::span<const Side> copies = sides;
    if (high >= small && render.IsDrawingRender() && static_cast<ZelDrawRender&>(render).GetColor()[3] < 1) {
        const Direction along(layout.box.orientationAngle);
        copies = along.x * along.y < 0 ? copies.last(2) : copies.first(2);
    }
    DrawLegibly(render, letters, copies, GetCharacters(), high, pixel);
}

void Zel2DGeometricTextGP::DrawBackground(ZelRender& render)
{
    ZelGraphicAttributeSet set = render.GetCurrentAttribute();
    const auto channel = [&](int i) { return unsigned(m_background->rgb[i] < 256 ? m_background->rgb[i] : 0) & 255u; };
    set.SetTrueColor(channel(0) << 24 | channel(1) << 16 | channel(2) << 8 | 255);
    DrawInOwnColor(render, set, [&] {
        render.ImmediateDraw2DPolygon(m_background->points.data(), int(m_background->points.size() / 2), 1, 0, nullptr,
                                      nullptr, nullptr, ZelTessPlain);
    });
}

// --- Streaming ---

namespace {
constexpr int KerningSince = 1101600, FontVersionSince = 1101730;

// The fields of both in the order of streams.
template<class Exchange> void ExchangeAttributes(Set& set, int version, const Exchange& exchange)
{
    exchange(set.orientationAngle);
    exchange(set.widthRatio);
    exchange(set.height);
    exchange(set.horizontalScale);
    exchange(set.horizontalAnchor);
    exchange(set.glyphMatrix);
    exchange(set.orientation);
    exchange(set.path);
    exchange(set.pitchMode);
    exchange(set.position);
    exchange(set.slant);
    exchange(set.characterSpacing);
    exchange(set.upAngle);
    exchange(set.scale);
    exchange(set.verticalScale);
    exchange(set.verticalAnchor);
    if (version >= KerningSince) exchange(set.kerning);
    if (version >= FontVersionSince) exchange(set.fontVersion);
}

template<class Exchange> void ExchangeBox(Box& box, const Exchange& exchange)
{
    exchange(box.frame);
    for (float* value : {&box.bottom, &box.middle, &box.capLine, &box.top, &box.extent}) exchange(*value);
    exchange(box.start);
    exchange(box.origin);
    for (float* value : {&box.orientationAngle, &box.upAngle, &box.length}) exchange(*value);
}

template<class Exchange> void ExchangeStroke(Set& stroke, const Exchange& exchange)
{
    for (float* value : {&stroke.scale, &stroke.horizontalScale, &stroke.verticalScale}) exchange(*value);
    exchange(stroke.glyphMatrix);
}

struct Writer {
    ZelStreamer& streamer;
    void operator()(float& value) const { streamer.WriteFloat(value); }
    void operator()(short& value) const { streamer.WriteShort(value); }
    void operator()(int& value) const { streamer.WriteInt(value, 0); }
    void operator()(uint32_t& value) const { streamer.WriteUInt(value); }
    template<int Count> void operator()(float (&values)[Count]) const { streamer.WriteFloat(values, Count); }
};
struct Reader {
    ZelStreamer& streamer;
    void operator()(float& value) const { streamer.ReadFloat(value); }
    void operator()(short& value) const { streamer.ReadShort(value); }
    void operator()(int& value) const { streamer.ReadInt(value); }
    void operator()(uint32_t& value) const { streamer.ReadUInt(value); }
    template<int Count> void operator()(float (&values)[Count]) const { streamer.ReadFloat(values, Count); }
};
}

void Zel2DGeometricTextGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTag2DGeometricText);
    if (m_original)
        WriteText(streamer, m_original->font.name);
    else
        Zel2DTextGP::Stream(streamer, 0);
    const Writer write{streamer};
    Layout& layout = m_original ? m_original->layout : m_layout;
    ExchangeAttributes(layout.attributes, streamer.GetVersion(), write);
    layout.box.box.Stream(streamer, 0);
    ExchangeBox(layout.box, write);
    if (m_original) {
        if (m_original->font.isOutline) ExchangeStroke(m_original->stroke, write);
        return;
    }
    if (!m_font || m_font->GetKind() == ZelStrokeKind) return;
    if (!m_stroke) MakeStrokeCopy(); // of an empty text; readers count on it
    ExchangeStroke(m_stroke->attributes, write);
}

void Zel2DGeometricTextGP::UnStream(ZelStreamer& streamer)
{
    const StoredFont stored = ReadText(streamer);
    const Reader read{streamer};
    Set& set = m_layout.attributes;
    ExchangeAttributes(set, streamer.GetVersion(), read);
    std::copy_n(set.position, 2, m_position);
    m_layout.box.box.UnStream(streamer);
    ExchangeBox(m_layout.box, read);
    Set stroke; // of the copy, which is made anew: its spacing isn't in streams
    if (stored.isOutline) ExchangeStroke(stroke, read);
    std::unique_ptr<Original> original;
    if (stored.isReplaced) original = std::make_unique<Original>(stored, m_layout, stroke);
    if (m_font && m_font->GetKind() == ZelTrueTypeKind) {
        // Texts without a version are older than versions; in this font, not in the default one, they were laid out.
        set.fontVersion = std::max(set.fontVersion, 1u);
        m_font = m_font->GetFontForVersion(set.fontVersion);
    }
    // Texts stay as they were laid out, but another font has units of its own.
    m_stroke.reset();
    const bool isStroke = m_font && m_font->GetKind() == ZelStrokeKind;
    if (stored.isReplaced && GetLength() > 0) { // the attributes of an empty text don't know its place
        if (isStroke && stored.isOutline) set.characterSpacing += strokeSpacing; // or its letters would run together
        InitWithAttributeSet(Set(set));
    } else if (m_font && !isStroke) {
        MakeStrokeCopy();
    }
    m_original = std::move(original);
}
