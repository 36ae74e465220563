#pragma once

#include "kernel/core/UseRef.h"
#include "kernel/core/ZelVisAdvancedHighlightData.h"
#include "kernel/gpu/ZelShaderEffect.h"
#include "kernel/gpu/ZelVisuTexture.h"
#include "kernel/reps/ZelGraphicMaterial.h"

// The outlines around highlighted reps as frames draw them. A pass leaves a picture of these reps alone; its red is 0
// within them, 1 elsewhere, and between both in a halo.
class l_ZelVisAdvancedHighlight : public ZelVizBaseIUnknown {
public:
    static l_ZelVisAdvancedHighlight* Create(const ZelVisAdvancedHighlightData& data)
    {
        return new l_ZelVisAdvancedHighlight(data);
    }
    ~l_ZelVisAdvancedHighlight() override;

    const ZelVisAdvancedHighlightData& GetData() const { return m_data; }
    bool IsPossible() const { return m_data._activation && m_material; }
    ZelGraphicMaterial* GetMaterial() const { return m_material.Get(); } // null: the driver has no such effect
    void GiveParameters(const ZelShaderEffect::Setter& set) const;

    void SetVisuTexture(ZelVisuTexture* texture) { m_texture = ZelRef<ZelVisuTexture>::Share(texture); }
    ZelVisuTexture* GetVisuTexture() const { return m_texture.Get(); } // null: nothing to draw in this frame
    void CleanAfterDraw() { m_texture = {}; }

private:
    explicit l_ZelVisAdvancedHighlight(const ZelVisAdvancedHighlightData& data);

    const ZelVisAdvancedHighlightData m_data;
    zel::UseRef<ZelGraphicMaterial> m_material;
    ZelRef<ZelVisuTexture> m_texture;
};
