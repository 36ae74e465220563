#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/core/ZelVisShadowVersion.h"
#include "kernel/gpu/ZelVisuTexture.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelRepWeakRef.h"

#include <vector>

class Zel3DBagRep;
class ZelGraphicMaterial;

// The shadow that one light casts in a support, shared by the passes that make it and those that draw it.
class ZelDataShadowMapping : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelDataShadowMapping, ZelVizBaseIUnknown)
    explicit ZelDataShadowMapping(Zel3DLightSourceRep* light = nullptr);
    ~ZelDataShadowMapping() override;

    void SetLightSource(Zel3DLightSourceRep* light); // null changes nothing
    Zel3DLightSourceRep* GetLightSource();           // null once it has died
    // Whether kind, place, direction or cone differ from when the map was made.
    void RecordLightPosition();
    int GetLightModificationFlag();
    // A light at the eye stands elsewhere in each view of a window, so those after the first have maps of their own.
    ZelDataShadowMapping& GetForView(int view); // this one, or another that holds the view's map

    // --- The map: depths seen by the light, and with which matrices ---
    ZelVisuTexture* GetShadowTextureToModify() const { return m_shadowTexture.Get(); }
    void SetShadowTexture(ZelVisuTexture* texture); // the other views get new ones, too
    void SetProjectionMatrix(const Zel4x4Matrix& matrix) { m_projection = matrix; }
    Zel4x4Matrix GetProjectionMatrix() const { return m_projection; }
    void SetModelviewMatrix(const Zel4x4Matrix& matrix) { m_modelView = matrix; }
    Zel4x4Matrix GetModelviewMatrix() const { return m_modelView; }
    void SetOrigin(const ZelMathPointf& origin) { m_origin = origin; } // of the light, which the matrix has rounded
    const ZelMathPointf& GetOrigin() const { return m_origin; }
    void SetNothingInLightFlag(short on) { m_nothingInLight = on; } // then there is no map
    short GetNothingInLightFlag() const { return m_nothingInLight; }
    bool HasMap() const { return m_shadowTexture && !m_nothingInLight; }
    void SetSceneChangeCount(unsigned count) { m_sceneChangeCount = count; } // of the casters, when it was made
    unsigned GetSceneChangeCount() const { return m_sceneChangeCount; }

    // --- How it is made ---
    void SetNear(float distance) { m_near = distance; } // 0 or less: chosen by the fit
    float GetNear() const { return m_near; }
    void SetLightViewFitting(const ZelVisLightViewFittingMode mode) { m_fitting = mode; }
    ZelVisLightViewFittingMode GetLightViewFitting() const
    {
        return m_fitting == ZelFitLightViewToSphere ? ZelFitLightViewToBox : m_fitting; // 0: never set
    }
    void CreateShadowMappingDebugRep(); // an empty one, for lines that show the fit
    Zel3DBagRep* GetShadowMappingDebugRep() const { return m_debugRep.get(); }

    // --- How it is drawn ---
    ZelVisuTexture* GetBlendTexture() const { return m_blendTexture.Get(); } // of one frame
    void SetBlendTexture(ZelVisuTexture* texture) { m_blendTexture = ZelRef<ZelVisuTexture>::Share(texture); }
    ZelGraphicMaterial* GetBlendMaterial() const { return nullptr; } // nobody has one
    void SetShadowColor(const ZelVisColor& color) { m_color = color; }
    const ZelVisColor& GetShadowColor() const { return m_color; }

private:
    ZelRep_WR m_light;
    Zel3DLightSourceRep m_recordedLight;
    ZelRef<ZelVisuTexture> m_shadowTexture, m_blendTexture;
    Zel4x4Matrix m_projection, m_modelView;
    ZelMathPointf m_origin;
    float m_near = -1;
    short m_nothingInLight = 0;
    unsigned m_sceneChangeCount = 0;
    ZelVisLightViewFittingMode m_fitting = ZelFitLightViewToSphere;
    ZelVisColor m_color{0, 0, 0, 150};
    ZelOwned<Zel3DBagRep> m_debugRep;
    std::vector<ZelRef<ZelDataShadowMapping>> m_otherViews;
};
