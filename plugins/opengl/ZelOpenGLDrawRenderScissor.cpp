// Polygons that cut what lies below a rep: inside them one bit of the stencil is set, and nested ones test all open
// bits. When there are no more bits, one holds what all polygons so far leave.
#include "kernel/effects/l_Zel3DMirroring.h"
#include "plugins/opengl/OpenGLCanvas.h"
#include "plugins/opengl/OpenGLEffects.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace zel;

// The polygon begins with the number of its points, which is negative when it has no border.
void ZelOpenGLDrawRender::DrawScissor(float* polygon, ZelGraphicAttributeSet&)
{
    if (polygon[0] > 0) ImmediateDraw2DLine(polygon + 1, int(polygon[0]), 2, {});
    OpenScissor({polygon, m_drawing.GetMatrix(), 0});
    ApplyScissors();
}

void ZelOpenGLDrawRender::EndDrawScissor()
{
    if (m_scissors.empty()) return;
    const bool isUnited = m_scissors.back().bit == 0;
    if (!isUnited) m_states.ReleaseStencilMaskBit(m_scissors.back().bit);
    m_scissors.pop_back();
    if (isUnited) { // the others are needed without it
        const std::vector<Scissor> others = std::exchange(m_scissors, {});
        for (const Scissor& scissor : others)
            if (scissor.bit) m_states.ReleaseStencilMaskBit(scissor.bit);
        for (const Scissor& scissor : others) OpenScissor(scissor);
    }
    ApplyScissors();
}

void ZelOpenGLDrawRender::OpenScissor(Scissor scissor)
{
    scissor.bit = 0;
    if (!m_states.GetStencilMaskBit(scissor.bit)) {
        UniteScissors();
        m_states.GetStencilMaskBit(scissor.bit);
    }
    m_scissors.push_back(scissor);
    if (!scissor.bit) return; // others need the whole stencil

    // A fan that turns the bit round at each triangle leaves it set inside, also of concave polygons.
    const int count = int(std::abs(scissor.polygon[0]));
    DrawIntoStencil(scissor.bit, scissor.matrix, [&] {
        m_states.StencilFunc(GL_ALWAYS, 0, scissor.bit);
        m_states.StencilOp(GL_INVERT, GL_INVERT, GL_INVERT);
        m_drawing.Flush();
        glClearStencil(0);
        glClear(GL_STENCIL_BUFFER_BIT);
        DrawFan(scissor.polygon + 1, count);
    });
}

