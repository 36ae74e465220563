#pragma once

#include "kernel/render/ZelCullingRender.h"

// Finds what hides others: the opaque faces of reps that are large in the picture. They go to lists of their own, of
// which only the depths are drawn; nothing else of this walk is ever replayed.
class ZelOcclusionRender : public ZelCullingRender {
    ZEL_CLASS(ZelOcclusionRender, ZelCullingRender)
    explicit ZelOcclusionRender(const ZelSupport& support);

    void DrawFurtive(list<ZelViewpoint>&, int, float) override {} // both are drawn over the scene and hide nothing
    void DrawDialog(list<ZelViewpoint>&, int, float) override {}

    using ZelCullingRender::IsDrawable;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep& rep,
                   ZelGraphicMaterial* material) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const ZelRep& rep, ZelGraphicMaterial* material) override;
    using ZelCullingRender::IsToSmall;
    int IsToSmall(const Zel3DBoundingSphere& sphere) override; // what was hidden before doesn't matter
    void SetCurrentAttribute(const ZelGraphicAttributeSet& set) override;
    void DrawScissor(float*, ZelGraphicAttributeSet&) override { ++m_scissors; }
    void EndDrawScissor() override { --m_scissors; }

private:
    int Select(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, ZelRep& rep);
    void SetOccluder(bool on);

    bool m_isOccluder = false; // the rep whose primitives come next
    int m_scissors = 0;        // around it
};
