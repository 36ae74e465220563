#pragma once

#include "kernel/render/RepRecords.h"
#include "kernel/render/ZelRepRender.h"

namespace zel {
// Takes down what reps record when all of them is seen. Whatever isn't the same for each walk with the same key makes a
// rep unsteady.
class RepRecorder final : public ZelRepRender {
public:
    RepRecorder(const ZelRepRender& walk, int count); // asks in place of the walk, for so many reps
    void Take(ZelRep& rep);                           // the next one
    void Copy(const RepRecords& from, int number);    // the next one is as it was there
    void LeaveOut(bool isKnown);                      // the next one has to be visited; isKnown: always
    const RepRecords& GetRecords() const { return *m_records; }
    std::shared_ptr<const RepRecords> Finish();

private:
    void Refuse() { m_steady = false; }
    RepRecords::Extra& AddExtra(size_t element);
    void NoteSphere(const float* centre, float radius);
    bool NoteSphere(const Zel3DBoundingSphere& sphere);
    void Take(const void* element, DisplayListOpcode opcode);

    // --- Reps and matrices ---
    int DrawRepresentation(ZelRep&) override // by paths: what they show tells others of its changes
    {
        Refuse();
        return 1;
    }
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override;
    ZelRender* PushMatrix(Zel3x3Matrix&) override;
    void PopMatrix(ZelRender* child) override;

    // --- Questions: everything is seen ---
    using ZelRepRender::IsDrawable, ZelRepRender::IsInside, ZelRepRender::IsToSmall;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep& rep,
                   ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element) override;
    int IsToSmall(const Zel3DBoundingSphere& sphere) override { return !NoteSphere(sphere); }
    int IsInside(const Zel3DBoundingSphere&) override { return 0; } // so that faces are asked for, too
    int IsSeen(const float* point, const float* normal) override;   // notes it for the face, which comes next
    void UpdateViews() override { Refuse(); }

    // --- Elements ---
    using ZelRepRender::SetCurrentAttribute;
    void SetCurrentAttribute(const ZelGraphicAttributeSet& set) override;
#define ELEMENT(operation, argument, ...) void operation(argument) override;
#define FACE ELEMENT
#define VIEWED ELEMENT
#define VIEWED_IN_3D ELEMENT
#include "kernel/render/ZelElementTable.inl"

    // --- What changes the state of a walk, or draws in other ways ---
    using ZelRepRender::DrawPrimitiveSet, ZelRepRender::DrawZelVizUV3DLine, ZelRepRender::DrawZelVizUV3DEdge,
        ZelRepRender::DrawZelVizUV3DFace;
    void InheritAttributes(ZelGraphicAttributeSet*, int) override { Refuse(); }
    void ApplyAttributes() override { Refuse(); } // those forced from above make room
    void InheritElementType(int, int) override { Refuse(); }
    void SetCurrentMaterial(ZelGraphicMaterial* material) override { m_currentMaterial = material; }
    ZelVizVertexBuffer* SetCurrentVertexBuffer(ZelVizVertexBuffer* buffer) override;
    void SetFurtive(int) override { Refuse(); }
    void SetPolygonOffset(int) override { Refuse(); }
    void SetPolygonMode(int) override { Refuse(); }
    void SetColorMask(int) override { Refuse(); }
    void SetClippingMode(int) override { Refuse(); }
    void SetAllElementInZMode(int) override { Refuse(); }
    void PushToleranceScale(float) override { Refuse(); }
    void PopToleranceScale(float) override { Refuse(); }
    void ActivateRefinement(unsigned int) override { Refuse(); }
    void SetQuality(float) override { Refuse(); }
    void DrawScissor(float*, ZelGraphicAttributeSet&) override { Refuse(); }
    void PushFilter(ZelVisFilter*) override { Refuse(); }
    void AddClippingPlanes(float*) override { Refuse(); }
    void AddClippingSections(l_ZelVisClippingSectionsFilter*) override { Refuse(); }
    void DrawLightSource(Zel3DLightSourceGP&) override { Refuse(); }
    void Draw3DBufferedFace(Zel3DFaceGP& face, int) override;
    void DrawSurface(Zel3DBoundingGP&) override { Refuse(); }
    void Draw3DMirror(Zel3DMirrorGP&) override { Refuse(); }
    void Draw3DCylinder(Zel3DCylinderGP&, int) override { Refuse(); }
    void Draw2DLine(Zel2DLineGP&) override { Refuse(); }
    void Draw2DArcCircle(Zel2DArcCircleGP&) override { Refuse(); }
    void Draw2DArcEllipse(Zel2DArcEllipseGP&) override { Refuse(); }
    void Draw2DGeometricText(Zel2DGeometricTextGP&) override { Refuse(); }

    std::shared_ptr<RepRecords> m_records;
    const size_t m_materialDepth; // of the walk
    int m_place = -1;
    RepRecords::Rep m_rep; // the one being taken
    bool m_hasCore = false, m_hasAttributes = false, m_steady = true;
};
}
