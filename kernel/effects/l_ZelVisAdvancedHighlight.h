#pragma once

#include "kernel/gpu/ZelVisuTexture.h"

// The halo around highlighted reps as one frame draws it.
class l_ZelVisAdvancedHighlight : public ZelVizBaseIUnknown {
public:
    void SetVisuTexture(ZelVisuTexture* texture) { m_texture = ZelRef<ZelVisuTexture>::Share(texture); }
    ZelVisuTexture* GetVisuTexture() const { return m_texture.Get(); }
    void CleanAfterDraw() { m_texture = {}; }

    // Whether the scene shows the highlighted reps in their own way too.
    bool KeepsMainHighlight() const { return m_keepsMainHighlight; }

private:
    ZelRef<ZelVisuTexture> m_texture;
    bool m_keepsMainHighlight = false;
};
