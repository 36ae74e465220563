// Attributes of elements: one function that visits the fields of an object by their names both writes and reads it.
#pragma once

#include "kernel/streaming/ZelVizXMLNames.h"
#include "platform/xml/ZelLightXml.h"

#include <span>

namespace zel {
// visitor(name, floats, count)
class XmlNumberWriter {
public:
    explicit XmlNumberWriter(ZelLightXmlElementItf& element) : m_element(element) {}
    void operator()(const char* name, const float* numbers, int count) const
    {
        ZelUnicodeString text;
        for (int i = 0; i < count; ++i) text += (i ? " " : "") + ZelVizXMLFormatString(numbers[i]);
        m_element.SetAttributeValue(name, text);
    }

private:
    ZelLightXmlElementItf& m_element;
};

class XmlNumberReader { // what isn't there stays as it is
public:
    explicit XmlNumberReader(const ZelLightXmlElementItf& element) : m_element(element) {}
    void operator()(const char* name, float* numbers, int count) const
    {
        const ZelUnicodeString text = m_element.GetAttributeValue(name);
        ZelToken pieces(text);
        for (int i = 0; i < count; ++i) {
            const ZelUnicodeString piece = pieces.Next(" ,");
            if (piece.IsEmpty()) return;
            ZelVizXMLFormatValue(piece, numbers[i]);
        }
    }

private:
    const ZelLightXmlElementItf& m_element;
};
}

inline int ReadNumber(const ZelLightXmlElementItf& element, const char* name, int otherwise = 0)
{
    const ZelUnicodeString text = element.GetAttributeValue(name);
    if (!text.IsEmpty()) ZelVizXMLFormatValue(text, otherwise);
    return otherwise;
}

// A value by its name, or by its number when it has none.
inline ZelUnicodeString NameOf(std::span<const char* const> names, int value)
{
    return size_t(value) < names.size() ? names[size_t(value)] : ZelVizXMLFormatString(value);
}

inline int ValueOf(std::span<const char* const> names, const ZelUnicodeString& text)
{
    for (size_t i = 0; i < names.size(); ++i)
        if (text == names[i]) return int(i);
    int value = 0;
    ZelVizXMLFormatValue(text, value);
    return value;
}
