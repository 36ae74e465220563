// Where the characters of a text go. Drawing, measuring and picking all follow the same steps.
#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/settings/ZelVisBaseEnv.h"
#include "platform/framework/ZelUnicodeString.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using Set = Zel2DGeomTextAttributeSet;

int PrintSlantMatrix = 0; // set by others: slanted strokes are turned and keep their length

namespace {
constexpr double pi = std::numbers::pi;

struct Direction {
    explicit Direction(double angle) : x(float(std::cos(angle))), y(float(std::sin(angle))) {}
    float x, y;
};

bool IsVertical(const Set& set) { return set.path == Set::TopToBottom || set.path == Set::BottomToTop; }

// Which way the text runs.
Direction GetPathDirection(const Set& set)
{
    switch (set.path) {
    case Set::TopToBottom: return Direction(set.upAngle + pi);
    case Set::RightToLeft: return Direction(set.orientationAngle + pi);
    case Set::BottomToTop: return Direction(set.upAngle);
    default: return Direction(set.orientationAngle);
    }
}
}

// --- Attributes ---

void ZelFont::sComputeGeomAttributeSet(Set& set, const float* position, const ZelUnicodeString&, float height,
                                       int horizontalAnchor, int verticalAnchor, int pitchMode, const ZelFont* font,
                                       int path, float orientation, float characterSpacing, float widthRatio,
                                       float slant, int kerning, unsigned int fontVersion)
{
    const auto lock = Lock();
    ZelFont* measured = font ? const_cast<ZelFont*>(font)->GetFontForVersion(fontVersion) : nullptr;
    if (!font) measured = sGetFont(sGetDefaultFont(), 0);

    set.position[0] = position[0];
    set.position[1] = position[1];
    set.height = height < 0.0001f ? 10 : height;
    set.horizontalAnchor = short(horizontalAnchor);
    set.verticalAnchor = short(verticalAnchor);
    set.pitchMode = short(pitchMode);
    set.path = short(path);
    set.orientation = orientation;
    set.characterSpacing = characterSpacing;
    if (measured && characterSpacing < -9000) set.characterSpacing = measured->m_kind == ZelStrokeKind ? 1 / 7.f : 0;
    set.widthRatio = widthRatio;
    set.slant = slant;
    set.kerning = kerning;
    set.fontVersion = fontVersion;

    const double toRadian = pi / 180, turn = orientation * toRadian, lean = slant * toRadian;
    set.orientationAngle = float(turn);
    set.upAngle = float((double(orientation) + 90 - slant) * toRadian);
    const int capHeight = measured && measured->m_capHeight ? measured->m_capHeight : 100;
    set.scale = set.verticalScale = height / float(capHeight);
    set.horizontalScale = widthRatio * set.scale;
    const double upright = PrintSlantMatrix ? std::cos(lean) : slant <= 90 ? 1 : -1;
    set.glyphMatrix[0] = float(set.horizontalScale * std::cos(turn));
    set.glyphMatrix[2] = float(set.horizontalScale * std::sin(turn));
    set.glyphMatrix[1] = float(set.scale * (std::sin(lean) * std::cos(turn) - upright * std::sin(turn)));
    set.glyphMatrix[3] = float(set.scale * (std::sin(lean) * std::sin(turn) + upright * std::cos(turn)));
}

void ZelFont::sComputeTextGlobalMetrics(Zel2DGeomTextBoundingBox& box, const ZelUnicodeString& text, Set& set,
                                        const ZelFont* font)
{
    const auto lock = Lock();
    auto* const measured = font ? const_cast<ZelFont*>(font) : sGetFont(sGetDefaultFont(), 0);
    if (measured) measured->Compute2DGeomTextBoundingBox(text, set, box);
}

// --- Characters ---

