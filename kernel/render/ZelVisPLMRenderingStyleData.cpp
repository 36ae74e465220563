#include "kernel/render/ZelVisPLMRenderingStyleData.h"

#include "kernel/reps/ZelGraphicMaterial.h"

ZelVisPLMRenderingStyleData::ZelVisPLMRenderingStyleData(ZelGraphicMaterial* meshMaterial,
                                                         const ZelGraphicAttributeSet& edgeAttributes,
                                                         int edgeVisibility, int filterMode)
    : m_edgeAttributes(edgeAttributes), m_edgeVisibility(edgeVisibility & 1), m_filterMode(filterMode & 1)
{
    SetMeshMaterial(meshMaterial);
}

ZelVisPLMRenderingStyleData::ZelVisPLMRenderingStyleData(const ZelVisPLMRenderingStyleData& other)
    : ZelVisPLMRenderingStyleData(other.m_meshMaterial, other.m_edgeAttributes, other.m_edgeVisibility,
                                  other.m_filterMode)
{
}

ZelVisPLMRenderingStyleData& ZelVisPLMRenderingStyleData::operator=(const ZelVisPLMRenderingStyleData& other)
{
    SetMeshMaterial(other.m_meshMaterial);
    m_edgeAttributes = other.m_edgeAttributes;
    m_edgeVisibility = other.m_edgeVisibility;
    m_filterMode = other.m_filterMode;
    return *this;
}

void ZelVisPLMRenderingStyleData::SetMeshMaterial(ZelGraphicMaterial* material)
{
    if (material == m_meshMaterial) return;
    if (material) material->AddReference();
    if (m_meshMaterial) {
        m_meshMaterial->SubReference();
        ZelGraphicMaterial::Destroy(m_meshMaterial);
    }
    m_meshMaterial = material;
}
