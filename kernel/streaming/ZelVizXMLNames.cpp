#include "kernel/streaming/ZelVizXMLNames.h"

#include "platform/xml/ZelLightXml.h"

#include <charconv>
#include <string>

HRESULT ZelVizXMLGetChild(const ZelLightXmlElementItf& parent, const ZelUnicodeString& name,
                          ZelLightXmlElementItf& child)
{
    for (size_t i = 0; i < parent.GetChildCount(); ++i)
        if (parent.GetChild(i).GetName() == name) {
            const ZelLightXmlElementItf found = parent.GetChild(i); // child may be the parent
            child = found;
            return S_OK;
        }
    return E_FAIL;
}

// --- Numbers ---

namespace {
constexpr int mostCharacters = 15; // of a number: -1.23457e+38

char* Format(char* text, float value)
{
    return std::to_chars(text, text + mostCharacters, value, std::chars_format::general, 6).ptr;
}
char* Format(char* text, unsigned int value) { return std::to_chars(text, text + mostCharacters, value).ptr; }

template<class Number> int FormatThree(Number a, Number b, Number c, char* text, int comma)
{
    char* end = Format(text, a);
    for (const Number value : {b, c}) {
        *end++ = ' ';
        end = Format(end, value);
    }
    if (comma) *end++ = ',';
    *end = 0;
    return int(end - text);
}
}

ZelUnicodeString ZelVizXMLFormatString(float value)
{
    char text[mostCharacters + 1] = {};
    Format(text, value);
    return text;
}
ZelUnicodeString ZelVizXMLFormatString(unsigned int value) { return std::to_string(value).c_str(); }
ZelUnicodeString ZelVizXMLFormatString(int value) { return std::to_string(value).c_str(); }

int ZelVizXMLFormatVertex(float* vertex, char* text, int comma)
{
    return FormatThree(vertex[0], vertex[1], vertex[2], text, comma);
}

int ZelVizXMLFormatTriangle(unsigned int a, unsigned int b, unsigned int c, char* text, int comma)
{
    return FormatThree(a, b, c, text, comma);
}

void ZelVizXMLFormatValue(const ZelUnicodeString& text, float& value)
{
    double number = 0;
    text.ConvertToNum(&number);
    value = float(number);
}

void ZelVizXMLFormatValue(const ZelUnicodeString& text, unsigned int& value)
{
    value = 0;
    text.ConvertToNum(&value);
}

void ZelVizXMLFormatValue(const ZelUnicodeString& text, int& value)
{
    value = 0;
    text.ConvertToNum(&value);
}

// --- Names ---

namespace {
constexpr const char* types[][2] = {{"BagRepType", "Zel3DBagRep"},
                                    {"PolygonalRepType", "ZelSurfacicRep"},
                                    {"DirectionalLightSourceType", "Zel3DLightSourceRep"}};
constexpr const char* lineTypes[] = {"UNKNOWN",    "SOLID",   "DOTTED",       "DASHED",
                                     "DOT-DASHED", "PHANTOM", "SMALL-DOTTED", "JIS-AXIS"};
constexpr const char* symbols[] = {"UNKNOWN",    "CROSS",      "PLUS", "CONCENTRIC", "COINCIDENT",
                                   "FULLCIRCLE", "FULLSQUARE", "STAR", "DOT",        "SMALLDOT"};

ZelUnicodeString Convert(const ZelUnicodeString& name, int from)
{
    for (const auto& row : types)
        if (name == row[from]) return row[1 - from];
    return {};
}
}

ZelUnicodeString ZelVizXMLConvertFromXSIType(const ZelUnicodeString& type) { return Convert(type, 0); }
ZelUnicodeString ZelVizXMLConvertToXSIType(const ZelUnicodeString& className) { return Convert(className, 1); }
std::span<const char* const> ZelVizXMLLineTypeNames() { return lineTypes; }
std::span<const char* const> ZelVizXMLSymbolNames() { return symbols; }
