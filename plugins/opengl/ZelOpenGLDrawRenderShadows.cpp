#include "kernel/effects/ZelDataShadowMapping.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"

#include <algorithm>

namespace {
bool HasMap(const ZelDataShadowMapping& data)
{
    return data.GetShadowTextureToModify() && !data.GetNothingInLightFlag();
}

// Of a view, which only turns and moves.
ZelOpenGLMatrix Invert(const ZelOpenGLMatrix& view)
{
    ZelOpenGLMatrix inverse;
    for (int c = 0; c < 3; ++c)
        for (int r = 0; r < 3; ++r) inverse.m[4 * c + r] = view.m[4 * r + c];
    for (int r = 0; r < 3; ++r)
        for (int i = 0; i < 3; ++i) inverse.m[12 + r] -= inverse.m[4 * i + r] * view.m[12 + i];
    return inverse;
}
}

int ZelOpenGLDrawRender::IsDualMapShadowingEnabled()
{
    for (int i = 0; const ZelDataShadowMapping* data = GetShadowMappingData(i); ++i)
        if (HasMap(*data)) return 1;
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
    if (m_shadowCount < 0 || m_shadowCount >= ZelOpenGLPrograms::MaxShadows) return 0;
    for (int i = 0; ZelDataShadowMapping* const data = GetShadowMappingData(i); ++i) {
        const Zel3DLightSourceRep* const source = data->GetLightSource();
        if (!source || source->GetLightSourceGP() != &light || !HasMap(*data)) continue;

        const int texture = data->GetShadowTextureToModify()->Bind(&m_context);
        glActiveTexture(GLenum(GL_TEXTURE0 + ZelOpenGLPrograms::ShadowUnit + m_shadowCount));
        glBindTexture(GL_TEXTURE_2D, GLuint(texture));
        glActiveTexture(GL_TEXTURE0);

        // Places in the map run from 0 to 1, as do its depths.
        ZelOpenGLMatrix toMap;
        for (int r = 0; r < 3; ++r) toMap.m[5 * r] = toMap.m[12 + r] = 0.5;
        const ZelOpenGLMatrix matrix = toMap * ZelOpenGLMatrix::From(data->GetProjectionMatrix().Data()) *
                                       ZelOpenGLMatrix::From(data->GetModelviewMatrix().Data()) * Invert(m_view);
        std::copy_n(matrix.m, 16, m_drawing.ChangeFrame().shadows[m_shadowCount]);
        return ++m_shadowCount;
    }
    return 0;
}
