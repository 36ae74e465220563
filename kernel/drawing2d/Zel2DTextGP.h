#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"

#include <string>
#include <vector>

class ZelFont;
class ZelUnicodeString;

// A text that is drawn with a font of the registry.
class Zel2DTextGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DTextGP, ZelDynamicGP)
    Zel2DTextGP();
    // Without a font: the default one. A text that finds none is empty.
    Zel2DTextGP(const float* position, const ZelUnicodeString& text, const ZelFont* font);

    int GetLength() const { return int(m_characters.size()) - 1; }
    const unsigned short* GetCharacters() const { return m_characters.data(); } // ends with 0
    ZelFont* GetFont() const { return m_font; }

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

protected:
    // How the font that the text was written with is found again.
    struct StoredFont {
        std::string name;
        bool isOutline = false;  // more data follows then
        bool isReplaced = false; // by the default font
    };
    StoredFont ReadText(ZelStreamer& streamer);
    void WriteText(ZelStreamer& streamer, const std::string& font) const;
    ZelUnicodeString GetText() const;

    float m_position[2];
    std::vector<unsigned short> m_characters; // with a closing 0
    ZelFont* m_font;                          // of the registry
};
