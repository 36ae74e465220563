#pragma once

#include "kernel/core/UseRef.h"
#include "kernel/core/ZelVisSSAOGIEnvData.h"
#include "kernel/gpu/ZelShaderEffect.h"
#include "kernel/gpu/ZelVisuTexture.h"
#include "kernel/reps/ZelGraphicMaterial.h"

struct ZelVisSSAOQualityData;

// Ambient occlusion as frames draw it, in steps: the first finds it from the depths of the scene, and two more smooth
// it across and upwards where the settings want that. The last one darkens the picture, the others leave a map.
class ZelVisSSAO : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisSSAO, ZelVizBaseIUnknown)
    static ZelVisSSAO* Create(const ZelVisSSAOGIEnvData& data) { return new ZelVisSSAO(data); }
    explicit ZelVisSSAO(const ZelVisSSAOGIEnvData& data);
    ~ZelVisSSAO() override;

    // --- Frames ---
    void SetSceneSize(float radius) { m_sceneSize = radius; }
    bool Start(const ZelVisSSAOQualityData* limits); // null: none. False: this frame has no occlusion
    int GetStepCount() const { return m_data._blur ? 3 : 1; }
    int GetCurrentStep() const { return m_step; }
    void SetCurrentStep(int step) { m_step = step; }
    bool IsLastStep() const { return m_step == GetStepCount() - 1; }

    void SetZMapTexture(ZelVisuTexture* texture) { m_depths = ZelRef<ZelVisuTexture>::Share(texture); }
    void SetSSAOMapTexture(ZelVisuTexture* texture) { m_occlusion = ZelRef<ZelVisuTexture>::Share(texture); }
    ZelVisuTexture* GetZMapTexture() const { return m_depths.Get(); }
    ZelVisuTexture* GetSSAOMapTexture() const { return m_occlusion.Get(); } // of the step before
    void CleanAfterDraw() { m_depths = m_occlusion = {}; }

    // --- Drawing the current step ---
    const ZelShaderEffect* GetEffect() const; // null: there is nothing to draw
    void GiveParameters(const ZelShaderEffect::Setter& set) const;

private:
    float GetRadius() const;

    const ZelVisSSAOGIEnvData m_settings;
    ZelVisSSAOGIEnvData m_data; // within the limits of the frame
    float m_sceneSize = 1;
    int m_step = 0;
    ZelRef<ZelVisuTexture> m_depths, m_occlusion;
    zel::UseRef<ZelGraphicMaterial> m_material, m_smoothing; // null: the driver has no such effect
};
