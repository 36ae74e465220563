#pragma once

#include "kernel/core/ZelSymbolType.h"
#include "platform/framework/ZelBaseUnknown.h"

class ZelGraphicAttributeSet;
class ZelGraphicMaterial;
class ZelLightXmlElementItf;

enum _ZelVizXMLFormat : int { ZelXMLQubex, ZelXMLXAML };

// What a scene may have. Numbers above are free.
enum _ZelVizXMLType : int {
    ZelXMLFaces,
    ZelXMLLevelsOfDetail,
    ZelXMLEdges,
    ZelXMLLines,
    ZelXMLPoints,
    ZelXMLLights,
    ZelXMLTypeCount = 12
};

struct _ZelVizXMLSetOfOptions {
    unsigned int facesGroupMode; // 0: edges know their faces; else they are lines
    unsigned char edgesToLines;
    unsigned char saveShowSpace, saveNoShowSpace, saveShowFreeSpace; // the first one brings what is free of both along
    unsigned char lodGeneration;                                     // only kept
    unsigned char saveMaterials;
    unsigned char saveTypes[ZelXMLTypeCount];
};

// How a scene is written as XML. Callers may derive from it, for other defaults or materials of their own.
class ZelVizXMLStreamOptions {
public:
    explicit ZelVizXMLStreamOptions(const _ZelVizXMLFormat format); // with the format's usual options
    virtual ~ZelVizXMLStreamOptions() = default;

    enum Mask : unsigned int {
        FacesGroup = 0x01,
        EdgesToLines = 0x02,
        ShowSpace = 0x04,
        NoShowSpace = 0x08,
        ShowFreeSpace = 0x10,
        LODs = 0x20,
        Materials = 0x40,
        Types = 0x80
    };
    void SetStreamingOptions(const _ZelVizXMLSetOfOptions& options, unsigned int mask); // those in the mask
    void GetStreamingOptions(_ZelVizXMLSetOfOptions& options) const { options = m_options; }

    _ZelVizXMLFormat GetStreamingFormat() const { return m_format; }
    unsigned int FacesGroupMode() const { return m_options.facesGroupMode; }
    int ConvertEdgesToLines() const { return m_options.facesGroupMode ? 1 : m_options.edgesToLines; }
    int SaveType(const _ZelVizXMLType type) const { return m_options.saveTypes[type]; }
    int SaveShowSpace() const { return m_options.saveShowSpace; }
    int SaveNoShowSpace() const { return m_options.saveNoShowSpace; }
    int SaveShowFreeSpace() const { return m_options.saveShowFreeSpace; }
    int SaveMaterials() const { return m_options.saveMaterials; }
    int AllowLODGeneration() const;

    // Of elements that don't say how they look
    virtual const ZelGraphicAttributeSet& GetDefaultFaceAttribute() const;
    virtual const ZelGraphicAttributeSet& GetDefaultLineAttribute() const;
    virtual const ZelGraphicAttributeSet& GetDefaultEdgeAttribute() const;
    virtual const ZelGraphicAttributeSet& GetDefaultPointAttribute() const;
    virtual ZelSymbolType GetDefaultPointSymbol() const { return CROSS; }

    // By the components "XMLMeshMaterialStream" and "XMLMeshMaterialUnStream".
    virtual HRESULT StreamMaterial(ZelGraphicMaterial& material, ZelLightXmlElementItf& element);
    virtual HRESULT UnStreamMaterial(const ZelLightXmlElementItf& element, ZelGraphicMaterial*& material);

private:
    const _ZelVizXMLFormat m_format;
    _ZelVizXMLSetOfOptions m_options{};
};

inline constexpr IID IID_ZelIXMLMeshMaterialStreaming = {
    0xD008308D, 0x1BC3, 0x480B, {0x93, 0x89, 0xED, 0x99, 0xBE, 0x7E, 0xD9, 0xC5}};
class ZelIXMLMeshMaterialStreaming : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIXMLMeshMaterialStreaming, IID_ZelIXMLMeshMaterialStreaming)
    virtual HRESULT UnStreamMaterial(const ZelLightXmlElementItf& element, ZelGraphicMaterial*& material) = 0;
    virtual HRESULT StreamMaterial(ZelGraphicMaterial& material, ZelLightXmlElementItf& element) = 0;
};
