#pragma once

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/render/ZelCullingRender.h"

// Measures what can be seen inside the support's box, however small or hidden it is in the present view. Its walk
// records no elements; who lets it walk resets the display lists.
class Zel3DBoundingElementRender : public ZelCullingRender {
public:
    using ZelCullingRender::ZelCullingRender;
    // In the frame of the scene; empty when there is nothing. Of each assembly with something in the box, the whole but
    // for the parts that filters leave out.
    const Zel3DBoundingSphere& GetBoundingElement() const { return m_sphere; }

    using ZelCullingRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;
    int FilterRepresentation(ZelRep& rep) override;
    using ZelCullingRender::IsDrawable;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep& rep,
                   ZelGraphicMaterial* material) override;
    using ZelCullingRender::IsToSmall;
    int IsToSmall(const Zel3DBoundingSphere&) override { return 0; }

    // --- All that would be drawn ---
#define ELEMENT(operation, argument, ...)                                                                              \
    void operation(argument) override { m_isSeen = true; }
#define FACE ELEMENT
#define VIEWED ELEMENT
#define VIEWED_IN_3D ELEMENT
#include "kernel/render/ZelElementTable.inl"
    using ZelCullingRender::DrawPrimitiveSet, ZelCullingRender::DrawZelVizUV3DFace,
        ZelCullingRender::DrawZelVizUV3DEdge, ZelCullingRender::DrawZelVizUV3DLine;
    void Draw3DEdges(Zel3DEdgeGP**, int, int) override { m_isSeen = true; }
    void DrawLightSource(Zel3DLightSourceGP&) override {}
    void Draw3DBufferedFace(Zel3DFaceGP&, int) override { m_isSeen = true; }
    void DrawSurface(Zel3DBoundingGP&) override { m_isSeen = true; }
    void Draw3DMirror(Zel3DMirrorGP&) override { m_isSeen = true; }
    void Draw3DCylinder(Zel3DCylinderGP&, int) override { m_isSeen = true; }
    void Draw2DLine(Zel2DLineGP&) override { m_isSeen = true; }
    void Draw2DArcCircle(Zel2DArcCircleGP&) override { m_isSeen = true; }
    void Draw2DArcEllipse(Zel2DArcEllipseGP&) override { m_isSeen = true; }
    void Draw2DGeometricText(Zel2DGeometricTextGP&) override { m_isSeen = true; }
    void AddInstance(ZelRep*) override { m_isSeen = true; } // drawn without its hidden lines

private:
    struct Walked {
        bool isSeenAround;         // something of the assembly around it
        bool isFiltered;           // it, or something in it
        Zel3DBoundingSphere shown; // of its parts
    };
    Zel3DBoundingSphere m_sphere;
    bool m_isSeen = false; // something of the innermost assembly, or of the rep that is in none
    bool m_isFiltered = false;
    std::vector<Walked> m_walked; // reps that the walk is in
};
