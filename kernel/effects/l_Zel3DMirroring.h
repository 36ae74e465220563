#pragma once

#include "kernel/effects/ZelVisuTexture.h"

// The mirrors of a scene as one frame draws them.
class l_Zel3DMirroring : public ZelBaseUnknown {
public:
    void SetVisuTexture(ZelVisuTexture* texture) { m_texture = ZelRef<ZelVisuTexture>::Share(texture); }
    ZelVisuTexture* GetVisuTexture() const { return m_texture.Get(); }
    void CleanAfterDraw() { m_texture = {}; }

private:
    ZelRef<ZelVisuTexture> m_texture; // what the mirrors show
};