// The first bit stays, where all are set.
void ZelOpenGLDrawRender::UniteScissors()
{
    const unsigned all = GetScissorBits(), first = m_scissors.empty() ? 0 : m_scissors.front().bit;
    if (!first || all == first) return;
    float projection[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    DrawIntoStencil(first, {}, [&] {
        m_states.StencilFunc(GL_NOTEQUAL, all, all);
        m_states.StencilOp(GL_KEEP, GL_ZERO, GL_ZERO);
        std::ranges::swap_ranges(projection, m_drawing.ChangeFrame().projection);
        constexpr float picture[] = {-1, -1, 1, -1, 1, 1, -1, 1};
        DrawFan(picture, 4);
        std::ranges::swap_ranges(projection, m_drawing.ChangeFrame().projection);
    });
    for (Scissor& scissor : m_scissors)
        if (scissor.bit != first) m_states.ReleaseStencilMaskBit(std::exchange(scissor.bit, 0));
}

void ZelOpenGLDrawRender::DrawIntoStencil(unsigned bit, const OpenGLMatrix& matrix, const std::function<void()>& draw)
{
    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    m_states.ColorMask(0, 0, 0, 0);
    m_states.DepthMask(0);
    m_states.SetDepthTest(0);
    m_states.SetStencilTest(1);
    m_states.StencilMask(bit);
    const OpenGLMatrix present = m_drawing.ReplaceMatrix(matrix);
    const bool wasLit = m_drawing.SetLit(false); // or only outlines that look towards the eye would count
    DrawWhole(draw);
    m_drawing.SetLit(wasLit);
    m_drawing.ReplaceMatrix(present);
    m_states.PopAttrib();
}

// Neither cuts nor the depths of the scene take a part of an outline away. It is filled also while only lines are
// drawn.
void ZelOpenGLDrawRender::DrawWhole(const std::function<void()>& draw)
{
    const OpenGLSections::Texels sections = m_drawing.GetSections();
    const OpenGLFrame::Content content = m_drawing.GetFrame().content;
    const bool isClamped = glIsEnabled(GL_DEPTH_CLAMP);
    m_drawing.SetSections(nullptr);
    m_drawing.ChangeFrame().planeCount = 0;
    m_drawing.ChangeFrame().content = OpenGLFrame::Everything;
    const bool areLines = m_drawing.GetPart() == OpenGLSender::Part::Lines;
    if (areLines) m_drawing.SetPart(OpenGLSender::Part::All);
    glEnable(GL_DEPTH_CLAMP);
    draw();
    m_drawing.ChangeFrame().content = content;
    if (areLines) m_drawing.SetPart(OpenGLSender::Part::Lines);
    if (!isClamped) glDisable(GL_DEPTH_CLAMP);
    m_drawing.SetSections(sections);
    AddFilterPlanes();
}

unsigned ZelOpenGLDrawRender::GetScissorBits() const
{
    unsigned bits = 0;
    for (const Scissor& scissor : m_scissors) bits |= scissor.bit;
    return bits;
}

// All that lines within the innermost one may be compared with. What reaches behind the eye may be seen anywhere.
OpenGLPicture::Part ZelOpenGLDrawRender::FindPartAroundScissor() const
{
    const OpenGLPicture& picture = m_context.GetCanvas().GetPicture();
    const OpenGLPicture::Part whole{0, 0, picture.GetWidth(), picture.GetHeight()};
    if (m_scissors.empty()) return whole;
    constexpr double margin = 130; // half the widest line and the pixel beside it
    const Scissor& scissor = m_scissors.back();
    const OpenGLMatrix toClip = OpenGLMatrix::From(m_drawing.GetFrame().projection) * scissor.matrix;
    double low[] = {double(whole.right), double(whole.top)}, high[] = {0, 0};
    for (int i = 0; i < int(std::abs(scissor.polygon[0])); ++i) {
        const float* const point = scissor.polygon + 1 + 2 * i;
        const auto get = [&](int r) { return toClip.m[r] * point[0] + toClip.m[4 + r] * point[1] + toClip.m[12 + r]; };
        if (!(get(3) > 0)) return whole;
        for (const int k : {0, 1}) {
            const float(&view)[4] = m_drawing.GetFrame().view;
            const double place = view[k] + (get(k) / get(3) + 1) / 2 * view[2 + k];
            low[k] = std::min(low[k], place - margin);
            high[k] = std::max(high[k], place + margin);
        }
    }
    const auto clamp = [](double place, int end) { return int(std::clamp(place, 0.0, double(end))); };
    return {clamp(low[0], whole.right), clamp(low[1], whole.top), clamp(std::max(low[0], high[0]), whole.right),
            clamp(std::max(low[1], high[1]), whole.top)};
}

// What lies outside, at depth 1, tells nothing about lines.
void ZelOpenGLDrawRender::CompareLinesWithin(unsigned value, unsigned mask)
{
    m_drawing.Flush();
    OpenGLCanvas& canvas = m_context.GetCanvas();
    GLuint surfaces = m_surfaces;
    if (mask && surfaces && m_drawing.GetEffects().UseSource("void main() { gl_FragDepth = 1.0; }")) {
        m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
        const OpenGLPicture::Part part = FindPartAroundScissor();
        surfaces = canvas.CopyCopiedDepths(part).GetDepths();
        const bool isPane = glIsEnabled(GL_SCISSOR_TEST);
        int pane[4];
        glGetIntegerv(GL_SCISSOR_BOX, pane);
        glEnable(GL_SCISSOR_TEST);
        glScissor(part.left, part.bottom, part.right - part.left, part.top - part.bottom);
        m_states.SetStencilTest(1);
        m_states.StencilFunc(GL_NOTEQUAL, value, mask);
        m_states.StencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
        m_states.SetDepthTest(1);
        m_states.SetDepthFunc(GL_ALWAYS);
        m_states.DepthMask(1);
        const bool isClamped = glIsEnabled(GL_DEPTH_CLAMP); // to the depths of the scene, which end before
        glDisable(GL_DEPTH_CLAMP);
        CoverWindow();
        if (isClamped) glEnable(GL_DEPTH_CLAMP);
        glScissor(pane[0], pane[1], pane[2], pane[3]);
        if (!isPane) glDisable(GL_SCISSOR_TEST);
        canvas.GetPicture().Bind();
        m_states.PopAttrib();
    }
    UseSurfaces(surfaces);
}

// In a reflection only what stands in the mirror is drawn, too.
void ZelOpenGLDrawRender::ApplyScissors()
{
    unsigned value = GetScissorBits();
    unsigned mask = value;
    if (DrawsReflection()) {
        value |= GetMirroring()->GetCurrentStencilID();
        mask |= GetMirroring()->GetStencilMask();
    }
    if (m_drawing.GetFrame().LooksBesideLines()) CompareLinesWithin(value, mask);
    if (!m_scissors.empty() && m_surfaces && m_elementType == ZelVizElementTypes::TransparentFaces) {
        // Pictures among glass are drawn into the copy of depths, too.
        OpenGLCanvas& canvas = m_context.GetCanvas();
        canvas.GetDepthCopy().CopyStencilFrom(canvas.GetPicture(), FindPartAroundScissor());
        canvas.GetPicture().Bind();
    }
    m_states.SetStencilTest(mask != 0);
    if (!mask) return;
    m_states.StencilFunc(GL_EQUAL, value, mask);
    m_states.StencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
}
