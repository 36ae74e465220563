#include "kernel/render/ZelVizDisplayContext.h"

#include "kernel/fonts/ZelFont.h"
#include "platform/framework/ZelFiles.h"

#include <algorithm>

using namespace zel;

ZelVizDisplayContext::ZelVizDisplayContext()
{
    std::fill_n(m_pixels, s_changeable, static_cast<unsigned short>(1));
    std::fill_n(m_millimetres, s_changeable, LinetypeTable::thicknesses[0]);
    for (int i = s_changeable; i < s_count; ++i) {
        m_pixels[i] = static_cast<unsigned short>(i - s_changeable + 1);
        m_millimetres[i] = LinetypeTable::thicknesses[i - s_changeable];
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

void ZelVizDisplayContext::SetLineTypeVisibility(int number, unsigned short visibility)
{
    if (number >= 1 && number <= s_count) m_linetypes.visibilities[number - 1] = visibility;
}

void ZelVizDisplayContext::GetLineTypeTable(unsigned int* patterns, unsigned int* ratios, unsigned int* types,
                                            unsigned short* visibilities) const
{
    std::copy_n(m_linetypes.patterns, s_count, patterns);
    std::copy_n(m_linetypes.ratios, s_count, ratios);
    std::copy_n(m_linetypes.types, s_count, types);
    std::copy_n(m_linetypes.visibilities, s_count, visibilities);
}

void ZelVizDisplayContext::SetLineTypeTable(const unsigned int* patterns, const unsigned int* ratios,
                                            const unsigned int* types, const unsigned short* visibilities)
{
    std::copy_n(patterns, s_count, m_linetypes.patterns);
    std::copy_n(ratios, s_count, m_linetypes.ratios);
    std::copy_n(types, s_count, m_linetypes.types);
    std::copy_n(visibilities, s_count, m_linetypes.visibilities);
}

void ZelVizDisplayContext::GetLineTypeFontName(ZelUnicodeString& file, ZelUnicodeString& folder) const
{
    file = m_fontFile;
    folder = m_fontFolder;
}

void ZelVizDisplayContext::SetLineTypeFontName(const ZelUnicodeString& file, const ZelUnicodeString& folder)
{
    m_fontFile = file;
    m_fontFolder = folder;
}

ZelFont* InitLineFont(const ZelVizDisplayContext* context)
{
    static constexpr char name[] = "LINE.font";
    ZelUnicodeString file, folder;
    if (context) context->GetLineTypeFontName(file, folder);
    if (folder.GetLengthInChar() <= 1) return ZelFont::sGetFont(name, 0);
    return ZelFont::sGetFontInstead(name, ZelMakePath(folder.ConvertToChar(), file.ConvertToChar()).CastToCharPtr());
}
