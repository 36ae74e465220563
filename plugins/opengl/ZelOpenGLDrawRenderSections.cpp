#include "kernel/supports/ZelSupport.h"
#include "plugins/opengl/OpenGLCanvas.h"
#include "plugins/opengl/OpenGLEffects.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>
#include <utility>

using namespace zel;

void ZelOpenGLDrawRender::DrawClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    ZelDrawRender::DrawClippingSections(filter);
    UseSections(m_sections.Begin(filter, m_drawing.GetMatrix()));
}

void ZelOpenGLDrawRender::EndDrawClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    UseSections(m_sections.End());
    ZelDrawRender::EndDrawClippingSections(filter);
}

void ZelOpenGLDrawRender::UseSections(const OpenGLSections::Texels& texels)
{
    constexpr size_t most = 16; // each asks for two more walks through the list
    if (m_currentCuts) return m_drawing.SetSections(texels == m_currentCuts ? texels : nullptr);
    if (texels && m_elementType == ZelVizElementTypes::ClosedFaces && m_cuts.size() < most &&
        std::ranges::find(m_cuts, texels) == m_cuts.end())
        m_cuts.push_back(texels);
    m_drawing.SetSections(texels);
}

// --- The surfaces of cuts ---

// A cut through a solid has a surface, which hides lines in the solid and shows even where its far side is cut away,
// too.
void ZelOpenGLDrawRender::DrawCuts(const list<ZelPooledDisplayList>& displayLists)
{
    const std::vector<OpenGLSections::Texels> all = std::exchange(m_cuts, {});
    if (!GetContent().cuts || m_lightingDisabled || m_support->IsInterrupted()) return;

    const bool hidesOnly = std::exchange(m_hidesOnly, false);
    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    m_states.SetDepthFunc(m_support->IsDrawingRepPath() ? GL_LEQUAL : GL_LESS); // then they are there already
    m_states.DepthMask(1);
    m_states.SetCullFace(0);
    glGetFloatv(GL_POLYGON_OFFSET_FACTOR, &m_drawing.ChangeFrame().viewport[3]);
    glGetFloatv(GL_VIEWPORT, m_drawing.ChangeFrame().view);
    m_picture = &m_context.GetCanvas().GetPicture();
    for (const OpenGLSections::Texels& cuts : all) {
        m_currentCuts = cuts;
        if (!FindSurfaces() || !ShowCuts(DrawCutsAside(displayLists))) break;
    }
    m_states.PopAttrib();
    m_picture = nullptr;
    m_currentCuts = nullptr;
    m_hidesOnly = hidesOnly;
    m_drawing.ChangeFrame().content = OpenGLFrame::Everything;
}

// Once for each pixel, what all solids there will be asked for. False when GL refuses the program.
bool ZelOpenGLDrawRender::FindSurfaces()
{
    OpenGLCanvas& canvas = m_context.GetCanvas();
    OpenGLPicture &picture = canvas.GetPicture(), &surfaces = canvas.GetCutPicture(OpenGLCanvas::SectionSurfaces);
    m_drawing.SetSections(m_currentCuts);
    canvas.Use(surfaces);
    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    m_states.SetDepthTest(0);
    m_states.SetStencilTest(0);
    m_states.SetBlend(0);
    m_states.ColorMask(1, 1, 1, 1);
    const bool isUsable = m_drawing.GetEffects().UseSource(OpenGLPrograms::GetSurfaceFinder());
    if (isUsable) {
        m_drawing.GiveFrame();
        m_drawing.GetEffects().SetUnit("sections", OpenGLPrograms::SectionUnit);
        CoverWindow();
    }
    m_drawing.SetSections(nullptr); // until a filter begins
    m_states.PopAttrib();
    canvas.Use(picture);
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::SurfaceUnit);
    glBindTexture(GL_TEXTURE_RECTANGLE, surfaces.GetColor());
    glBindSampler(OpenGLPrograms::SurfaceUnit, 0);
    glActiveTexture(GL_TEXTURE0);
    return isUsable;
}

// Two walks find the surfaces: how many solids each cut lies in, then what these look like there.
OpenGLPicture& ZelOpenGLDrawRender::DrawCutsAside(const list<ZelPooledDisplayList>& displayLists)
{
    OpenGLCanvas& canvas = m_context.GetCanvas();
    OpenGLPicture &picture = canvas.GetPicture(), &solids = canvas.GetCutPicture(OpenGLCanvas::SolidsAround),
                  &surfaces = canvas.GetCutPicture(OpenGLCanvas::CutSurfaces);
    const auto walk = [&](OpenGLPicture& target, OpenGLFrame::Content content) {
        const bool counts = content == OpenGLFrame::OnlySolids;
        target.Clear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT, {0, 0, 0, counts ? 0.f : 1.f});
        canvas.Use(target);
        m_states.SetDepthTest(!counts);
        m_states.SetBlend(counts);
        m_states.BlendFunc(GL_ONE, GL_ONE);
        m_drawing.ChangeFrame().content = content;
        DrawDLL(displayLists, ZelVizElementTypes::ClosedFaces);
    };

    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    m_states.SetStencilTest(0);
    m_states.SetLighting(1);
    m_states.ColorMask(1, 1, 1, 1);
    glEnable(GL_DEPTH_CLAMP); // solids count as a whole
    m_drawsCuts = true;
    walk(solids, OpenGLFrame::OnlySolids);
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::MirrorUnit);
    glBindTexture(GL_TEXTURE_RECTANGLE, solids.GetColor());
    glActiveTexture(GL_TEXTURE0);
    walk(surfaces, OpenGLFrame::OnlyCuts);
    m_drawsCuts = false;
    glDisable(GL_DEPTH_CLAMP);
    m_states.PopAttrib();
    canvas.Use(picture);
    return surfaces;
}

// False when GL refuses the program.
bool ZelOpenGLDrawRender::ShowCuts(const OpenGLPicture& surfaces)
{
    static constexpr char onPicture[] = R"(
uniform sampler2DRect cuts;
uniform vec4 shadow; // its colour, where nothing else is shown
void main()
{
    vec4 cut = texture(cuts, gl_FragCoord.xy);
    if (cut.a >= 1.0) discard;
    gl_FragDepth = cut.a;
    result = shadow.a > 0.0 ? vec4(shadow.rgb, cut.r) : vec4(cut.rgb, 1.0);
}
)";
    OpenGLEffects& effects = m_drawing.GetEffects();
    if (!effects.UseSource(onPicture)) return false;
    const float* const shadow = m_drawing.GetFrame().shadowColor;
    effects.Set("shadow", {shadow[0], shadow[1], shadow[2], shadow[3]});
    effects.SetTexture("cuts", GL_TEXTURE_RECTANGLE, surfaces.GetColor());
    CoverWindow();
    return true;
}
