#include "kernel/supports/ZelSupport.h"
#include "plugins/opengl/OpenGLCanvas.h"
#include "plugins/opengl/OpenGLEffects.h"
#include "plugins/opengl/OpenGLShaders.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>
#include <cmath>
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
    if (!m_drawsCuts) return m_drawing.SetSections(texels);
    const auto cuts = std::ranges::find(m_currentCuts, texels, &Cuts::texels);
    if (cuts != m_currentCuts.end())
        UseCuts(*cuts);
    else
        m_drawing.SetSections(nullptr);
}

// Notes which cuts need surfaces, and where.
bool ZelOpenGLDrawRender::BeginSolid(const CutSolid& solid)
{
    const OpenGLSections::Texels& texels = m_drawing.GetSections();
    if (m_drawsCuts || !texels || m_elementType != ZelVizElementTypes::ClosedFaces) return texels != nullptr;
    const Area area = FindArea(solid);
    const auto known = std::ranges::find(m_cuts, texels, &Cuts::texels);
    if (known == m_cuts.end())
        m_cuts.push_back({texels, area});
    else
        known->area += area;
    return true;
}

// --- Where solids are seen ---

void ZelOpenGLDrawRender::Area::operator+=(const Area& other)
{
    left = std::min(left, other.left);
    bottom = std::min(bottom, other.bottom);
    right = std::max(right, other.right);
    top = std::max(top, other.top);
}

bool ZelOpenGLDrawRender::Area::Meets(const Area& other) const
{
    return left < other.right && other.left < right && bottom < other.top && other.bottom < top;
}

// That of a cube around the solid, with some pixels for samples and rounding. What reaches behind the eye may be seen
// anywhere.
ZelOpenGLDrawRender::Area ZelOpenGLDrawRender::FindArea(const CutSolid& solid) const
{
    const float(&projection)[16] = m_drawing.GetFrame().projection;
    const double* const view = m_view.m;
    float eye[3];
    for (int r = 0; r < 3; ++r)
        eye[r] = float(view[r] * solid.center[0] + view[4 + r] * solid.center[1] + view[8 + r] * solid.center[2] +
                       view[12 + r]);
    const float(&viewport)[4] = m_drawing.GetFrame().viewport; // of a pane, maybe
    const float marginX = 6 / viewport[0], marginY = 6 / viewport[1];
    Area area{1, 1, -1, -1};
    for (int corner = 0; corner < 8; ++corner) {
        float clip[4];
        for (int r = 0; r < 4; ++r) {
            clip[r] = projection[12 + r];
            for (int c = 0; c < 3; ++c)
                clip[r] += projection[4 * c + r] * (eye[c] + (corner >> c & 1 ? solid.radius : -solid.radius));
        }
        const float x = clip[0] / clip[3], y = clip[1] / clip[3];
        if (!(clip[3] > 0 && std::isfinite(x) && std::isfinite(y))) return {};
        area += {x - marginX, y - marginY, x + marginX, y + marginY};
    }
    return area;
}

void ZelOpenGLDrawRender::LimitTo(const Area& area)
{
    const float(&view)[4] = m_drawing.GetFrame().view;
    int corners[4];
    const float places[] = {area.left, area.bottom, area.right, area.top};
    for (int i = 0; i < 4; ++i) {
        const float place = view[i % 2] + (std::clamp(places[i], -1.f, 1.f) + 1) / 2 * view[2 + i % 2];
        corners[i] = std::clamp(int(std::lround(place)), m_window[i % 2], m_window[2 + i % 2]);
    }
    glScissor(corners[0], corners[1], corners[2] - corners[0], corners[3] - corners[1]);
}

void ZelOpenGLDrawRender::LimitToCuts()
{
    Area all{1, 1, -1, -1};
    for (const Cuts& cuts : m_currentCuts) all += cuts.area;
    LimitTo(all);
}

void ZelOpenGLDrawRender::UseCuts(const Cuts& cuts)
{
    m_drawing.SetSections(cuts.texels);
    LimitTo(cuts.area);
}

// --- The surfaces of cuts ---