std::vector<ZelFont::Character> ZelFont::MeasureCharacters(int count, const unsigned short* codes, const Set& set)
{
    const bool proportional = (m_pitch == -1 ? set.pitchMode : m_kind == ZelStrokeKind ? m_pitch : 1) == 1;
    const bool kerns = set.kerning || ZelVisBaseEnv::IsKerningEnabled();
    const bool vertical = IsVertical(set);
    const float gap = float(m_capHeight) * set.characterSpacing *
                      (vertical                     ? set.scale
                       : HasStretchedGaps(set.path) ? set.horizontalScale
                                                    : set.verticalScale);

    std::vector<Character> characters;
    characters.reserve(size_t(count));
    for (int i = 0; i < count; ++i) {
        const ZelGlyph* glyph = GetGlyph(codes[i]);
        if (!glyph) glyph = GetGlyph(m_defaultCharacter);
        Character c{glyph, m_ascent, m_descent, m_cellRight, m_cellLeft, i ? gap : 0, 0};
        if (glyph) c = {glyph, glyph->top, glyph->bottom, glyph->right, glyph->left, c.gap, 0};
        if (kerns && proportional && !vertical && i > 0) { // belongs to the gap, not to one of its sides
            const bool leftwards = set.path == Set::RightToLeft;
            c.gap +=
                float(GetKerning(codes[leftwards ? i : i - 1], codes[leftwards ? i - 1 : i])) * set.horizontalScale;
        }
        if (vertical && glyph && glyph->isBlank) c.top = glyph->right; // as high as it is wide
        if (!proportional) {
            c.right = m_cellRight;
            c.left = m_cellLeft;
            if (count == 1 && codes[i] != '\'') {
                c.top = std::max<int>(c.top, m_ascent);
                c.bottom = std::min<int>(c.bottom, m_descent);
            }
            FitToCell(codes[i], glyph, c.right, c.left);
        }
        c.advance = vertical ? float(c.top - c.bottom) * set.scale : float(c.right - c.left) * set.horizontalScale;
        characters.push_back(c);
    }
    return characters;
}

namespace {
// From the edge of a character that the text reaches first to its origin, along the path.
template<class Character> float GetLead(const Character& c, const Set& set)
{
    switch (set.path) {
    case Set::TopToBottom: return float(c.top) * set.scale;
    case Set::RightToLeft: return float(c.right) * set.horizontalScale;
    case Set::BottomToTop: return -float(c.bottom) * set.scale;
    default: return -float(c.left) * set.horizontalScale;
    }
}
}

template<class List>
void ZelFont::Place(int count, const unsigned short* codes, const Set& set, const float* start, List& list)
{
    const Direction along = GetPathDirection(set), across(set.orientationAngle);
    float edge = 0, first = 0;
    bool isFirst = true;
    for (const Character& c : MeasureCharacters(count, codes, set)) {
        edge += c.gap;
        const float lead = edge + GetLead(c, set);
        if (std::exchange(isFirst, false)) first = lead;
        edge += c.advance;
        if (!c.glyph) continue;
        const float distance = lead - first;
        const float centre = IsVertical(set) ? -float(c.right + c.left) / 2 * set.horizontalScale : 0;
        c.glyph->Show2DGlyph(
            {{start[0] + distance * along.x + centre * across.x, start[1] + distance * along.y + centre * across.y},
             set.glyphMatrix},
            list);
    }
}

// --- Boxes ---

