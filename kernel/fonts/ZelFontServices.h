// Fonts for other libraries: S_OK, or E_FAIL and nothing found. Errors are reported on the error stream.
#pragma once

#include "kernel/fonts/ZelFont.h"

class Zel2DGeometricTextGP;
class ZelListValZelUnicodeString;
class ZelRawCollPV;

HRESULT ZelFontGetFontList(ZelListValZelUnicodeString& names); // behind what it holds already
HRESULT ZelFontGetFont(const ZelUnicodeString& name, ZelFont*& font);
HRESULT ZelFontGetFontForVersion(const char* name, ZelFont*& font, int version);
HRESULT ZelFontCheckFontForVersion(ZelFont*& font, int version); // the font that texts of this version are read with
HRESULT ZelFontGetFontGeneralInformation(ZelFont* font, ZelString& name, int& kind, ZelString& characterSet);
HRESULT ZelFontGetFontOtherGeneralInformation(ZelFont* font, ZelString& longName, ZelString& shortName, int& bold,
                                              int& italic, ZelString& family, int& variablePitch, float& italicAngle,
                                              ZelString& weight, ZelString& fullName, ZelString& fontName);
HRESULT ZelFontGetFontNames(ZelFont* font, ZelUnicodeString& name, ZelUnicodeString& path);
HRESULT ZelFontGetFontMetrics(ZelFont* font, ZelFontMetrics& metrics);

// The parts of a text that come from fonts of their own. All its characters come from the same one, so there are none:
// E_FAIL, and nothing in the collection.
HRESULT ZelGetTextPartsByFont(Zel2DGeometricTextGP* text, ZelRawCollPV& parts);

int HexaStringToInt(const char* text, int& value); // pairs of digits; 0, or 1 at the first pair that isn't one
