#include "kernel/reps/Zel3DMirrorRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/RepDrawing.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/vertexbuffers/ZelOutlineBuilder.h"

#include <cmath>
#include <vector>

using namespace zel;

Zel3DMirrorRep::Zel3DMirrorRep(const float* vertices, const int vertexFloats, const float* normal, const int* triangles,
                               const int triangleCount, const int* strips, const int stripCount, const int* stripSizes,
                               const int* fans, const int fanCount, const int* fanSizes)
{
    if (vertices && vertexFloats >= 3) m_point = ZelMathPointf(vertices[0], vertices[1], vertices[2]);
    if (normal) {
        const ZelMathVectorf given(normal[0], normal[1], normal[2]);
        const float length = given.Norm();
        if (length > 0 && std::isfinite(length)) m_normal = given / length;
    }
    const std::vector<float> textures(vertexFloats > 0 ? size_t(vertexFloats) : 0); // room for mappings
    m_surface.reset(new Zel3DMirrorGP(vertices, vertexFloats, m_normal.Data(), triangles, triangleCount, strips,
                                      stripCount, stripSizes, fans, fanCount, fanSizes, textures.data(), 3));
    m_surface->ComputeBox();
    const auto border = ZelOutlineBuilder({m_surface.get()}).ComputeOutlines({m_point, m_normal, false});
    if (border.GetCount() > 0)
        m_border.reset(new Zel3DLineGP(border.points.data(), 2 * border.GetCount(), 1, ZelLineSegments));
    const float* const center = m_surface->GetSphereCenter();
    m_bounds = Zel3DBoundingSphere(ZelMathPointf(center[0], center[1], center[2]), m_surface->GetSphereRadius(), 0);
    EditAttributes().SetGeometryKind(ZelKindSkin); // what stands before it hides it
}

Zel3DMirrorRep::~Zel3DMirrorRep() = default;

// --- What it reflects ---

void Zel3DMirrorRep::DefineMirroredRep(const ZelRepPath& path)
{
    EmptyMirroredRep();
    AddMirroredRep(path);
}

void Zel3DMirrorRep::AddMirroredRep(const ZelRepPath& path)
{
    if (!m_mirroredReps) m_mirroredReps.reset(new Zel3DBagRep);
    const auto copy = ZelRef<ZelRepPath>::Take(new ZelRepPath(path));
    auto* const mirrored = new ZelVizBasePathElementRep(copy.Get(), 0);
    mirrored->ShowAsInScene();
    m_mirroredReps->AddChild(*mirrored);
}

void Zel3DMirrorRep::EmptyMirroredRep() { m_mirroredReps = nullptr; }

void Zel3DMirrorRep::SetBlurring(float level, unsigned int passes)
{
    m_surface->SetBlurring(level, passes);
    SetInvalid(); // whoever keeps a list of mirrors makes it anew
}

float Zel3DMirrorRep::GetBlurringLevel() const { return m_surface->GetBlurringLevel(); }
unsigned int Zel3DMirrorRep::GetBlurringNumPass() const { return m_surface->GetBlurringNumPass(); }

// --- Drawing ---

void Zel3DMirrorRep::UpdateTextureCoordinates(ZelMappingOperator* mapping)
{
    if (mapping) m_surface->ComputeTextureCoordinates(mapping, nullptr);
}

void Zel3DMirrorRep::DrawShading(ZelRender& render, int inside)
{
    if (!OkToDraw(render, inside)) return;
    if (ZelRepRender::GetBoxRender(&render) && !render.IsInside(GetBoundingElement()) &&
        !m_surface->DetailCulling(&render))
        return;
    m_surface->Draw(render);
    const RepDrawing drawing(render);
    if (drawing.Shows(ZelViewAnyHiddenLine) && drawing.Shows(ZelViewEdges)) DrawBorder(render); // surfaces only hide
}

void Zel3DMirrorRep::DrawBorder(ZelRender& render)
{
    ZelGraphicAttributeSet look = GetGraphicAttributes();
    look.SetGeometryKind(ZelKindEdge);
    if (m_border && render.IsDrawable(look)) m_border->Draw(render);
}

void Zel3DMirrorRep::DrawPath(ZelRender& render, int inside, ZelRepPath&)
{
    const RepDrawing drawing(render);
    if (!m_border || !drawing.LightsUp(*this) || drawing.FillsHighlights()) return Draw(render, inside);
    if (!IsVisitedBy(render)) return;
    void* cookie = nullptr;
    if (render.DrawRepresentation(*this, inside, cookie) && OkToDraw(render, inside)) DrawBorder(render);
    render.EndDrawRepresentation(*this, cookie);
}