// A cut through a solid has a surface, which hides lines in the solid and shows even where its far side is cut away,
// too. Those that lie side by side in the picture are drawn at once.
void ZelOpenGLDrawRender::DrawCuts(const list<ZelPooledDisplayList>& displayLists)
{
    std::vector<Cuts> left = std::exchange(m_cuts, {});
    if (!GetContent().cuts || m_lightingDisabled) return;

    const bool hidesOnly = std::exchange(m_hidesOnly, false);
    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    m_states.SetDepthFunc(m_support->IsDrawingRepPath() ? GL_LEQUAL : GL_LESS); // then they are there already
    m_states.DepthMask(1);
    m_states.SetCullFace(0);
    glGetFloatv(GL_POLYGON_OFFSET_FACTOR, &m_drawing.ChangeFrame().viewport[3]);
    glGetFloatv(GL_VIEWPORT, m_drawing.ChangeFrame().view);
    const bool isPart = glIsEnabled(GL_SCISSOR_TEST);
    int outer[4];
    glGetIntegerv(isPart ? GL_SCISSOR_BOX : GL_VIEWPORT, outer);
    for (int i = 0; i < 4; ++i) m_window[i] = outer[i] + (i < 2 ? 0 : outer[i - 2]);
    glEnable(GL_SCISSOR_TEST);
    m_picture = &m_context.GetCanvas().GetPicture();
    while (!left.empty() && !IsInterrupted()) {
        m_currentCuts.clear();
        std::vector<Cuts> later;
        for (const Cuts& cuts : left) {
            const auto meets = [&](const Cuts& other) { return other.area.Meets(cuts.area); };
            (std::ranges::any_of(m_currentCuts, meets) ? later : m_currentCuts).push_back(cuts);
        }
        left = std::move(later);
        float entries = 1; // of the sight into what is kept, at most
        for (const Cuts& cuts : m_currentCuts) entries = std::max(entries, OpenGLSections::CountEntries(*cuts.texels));
        int rounds = 0; // each finds four
        while (4 * float(rounds) < entries && FindSurfaces(rounds > 0) && ShowCuts(DrawCutsAside(displayLists)))
            ++rounds;
        if (rounds == 0) break;
    }
    glScissor(outer[0], outer[1], outer[2], outer[3]);
    if (!isPart) glDisable(GL_SCISSOR_TEST);
    m_states.PopAttrib();
    m_picture = nullptr;
    m_currentCuts.clear();
    m_hidesOnly = hidesOnly;
    m_drawing.ChangeFrame().content = OpenGLFrame::Everything;
}

// Once for each pixel, what all solids there will be asked for: the nearest surfaces, or the next ones where those have
// shown no cut. False when there are none, or GL refuses the program.
bool ZelOpenGLDrawRender::FindSurfaces(bool areNext)
{
    OpenGLCanvas& canvas = m_context.GetCanvas();
    OpenGLPicture &picture = canvas.GetPicture(), &surfaces = canvas.GetCutPicture(OpenGLCanvas::SectionSurfaces);
    canvas.Use(surfaces);
    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    m_states.SetDepthTest(0);
    m_states.SetStencilTest(0);
    m_states.SetBlend(0);
    m_states.ColorMask(1, 1, 1, 1);
    LimitToCuts();
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    OpenGLEffects& effects = m_drawing.GetEffects();
    GLuint areAny = effects.UseSource(OpenGLPrograms::GetSurfaceFinder()), query = 0;
    if (areAny) {
        effects.SetUnit("sections", OpenGLPrograms::SectionUnit);
        effects.SetUnit("cuts", OpenGLPrograms::EffectUnit); // even unread, it must not be what is drawn into
        effects.Set("areNext", {float(areNext)});
        if (areNext) {
            effects.SetTexture("cuts", GL_TEXTURE_RECTANGLE,
                               canvas.GetCutPicture(OpenGLCanvas::CutSurfaces).GetColor());
            glGenQueries(1, &query);
            glBeginQuery(GL_ANY_SAMPLES_PASSED, query);
        }
        for (const Cuts& cuts : m_currentCuts) {
            UseCuts(cuts);
            m_drawing.GiveFrame();
            CoverWindow();
        }
        if (areNext) {
            glEndQuery(GL_ANY_SAMPLES_PASSED);
            glGetQueryObjectuiv(query, GL_QUERY_RESULT, &areAny);
            glDeleteQueries(1, &query);
        }
    }
    m_drawing.SetSections(nullptr); // until a filter begins
    m_states.PopAttrib();
    canvas.Use(picture);
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::SurfaceUnit);
    glBindTexture(GL_TEXTURE_RECTANGLE, surfaces.GetColor());
    glBindSampler(OpenGLPrograms::SurfaceUnit, 0);
    glActiveTexture(GL_TEXTURE0);
    return areAny;
}

// Two walks find the surfaces: how many solids each cut lies in, then what these look like there.
OpenGLPicture& ZelOpenGLDrawRender::DrawCutsAside(const list<ZelPooledDisplayList>& displayLists)
{
    OpenGLCanvas& canvas = m_context.GetCanvas();
    OpenGLPicture &picture = canvas.GetPicture(), &solids = canvas.GetCutPicture(OpenGLCanvas::SolidsAround),
                  &surfaces = canvas.GetCutPicture(OpenGLCanvas::CutSurfaces);
    const auto walk = [&](OpenGLPicture& target, OpenGLFrame::Content content) {
        const bool counts = content == OpenGLFrame::OnlySolids;
        canvas.Use(target);
        LimitToCuts();
        glClearColor(0, 0, 0, counts ? 0 : 1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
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
    OpenGLEffects& effects = m_drawing.GetEffects();
    if (!effects.UseSource(OpenGLShaders::CutsOnPicture)) return false;
    const float* const shadow = m_drawing.GetFrame().shadowColor;
    effects.Set("shadow", {shadow[0], shadow[1], shadow[2], shadow[3]});
    effects.SetTexture("cuts", GL_TEXTURE_RECTANGLE, surfaces.GetColor());
    LimitToCuts();
    CoverWindow();
    return true;
}
