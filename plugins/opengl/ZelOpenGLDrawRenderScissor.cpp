// Polygons that cut what lies below a rep: inside them one bit of the stencil is set. Nested ones test all open bits.
#include "kernel/effects/l_Zel3DMirroring.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <cmath>

// The polygon begins with the number of its points, which is negative when it has no border.
void ZelOpenGLDrawRender::DrawScissor(float* polygon, ZelGraphicAttributeSet&)
{
    constexpr unsigned usableBits = 0xFF;
    const int index = m_scissorCount++;
    if (index >= MaxScissors) return;
    unsigned& bit = m_scissorBits[index] = 0;
    if (!m_states.GetStencilMaskBit(bit)) bit = 0;
    if (bit & ~usableBits) m_states.ReleaseStencilMaskBit(std::exchange(bit, 0));

    const int count = int(std::abs(polygon[0]));
    if (bit) {
        // A fan that turns the bit round at each triangle leaves it set inside, also of concave polygons.
        m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
        m_states.ColorMask(0, 0, 0, 0);
        m_states.DepthMask(0);
        m_states.SetDepthTest(0);
        m_states.SetStencilTest(1);
        m_states.StencilMask(bit);
        m_states.StencilFunc(GL_ALWAYS, 0, bit);
        m_states.StencilOp(GL_INVERT, GL_INVERT, GL_INVERT);
        m_drawing.Flush();
        glClearStencil(0);
        glClear(GL_STENCIL_BUFFER_BIT);
        DrawWhole([&] { DrawFan(polygon + 1, count); });
        m_states.PopAttrib();
    }
    if (polygon[0] > 0) ImmediateDraw2DLine(polygon + 1, count, 2, {});
    ApplyScissors();
}

// Neither cuts nor the depths of the scene take a part of an outline away.
void ZelOpenGLDrawRender::DrawWhole(const std::function<void()>& draw)
{
    const ZelOpenGLSections::Texels sections = m_drawing.GetSections();
    const ZelOpenGLFrame::Content content = m_drawing.GetFrame().content;
    const bool isClamped = glIsEnabled(GL_DEPTH_CLAMP);
    m_drawing.SetSections(nullptr);
    m_drawing.ChangeFrame().planeCount = 0;
    m_drawing.ChangeFrame().content = ZelOpenGLFrame::Everything;
    glEnable(GL_DEPTH_CLAMP);
    draw();
    m_drawing.ChangeFrame().content = content;
    if (!isClamped) glDisable(GL_DEPTH_CLAMP);
    m_drawing.SetSections(sections);
    AddFilterPlanes();
}

void ZelOpenGLDrawRender::EndDrawScissor()
{
    if (m_scissorCount == 0 || --m_scissorCount >= MaxScissors) return;
    if (const unsigned bit = m_scissorBits[m_scissorCount]) m_states.ReleaseStencilMaskBit(bit);
    ApplyScissors();
}

// In a reflection only what stands in the mirror is drawn, too.
void ZelOpenGLDrawRender::ApplyScissors()
{
    unsigned value = 0;
    for (int i = 0; i < std::min(m_scissorCount, MaxScissors); ++i) value |= m_scissorBits[i];
    unsigned mask = value;
    if (GetRenderMode() == ZelRenderReflection && GetMirroring()) {
        value |= GetMirroring()->GetCurrentStencilID();
        mask |= GetMirroring()->GetStencilMask();
    }
    m_states.SetStencilTest(mask != 0);
    if (!mask) return;
    m_states.StencilFunc(GL_EQUAL, value, mask);
    m_states.StencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
}
