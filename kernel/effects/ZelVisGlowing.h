#pragma once

#include "kernel/core/UseRef.h"
#include "kernel/core/ZelVisGlowingData.h"
#include "kernel/gpu/ZelVisuTexture.h"
#include "kernel/reps/ZelGraphicMaterial.h"

class ZelVisuContext;

// Light that spreads from the bright parts of an environment's picture: in layer 0 from the highlights of the scene, in
// any other from the backgrounds. A pass leaves a picture of each layer, which the drawing adds to the scene.
class ZelVisGlowing : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisGlowing, ZelVizBaseIUnknown)
    static ZelVisGlowing* Create(const ZelVisGlowingData& data) { return new ZelVisGlowing(data); }
    explicit ZelVisGlowing(const ZelVisGlowingData& data);
    ~ZelVisGlowing() override;

    const ZelVisGlowingData& GetData() const { return m_data; }
    // The passes of a frame that may have no more than the limit; 0: the layer doesn't glow. Fewer ones reach further.
    unsigned int LimitPasses(unsigned int layer, unsigned int limit);
    float GetSize(unsigned int layer) const { return Get(layer).size; } // how far the light spreads, in pixels
    float GetStrength(unsigned int layer) const
    {
        return layer ? m_data._effectCoefOnBackground : m_data._effectCoefOnScene;
    }

    // --- The pictures of one frame ---
    void SetVisuTexture(ZelVisuTexture* texture, unsigned int layer);
    ZelVisuTexture* GetVisuTexture(unsigned int layer) const { return Get(layer).texture.Get(); }
    int Bind(ZelVisuContext* context, unsigned int layer); // whether the layer can be drawn
    void UnBind(ZelVisuContext*, unsigned int) {}
    void CleanAfterDraw();

private:
    struct Layer {
        float size;
        ZelRef<ZelVisuTexture> texture;
    };
    Layer& Get(unsigned int layer) { return layer ? m_background : m_scene; }
    const Layer& Get(unsigned int layer) const { return layer ? m_background : m_scene; }
    bool IsActivated(unsigned int layer) const
    {
        return (layer ? m_data._activationOnBackground : m_data._activationOnScene) != 0;
    }

    const ZelVisGlowingData m_data;
    Layer m_scene, m_background;
    zel::UseRef<ZelGraphicMaterial> m_material; // null: the driver has no such effect
};
