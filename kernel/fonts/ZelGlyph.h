#pragma once

#include "kernel/fonts/ZelGeomText.h"

#include <memory>

class ZelBezierGlyph;

namespace zel {
// Where a glyph of a text goes.
struct GlyphPlacement {
    float origin[2];
    const float* matrix; // the glyph matrix of the text
    void Append(std::vector<float>& points, float x, float y) const
    {
        points.push_back(origin[0] + matrix[0] * x + matrix[1] * y);
        points.push_back(origin[1] + matrix[2] * x + matrix[3] * y);
    }
};
}

// A character of a font, in font units: x to the right, y up, its origin on the base line.
class ZelGlyph {
public:
    ZelGlyph() = default;
    ZelGlyph(const ZelGlyph&) = delete;
    ZelGlyph& operator=(const ZelGlyph&) = delete;
    virtual ~ZelGlyph() = default;
    virtual void Show2DGlyph(const zel::GlyphPlacement&, Zel2DGeomTextPolylineList&) const {}
    virtual void Show2DGlyph(const zel::GlyphPlacement&, Zel2DGeomTextTriPrimitiveList&) const {}

    // What the layout reckons with. Outline fonts have their advance width on the right and 0 on the left.
    int top = 0, bottom = 0, right = 0, left = 0;
    bool isBlank = false; // of an outline font; those of stroke fonts are as high as their letters
};

// Closed contours, and the triangles that fill them, which are made when a text is first filled.
class ZelOutlineGlyph final : public ZelGlyph {
public:
    explicit ZelOutlineGlyph(const ZelBezierGlyph& outline, double sag); // the largest distance from the curves
    void Show2DGlyph(const zel::GlyphPlacement& placement, Zel2DGeomTextPolylineList& list) const override;
    void Show2DGlyph(const zel::GlyphPlacement& placement, Zel2DGeomTextTriPrimitiveList& list) const override;

private:
    bool IsSimple() const;
    std::unique_ptr<Zel2DGeomTextTriPrimitiveList> Fill() const;

    std::vector<int> m_sizes;
    std::vector<float> m_points;
    mutable std::unique_ptr<Zel2DGeomTextTriPrimitiveList> m_triangles;
};