namespace {
using Box = Zel2DGeomTextBoundingBox;

// Leads to places in a text: along its base line, then up.
struct Axes {
    explicit Axes(const Set& set) : along(set.orientationAngle), up(set.upAngle) {}
    void Move(const float* from, float alongLine, float upwards, float* to) const
    {
        to[0] = from[0] + alongLine * along.x + upwards * up.x;
        to[1] = from[1] + alongLine * along.y + upwards * up.y;
    }
    const Direction along, up;
};

// How long and how high the text is.
template<class Characters> void Measure(const Characters& characters, const Set& set, short capHeight, Box& box)
{
    float total = 0, top = 0, bottom = 0, halfWidth = 0;
    bool isBlank = true; // so far: blanks have no height of their own
    for (const auto& c : characters) {
        total += c.gap + c.advance;
        halfWidth = std::max(halfWidth, float(c.right - c.left) / 2 * set.horizontalScale);
        if (c.glyph && c.glyph->isBlank) continue;
        top = isBlank ? float(c.top) * set.scale : std::max(top, float(c.top) * set.scale);
        bottom = isBlank ? float(c.bottom) * set.scale : std::min(bottom, float(c.bottom) * set.scale);
        isBlank = false;
    }
    if (IsVertical(set)) {
        const bool isDown = set.path == Set::TopToBottom;
        const auto &lowest = isDown ? characters.back() : characters.front(),
                   &highest = isDown ? characters.front() : characters.back();
        box.length = 2 * halfWidth;
        box.bottom = float(lowest.bottom) * set.scale;
        box.top = box.bottom + total;
        box.capLine = box.top - float(highest.top - capHeight) * set.scale;
        box.extent = total;
    } else {
        box.length = total;
        box.bottom = bottom;
        box.top = top;
        box.capLine = set.height;
        box.extent = top - bottom;
    }
    box.middle = (box.bottom + box.top) / 2;
}

// Where the base line begins, so that the anchor lies at the text's position.
void PlaceOrigin(const Set& set, const Axes& axes, Box& box)
{
    const bool isDown = set.path == Set::TopToBottom;
    const float begin = IsVertical(set) ? 1 : set.path == Set::RightToLeft ? 2 : 0; // in halves of the length
    const float anchor = set.horizontalAnchor == Set::Centre ? 1 : set.horizontalAnchor == Set::Right ? 2 : 0;
    float up = 0;
    switch (set.verticalAnchor) {
    case Set::Top: up = isDown ? 0 : -box.top; break;
    case Set::CapLine: up = isDown ? box.top - box.capLine : -box.capLine; break;
    case Set::Middle: up = isDown ? box.extent / 2 : -box.middle; break;
    case Set::Bottom: up = isDown ? box.extent : -box.bottom; break;
    default: up = isDown ? box.top : 0;
    }
    axes.Move(set.position, (begin - anchor) * box.length / 2, up, box.origin);
}

// Three lines along the text, through the middles of the gaps between its characters.
template<class Characters> void MakeLines(const Characters& characters, const Set& set, const Axes& axes,
                                          const Box& box, std::vector<float>* lines)
{
    const Direction path = GetPathDirection(set);
    const float heights[] = {box.bottom, box.middle, box.top};
    for (int k = 0; k < 3; ++k) {
        float start[2];
        if (IsVertical(set))
            axes.Move(box.origin, float(k - 1) * box.length / 2, set.path == Set::TopToBottom ? 0 : box.bottom, start);
        else
            axes.Move(box.origin, 0, heights[k], start);
        const auto add = [&](float distance) {
            lines[k].push_back(start[0] + distance * path.x);
            lines[k].push_back(start[1] + distance * path.y);
        };
        lines[k].clear();
        float distance = 0;
        for (const auto& c : characters) {
            add(distance + c.gap / 2);
            distance += c.gap + c.advance;
        }
        add(distance);
    }
}

// Around the ends of both outer lines.
Zel2DBoundingBox MakeBox(const std::vector<float>* lines)
{
    float low[2] = {lines[0][0], lines[0][1]}, high[2] = {low[0], low[1]};
    for (const auto* line : {&lines[0], &lines[2]})
        for (const float* end : {line->data(), line->data() + line->size() - 2})
            for (int i = 0; i < 2; ++i) {
                low[i] = std::min(low[i], end[i]);
                high[i] = std::max(high[i], end[i]);
            }
    return Zel2DBoundingBox(low[0], high[0], low[1], high[1]);
}

void MakeFrame(const Set& set, const Axes& axes, Box& box)
{
    const float length = box.length;
    float corners[4][2]; // along the text, then up
    if (IsVertical(set)) {
        const bool isDown = set.path == Set::TopToBottom;
        const float begin = isDown ? 0 : box.bottom, end = isDown ? -box.extent : box.bottom + box.extent;
        const float side = isDown ? length / 2 : -length / 2;
        axes.Move(box.origin, side, begin, corners[0]);
        axes.Move(box.origin, side, end, corners[1]);
        axes.Move(box.origin, -side, end, corners[2]);
        axes.Move(box.origin, -side, begin, corners[3]);
    } else {
        const float end = set.path == Set::RightToLeft ? -length : length;
        axes.Move(box.origin, 0, 0, corners[0]);
        axes.Move(box.origin, end, 0, corners[1]);
        axes.Move(box.origin, end, box.capLine, corners[2]);
        axes.Move(box.origin, 0, box.capLine, corners[3]);
    }
    for (int i = 0; i < 5; ++i) std::copy_n(corners[i % 4], 2, box.frame + 2 * i);
}
}

void ZelFont::Compute2DGeomTextBoundingBox(const ZelUnicodeString& text, const Set& set, Zel2DGeomTextBoundingBox& box)
{
    Compute2DGeomTextBoundingBox(text.GetLengthInChar(), text.ConvertToUCChar(), set, box, nullptr);
}

