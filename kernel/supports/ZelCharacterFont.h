#pragma once

#include "platform/framework/ZelMetaClass.h"

#include <mutex>
#include <string>

class ZelUnicodeString;
class ZelViewpoint;
struct _XDisplay;

// The X bitmap fonts of texts whose size is given in pixels: seven sizes, each with a font for multi-byte characters.
// All supports share one object (ZelSupport::GetCharacterFont).
class ZelCharacterFont {
    ZEL_ROOT_CLASS(ZelCharacterFont)
    static constexpr int SizeCount = 7,
                         FontCount = 2 * SizeCount; // font i + SizeCount: multi-byte characters of size i

    ZelCharacterFont() : m_display(nullptr) {}     // no font, as without a display
    explicit ZelCharacterFont(_XDisplay* display); // null: that of the rendering contexts, if there is one
    ZelCharacterFont(const ZelCharacterFont&) = delete;
    ZelCharacterFont& operator=(const ZelCharacterFont&) = delete;
    virtual ~ZelCharacterFont();
    virtual void Destroy() { delete this; }

    // In pixels; height is ascent plus descent. All 0 without font.
    void GetStringSize(const ZelUnicodeString& text, int* width, int* height, int* descent, const int index) const;
    int GetCharacterWidth(unsigned short character, int index) const; // Latin 1 has widths, all others one cell
    int GetFontIndex(const float size) const; // the last of sizes 1 to 6 that isn't higher, or 0: the default font
    int GetFontOffset(const int) const { return 0; }
    int GetDefaultHeight() const { return -1; }

    _XDisplay* GetDisplay() const { return m_display; }
    void* GetFont(int index) const;                           // an XFontStruct, or null
    int GetHeight(int size) const { return m_heights[size]; } // 0 to 6, as the next one
    int GetDescent(int size) const { return m_descents[size]; }

private:
    _XDisplay* m_display;
    mutable void* m_fonts[FontCount] = {};
    int m_heights[SizeCount] = {}, m_descents[SizeCount] = {};
    // Multi-byte fonts come with a megabyte of measures: they are loaded when a text needs them.
    std::string m_wideNames[SizeCount];
    mutable std::once_flag m_wideLoads[SizeCount];
};

// The size of a text drawn with these fonts, in the model's units of a viewpoint; unchanged when nothing measures it.
// In drawings its letters are 5 mm high on the screen. In 3D views the largest font counts, and the size at the target.
void GetModelSizeOfAnnotation(ZelUnicodeString* text, ZelViewpoint* viewpoint, float& width, float& height);
