#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/primitives/Zel3DLightSourceGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DRep.h"

class ZelTexturePixelImage;

// A light of a 3D scene. Renders see it as a primitive, which is made anew whenever a parameter changes. Lights shine
// in the show and in the no-show space. The rep also keeps what the shadow passes computed for the light.
class Zel3DLightSourceRep : public Zel3DRep {
    ZEL_CLASS(Zel3DLightSourceRep, Zel3DRep)
    Zel3DLightSourceRep(); // shines nowhere until SetLocationParameters
    // The direction leads from a directional light's scene towards the light; a spot shines along it.
    Zel3DLightSourceRep(const ZelLightSourceType type, const ZelLightSourceMode mode, const ZelMathPointf& position,
                        const ZelMathDirectionf& direction, const float spotAngle);
    // Three colours of four floats each, then the parameters in the order of the primitive's constructor.
    Zel3DLightSourceRep(const ZelLightSourceType type, const ZelLightSourceMode mode, const ZelMathPointf& position,
                        const ZelMathDirectionf& direction, const ZelMathDirectionf& up, const ZelMathDirectionf& right,
                        const float* color1, const float* color2, const float* color3, const float spotAngle,
                        const float spotParameter, const float innerSpotAngle, const float attenuation1,
                        const float attenuation2, const float attenuation3, const float falloff1, const float falloff2,
                        const float area1, const float area2, const float* areaPair);
    Zel3DLightSourceRep(const Zel3DLightSourceRep& light);
    Zel3DLightSourceRep& operator=(const Zel3DLightSourceRep& light); // with a shadow texture of its own
    ~Zel3DLightSourceRep() override;

    void DrawShading(ZelRender& render, int inside) override;

    // --- Parameters ---
    void SetLight(const Zel3DLightSourceGP::Light& light); // all at once
    void GetType(ZelLightSourceType& type) { type = m_light.type; }
    void SetType(const ZelLightSourceType type);
    void GetMode(ZelLightSourceMode& mode) { mode = m_light.mode; }
    void SetMode(const ZelLightSourceMode mode);
    void GetLocationParameters(ZelMathPointf& position, ZelMathDirectionf& direction) const;
    void SetLocationParameters(const ZelMathPointf& position, const ZelMathDirectionf& direction);
    void GetUpAndRightParameters(ZelMathDirectionf& up, ZelMathDirectionf& right) const;
    void SetUpAndRightParameters(const ZelMathDirectionf& up, const ZelMathDirectionf& right);
    void GetColorParameters(const float** color1, const float** color2, const float** color3) const; // the rep's own
    void SetColorParameters(const float* color1, const float* color2, const float* color3);          // null: as before
    // Angles are 0 to 90 degrees, or 360; others leave the one before, as a negative parameter does. The parameter is
    // only kept, and so are falloff, area, the upward and right directions, and the near plane: spots are equally
    // bright within their inner angle.
    void GetSpotLightParameters(float& angle, float& parameter) const;
    void SetSpotLightParameters(const float angle, const float parameter);
    void GetSpotLightInnerParameters(float& angle) const { angle = m_light.innerAngle; }
    void SetSpotLightInnerParameters(const float angle);
    void GetFalloffParameters(float& first, float& second) const;
    void SetFalloffParameters(const float first, const float second);
    void GetAttenuationParameters(float& first, float& second, float& third) const;
    void SetAttenuationParameters(const float first, const float second, const float third);
    void GetAreaParameters(float& first, float& second, float** pair) const; // two pointers, each to a float
    void SetAreaParameters(const float first, float second, float* pair);
    void SetApplicativeMode(unsigned int mode);
    const Zel3DLightSourceGP* GetLightSourceGP() const { return m_primitive.get(); }
    void SetActive(int on) { m_active = on; } // among the lights that the driver can show at once
    int IsActive() const { return m_active; }

    // --- Shadow map ---
    void SetShadowTexture(ZelTexturePixelImage* texture); // shared
    ZelTexturePixelImage* GetShadowTextureToModify() { return m_shadowTexture; }
    void SetRefreshShadowMapFlag(int on) { m_refreshShadowMap = on; }
    int GetRefreshShadowMapFlag() { return m_refreshShadowMap; }
    void SetProjectionMatrix(Zel4x4Matrix& matrix) { m_projection = matrix; }
    Zel4x4Matrix GetProjectionMatrix() { return m_projection; }
    void SetModelviewMatrix(Zel4x4Matrix& matrix) { m_modelView = matrix; }
    Zel4x4Matrix GetModelviewMatrix() { return m_modelView; }
    void SetNear(float distance) { m_near = distance; }
    float GetNear() { return m_near; }
    void SetAutomaticNearPlanFlag(short on) { m_automaticNear = on; }
    short GetAutomaticNearPlanFlag() { return m_automaticNear; }

private:
    static Zel3DLightSourceGP::Light GetDefaults();
    void Build();

    Zel3DLightSourceGP::Light m_light = GetDefaults();
    ZelPrimitivePtr<Zel3DLightSourceGP> m_primitive; // frames may still draw the one before
    ZelTexturePixelImage* m_shadowTexture = nullptr;
    Zel4x4Matrix m_projection, m_modelView;
    int m_refreshShadowMap = 1;
    float m_near = -1;
    short m_automaticNear = 1;
    unsigned int m_applicativeMode = 0;
    int m_active = 1;
};

// The copy of a light that a display wall puts into its slaves' viewpoints. It ends with its last parent.
class Zel3DSlaveLightSourceRep : public Zel3DLightSourceRep {
public:
    using Zel3DLightSourceRep::Zel3DLightSourceRep;
    Zel3DSlaveLightSourceRep() = default;
    explicit Zel3DSlaveLightSourceRep(const Zel3DLightSourceRep& light) : Zel3DLightSourceRep(light) {}
    void RemoveParent(ZelRep& parent) override;
};
