#pragma once

#include "kernel/render/ZelCullingRender.h"
#include "kernel/vertexbuffers/IdentifyingCallback.h"

class ZelGraphicPrimitive;
class ZelVizPrimitive;

// Records each primitive in a colour that names it. Drawn unlit, the colour of a pixel then tells what is seen there.
// Silhouettes of solids are lines like others; dynamic primitives, drawings and light sources are left out.
class ZelHardHLRCullingRender : public ZelCullingRender {
    ZEL_CLASS(ZelHardHLRCullingRender, ZelCullingRender)
    using Callback = zel::IdentifyingCallback<ZelGraphicPrimitive>;
    using VizCallback = zel::IdentifyingCallback<ZelVizPrimitive>;
    enum Option : unsigned int {
        LinesInDepth = 1,
        MarkersInDepth = 2,
        MarkersAbove = 4
    }; // the last two record markers
    static constexpr unsigned int NotRecorded = 0xFFFFFFFF;
    static constexpr unsigned int Unidentified = 1; // hides what lies behind it

    // Without `record` only the callbacks are called. The attributes, which may be null, give lines their thickness and
    // type. Without a callback for them, primitives of vertex buffers are unidentified.
    ZelHardHLRCullingRender(const ZelSupport& support, Callback callback, VizCallback vizCallback, void* data,
                            int record, const ZelGraphicAttributeSet* attributes, unsigned int options = 0);
    void SetTransparencyMode(int mode) { m_transparencyMode = mode; } // 1: transparent faces hide nothing

    // --- The walk: every rep of the viewpoints, seen or not from behind ---
    void Draw(list<ZelViewpoint>& viewpoints, int mode, float value) override;
    using ZelCullingRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;
    void AddInstance(ZelRep* rep) override;
    int IsSeen(const float*, const float*) override { return 1; }

    // --- Primitives with a colour of their own ---
    void Draw3DMirror(Zel3DMirrorGP& mirror) override; // the face that it is
    void Draw3DMarker(Zel3DMarkerGP& marker) override;
    void Draw3DLine(Zel3DLineGP& line) override;
    void Draw3DIndexedLine(Zel3DIndexedLineGP& line) override;
    void Draw3DEdge(Zel3DEdgeGP& edge) override;
    void DrawZelViz3DFace(ZelViz3DFace* face) override;
    void DrawZelViz3DEdge(ZelViz3DEdge* edge) override;
    void DrawZelViz3DLine(ZelViz3DLine* line) override;
    using ZelCullingRender::DrawZelVizUV3DEdge, ZelCullingRender::DrawZelVizUV3DFace,
        ZelCullingRender::DrawZelVizUV3DLine;
    void DrawZelVizUV3DFace(ZelVizUV3DFace* face) override;
    void DrawZelVizUV3DEdge(ZelVizUV3DEdge* edge) override;
    void DrawZelVizUV3DLine(ZelVizUV3DLine* line) override;
    using ZelCullingRender::DrawPrimitiveSet;
    void DrawPrimitiveSet(ZelVizPrimitiveSet* set) override;

    // --- Nothing else may change a colour or cover a pixel ---
    void InheritAttributes(ZelGraphicAttributeSet*, int) override {}
    void SetCurrentMaterial(ZelGraphicMaterial*) override {}
    void SetColorMask(int) override {}
    void SetPolygonMode(int) override {}
    void SetClippingMode(int) override {}
    void DrawScissor(float*, ZelGraphicAttributeSet&) override {}
    void EndDrawScissor() override {}
    void DrawLightSource(Zel3DLightSourceGP&) override {}
    void DrawDynamicGP(ZelDynamicGP&) override {}
    void DrawZelVizDynamicPrimitive(ZelVizDynamicPrimitive&) override {}
    void DrawZelViz3DMarker(ZelViz3DMarker*) override {}
    void DrawZelVizIndexed3DMarker(ZelVizIndexed3DMarker*) override {}
    void Draw2DMarker(Zel2DMarkerGP&) override {}
    void Draw2DLine(Zel2DLineGP&) override {}
    void Draw2DRectangle(Zel2DRectangleGP&) override {}
    void Draw2DQuadStrip(Zel2DQuadStripGP&) override {}
    void Draw2DPolygon(Zel2DPolygonGP&) override {}
    void Draw2DArcCircle(Zel2DArcCircleGP&) override {}
    void Draw2DArcEllipse(Zel2DArcEllipseGP&) override {}
    void Draw2DGeometricText(Zel2DGeometricTextGP&) override {}

protected:
    void RecordSurface(Zel3DBoundingGP& surface, const void* element, zel::DisplayListOpcode opcode) override;

private:
    template<class Primitive> unsigned int GetColor(const zel::IdentifyingCallback<Primitive>& callback,
                                                    Primitive& primitive, ZelGraphicAttributeSet* attributes);
    template<class Action> void InColor(unsigned int color, ZelGraphicAttributeSet look, Action record);
    template<class Action> void DrawFace(ZelGraphicPrimitive& face, Action record);
    template<class Action> void DrawLine(ZelGraphicPrimitive& line, unsigned int inDepth, Action record);
    template<class Action> void DrawViz(ZelVizPrimitive* primitive, const ZelGraphicAttributeSet& look, Action record);
    ZelGraphicAttributeSet GetFaceLook() const;
    ZelGraphicAttributeSet GetLineLook(bool inDepth) const;

    const Callback m_callback;
    const VizCallback m_vizCallback;
    void* const m_data;
    const bool m_records;
    const ZelGraphicAttributeSet m_lineLook;
    const unsigned int m_options;
    int m_transparencyMode = 1;

    ZelRep *m_rep = nullptr, *m_root = nullptr;
    ZelGraphicAttributeSet* m_dominant = nullptr; // of the rep's faces: its lines are told with it
};
