// What shader effects make of pictures that passes have left.
#include "kernel/effects/ZelVisGlowing.h"
#include "kernel/effects/ZelVisSSAO.h"
#include "kernel/effects/l_ZelVisAdvancedHighlight.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "plugins/opengl/OpenGLEffects.h"
#include "plugins/opengl/OpenGLShaders.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"
#include "plugins/opengl/ZelOpenGLTexture.h"

#include <algorithm>

using namespace zel;

void ZelOpenGLDrawRender::DrawEffect(Zel3DFaceGP& face, const ZelGraphicMaterial* material, float level)
{
    constexpr char parameter[] = "advancedEffectOnTexture";
    ZelVizVertexBuffer* const buffer = face.GetVertexBuffer();
    const ZelViz3DFace* const triangles = face.GetVizFace();
    const ZelShaderEffect* const effect = material ? material->GetShaderEffect() : nullptr;
    ZelOpenGLTexture* const picture = ZelOpenGLTexture::FindEffectInput(parameter);
    if (!buffer || !triangles || !effect || !picture) return;

    m_drawing.Flush();
    const auto texture = GLuint(picture->Bind(&m_context));
    OpenGLEffects& effects = m_drawing.GetEffects();
    if (!effects.Use(*effect)) return;
    effects.SetTexture(parameter, GL_TEXTURE_RECTANGLE, texture);
    effects.Set("level", {level * m_pixelScale});
    GLint view[4];
    glGetIntegerv(GL_VIEWPORT, view);
    effects.Set("view", {float(view[0]), float(view[1]), float(view[0] + view[2]), float(view[1] + view[3])});
    effects.Set("pixelScale", {m_pixelScale});
    m_states.SetDepthTest(GetRenderMode() == ZelRenderMirrorSmoothing); // mirrors hide one another
    m_states.SetDepthFunc(GL_LEQUAL);                                   // and are drawn again and again
    std::vector<unsigned int> indices;
    triangles->ForEachTriangle(buffer->GetNumberOfVertices(), [&](unsigned a, unsigned b, unsigned c) {
        indices.insert(indices.end(), {a / 3, b / 3, c / 3});
    });
    const OpenGLMatrix projection = OpenGLMatrix::From(m_drawing.GetFrame().projection);
    float toClip[16];
    (projection * m_drawing.GetMatrix()).CopyTo(toClip);
    effects.Draw({GL_TRIANGLES, unsigned(indices.size()), indices.data(), buffer->GetVertices()}, toClip);
}

// The effect mixes itself with what is there.
void ZelOpenGLDrawRender::DrawOverWindow(ZelVisuTexture& picture, const ZelGraphicMaterial& material,
                                         const std::function<void(const ZelShaderEffect::Setter&)>& giveParameters)
{
    const ZelShaderEffect* const effect = material.GetShaderEffect();
    if (m_lightingDisabled || !effect) return; // colours come out as they are
    m_drawing.Flush();
    OpenGLEffects& effects = m_drawing.GetEffects();
    if (!effects.Use(*effect)) return;
    giveParameters([&](const char* name, std::initializer_list<float> values) { effects.Set(name, values); });
    effects.Set("pixelScale", {m_pixelScale});
    CoverWindow(picture, GL_ONE_MINUS_SRC_ALPHA);
}

void ZelOpenGLDrawRender::PushFlatDrawing(unsigned factorBelow)
{
    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    m_states.SetDepthTest(0);
    m_states.DepthMask(0);
    m_states.ColorMask(1, 1, 1, 0); // pictures that are read stay opaque
    m_states.SetCullFace(0);
    m_states.SetBlend(1);
    m_states.BlendFunc(GL_SRC_ALPHA, factorBelow);
}

void ZelOpenGLDrawRender::CoverWindow(ZelVisuTexture& picture, unsigned factorBelow)
{
    m_drawing.GetEffects().SetTexture("picture", GL_TEXTURE_RECTANGLE, GLuint(picture.Bind(&m_context)));
    PushFlatDrawing(factorBelow);
    CoverWindow();
    m_states.PopAttrib();
}

void ZelOpenGLDrawRender::CoverWindow()
{
    static constexpr float corners[] = {-1, -1, 0, 1, -1, 0, -1, 1, 0, 1, 1, 0};
    static constexpr float window[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    m_drawing.GetEffects().Draw({GL_TRIANGLE_STRIP, 4, nullptr, corners}, window);
}

void ZelOpenGLDrawRender::DrawAdvancedHighlight(l_ZelVisAdvancedHighlight* highlight)
{
    if (!highlight || !highlight->GetVisuTexture() || !highlight->GetMaterial()) return;
    DrawOverWindow(*highlight->GetVisuTexture(), *highlight->GetMaterial(),
                   [=](const ZelShaderEffect::Setter& set) { highlight->GiveParameters(set); });
}

void ZelOpenGLDrawRender::DrawSSAO(ZelVisSSAO* occlusion)
{
    const ZelShaderEffect* const effect = occlusion ? occlusion->GetEffect() : nullptr;
    if (!effect || m_lightingDisabled || m_showsKeptPicture) return;
    m_drawing.Flush();
    OpenGLEffects& effects = m_drawing.GetEffects();
    if (!effects.Use(*effect)) return;
    occlusion->GiveParameters(
        [&](const char* name, std::initializer_list<float> values) { effects.Set(name, values); });
    effects.Set("pixelScale", {m_pixelScale});
    effects.SetMatrix("projection", m_drawing.GetFrame().projection);
    GLint view[4];
    glGetIntegerv(GL_VIEWPORT, view);
    effects.Set("halfView", {float(view[2]) / 2, float(view[3]) / 2});
    if (ZelVisuTexture* const before = occlusion->GetSSAOMapTexture())
        effects.SetTexture("occlusion", GL_TEXTURE_RECTANGLE, GLuint(before->Bind(&m_context)));
    CoverWindow(*occlusion->GetZMapTexture(), occlusion->IsLastStep() ? GL_ONE_MINUS_SRC_ALPHA : GL_ZERO);
}

void ZelOpenGLDrawRender::DrawGlowing(ZelVisGlowing* glowing)
{
    if (!glowing || m_lightingDisabled || m_showsKeptPicture) return; // that one glows already
    for (const unsigned int layer : {0u, 1u}) {
        if (!glowing->Bind(&m_context, layer)) continue;
        m_drawing.Flush();
        OpenGLEffects& effects = m_drawing.GetEffects();
        if (!effects.UseSource(OpenGLShaders::AddedGlow)) return;
        effects.Set("size", {glowing->GetSize(layer) * m_pixelScale});
        effects.Set("strength", {glowing->GetStrength(layer)});
        CoverWindow(*glowing->GetVisuTexture(layer), GL_ONE);
        glowing->UnBind(&m_context, layer);
    }
}
