#pragma once

#include "kernel/settings/ZelLinetypeTable.h"
#include "platform/framework/ZelBaseUnknown.h"

// The line types and thicknesses that a viewer draws with. Numbers run from 1 to 63; outside, number 1 answers.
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

private:
    static constexpr int s_count = ZelLinetypeTable::count, s_changeable = 55; // thicknesses 56 to 63 are fixed
    static int Place(int number) { return number >= 1 && number <= s_count ? number - 1 : 0; }

    ZelLinetypeTable m_linetypes;
    float m_millimetres[s_count];
    unsigned short m_pixels[s_count], m_thicknessVisibility[s_count] = {};
};
