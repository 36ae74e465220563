#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelColorMap.h"
#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/core/ZelSymbolType.h"
#include "kernel/streaming/ZelVizXMLStreamOptions.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelUnicodeString.h"

#include <string>
#include <vector>

class Zel3DEdgeGP;
class Zel3DFaceGP;
class Zel3DLightSourceRep;
class Zel3DLineGP;
class Zel3DMarkerGP;
class ZelVizVertexBuffer;

// What enclosing reps force on those below them; its bits of an inheritance mode are in ZelInheritance.h.
enum _XMLInheritance {
    ZelXMLInheritColor,
    ZelXMLInheritTransparency,
    ZelXMLInheritLineType,
    ZelXMLInheritThickness,
    ZelXMLInheritSeparateColor,
    ZelXMLInheritanceCount
};
enum _XMLMaterialInheritance { ZelXMLMaterialWeak, ZelXMLMaterialOverWeak, ZelXMLMaterialOverAll };
struct RGBAStruct {
    unsigned char red, green, blue, alpha;
};

// The state of one XML stream. Scenes are flat there: matrices and attributes of the reps above are applied to what is
// written. The operations for primitives are those of the library of XML streams.
class ZelVizXMLStreamer {
public:
    explicit ZelVizXMLStreamer(const ZelVizXMLStreamOptions& options); // lives as long as the options
    ZelVizXMLStreamer(const ZelVizXMLStreamer&) = delete;
    ZelVizXMLStreamer& operator=(const ZelVizXMLStreamer&) = delete;
    virtual ~ZelVizXMLStreamer();

    virtual HRESULT StreamVertexBuffer(ZelVizVertexBuffer&, ZelLightXmlElementItf&, int) { return E_NOTIMPL; }
    virtual HRESULT StreamFace(Zel3DFaceGP&, ZelLightXmlElementItf&, int) { return E_NOTIMPL; }
    virtual HRESULT StreamEdge(Zel3DEdgeGP&, ZelLightXmlElementItf&, int) { return E_NOTIMPL; }
    virtual HRESULT StreamLine(Zel3DLineGP&, ZelLightXmlElementItf&, int) { return E_NOTIMPL; }
    virtual HRESULT StreamEdgeAsLine(Zel3DEdgeGP&, ZelLightXmlElementItf&, int) { return E_NOTIMPL; }
    virtual HRESULT StreamPoint(Zel3DMarkerGP&, ZelLightXmlElementItf&, int) { return E_NOTIMPL; }
    virtual HRESULT StreamIndexedPoint(Zel3DMarkerGP&, ZelLightXmlElementItf&, int) { return E_NOTIMPL; }
    virtual HRESULT StreamLightSource(Zel3DLightSourceRep&, ZelLightXmlElementItf&, int) { return E_NOTIMPL; }
    virtual HRESULT StreamFaceAttribute(ZelGraphicAttributeSet&, ZelLightXmlElementItf&, int) { return E_NOTIMPL; }
    virtual HRESULT StreamLineAttribute(ZelGraphicAttributeSet&, ZelLightXmlElementItf&, int) { return E_NOTIMPL; }
    virtual HRESULT StreamPointAttribute(ZelGraphicAttributeSet&, ZelLightXmlElementItf&, ZelSymbolType, int)
    {
        return E_NOTIMPL;
    }
    virtual HRESULT UnStreamVertexBuffer(const ZelLightXmlElementItf&, ZelVizVertexBuffer*&) { return E_NOTIMPL; }
    virtual HRESULT UnStreamFace(const ZelLightXmlElementItf&, Zel3DFaceGP*&) { return E_NOTIMPL; }
    virtual HRESULT UnStreamEdge(const ZelLightXmlElementItf&, Zel3DEdgeGP*&, int&, int&) { return E_NOTIMPL; }
    virtual HRESULT UnStreamLine(const ZelLightXmlElementItf&, Zel3DLineGP*&) { return E_NOTIMPL; }
    virtual HRESULT UnStreamPoint(const ZelLightXmlElementItf&, Zel3DMarkerGP*&) { return E_NOTIMPL; }
    virtual HRESULT UnStreamIndexedPoint(const ZelLightXmlElementItf&, Zel3DMarkerGP*&) { return E_NOTIMPL; }
    virtual HRESULT UnStreamLightSource(const ZelLightXmlElementItf&, Zel3DLightSourceRep*&) { return E_NOTIMPL; }
    virtual HRESULT UnStreamFaceAttribute(const ZelLightXmlElementItf&, ZelGraphicAttributeSet*&) { return E_NOTIMPL; }
    virtual HRESULT UnStreamLineAttribute(const ZelLightXmlElementItf&, ZelGraphicAttributeSet*&) { return E_NOTIMPL; }
    virtual HRESULT UnStreamPointAttribute(const ZelLightXmlElementItf&, ZelGraphicAttributeSet*&, ZelSymbolType&)
    {
        return E_NOTIMPL;
    }

