// Materials as XML: colours and coefficients. Their textures stay where they are.
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/streaming/ZelVizXMLStreamOptions.h"
#include "platform/framework/ZelTie.h"
#include "plugins/xmlstreams/XmlNumbers.h"

using namespace zel;

namespace {
constexpr std::pair<const char*, ZelColorType> colors[] = {
    {"ambientColor", ZelColorAmbient}, {"diffuseColor", ZelColorDiffuse}, {"specularColor", ZelColorSpecular}};
constexpr std::pair<const char*, ZelCoefficientType> coefficients[] = {
    {"ambient", ZelCoefficientAmbient},     {"diffuse", ZelCoefficientDiffuse},
    {"specular", ZelCoefficientSpecular},   {"transparency", ZelCoefficientTransparency},
    {"shininess", ZelCoefficientShininess}, {"reflection", ZelCoefficientReflection}};
constexpr const char* active = "active";

HRESULT Write(ZelGraphicMaterial& material, ZelLightXmlElementItf& element)
{
    const XmlNumberWriter write(element);
    for (const auto& [name, type] : colors) {
        float color[3];
        material.GetColor(type, color[0], color[1], color[2]);
        write(name, color, 3);
    }
    for (const auto& [name, type] : coefficients) {
        const float value = material.GetCoefficient(type);
        write(name, &value, 1);
    }
    element.SetAttributeValue(active, ZelVizXMLFormatString(material.GetMaterialPropertiesActivation()));
    return material.GetTextureImage() ? S_FALSE : S_OK;
}

HRESULT Read(const ZelLightXmlElementItf& element, ZelGraphicMaterial*& out)
{
    auto material = ZelRef<ZelGraphicMaterial>::Take(new ZelGraphicMaterial);
    const XmlNumberReader read(element);
    for (const auto& [name, type] : colors) {
        float color[3];
        material->GetColor(type, color[0], color[1], color[2]);
        read(name, color, 3);
        material->SetColor(type, color[0], color[1], color[2]);
    }
    for (const auto& [name, type] : coefficients) {
        float value = material->GetCoefficient(type);
        read(name, &value, 1);
        material->SetCoefficient(type, value);
    }
    material->SetMaterialPropertiesActivation(ReadNumber(element, active, 1));
    out = material.Detach();
    return S_OK;
}
}

// One class does the work of both components.
class XmlMeshMaterials : public ZelBaseUnknown {
    ZEL_CLASS(XmlMeshMaterials, ZelBaseUnknown)
};
class TIEZelIXMLMeshMaterialStreamingXmlMeshMaterials final
    : public ZelTie<ZelIXMLMeshMaterialStreaming, XmlMeshMaterials> {
public:
    using ZelTie::ZelTie;
    HRESULT StreamMaterial(ZelGraphicMaterial& material, ZelLightXmlElementItf& element) override
    {
        return Write(material, element);
    }
    HRESULT UnStreamMaterial(const ZelLightXmlElementItf& element, ZelGraphicMaterial*& material) override
    {
        return Read(element, material);
    }
};
static const ZelFillDictionary s_materials(XmlMeshMaterials::MetaObject(), ZelIXMLMeshMaterialStreaming::MetaObject(),
                                           ZelMakeTie<TIEZelIXMLMeshMaterialStreamingXmlMeshMaterials>);
ZEL_COMPONENT(XMLMeshMaterialStream, XmlMeshMaterials)
ZEL_COMPONENT(XMLMeshMaterialUnStream, XmlMeshMaterials)
