#pragma once

#include "kernel/render/ZelCullingRender.h"

// Records for the computers of a cluster, each of which sees another part of the scene: how much is left out here is
// the engine's to say. Marks what they may leave out as a whole.
class ZelCullingRenderGLCluster : public ZelCullingRender {
    ZEL_CLASS(ZelCullingRenderGLCluster, ZelCullingRender)
    explicit ZelCullingRenderGLCluster(const ZelSupport& support);

    using ZelCullingRender::IsDrawable;
    using ZelCullingRender::IsToSmall;
    int IsDrawable(const ZelGraphicAttributeSet& set, const float* center, float radius, int element) override;
    int IsDrawable(const ZelGraphicAttributeSet& set, const Zel3DBoundingSphere& sphere, const ZelRep& rep,
                   ZelGraphicMaterial* material) override;
    int IsSeen(const float* point, const float* normal) override;
    int IsToSmall(const Zel3DBoundingSphere& sphere) override;
    int Get3DLODNumber(const Zel3DBoundingSphere& sphere, int count, const float* sags) override;

    using ZelCullingRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;

    // --- Marks in the display list ---
    void BeginBlockDL();
    void EndBlockDL();
    void BeginBoundingSphereObjectDL(ZelRep& rep);
    void EndBoundingSphereObjectDL();

private:
    void Mark(void* value, zel::DisplayListOpcode opcode);
    bool IsBlock(ZelRep& rep) const;
    bool HasMarkedSphere(ZelRep& rep) const;
    float GetDistance(const Zel3DBoundingSphere& inScene) const; // from the eye

    // What the engine says when the walk begins
    bool m_cullsFrustum = true;
    int m_pixelCulling = 1, m_levelOfDetail = 1, m_childrenOfABlock = 50;
    const float m_sagRatio, m_cullingRatio; // at a distance of 1
    const bool m_marksSpheres;
};
