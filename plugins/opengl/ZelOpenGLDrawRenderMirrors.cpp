#include "kernel/core/ZelViewMode.h"
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/primitives/Zel3DMirrorGP.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>

using namespace zel;
using namespace ZelVizElementTypes;

// The picture keeps its colours, and is opaque within mirrors alone.
void ZelOpenGLDrawRender::MakeTransparent()
{
    m_states.ColorMask(0, 0, 0, 1);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    m_states.ColorMask(1, 1, 1, 1);
}

void ZelOpenGLDrawRender::Draw3DMirror(Zel3DMirrorGP& mirror, unsigned int)
{
    l_Zel3DMirroring* const mirroring = GetMirroring();
    const auto getPlace = [this] {
        Zel4x4Matrix place;
        const OpenGLMatrix toScene = m_view.GetInverse() * m_drawing.GetMatrix();
        std::transform(toScene.m, toScene.m + 16, place.Data(), [](double x) { return float(x); });
        return place;
    };
    const unsigned offset = m_states.GetCurrent(ZelStatePolygonOffsetFill);
    const unsigned ownOffset = mirroring && mirroring->IsGround(mirror); // a mirror may lie on the ground
    if (GetRenderMode() == ZelRenderMirrorMarks && mirroring) {
        m_states.SetPolygonOffsetFill(ownOffset);
        const unsigned int mask = mirroring->GetStencilMask();
        m_states.StencilMask(mask);
        m_states.StencilFunc(GL_ALWAYS, mirroring->GetStencilID(mirror, getPlace()), mask);
        m_states.StencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
        m_states.SetStencilTest(1);
        m_states.SetDepthTest(1); // each pixel belongs to the nearest mirror
        m_states.SetDepthFunc(GL_LESS);
        m_states.DepthMask(1);
        m_states.ColorMask(0, 0, 0, 1);
        Draw3DPlanarFace(mirror);
        m_states.ColorMask(1, 1, 1, 1);
        m_states.SetStencilTest(0);
        m_states.StencilMask(~0u);
        m_states.SetPolygonOffsetFill(offset);
        return;
    }
    if (GetRenderMode() == ZelRenderMirrorSmoothing && mirroring) {
        const bool takesPart = mirroring->UpdateAdvancedMaterial(mirror); // the others hide what lies behind them
        m_states.SetPolygonOffsetFill(ownOffset);
        m_states.ColorMask(takesPart, takesPart, takesPart, takesPart);
        DrawEffect(mirror, mirroring->GetAdvancedMaterial(), mirror.GetBlurringLevel());
        m_states.ColorMask(1, 1, 1, 1);
        m_states.SetPolygonOffsetFill(offset);
        return;
    }
    if (DrawsReflection() && mirroring->IsCurrent(mirror, getPlace())) return; // between both

    ZelVisuTexture* const picture = mirroring ? mirroring->GetVisuTexture() : nullptr;
    const bool isAmongLines = m_elementType == LineicElements && ViewMode(ZelViewHiddenLineCulling); // once more
    if (!GetContent().reflections || !picture || !picture->IsRectangleMode()) {
        if (!isAmongLines) Draw3DPlanarFace(mirror);
        return;
    }
    const int texture = picture->Bind(&m_context);
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::MirrorUnit);
    glBindTexture(GL_TEXTURE_RECTANGLE, GLuint(texture));
    glActiveTexture(GL_TEXTURE0);
    m_drawing.SetMirror(true);
    Draw3DPlanarFace(mirror);
    m_drawing.SetMirror(false);
}

void ZelOpenGLDrawRender::BeginReflection()
{
    if (DrawsReflection()) ApplyScissors();
}

void ZelOpenGLDrawRender::EndReflection()
{
    if (DrawsReflection()) m_states.SetStencilTest(0);
}
