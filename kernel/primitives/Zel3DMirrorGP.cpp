/*
 * Builds a mirror as a planar face that copies its vertices, normal and texture coordinates. Its
 * Draw goes straight to the render's mirror operation, so the back-face test and the frame counter
 * update of the planar face's Draw don't apply here.
 */
#include "kernel/primitives/Zel3DMirrorGP.h"

#include "kernel/render/ZelRender.h"

Zel3DMirrorGP::Zel3DMirrorGP(const float* vertices, const int vertexFloats, const float* normal, const int* triangles,
                             const int triangleCount, const int* strips, const int stripCount, const int* stripSizes,
                             const int* fans, const int fanCount, const int* fanSizes, const float* textures,
                             const int textureDimension)
    : Zel3DPlanarFaceGP(vertices, vertexFloats, normal, triangles, triangleCount, strips, stripCount, stripSizes, fans,
                        fanCount, fanSizes, textures, textureDimension,
                        ZelCopyVertices | ZelCopyNormals | ZelCopyTextures)
{
}

void Zel3DMirrorGP::Draw(ZelRender& render) { render.Draw3DMirror(*this); }
