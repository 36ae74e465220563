#pragma once

#include "kernel/streaming/ZelVizXMLStreamer.h"

#include <vector>

class ZelViz3DFace;

namespace zel {
// Primitives as elements. Faces and edges have the vertices of the buffer in front of them; everything else brings its
// points along.
class XmlStreamer : public ZelVizXMLStreamer {
public:
    explicit XmlStreamer(_ZelVizXMLFormat format) : ZelVizXMLStreamer(m_defaults), m_defaults(format) {}
    void Use(const ZelVizXMLStreamOptions& options) { m_options = &options; } // the caller's

    HRESULT StreamVertexBuffer(ZelVizVertexBuffer& buffer, ZelLightXmlElementItf& element, int) override;
    HRESULT StreamFace(Zel3DFaceGP& face, ZelLightXmlElementItf& element, int) override;
    HRESULT StreamEdge(Zel3DEdgeGP& edge, ZelLightXmlElementItf& element, int) override;
    HRESULT StreamLine(Zel3DLineGP& line, ZelLightXmlElementItf& element, int) override;
    HRESULT StreamEdgeAsLine(Zel3DEdgeGP& edge, ZelLightXmlElementItf& element, int) override;
    HRESULT StreamPoint(Zel3DMarkerGP& marker, ZelLightXmlElementItf& element, int) override;
    HRESULT StreamLightSource(Zel3DLightSourceRep& light, ZelLightXmlElementItf& element, int) override;
    HRESULT StreamFaceAttribute(ZelGraphicAttributeSet& look, ZelLightXmlElementItf& element, int) override;
    HRESULT StreamLineAttribute(ZelGraphicAttributeSet& look, ZelLightXmlElementItf& element, int) override;
    HRESULT StreamPointAttribute(ZelGraphicAttributeSet& look, ZelLightXmlElementItf& element, ZelSymbolType symbol,
                                 int) override;

    HRESULT UnStreamVertexBuffer(const ZelLightXmlElementItf& element, ZelVizVertexBuffer*& buffer) override;
    HRESULT UnStreamFace(const ZelLightXmlElementItf& element, Zel3DFaceGP*& face) override;
    // Between the faces of these numbers, from 1; 0 for none. The caller joins them.
    HRESULT UnStreamEdge(const ZelLightXmlElementItf& element, Zel3DEdgeGP*& edge, int& first, int& second) override;
    HRESULT UnStreamLine(const ZelLightXmlElementItf& element, Zel3DLineGP*& line) override;
    HRESULT UnStreamPoint(const ZelLightXmlElementItf& element, Zel3DMarkerGP*& marker) override;
    HRESULT UnStreamLightSource(const ZelLightXmlElementItf& element, Zel3DLightSourceRep*& light) override;
    HRESULT UnStreamFaceAttribute(const ZelLightXmlElementItf& element, ZelGraphicAttributeSet*& look) override;
    HRESULT UnStreamLineAttribute(const ZelLightXmlElementItf& element, ZelGraphicAttributeSet*& look) override;
    HRESULT UnStreamPointAttribute(const ZelLightXmlElementItf& element, ZelGraphicAttributeSet*& look,
                                   ZelSymbolType& symbol) override;

    // As XAML: a mesh of plain triangles in one colour.
    HRESULT StreamMesh(Zel3DFaceGP& face, ZelGraphicAttributeSet& look, ZelLightXmlElementItf& element);

    int depth = 0;              // of bags in each other
    bool isBelowHidden = false; // then everything counts as hidden
    using ZelVizXMLStreamer::GetMaterial, ZelVizXMLStreamer::GetMaterialInheritance;
    using ZelVizXMLStreamer::GetVertexBuffer;

private:
    bool IsMirrored() const { return GetMatrix() && GetMatrix()->determinant < 0; }
    void StreamNormals(const float* normals, unsigned int count, ZelUnicodeString& text);
    std::vector<unsigned int> GetCorners(const ZelViz3DFace& face, unsigned int vertexCount) const;
    ZelGraphicAttributeSet GetShownColor(ZelGraphicAttributeSet look) const; // with what is passed on from above
    void WriteLook(ZelGraphicAttributeSet look, const ZelGraphicAttributeSet& usual, ZelLightXmlElementItf& element,
                   const ZelUnicodeString& symbol = {});
    ZelGraphicAttributeSet ReadLook(const ZelLightXmlElementItf& element, const ZelGraphicAttributeSet& usual);

    const ZelVizXMLStreamOptions m_defaults;
    ZelVizXMLStreamer m_unplaced{m_defaults}; // has no matrices
    const ZelVizXMLStreamOptions* m_options = &m_defaults;
};
}