    // --- What the reps above bring along ---
    void PushMatrix(const Zel4x4Matrix& matrix);
    void PopMatrix();
    void PushMaterial(ZelGraphicMaterial* material, _XMLMaterialInheritance inheritance);
    void PopMaterial();
    void SetInheritanceMode(_XMLInheritance kind, unsigned char on, const ZelGraphicAttributeSet& attributes);
    // Of a rep: flag 0 before its children, 1 behind them.
    void SetInheritanceMode(unsigned int mode, const ZelGraphicAttributeSet& attributes, unsigned char flag);
    int GetInheritanceMode(_XMLInheritance kind, ZelGraphicAttributeSet& attributes) const; // 0: nothing is forced
    void SetVertexBuffer(ZelVizVertexBuffer* buffer);                                       // shared
    void ConvertIndexedColorToRGBColor(unsigned int index, RGBAStruct& color) const;        // alpha stays

    // --- Arrays as texts, behind what the text has already. S_FALSE for an empty one. Indices are float offsets ---
    HRESULT StreamVertexArray(float* coordinates, unsigned int count, ZelUnicodeString& text, int normals);
    HRESULT StreamNormalArray(float* normals, unsigned int count, ZelUnicodeString& text);
    HRESULT StreamVertexArrayFromIndices(float* coordinates, unsigned int count, unsigned int* indices,
                                         ZelUnicodeString& text);
    // Dimension 0: as many components as are used anywhere. A stride above the dimension skips the floats between.
    HRESULT StreamTextureArray(float* coordinates, unsigned int count, unsigned int dimension, unsigned int stride,
                               ZelUnicodeString& text, unsigned int* usedDimension);
    HRESULT StreamIndexArray(unsigned int* indices, unsigned int count, ZelUnicodeString& text,
                             unsigned char raw); // raw: as they are, else as vertex numbers

    // --- And back: new arrays for the caller, from operator new[] ---
    HRESULT UnStreamVertexArray(const ZelUnicodeString& text, float*& coordinates, unsigned int& count);
    HRESULT UnStreamNormalArray(const ZelUnicodeString& text, float*& normals, unsigned int& count);
    HRESULT UnStreamTextureArray(const ZelUnicodeString& text, float*& coordinates, unsigned int& count,
                                 unsigned int& dimension); // always three floats each
    HRESULT UnStreamIndexArray(const ZelUnicodeString& text, unsigned int*& indices, unsigned int& count);

    // --- Single values at the current position. No write adds a separator ---
    HRESULT WriteVertex(const float* vertex);
    HRESULT WriteTriangle(const unsigned int& a, const unsigned int& b, const unsigned int& c);
    HRESULT Write(const float& value);
    HRESULT Write(const unsigned int& value);
    HRESULT Write(const char& character) { return WriteData(&character, 1); }
    HRESULT ReadVertex(float* vertex); // E_FAIL, and the position stays, when there are too few numbers
    HRESULT ReadTriangle(unsigned int& a, unsigned int& b, unsigned int& c);
    HRESULT Read(float& value);
    HRESULT Read(unsigned int& value);
    HRESULT Read(char& character);

    // --- The text that they are in ---
    HRESULT WriteData(const void* data, unsigned long size);
    HRESULT ReallocateBuffer(unsigned long needed, unsigned long step);
    void ResetBuffer();
    void SetTextBuffer(const char* text, unsigned long size);
    void SetTextBuffer(const ZelUnicodeString& text);
    HRESULT GetTextBuffer(const char*& text, unsigned long& size) const;
    const char* GetTextBuffer() const { return m_text.c_str(); }
    unsigned long GetLength() const { return m_text.size(); }
    unsigned long GetCurrentPosition() const { return m_position; }
    void SetCurrentPosition(unsigned long position) { m_position = position < m_text.size() ? position : GetLength(); }

protected:
    const ZelVizXMLStreamOptions& GetOptions() const { return m_options; }
    const Zel4x4Matrix* GetMatrix() const { return m_matrices.empty() ? nullptr : &m_matrices.back(); }
    ZelGraphicMaterial* GetMaterial() const { return m_materials.empty() ? nullptr : m_materials.back().material; }
    _XMLMaterialInheritance GetMaterialInheritance() const // of that material
    {
        return m_materials.empty() ? ZelXMLMaterialWeak : m_materials.back().inheritance;
    }
    ZelVizVertexBuffer* GetVertexBuffer() const { return m_vertexBuffer.Get(); }

private:
    struct Material {
        ZelGraphicMaterial* material;
        _XMLMaterialInheritance inheritance;
    };
    template<class GetVertex> HRESULT StreamVertices(unsigned int count, ZelUnicodeString& text, GetVertex getVertex);
    template<class Number> HRESULT ReadNumbers(Number** values, int count);

    const ZelVizXMLStreamOptions& m_options;
    ZelColorMap m_colors;
    ZelRef<ZelVizVertexBuffer> m_vertexBuffer;
    std::vector<Zel4x4Matrix> m_matrices; // each with those above it
    std::vector<Material> m_materials;    // the one in force on each level
    unsigned int m_forced[ZelXMLInheritanceCount] = {};
    ZelGraphicAttributeSet m_color, m_separateColor, m_line; // what is forced
    unsigned int m_alpha = 255;                              // the same, whatever colours are forced
    std::string m_text;
    size_t m_position = 0;
};
