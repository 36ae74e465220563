// What fonts and the 2D geometric text exchange: how a text is laid out, where it lies, and its geometry. Lengths are
// model units unless they are called font units.
#pragma once

#include "kernel/core/Zel2DBoundingBox.h"

#include <cstdint>
#include <vector>

class Zel2DGeomTextAttributeSet {
public:
    enum HorizontalAnchor : short { Left, Centre, Right };
    enum VerticalAnchor : short { Top, CapLine, Middle, BaseLine, Bottom };
    enum Path : short { LeftToRight, TopToBottom, RightToLeft, BottomToTop };
    // The font's own: 0 in outline fonts, whose letters touch in vertical texts unless about 0.25 sets them apart.
    static constexpr float FontSpacing = -10000;

    float position[2] = {0, 0};
    float height = 10; // of capitals
    short horizontalAnchor = Centre;
    short verticalAnchor = BaseLine;
    // 1 proportional, else fixed; fonts with a pitch of their own don't ask. Small numbers in the standard font want it
    // fixed: below 15 pixels their points touch the digits, and 1.5 reads as 15.
    short pitchMode = 0;
    short path = LeftToRight;
    float orientation = 0;                // of the base line, in degrees
    float characterSpacing = FontSpacing; // part of the cap height
    float widthRatio = 1;
    float slant = 0; // degrees; above 90 the characters are mirrored at the base line

    // Derived by ZelFont::sComputeGeomAttributeSet
    float orientationAngle = 0, upAngle = 0; // radians
    float scale = 1;                         // model units in a font unit
    float horizontalScale = 1, verticalScale = 1;
    float glyphMatrix[4] = {1, 0, 0, 1}; // (x, y) in font units becomes (m0 x + m1 y, m2 x + m3 y)

    int kerning = 0;          // nonzero: pairs are kerned whatever the setting says
    uint32_t fontVersion = 0; // of the text rules that the text was made with
};

// Filled by the layout of a text. The middle of the cap line, the top and so on are measured from the base line.
class Zel2DGeomTextBoundingBox {
public:
    Zel2DBoundingBox box;
    float frame[10] = {}; // five points; the last is the first again
    float origin[2] = {}; // start of the base line of the first character
    float start[2] = {};  // where the origin of the first glyph is placed
    float orientationAngle = 0, upAngle = 0;
    float length = 0; // along horizontal paths; across vertical ones
    float bottom = 0, middle = 0, capLine = 0, top = 0;
    float extent = 0; // top - bottom; the length along vertical paths
};

// Outlined text.
struct Zel2DGeomTextPolylineList {
    std::vector<int> sizes;    // points of each polyline
    std::vector<float> points; // x, y, polyline after polyline
    void Clear()
    {
        sizes.clear();
        points.clear();
    }
};

// Filled text. Kinds: 4 triangles, 5 strip, 6 fan. Indices count from 1.
struct Zel2DGeomTextTriPrimitiveList {
    std::vector<int> kinds, sizes; // of each primitive
    std::vector<int> indices;
    std::vector<float> vertices; // x, y
    std::vector<size_t> ends;    // of each character: how many primitives there are up to it
    void Clear()
    {
        kinds.clear();
        sizes.clear();
        indices.clear();
        vertices.clear();
        ends.clear();
    }
};

// The target of text drawn as pixels. Fonts only look whether there is one.
class ZelViewpoint;
struct PixmapRenderingInformationType {
    ZelViewpoint* viewpoint = nullptr;
    unsigned char color[3] = {};
    float values[4] = {};
    float angle = 0, scale = 1;
};
