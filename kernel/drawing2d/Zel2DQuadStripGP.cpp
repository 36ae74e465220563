#include "kernel/drawing2d/Zel2DQuadStripGP.h"

#include "kernel/render/ZelRender.h"

Zel2DQuadStripGP::Zel2DQuadStripGP(const float* vertices, const int count, const float* colours)
{
    if (!vertices || !colours || count <= 0) return;
    m_vertices.assign(vertices, vertices + 2 * size_t(count));
    m_colours.assign(colours, colours + 3 * size_t(count));
}

void Zel2DQuadStripGP::Draw(ZelRender& render) { render.Draw2DQuadStrip(*this); }
