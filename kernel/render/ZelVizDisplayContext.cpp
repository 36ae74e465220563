#include "kernel/render/ZelVizDisplayContext.h"

#include <algorithm>

ZelVizDisplayContext::ZelVizDisplayContext()
{
    std::fill_n(m_pixels, s_changeable, static_cast<unsigned short>(1));
    std::fill_n(m_millimetres, s_changeable, ZelLinetypeTable::thicknesses[0]);
    for (int i = s_changeable; i < s_count; ++i) {
        m_pixels[i] = static_cast<unsigned short>(i - s_changeable + 1);
        m_millimetres[i] = ZelLinetypeTable::thicknesses[i - s_changeable];
    }
}

void ZelVizDisplayContext::SetThicknessTable(const unsigned short* pixels, const float* millimetres,
                                             const unsigned short* visibility)
{
    std::copy_n(pixels, s_changeable, m_pixels);
    std::copy_n(millimetres, s_changeable, m_millimetres);
    std::copy_n(visibility, s_changeable, m_thicknessVisibility);
}

void ZelVizDisplayContext::SetLinetype(int number, unsigned short pattern, unsigned short ratio, unsigned short type)
{
    if (number >= 1 && number <= s_count) m_linetypes.Set(number, pattern, ratio, type);
}
