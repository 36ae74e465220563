#pragma once

#include "kernel/core/ZelColorIndex.h"

#include <cstdint>

// What an element stands for. Faces are lit and hide others when they are of a skin or a volume; only volumes look
// solid where they are cut, and their faces that look away aren't drawn: open surfaces are skins. Lines are hidden as
// edges or skins: edges shine through glass and are never glass themselves, so lines that are the content, such as
// routes, are skins. What has no kind, as at first, is drawn like a symbol: in its plain colour, over everything.
enum ZelGeometryKind { ZelKindNone, ZelKindEdge, ZelKindSkin, ZelKindVolume };

// Graphic attributes packed into two words, which are streamed, sorted and compared whole.
class ZelGraphicAttributeSet {
public:
    // From the top: colour 8 bits, line type 6, thickness 6, priority 4, then the bits below.
    uint32_t attributes = 0xFD040400;
    uint32_t rgba = 255; // red, green, blue, alpha from the top; alpha counts whatever the colour is

    enum Bit : uint32_t {
        Transparent = 0x80,
        ShowFree = 0x40, // visited in the show and in the no-show space
        Hidden = 0x8,
        Lowlight = 0x4,
        Highlight = 0x2,
        NoPick = 0x1
    };
    static constexpr int DefaultLineType = 1, FirstFixedThickness = 55, DefaultTransparentAlpha = 179;

    constexpr ZelGraphicAttributeSet() = default;
    constexpr ZelGraphicAttributeSet(uint32_t attributes, uint32_t rgba) : attributes(attributes), rgba(rgba) {}
    friend constexpr bool operator==(const ZelGraphicAttributeSet&, const ZelGraphicAttributeSet&) = default;

    constexpr int GetColor() const { return Field(24, 0xFF); } // a ZelColorIndex or another entry of the colour map
    constexpr int GetLineType() const { return Field(18, 0x3F); }
    constexpr int GetThickness() const { return Field(12, 0x3F); } // from 55 on a fixed one
    constexpr int GetPriority() const { return Field(8, 0xF); }
    constexpr ZelGeometryKind GetGeometryKind() const { return ZelGeometryKind(Field(4, 3)); }
    constexpr int GetRed() const { return rgba >> 24; }
    constexpr int GetGreen() const { return rgba >> 16 & 0xFF; }
    constexpr int GetBlue() const { return rgba >> 8 & 0xFF; }
    constexpr int GetAlpha() const { return rgba & 0xFF; }

    constexpr int GetShownColor() const // of the highlighted and the dimmed, that of all such
    {
        return IsHighlighted() ? int(ZelColorHighlight) : IsLowlighted() ? int(ZelColorLowlight) : GetColor();
    }

    // The default colour of edges, which shows that they have none of their own.
    constexpr bool IsBlack() const
    {
        return GetColor() == ZelColorBlack || (GetColor() == ZelColorTrueColor && rgba <= 0xFF);
    }

    constexpr bool IsTransparent() const { return attributes & Transparent; }
    constexpr bool IsShowFree() const { return attributes & ShowFree; }
    constexpr bool IsHidden() const { return attributes & Hidden; }
    constexpr bool IsLowlighted() const { return attributes & Lowlight; }
    constexpr bool IsHighlighted() const { return attributes & Highlight; }
    constexpr bool IsPickable() const { return !(attributes & NoPick); }

    // Whether both hide the same of what lies behind: colours, highlights and the like don't count.
    constexpr bool HidesAs(const ZelGraphicAttributeSet& other) const
    {
        constexpr uint32_t kind = 0x30;
        return !((attributes ^ other.attributes) & (Transparent | ShowFree | Hidden | kind));
    }

    // Values out of range fall back to a default, as everywhere in the interfaces of reps and primitives.
    constexpr void SetColor(unsigned int index)
    {
        SetField(24, 0xFF, index <= 255 ? index : unsigned(ZelColorForeground));
    }
    constexpr void SetColorRGBA(unsigned int red, unsigned int green, unsigned int blue, unsigned int alpha)
    {
        SetField(24, 0xFF, ZelColorTrueColor);
        rgba = Component(red, 0) << 24 | Component(green, 0) << 16 | Component(blue, 0) << 8 | Component(alpha, 255);
    }
    constexpr void SetTrueColor(uint32_t color)
    {
        SetColor(ZelColorTrueColor);
        rgba = color;
    }
    constexpr void SetColorOf(const ZelGraphicAttributeSet& other)
    {
        SetColor(unsigned(other.GetColor()));
        rgba = other.rgba;
    }
    constexpr void SetAlpha(unsigned int alpha) { rgba = (rgba & ~0xFFu) | Component(alpha, 255); }
    constexpr void SetLineType(unsigned int type) { SetField(18, 0x3F, type <= 63 ? type : DefaultLineType); }
    constexpr void SetThickness(unsigned int index) { SetField(12, 0x3F, index <= FirstFixedThickness ? index : 1); }
    constexpr void SetRawThickness(unsigned int value) { SetField(12, 0x3F, value); } // as GetThickness answers it
    constexpr void SetFixedThickness(unsigned int thickness)
    {
        SetField(12, 0x3F, FirstFixedThickness + (thickness <= 8 ? thickness : 0));
    }
    // In drawings, from 0 to 15; 4 at first. What has more lies over the rest, and clicks find it first.
    constexpr void SetPriority(unsigned int priority) { SetField(8, 0xF, priority); }
    constexpr void SetGeometryKind(ZelGeometryKind kind) { SetField(4, 3, kind); }

    // The modes: bit 0 of the argument counts.
    constexpr void SetTransparentMode(unsigned int mode)
    {
        SetBit(Transparent, mode);
        if (mode == 1 && GetAlpha() == 255) SetAlpha(DefaultTransparentAlpha); // or nobody would see a difference
    }
    constexpr void SetShowFreeMode(unsigned int mode) { SetBit(ShowFree, mode); }
    constexpr void SetShowMode(unsigned int mode) { SetBit(Hidden, mode); } // 1 hides
    constexpr void SetLowlightMode(unsigned int mode) { SetBit(Lowlight, mode); }
    constexpr void SetHighlightMode(unsigned int mode) { SetBit(Highlight, mode); }
    constexpr void SetPickMode(unsigned int mode) { SetBit(NoPick, mode); } // 1 makes it unpickable

private:
    constexpr int Field(int shift, uint32_t mask) const { return attributes >> shift & mask; }
    constexpr void SetField(int shift, uint32_t mask, uint32_t value)
    {
        attributes = (attributes & ~(mask << shift)) | (value & mask) << shift;
    }
    constexpr void SetBit(Bit bit, unsigned int mode) { attributes = mode & 1 ? attributes | bit : attributes & ~bit; }
    static constexpr uint32_t Component(unsigned int value, uint32_t otherwise)
    {
        return int(value) < 256 ? value & 0xFF : otherwise; // negative values keep their low byte
    }
};
