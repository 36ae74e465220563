#pragma once

#include "kernel/core/UseRef.h"
#include "kernel/core/ZelOwned.h"
#include "kernel/effects/Zel3DMirrorData.h"
#include "kernel/gpu/ZelVisuTexture.h"

#include <vector>

class Zel3DMirroringRender;
class ZelGraphicMaterial;
class l_ZelVisInfiniteEnvironment;

// The mirrors of a scene as frames draw them, until the scene changes. Mirrors are numbered from 1.
class l_Zel3DMirroring : public ZelBaseUnknown {
public:
    l_Zel3DMirroring();
    ~l_Zel3DMirroring() override;
    static l_Zel3DMirroring* Create() { return new l_Zel3DMirroring; }

    int IsInvalid() const { return !m_filled || (m_ground && !m_ground->IsAlive()); }
    void SetFastUpdateMode(int on) { m_fastUpdate = on != 0; } // 1: the scene's own mirrors don't count
    // Looks for them once, and asks the environment for its ground; the number of mirrors.
    int Update(Zel3DViewpoint* viewpoint, l_ZelVisInfiniteEnvironment* environment);
    int HasBlurredMirror() const { return m_hasBlurred; }
    int GetMaxBlurNumPass() const { return m_maxBlurPasses; }

    // Both for the caller, or null: the surfaces alone, and what the current mirror shows.
    Zel3DViewpoint* CreateMirrorViewpoint(const Zel3DViewpoint& viewpoint) const;
    Zel3DViewpoint* CreateMirroredViewpoint(const Zel3DViewpoint& viewpoint) const;

    // --- The current mirror, 0 for none, and the values that mark each one's surface within the mask ---
    void SetStencilMask(unsigned int mask) { m_stencilMask = mask; }
    unsigned int GetStencilMask() const { return m_stencilMask; }
    void SetCurrentID(unsigned int id) { m_currentId = id; }
    unsigned int GetCurrentStencilID() const { return GetStencilID(m_currentId); }
    unsigned int GetStencilID(unsigned int id) const;
    unsigned int GetStencilID(const Zel3DMirrorGP& surface) const; // 0: not one of them
    unsigned int GetStencilID(const Zel3DMirrorGP& surface, const Zel4x4Matrix& place) const;
    bool IsCurrent(const Zel3DMirrorGP& surface, const Zel4x4Matrix& place) const
    {
        return GetCurrent() && GetCurrent()->IsLinkToGP(&surface) && GetCurrent()->IsAt(place);
    }
    bool IsCurrent(const Zel3DMirrorData* mirror) const { return mirror && GetCurrent() == mirror; }
    bool IsGround(const Zel3DMirrorGP& surface) const { return m_ground && m_ground->IsLinkToGP(&surface); }
    void GetCurrentClippingPlane(ZelMathPointf& point, ZelMathVectorf& normal) const; // unchanged without one
    const Zel4x4Matrix& GetInverseTransfoMatrix() const;

    // --- The picture of one frame, and how blurred mirrors show it ---
    void SetVisuTexture(ZelVisuTexture* texture) { m_texture = ZelRef<ZelVisuTexture>::Share(texture); }
    ZelVisuTexture* GetVisuTexture() const { return m_texture.Get(); }
    void SetAdvancedMaterial(ZelGraphicMaterial* material);
    const ZelGraphicMaterial* GetAdvancedMaterial() const { return m_advancedMaterial.Get(); }
    void SetCurrentBlurPass(unsigned int pass) { m_blurPass = pass; }
    int UpdateAdvancedMaterial(Zel3DMirrorGP& surface) const;       // whether the surface takes part in the pass
    void UpdateAdvancedMaterialSizes(float, float, float, float) {} // the effect reads pixels
    void CleanAfterDraw(bool keepsPicture)                          // for frames that don't draw it anew
    {
        if (!keepsPicture) m_texture = {};
    }

private:
    void MakeSurfaces();
    const Zel3DMirrorData* GetCurrent() const
    {
        return m_currentId > 0 && m_currentId <= m_mirrors.size() ? m_mirrors[m_currentId - 1].Get() : nullptr;
    }

    bool m_filled = false, m_fastUpdate = false, m_hasBlurred = false;
    int m_maxBlurPasses = 1;
    unsigned int m_stencilMask = 0, m_currentId = 0, m_blurPass = 0;
    std::vector<ZelRef<Zel3DMirrorData>> m_mirrors;
    ZelRef<Zel3DMirrorData> m_ground;           // one of them, that of the environment
    ZelOwned<Zel3DBagRep> m_lights, m_surfaces; // the latter as paths: clear mirrors first
    ZelRef<ZelVisuTexture> m_texture;
    zel::UseRef<ZelGraphicMaterial> m_advancedMaterial;
};
