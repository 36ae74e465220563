#include "kernel/streaming/ZelVizXMLStreamOptions.h"

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelTie.h"

#include <algorithm>

namespace {
constexpr _ZelVizXMLSetOfOptions qubex{2, 1, 1, 0, 0, 1, 1, {1, 1, 1, 1, 1, 1}}, xaml{2, 1, 1, 0, 0, 0, 0, {1}};
}

ZelVizXMLStreamOptions::ZelVizXMLStreamOptions(const _ZelVizXMLFormat format)
    : m_format(format == ZelXMLQubex ? ZelXMLQubex : ZelXMLXAML), m_options(m_format == ZelXMLQubex ? qubex : xaml)
{
}

void ZelVizXMLStreamOptions::SetStreamingOptions(const _ZelVizXMLSetOfOptions& options, unsigned int mask)
{
    const auto take = [&](Mask bit, auto _ZelVizXMLSetOfOptions::*field) {
        if (mask & bit) m_options.*field = options.*field;
    };
    take(FacesGroup, &_ZelVizXMLSetOfOptions::facesGroupMode);
    take(EdgesToLines, &_ZelVizXMLSetOfOptions::edgesToLines);
    take(ShowSpace, &_ZelVizXMLSetOfOptions::saveShowSpace);
    take(NoShowSpace, &_ZelVizXMLSetOfOptions::saveNoShowSpace);
    take(ShowFreeSpace, &_ZelVizXMLSetOfOptions::saveShowFreeSpace);
    take(LODs, &_ZelVizXMLSetOfOptions::lodGeneration);
    take(Materials, &_ZelVizXMLSetOfOptions::saveMaterials);
    if (mask & Types) std::copy_n(options.saveTypes, int(ZelXMLTypeCount), m_options.saveTypes);
}

int ZelVizXMLStreamOptions::AllowLODGeneration() const
{
    const bool isGrouped = m_options.facesGroupMode == 1 || m_options.facesGroupMode == 2;
    return SaveType(ZelXMLLevelsOfDetail) && isGrouped ? 1 : m_options.lodGeneration;
}

namespace {
constexpr ZelGraphicAttributeSet faces(0, 0), lines(0, 0), edges(0, 0), points(0, 0);
}
const ZelGraphicAttributeSet& ZelVizXMLStreamOptions::GetDefaultFaceAttribute() const { return faces; }
const ZelGraphicAttributeSet& ZelVizXMLStreamOptions::GetDefaultLineAttribute() const { return lines; }
const ZelGraphicAttributeSet& ZelVizXMLStreamOptions::GetDefaultEdgeAttribute() const { return edges; }
const ZelGraphicAttributeSet& ZelVizXMLStreamOptions::GetDefaultPointAttribute() const { return points; }

namespace {
template<class Use> HRESULT UseComponent(const char* name, Use use)
{
    void* found = nullptr;
    HRESULT result = ZelInstantiateComponent(name, IID_ZelIXMLMeshMaterialStreaming, &found);
    if (result < 0 && ZelGetEntryPoint("libZelVisXMLStream", "CreateXMLStreamer")) // it brings one along
        result = ZelInstantiateComponent(name, IID_ZelIXMLMeshMaterialStreaming, &found);
    if (result < 0 || !found) return result < 0 ? result : E_FAIL;
    const auto component = ZelRef<ZelIXMLMeshMaterialStreaming>::Take(
        static_cast<ZelIXMLMeshMaterialStreaming*>(static_cast<ZelBaseUnknown*>(found)));
    return use(*component);
}
}

HRESULT ZelVizXMLStreamOptions::StreamMaterial(ZelGraphicMaterial& material, ZelLightXmlElementItf& element)
{
    return UseComponent("XMLMeshMaterialStream",
                        [&](auto& streams) { return streams.StreamMaterial(material, element); });
}

HRESULT ZelVizXMLStreamOptions::UnStreamMaterial(const ZelLightXmlElementItf& element, ZelGraphicMaterial*& material)
{
    return UseComponent("XMLMeshMaterialUnStream",
                        [&](auto& streams) { return streams.UnStreamMaterial(element, material); });
}