void ZelFont::Compute2DGeomTextBoundingBox(int count, const unsigned short* codes, const Set& set,
                                           Zel2DGeomTextBoundingBox& box, std::vector<float>* lines)
{
    const auto lock = Lock();
    if (ZelFont* other = GetFontForVersion(set.fontVersion); other && other != this)
        return other->Compute2DGeomTextBoundingBox(count, codes, set, box, lines);
    if (count <= 0) {
        box = {};
        box.box = Zel2DBoundingBox(0, 0, 0, 0);
        std::copy_n(set.position, 2, box.origin);
        std::copy_n(set.position, 2, box.start);
        box.upAngle = 90;
        return;
    }

    const std::vector<Character> characters = MeasureCharacters(count, codes, set);
    const Axes axes(set);
    Measure(characters, set, m_capHeight, box);
    box.orientationAngle = set.orientationAngle;
    box.upAngle = set.upAngle;
    PlaceOrigin(set, axes, box);
    const Direction path = GetPathDirection(set);
    const float lead = set.path == Set::BottomToTop ? 0 : GetLead(characters.front(), set);
    box.start[0] = box.origin[0] + lead * path.x;
    box.start[1] = box.origin[1] + lead * path.y;

    std::vector<float> own[3];
    if (!lines) lines = own;
    MakeLines(characters, set, axes, box, lines);
    box.box = MakeBox(lines);
    MakeFrame(set, axes, box);
}

void ZelFont::ComputeTextApplicativeMetrics(int& first, int& last, std::vector<float>& lineA, std::vector<float>& lineB,
                                            const ZelUnicodeString& text, Set& set, const float* rectangle)
{
    static constexpr float none[6] = {};
    const float *const start = rectangle ? rectangle : none, *const end = start + 2, *const offsets = start + 4;
    const int count = text.GetLengthInChar();
    first = last = 0;
    lineA.assign(4, 0);
    lineB.assign(4, 0);
    if (count == 0) return;

    Zel2DGeomTextBoundingBox box;
    std::vector<float> lines[3];
    Compute2DGeomTextBoundingBox(count, text.ConvertToUCChar(), set, box, lines);
    const std::vector<float>& middle = lines[1];
    const double side = std::sin(double(set.upAngle) - set.orientationAngle) > 0 ? 1 : -1;
    const Direction along = GetPathDirection(set);
    const Direction across(IsVertical(set) ? set.upAngle - side * pi / 2 : set.orientationAngle + side * pi / 2);
    const auto beyond = [&](int i, const float* point) {
        return (middle[size_t(2 * i)] - point[0]) * along.x + (middle[size_t(2 * i) + 1] - point[1]) * along.y;
    };

    int k = 0;
    while (k < count && !(beyond(k, start) > 0)) ++k;
    first = std::max(k - 2, 0);
    if (beyond(count, end) < 0) {
        last = count - 1;
    } else {
        int j = count - 1;
        while (j > 0 && !(beyond(j, end) < 0)) --j;
        last = std::min(j + 1, count - 1);
    }

    lineA.clear();
    lineB.clear();
    for (int i = first; i <= last + 1; ++i) {
        const float* const base = i == first ? start : i == last + 1 ? end : &middle[size_t(2 * i)];
        for (int axis = 0; axis < 2; ++axis) {
            const float direction = axis == 0 ? across.x : across.y;
            lineA.push_back(base[axis] + offsets[0] * direction);
            lineB.push_back(base[axis] + offsets[1] * direction);
        }
    }
}

// --- Geometry ---

HRESULT ZelFont::GetTextPolyLine(const ZelUnicodeString& text, const Set& set, Zel2DGeomTextPolylineList& lines)
{
    const auto lock = Lock();
    lines.Clear();
    if (!GetGlyph(m_defaultCharacter)) return E_FAIL;
    static constexpr float start[] = {0, 0};
    Place(text.GetLengthInChar(), text.ConvertToUCChar(), set, start, lines);
    return S_OK;
}

intptr_t ZelFont::Show2DText(int mode, PixmapRenderingInformationType* target, int count, const unsigned short* codes,
                             const Set& set, const Zel2DGeomTextBoundingBox& box)
{
    const auto lock = Lock();
    if (ZelFont* other = GetFontForVersion(set.fontVersion); other && other != this)
        return other->Show2DText(mode, target, count, codes, set, box);
    thread_local Zel2DGeomTextTriPrimitiveList triangles;
    thread_local Zel2DGeomTextPolylineList lines;
    triangles.Clear();
    lines.Clear();
    if (!GetGlyph(m_defaultCharacter)) return 0;
    if (mode == Outlined) {
        Place(count, codes, set, box.start, lines);
        return reinterpret_cast<intptr_t>(&lines);
    }
    if (mode == Pixmap || mode == Pixmaps) return 0;
    Place(count, codes, set, box.start, triangles);
    return reinterpret_cast<intptr_t>(&triangles);
}

intptr_t ZelFont::Tess2DText(int fill, int count, const unsigned short* codes, const Set& set,
                             const Zel2DGeomTextBoundingBox& box)
{
    return Show2DText(fill ? Filled : Outlined, nullptr, count, codes, set, box);
}
