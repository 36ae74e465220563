#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/environment/ZelVisInfinitePlane.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "plugins/opengl/OpenGLEffects.h"
#include "plugins/opengl/OpenGLShaders.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

using namespace zel;

int ZelOpenGLDrawRender::IsDualMapShadowingEnabled()
{
    for (int i = 0; ZelDataShadowMapping* const data = GetShadowMappingData(i); ++i)
        if (data->GetForView(m_mainView).HasMap()) return 1;
    return 0;
}

void ZelOpenGLDrawRender::DrawDualMapShadowing(Zel3DViewpoint* viewpoint)
{
    m_shadowCount = 0;
    DrawStandard3DViewpoint(viewpoint);
    m_shadowCount = -1;
}

int ZelOpenGLDrawRender::UseShadow(const Zel3DLightSourceGP& light)
{
    if (m_shadowCount < 0 || m_shadowCount >= OpenGLPrograms::MaxShadows) return 0;
    const bool alone = DrawsOneShadow();
    for (int i = 0; ZelDataShadowMapping* const data = GetShadowMappingData(i); ++i) {
        if (alone && unsigned(i) != GetWorkingShadowLightNumber()) continue;
        const Zel3DLightSourceRep* const source = data->GetLightSource();
        if (!source || source->GetLightSourceGP() != &light) continue;
        ZelDataShadowMapping& map = data->GetForView(m_mainView);
        if (!map.HasMap()) continue;

        const int texture = map.GetShadowTextureToModify()->Bind(&m_context);
        glActiveTexture(GLenum(GL_TEXTURE0 + OpenGLPrograms::ShadowUnit + m_shadowCount));
        glBindTexture(GL_TEXTURE_2D, GLuint(texture));
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, alone ? GL_COMPARE_REF_TO_TEXTURE : GL_NONE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_GEQUAL);
        glActiveTexture(GL_TEXTURE0);

        // Places in the map run from 0 to 1, and its depths from 1 to 0.
        OpenGLMatrix toMap;
        for (int r = 0; r < 3; ++r) toMap.m[5 * r] = toMap.m[12 + r] = 0.5;
        toMap.m[10] = -0.5;
        // Places that the eye sees come there in single precision, which loses some of the depth. GL's own offsets
        // would be less far from the light.
        int factor = 0, units = 0;
        m_support->GetShadowPolygonOffset(factor, units);
        toMap.m[14] += units * 0x1p-14;
        const ZelMathPointf& origin = map.GetOrigin();
        OpenGLMatrix toLight = OpenGLMatrix::FromView(map.GetModelviewMatrix().Data(), origin.Data());
        // Far from the scene's origin places are rounded, which must not put what is lit into its own shadow.
        constexpr double rounding = 2 * FLT_EPSILON;
        toLight.m[14] += rounding * std::hypot(origin.x, origin.y, origin.z);
        // Round solids have finer facets in the map.
        if (m_3DViewpoint) toLight.m[14] += double(m_sagModelSize) * std::abs(m_3DViewpoint->GetFocus());
        const OpenGLMatrix matrix =
            toMap * OpenGLMatrix::From(map.GetProjectionMatrix().Data()) * toLight * m_view.GetInverse();
        std::copy_n(matrix.m, 16, m_drawing.ChangeFrame().shadows[m_shadowCount]);
        return ++m_shadowCount;
    }
    return 0;
}

// --- Pictures of shadows ---

void ZelOpenGLDrawRender::BindShaderShadowTexture()
{
    const ZelDataShadowMapping* const data = GetShadowMappingData(int(GetWorkingShadowLightNumber()));
    if (!data) return;
    const ZelVisColorf color(data->GetShadowColor());
    const float channels[] = {color.red, color.green, color.blue, color.alpha};
    std::copy_n(channels, 4, m_drawing.ChangeFrame().shadowColor);
    m_shadowCount = 0;
}

void ZelOpenGLDrawRender::UnbindShaderShadowTexture()
{
    std::fill_n(m_drawing.ChangeFrame().shadowColor, 4, 0.f);
    m_shadowCount = -1;
}

// As far as the ground itself is seen.
void ZelOpenGLDrawRender::DrawShadowOnGround(const ZelVisInfinitePlane& plane, const OpenGLMatrix& toEye,
                                             const float* toClip)
{
    static const std::string source = std::string(OpenGLShaders::SoftShadow) + OpenGLShaders::GroundShadow;
    const OpenGLFrame& frame = m_drawing.GetFrame();
    OpenGLEffects& effects = m_drawing.GetEffects();
    ZelDataShadowMapping* const data = GetShadowMappingData(int(GetWorkingShadowLightNumber()));
    if (!data || !frame.lightCount || !effects.UseSource(source.c_str())) return;
    const OpenGLFrame::Light& light = frame.lights[0];
    const auto set = [&](const char* name, const float(&v)[4]) { effects.Set(name, {v[0], v[1], v[2], v[3]}); };
    set("lightPosition", light.position);
    set("shadowColor", frame.shadowColor);
    effects.Set("beam", {light.direction[0], light.direction[1], light.direction[2]});
    effects.Set("cone", {light.cone[0], light.cone[1]});
    effects.SetMatrix("toMap", frame.shadows[0]);
    float matrix[16];
    toEye.CopyTo(matrix);
    effects.SetMatrix("toEye", matrix);
    effects.SetTexture("map", GL_TEXTURE_2D,
                       GLuint(data->GetForView(m_mainView).GetShadowTextureToModify()->Bind(&m_context)));
    m_states.SetBlend(0);
    m_states.ColorMask(1, 1, 1, 1);
    DrawDisc(plane, toClip);
}

void ZelOpenGLDrawRender::BlendShadowOnScene()
{
    if (m_lightingDisabled || m_showsKeptPicture) return;
    static constexpr char source[] =
        "uniform sampler2DRect picture; void main() { result = texture(picture, gl_FragCoord.xy); }";
    for (int i = 0; const ZelDataShadowMapping* const data = GetShadowMappingData(i); ++i) {
        if (!data->GetBlendTexture()) continue;
        m_drawing.Flush();
        if (!m_drawing.GetEffects().UseSource(source)) return;
        CoverWindow(*data->GetBlendTexture(), GL_ONE_MINUS_SRC_ALPHA);
    }
}
