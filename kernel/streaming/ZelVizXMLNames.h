// What the XML streams of scenes share: names, and numbers as texts. Numbers have a decimal point in any locale.
#pragma once

#include "platform/framework/ZelUnicodeString.h"

#include <span>

class ZelLightXmlElementItf;

// The first child of that name; E_FAIL, and child as it was, without one.
HRESULT ZelVizXMLGetChild(const ZelLightXmlElementItf& parent, const ZelUnicodeString& name,
                          ZelLightXmlElementItf& child);

ZelUnicodeString ZelVizXMLFormatString(float value); // six digits
ZelUnicodeString ZelVizXMLFormatString(unsigned int value);
ZelUnicodeString ZelVizXMLFormatString(int value);
// Into a buffer of 48 characters; they answer the length. A comma follows on demand.
int ZelVizXMLFormatVertex(float* vertex, char* text, int comma);
int ZelVizXMLFormatTriangle(unsigned int a, unsigned int b, unsigned int c, char* text, int comma);
// 0 for a text that isn't a number.
void ZelVizXMLFormatValue(const ZelUnicodeString& text, float& value);
void ZelVizXMLFormatValue(const ZelUnicodeString& text, unsigned int& value);
void ZelVizXMLFormatValue(const ZelUnicodeString& text, int& value);

// Between the "xsi:type" of an element and the class of its rep; empty for what isn't known.
ZelUnicodeString ZelVizXMLConvertFromXSIType(const ZelUnicodeString& type);
ZelUnicodeString ZelVizXMLConvertToXSIType(const ZelUnicodeString& className);

std::span<const char* const> ZelVizXMLLineTypeNames(); // by their numbers
std::span<const char* const> ZelVizXMLSymbolNames();   // by ZelSymbolType
