#include "kernel/picking/ZelDecodeFacesInSelectionTrapRender.h"

#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

// The numbers of elements come into the path, which picks of whole reps do without.
int ZelDecodeFacesInSelectionTrapRender::IsDrawable(const ZelGraphicAttributeSet& set, int element)
{
    return ZelPickingNoOutsideRender::IsDrawable(set) && ZelPickingRender::IsDrawable(element);
}
int ZelDecodeFacesInSelectionTrapRender::IsDrawable(const ZelGraphicAttributeSet& set, const float*, float, int element)
{
    return IsDrawable(set, element);
}
int ZelDecodeFacesInSelectionTrapRender::IsDrawable(const ZelGraphicAttributeSet& set, int element, int)
{
    return IsDrawable(set, element);
}
int ZelDecodeFacesInSelectionTrapRender::IsDrawable(int element) { return ZelPickingRender::IsDrawable(element); }

void ZelDecodeFacesInSelectionTrapRender::DrawZelViz3DFace(ZelViz3DFace* face)
{
    ForgetElements(); // such as the edges of a solid
    const float* const vertices = m_vertexBuffer ? m_vertexBuffer->GetVertices() : nullptr;
    if (!face || !vertices) return;
    const unsigned int floats = 3 * m_vertexBuffer->GetNumberOfVertices();
    const ZelMathPointf eye = GetRayOrigin();
    ZelMathPointf nearest;
    float distance = -1;
    face->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        for (const unsigned int offset : {a, b, c}) {
            if (offset + 2 >= floats) continue; // damaged files
            const ZelMathPointf corner(vertices[offset], vertices[offset + 1], vertices[offset + 2]);
            const float square = corner.SquareDistanceTo(eye);
            if ((distance >= 0 && square >= distance) || !IsInZone(corner)) continue;
            nearest = corner;
            distance = square;
        }
    });
    if (distance >= 0) AddWhole(nearest);
}

void ZelDecodeFacesInSelectionTrapRender::DrawZelVizUV3DFace(ZelVizUV3DFace* face) { DrawZelViz3DFace(face); }
