#pragma once

#include "kernel/settings/LinetypeTable.h"
#include "platform/framework/ZelBaseUnknown.h"
#include "platform/framework/ZelUnicodeString.h"

class ZelFont;

// The line types and thicknesses that a support draws with. Numbers run from 1 to 63; outside, number 1 answers.
class ZelVizDisplayContext : public ZelBaseUnknown {
public:
    ZelVizDisplayContext();

    void SetThicknessTable(const unsigned short* pixels, const float* millimetres, const unsigned short* visibility);
    unsigned short GetThicknessInPixel(int number) const { return m_pixels[Place(number)]; }
    float GetThicknessInMM(int number) const { return m_millimetres[Place(number)]; }
    unsigned short GetThicknessVisibility(int number) const { return m_thicknessVisibility[Place(number)]; }

    void GetLinetype(int number, unsigned short* pattern, unsigned short* ratio, unsigned short* type) const
    {
        m_linetypes.Get(number, pattern, ratio, type);
    }
    void SetLinetype(int number, unsigned short pattern, unsigned short ratio, unsigned short type);
    void GetLinetypeSegments(int number, unsigned int* count, float** segments) const // free() them
    {
        *segments = m_linetypes.CopySegments(number, count);
    }
    void SetLinetypeSegments(int number, unsigned int count, const float* segments) // 9 to 63
    {
        m_linetypes.SetSegments(number, count, segments);
    }
    unsigned short GetLineTypeVisibility(int number) const { return m_linetypes.visibilities[Place(number)]; }
    void SetLineTypeVisibility(int number, unsigned short visibility);
    // All 63 at once, but for their segments.
    void GetLineTypeTable(unsigned int* patterns, unsigned int* ratios, unsigned int* types,
                          unsigned short* visibilities) const;
    void SetLineTypeTable(const unsigned int* patterns, const unsigned int* ratios, const unsigned int* types,
                          const unsigned short* visibilities);
    void InitLineType() { m_linetypes = {}; } // the built-in ones, with their segments

    // The stroke font whose characters are the patterns of line types. Without a folder: the one that all share.
    void GetLineTypeFontName(ZelUnicodeString& file, ZelUnicodeString& folder) const;
    void SetLineTypeFontName(const ZelUnicodeString& file, const ZelUnicodeString& folder);

private:
    static constexpr int s_count = zel::LinetypeTable::count, s_changeable = 55; // thicknesses 56 to 63 are fixed
    static int Place(int number) { return number >= 1 && number <= s_count ? number - 1 : 0; }

    zel::LinetypeTable m_linetypes;
    ZelUnicodeString m_fontFile = "LINE.font", m_fontFolder;
    float m_millimetres[s_count];
    unsigned short m_pixels[s_count], m_thicknessVisibility[s_count] = {};
};

// The line-type font of a context, or of everybody: null when it can't be read. Use it under ZelFont::Lock.
ZelFont* InitLineFont(const ZelVizDisplayContext* context);
