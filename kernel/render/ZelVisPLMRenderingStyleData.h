#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"

class ZelGraphicMaterial;

// What a rendering style puts in place of the materials and edge attributes of the reps below.
class ZelVisPLMRenderingStyleData {
public:
    ZelVisPLMRenderingStyleData() = default;
    ZelVisPLMRenderingStyleData(ZelGraphicMaterial* meshMaterial, const ZelGraphicAttributeSet& edgeAttributes,
                                int edgeVisibility, int filterMode);
    ZelVisPLMRenderingStyleData(const ZelVisPLMRenderingStyleData& other);
    ZelVisPLMRenderingStyleData& operator=(const ZelVisPLMRenderingStyleData& other);
    ~ZelVisPLMRenderingStyleData() { SetMeshMaterial(nullptr); }

    void SetMeshMaterial(ZelGraphicMaterial* material); // shared; null for none
    ZelGraphicMaterial* GetMeshMaterial() const { return m_meshMaterial; }
    void SetEdgeAtt(const ZelGraphicAttributeSet& attributes) { m_edgeAttributes = attributes; }
    const ZelGraphicAttributeSet& GetEdgeAtt() const { return m_edgeAttributes; }
    void SetEdgeVisibility(int on) { m_edgeVisibility = on & 1; }
    int GetEdgeVisibility() const { return m_edgeVisibility; }
    void SetFilterMode(int on) { m_filterMode = on & 1; }
    int GetFilterMode() const { return m_filterMode; }

private:
    ZelGraphicMaterial* m_meshMaterial = nullptr;
    ZelGraphicAttributeSet m_edgeAttributes;
    bool m_edgeVisibility = false, m_filterMode = false;
};
