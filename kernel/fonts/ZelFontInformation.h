// What font files say about themselves. Lengths are font units.
#pragma once

#include "platform/framework/ZelUnicodeString.h"

struct ZelFontNames {
    ZelUnicodeString family, style, fullName, postScriptName, identifier, version, trademark, copyright;
};

struct ZelFontMetrics {
    int widthClass = 0, weight = 0;
    int firstCharacter = 0, lastCharacter = 0;
    int ascender = 0, descender = 0, capHeight = 0;
    int stemWidth = 0;
    unsigned short widthCount = 0;
    int* widths = nullptr; // by glyph, for the caller to free(), also after a failure
};

struct ZelFontHorHeader {
    unsigned short advanceWidthMax = 0;
    short minLeftSideBearing = 0, minRightSideBearing = 0, xMaxExtent = 0;
};
struct ZelFontVerHeader {
    unsigned short advanceHeightMax = 0;
    short minTopSideBearing = 0, minBottomSideBearing = 0, yMaxExtent = 0;
};
struct ZelGlyphHorHeader {
    short advanceWidth = 0, leftSideBearing = 0, rightSideBearing = 0, xExtent = 0;
};
struct ZelGlyphVerHeader {
    short advanceHeight = 0, topSideBearing = 0, bottomSideBearing = 0, yExtent = 0;
};

struct ZelFontPanose {
    unsigned int familyType = 0, serifStyle = 0, weight = 0, proportion = 0, contrast = 0;
    unsigned int strokeVariation = 0, armStyle = 0, letterform = 0, midline = 0, xHeight = 0;
};

struct ZelFontPostScriptInfo {
    float italicAngle = 0; // whole degrees
    int underlinePosition = 0, underlineThickness = 0;
    unsigned int isFixedPitch = 0;
};
