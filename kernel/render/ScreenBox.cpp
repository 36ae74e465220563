#include "kernel/render/ScreenBox.h"

#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/supports/ZelCharacterFont.h"
#include "platform/framework/ZelUnicodeString.h"

using namespace zel;

TextOnScreen ZelPlaceText(const ZelCharacterFont& fonts, const ZelUnicodeString& text, ZelAnchorPoint anchor,
                          float pixels, bool isInDrawing)
{
    TextOnScreen placed;
    int descent = 0;
    if (pixels != 0) placed.font = fonts.GetFontIndex(pixels);
    if (pixels == 0 || placed.font) {
        fonts.GetStringSize(text, &placed.box.width, &placed.box.height, &descent, placed.font);
    } else if (isInDrawing) {
        const bool isDot = pixels < 1;
        placed.isBar = true;
        placed.box.width = isDot ? 1 : text.GetLengthInChar();
        placed.box.height = isDot ? 1 : 3;
    }

    const int column = anchor % 3, row = anchor / 3;
    placed.box.x = -column * placed.box.width / 2;
    placed.box.y = row == 0 ? 0 : row == 1 ? -descent : -placed.box.height;
    placed.baseLine = placed.box.y + descent;
    return placed;
}

ScreenBox ZelPlaceImage(const ZelPixelImage& image, int dx, int dy, bool isCentred)
{
    ScreenBox box{dx, dy, 0, 0};
    image.GetSize(box.width, box.height);
    if (isCentred) {
        box.x -= box.width / 2;
        box.y -= box.height / 2;
    }
    return box;
}
