#pragma once

#include "kernel/effects/ZelVisuTexture.h"

class Zel3DBagRep;

// The shadow that one light casts, shared by the passes that make it and those that draw it.
class ZelDataShadowMapping : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelDataShadowMapping, ZelVizBaseIUnknown)
    ZelVisuTexture* GetShadowTextureToModify() const { return m_shadowTexture.Get(); } // depths seen by the light
    void SetShadowTexture(ZelVisuTexture* texture) { m_shadowTexture = ZelRef<ZelVisuTexture>::Share(texture); }
    ZelVisuTexture* GetBlendTexture() const { return m_blendTexture.Get(); } // of one frame
    void SetBlendTexture(ZelVisuTexture* texture) { m_blendTexture = ZelRef<ZelVisuTexture>::Share(texture); }

private:
    ZelRef<ZelVisuTexture> m_shadowTexture, m_blendTexture;
};
