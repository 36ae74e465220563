#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"

#include <vector>

// A strip of quadrilaterals with a colour at each vertex: viewers make graduated backgrounds of it. It has no form in
// streams.
class Zel2DQuadStripGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel2DQuadStripGP, ZelGraphicPrimitive)
    Zel2DQuadStripGP(const float* vertices, const int count, const float* colours); // x, y; red, green, blue

    const float* GetVertices() const { return m_vertices.data(); }
    const float* GetColours() const { return m_colours.data(); }
    int GetNumberOfVertices() const { return int(m_vertices.size() / 2); }

    void Draw(ZelRender& render) override;

private:
    std::vector<float> m_vertices, m_colours;
};
