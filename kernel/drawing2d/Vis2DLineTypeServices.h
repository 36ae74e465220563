#pragma once

#include "platform/framework/ZelResult.h"

class Zel2DArcEllipseGP;
class Zel2DLineGP;
class ZelFont;
class ZelSupport;

// Line types whose pattern is a character of the line-type font: copies of it are laid side by side along a line, as
// many as fit, and stretched to fill it. Hold ZelFont::Lock as long as the font is used.
class Vis2DLineTypeServices {
public:
    // The strokes of the pattern as a new line of single segments, the caller's. E_FAIL: the line can't have it. The
    // height is that of the font in the drawing.
    static HRESULT Apply2DLineType(Zel2DLineGP& line, unsigned short& pattern, float& height, ZelFont* font,
                                   Zel2DLineGP*& result, float tolerance);
    // A line that Apply2DLineType bends the pattern along.
    static HRESULT GetPolylineFromEllipse(Zel2DArcEllipseGP* arc, Zel2DLineGP*& result, float tolerance);
    // How long one copy is, and how far it reaches to each side.
    static void GetPatternSize(unsigned short pattern, float height, ZelFont& font, float& length, float& side);
    // Once in a process, all such lines of the current viewer's drawing go into the folder "ZelTemp" with their font.
    // Walks call this when "Stream_Vis2DLineType_Input" is set.
    static void StreamGPWith2DLineTypeToFile(ZelSupport& support);
};
