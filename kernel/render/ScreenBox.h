// Where texts in the X fonts and images stand on the screen. They keep their size there, so whoever draws or picks them
// asks here for their place.
#pragma once

class ZelCharacterFont;
class ZelPixelImage;
class ZelUnicodeString;
enum ZelAnchorPoint : int;

namespace zel {
// In pixels from the pixel of the anchor, x to the right and y upwards.
struct ScreenBox {
    int x = 0, y = 0, width = 0, height = 0;
    bool IsEmpty() const { return width < 1 || height < 1; }
};

struct TextOnScreen {
    ScreenBox box;      // empty: nothing is drawn
    int font = 0;       // of the character font
    int baseLine = 0;   // its height over the anchor
    bool isBar = false; // in a drawing, in place of a text that is too small to be read
};
}
// A size of 0 takes the default font.
zel::TextOnScreen ZelPlaceText(const ZelCharacterFont& fonts, const ZelUnicodeString& text, ZelAnchorPoint anchor,
                               float pixels, bool isInDrawing);
// In space the middle of an image stands at its place, in a drawing its lower left corner.
zel::ScreenBox ZelPlaceImage(const ZelPixelImage& image, int dx, int dy, bool isCentred);
