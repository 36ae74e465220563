#include "kernel/fonts/ZelFontServices.h"

#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelLetters.h"
#include "platform/framework/ZelUnicodeString.h"

#include <algorithm>
#include <cctype>
#include <cstring>

HRESULT ZelFontGetFontList(ZelListValZelUnicodeString& names)
{
    const int count = ZelFont::sGetFontCount();
    for (int i = 1; i <= count; ++i) names.Append(ZelFont::sGetFontName(i));
    return count ? S_OK : E_FAIL;
}

HRESULT ZelFontGetFont(const ZelUnicodeString& name, ZelFont*& font)
{
    font = name.IsEmpty() ? nullptr : ZelFont::sGetFont(name.ConvertToChar(), 0);
    return font ? S_OK : E_FAIL;
}

HRESULT ZelFontGetFontForVersion(const char* name, ZelFont*& font, int version)
{
    font = nullptr;
    if (!name || ZelFontGetFont(name, font) != S_OK) return E_FAIL;
    return ZelFontCheckFontForVersion(font, version);
}

HRESULT ZelFontCheckFontForVersion(ZelFont*& font, int version)
{
    if (!font) return E_FAIL;
    if (!font->IsAKindOf("ZelTrueTypeFont")) return S_OK;
    if (version == 0)
        font = nullptr;
    else if (version > 0)
        font = font->GetFontForVersion(unsigned(version));
    return font ? S_OK : E_FAIL;
}

HRESULT ZelFontGetFontGeneralInformation(ZelFont* font, ZelString& name, int& kind, ZelString& characterSet)
{
    name = "";
    kind = 0;
    characterSet = "Undef";
    if (!font) return E_FAIL;
    ZelFont::sGetFontGeneralInformation(font->GetRegistryIndex(), name, kind, characterSet);
    return S_OK;
}

HRESULT ZelFontGetFontOtherGeneralInformation(ZelFont* font, ZelString& longName, ZelString& shortName, int& bold,
                                              int& italic, ZelString& family, int& variablePitch, float& italicAngle,
                                              ZelString& weight, ZelString& fullName, ZelString& fontName)
{
    longName = shortName = family = "";
    weight = fullName = fontName = "Undef";
    bold = italic = variablePitch = 0;
    italicAngle = 0;
    if (!font) return E_FAIL;
    if (font->GetKind() == ZelStrokeKind)
        ZelFont::sGetFontStyle(font->GetRegistryIndex(), bold, italic);
    else
        ZelFont::sGetFontOtherGeneralInformation(font->GetRegistryIndex(), longName, shortName, bold, italic, family,
                                                 variablePitch, italicAngle, weight, fullName, fontName);
    return S_OK;
}

HRESULT ZelFontGetFontNames(ZelFont* font, ZelUnicodeString& name, ZelUnicodeString& path)
{
    name = font ? font->GetName() : "";
    path = font ? font->GetPath() : "";
    return font ? S_OK : E_FAIL;
}

HRESULT ZelFontGetFontMetrics(ZelFont* font, ZelFontMetrics& metrics)
{
    return font ? font->GetFontMetrics(metrics) : E_FAIL;
}

HRESULT ZelGetTextPartsByFont(Zel2DGeometricTextGP*, ZelRawCollPV& parts)
{
    parts.RemoveAll();
    return E_FAIL;
}

int HexaStringToInt(const char* text, int& value)
{
    const auto getDigit = [](char c) {
        static constexpr char digits[] = "0123456789ABCDEF";
        const char* const found = c ? std::strchr(digits, ZelToUpper(c)) : nullptr;
        return found ? int(found - digits) : -1;
    };
    value = 0;
    if (!text || !*text || std::strlen(text) % 2) return 1;
    unsigned int number = 0;
    for (; *text; text += 2) {
        const int high = getDigit(text[0]), low = getDigit(text[1]);
        if (high >= 0) number = number * 256 + unsigned(16 * high + std::max(low, 0));
        value = int(number);
        if (high < 0 || low < 0) return 1;
    }
    return 0;
}
