// What elements share; known to the element, the reader and the writer only.
#pragma once

#include "platform/xml/ZelLightXml.h"

#include <vector>

struct ZelLightXmlElementItf::Content {
    struct Attribute {
        ZelUnicodeString name, value;
    };
    ZelUnicodeString name, text;
    std::vector<Attribute> attributes;
    std::vector<ZelLightXmlElementItf> children;
};

inline constexpr size_t ZelLightXmlMaxDepth = 1000; // files come from outside, and trees are walked recursively
