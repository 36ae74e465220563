#include "kernel/supports/ZelCharacterFont.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelMsgCatalog.h"
#include "platform/framework/ZelUnicodeString.h"

#include <X11/Xlib.h>

#include <algorithm>
#include <cmath>
#include <string>

namespace {

constexpr const char* defaultNames[ZelCharacterFont::SizeCount] = {
    "-adobe-helvetica-medium-r-normal--14-140-75-75-p-77-iso8859-1",
    "-adobe-helvetica-medium-r-normal--8-80-75-75-p-46-iso8859-1",
    "-adobe-helvetica-medium-r-normal--10-100-75-75-p-56-iso8859-1",
    "-adobe-helvetica-medium-r-normal--12-120-75-75-p-67-iso8859-1",
    "-adobe-helvetica-medium-r-normal--14-140-75-75-p-77-iso8859-1",
    "-adobe-helvetica-medium-r-normal--18-180-75-75-p-98-iso8859-1",
    "-adobe-helvetica-medium-r-normal--24-240-75-75-p-130-iso8859-1"};

XFontStruct* AsFont(void* font) { return static_cast<XFontStruct*>(font); }

} // namespace

ZelCharacterFont::ZelCharacterFont(_XDisplay* display) : m_display(display)
{
    if (!m_display) m_display = static_cast<Display*>(ZelVisualizationScheduler::GetContextManager()->GetDisplay());
    if (!m_display) return;

    ZelRscCatalog catalogue;
    const bool loaded = catalogue.LoadRscCatalog("Visualization", nullptr) == S_OK;
    const auto getName = [&](const char* kind, int size) {
        return loaded ? catalogue.GetCatalogRsc((kind + std::to_string(size)).c_str()) : nullptr;
    };
    for (int i = 0; i < SizeCount; ++i) {
        XFontStruct* font = nullptr;
        for (const char* const name : {getName("ZelCharacterFont.Font", i), defaultNames[i], "fixed"}) // which all have
            if (!font && name) font = XLoadQueryFont(m_display, name);
        if (const char* const name = getName("ZelCharacterFont.Dbcs", i)) m_wideNames[i] = name;
        m_fonts[i] = font;
        if (!font) continue;
        m_heights[i] = font->ascent + font->descent;
        m_descents[i] = font->descent;
    }
}

void* ZelCharacterFont::GetFont(int index) const
{
    if (const int size = index - SizeCount; size >= 0)
        std::call_once(m_wideLoads[size], [this, index, size] {
            if (!m_wideNames[size].empty()) m_fonts[index] = XLoadQueryFont(m_display, m_wideNames[size].c_str());
            if (!m_fonts[index]) m_fonts[index] = m_fonts[size];
        });
    return m_fonts[index];
}

ZelCharacterFont::~ZelCharacterFont()
{
    for (int i = 0; i < SizeCount; ++i) {
        void* wide = m_fonts[i + SizeCount];
        if (wide && wide != m_fonts[i]) XFreeFont(m_display, AsFont(wide));
        if (m_fonts[i]) XFreeFont(m_display, AsFont(m_fonts[i]));
    }
}

int ZelCharacterFont::GetCharacterWidth(unsigned short character, int index) const
{
    if (index < 0 || index >= SizeCount || !m_fonts[index]) return 0;
    if (character >= 0xDC00 && character < 0xE000) return 0; // the second half of a character
    if (character >= 256) return AsFont(GetFont(index + SizeCount))->max_bounds.width;
    const char byte = char(character);
    return XTextWidth(AsFont(m_fonts[index]), &byte, 1);
}

void ZelCharacterFont::GetStringSize(const ZelUnicodeString& text, int* width, int* height, int* descent,
                                     const int index) const
{
    *width = *height = *descent = 0;
    if (index < 0 || index >= SizeCount) return;
    for (int i = 0; i < text.GetLengthInChar(); ++i) *width += GetCharacterWidth(text[i].ConvertToUC2Bytes(), index);
    *height = m_heights[index];
    *descent = m_descents[index];
}

int ZelCharacterFont::GetFontIndex(const float size) const
{
    int index = 0;
    for (int i = 1; i < SizeCount; ++i)
        if (float(m_heights[i]) <= size) index = i;
    return index;
}

void GetModelSizeOfAnnotation(ZelUnicodeString* text, ZelViewpoint* viewpoint, float& width, float& height)
{
    ZelVizViewer* viewer = text && viewpoint ? viewpoint->GetVizViewer() : nullptr;
    const ZelSupport* support = viewer ? viewer->GetSupport() : nullptr;
    const ZelCharacterFont* font = support ? support->GetCharacterFont() : nullptr;
    if (!font) return;

    const float w = support->GetWidth(), h = support->GetHeight();
    const float density = support->GetPixelDensity(), aspect = support->GetPixelAspect();
    const float scale = viewpoint->GetScaleFactor(w, h, density, aspect), pixels = 5 / (viewpoint->GetZoom() * scale);
    int textWidth, textHeight, descent;
    font->GetStringSize(*text, &textWidth, &textHeight, &descent, font->GetFontIndex(pixels));

    if (viewpoint->Is3D()) { // it faces the viewer, wherever that looks
        const float pixel = std::abs(static_cast<Zel3DViewpoint*>(viewpoint)->GetFocus()) * scale;
        width = float(textWidth - 1) * pixel;
        height = float(textHeight - 1) * pixel;
        return;
    }
    const auto toModel = [&](int x, int y) {
        ZelMathPointf nearPoint, farPoint;
        viewpoint->ComputeModelFromPixel(float(x), float(y), nearPoint, farPoint, w, h, density, aspect);
        return nearPoint;
    };
    const ZelMathPointf first = toModel(0, 0), last = toModel(textWidth - 1, textHeight - 1);
    width = std::abs(last.x - first.x);
    height = std::abs(last.y - first.y);
}
