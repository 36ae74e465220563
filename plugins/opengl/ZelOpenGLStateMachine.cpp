#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include "plugins/opengl/OpenGLPicture.h"
#include "plugins/opengl/OpenGLPrograms.h"
#include "plugins/opengl/ZelOpenGLContext.h"

#include <algorithm>
#include <utility>

#include <epoxy/gl.h>

const ZelOpenGLStateMachine::Values ZelOpenGLStateMachine::s_defaults{
    {0, GL_BACK, ~0u, 0, 0, 0, 1, 0, 0, 0, GL_BACK, GL_CCW, 0, 0, 0, 0, GL_LESS},
    {{GL_ONE, GL_ZERO}, {GL_FRONT_AND_BACK, GL_FILL}},
    {{GL_ALWAYS, 0, ~0u}, {GL_KEEP, GL_KEEP, GL_KEEP}},
    {{1, 1, 1, 1}}};

namespace {
void Switch(GLenum capability, unsigned int on)
{
    if (on)
        glEnable(capability);
    else
        glDisable(capability);
}

// What is nearer has the greater depth.
GLenum Turn(GLenum function)
{
    switch (function) {
    case GL_LESS: return GL_GREATER;
    case GL_LEQUAL: return GL_GEQUAL;
    case GL_GREATER: return GL_LESS;
    case GL_GEQUAL: return GL_LEQUAL;
    default: return function;
    }
}

template<class Value, size_t count> bool IsNew(const Value (&values)[count], const unsigned int (&current)[count])
{
    return !std::ranges::equal(values, current, {}, &Value::wanted);
}

// What the cache has taken over, as GL's present values; whether they are new.
template<class Value, size_t count> bool Take(const Value (&taken)[count], unsigned int (&current)[count])
{
    bool changed = false;
    for (size_t i = 0; i < count; ++i) changed |= std::exchange(current[i], taken[i].applied) != taken[i].applied;
    return changed;
}
}

ZelOpenGLStateMachine::ZelOpenGLStateMachine(ZelOpenGLContext& context) : m_context(context) {}

void ZelOpenGLStateMachine::UseFrameDepths(bool on)
{
    if (on)
        glDepthRange(0, 1);
    else
        glDepthRange(zel::OpenGLPicture::Nearest, zel::OpenGLPicture::Farthest);
    glDepthFunc(Turn(m_current.values[ZelStateDepthFunc])); // whatever an application has left
    if (zel::OpenGLPrograms::HasPlainDepths())
        glClipControl(GL_LOWER_LEFT, on ? GL_ZERO_TO_ONE : GL_NEGATIVE_ONE_TO_ONE);
}

// --- Telling GL. What was collected before belongs to the state before. It goes out before the cache takes the new
// values over: when memory is too short for it, GL keeps the old ones ---

int ZelOpenGLStateMachine::ApplyModification(int index)
{
    if (m_values[index].wanted != m_current.values[index]) m_context.FlushDrawing();
    if (ZelVisuStateMachine::ApplyModification(index)) return 1;
    const unsigned int value = m_values[index].applied;
    if (value == m_current.values[index]) return 0;
    m_current.values[index] = value;
    switch (index) {
    case ZelStateCullFace: Switch(GL_CULL_FACE, value); break;
    case ZelStateCulledFace: glCullFace(value); break;
    case ZelStateStencilMask: glStencilMask(value); break;
    case ZelStateStencilTest: Switch(GL_STENCIL_TEST, value); break;
    case ZelStatePolygonOffsetFill: ApplyPolygonOffset(); break;
    case ZelStateDepthMask: glDepthMask(value != 0); break;
    case ZelStateBlend: Switch(GL_BLEND, value); break;
    case ZelStatePolygonStipple: Switch(GL_POLYGON_STIPPLE, value); break;
    case ZelStateDepthTest: Switch(GL_DEPTH_TEST, value); break;
    case ZelStateFrontFace: glFrontFace(value); break;
    case ZelStateDepthFunc: glDepthFunc(Turn(value)); break;
    default: break; // inputs of the shaders; and a read buffer is always the picture, which has only one
    }
    return 0;
}

void ZelOpenGLStateMachine::AddPolygonOffset(float factor)
{
    if (factor == m_addedFactor) return;
    m_context.FlushDrawing();
    m_addedFactor = factor;
    ApplyPolygonOffset();
}

void ZelOpenGLStateMachine::ApplyPolygonOffset()
{
    const auto level = GLfloat(m_current.values[ZelStatePolygonOffsetFill]);
    Switch(GL_POLYGON_OFFSET_FILL, level != 0 || m_addedFactor != 0);
    glPolygonOffset(-level - m_addedFactor, -level);
}

int ZelOpenGLStateMachine::ApplyModification2(int index)
{
    unsigned int(&values)[2] = m_current.doubles[index];
    if (IsNew(m_doubles[index], values)) m_context.FlushDrawing();
    if (ZelVisuStateMachine::ApplyModification2(index)) return 1;
    if (!Take(m_doubles[index], values)) return 0;
    if (index == ZelStateBlendFunc) // what is mixed over an opaque picture leaves it opaque
        glBlendFuncSeparate(values[0], values[1], values[0] == GL_SRC_ALPHA ? GL_ONE : values[0], values[1]);
    else
        glPolygonMode(values[0], values[1]);
    return 0;
}

int ZelOpenGLStateMachine::ApplyModification3(int index)
{
    unsigned int(&values)[3] = m_current.triples[index];
    if (IsNew(m_triples[index], values)) m_context.FlushDrawing();
    if (ZelVisuStateMachine::ApplyModification3(index)) return 1;
    if (!Take(m_triples[index], values)) return 0;
    if (index == ZelStateStencilFunc)
        glStencilFunc(values[0], GLint(values[1]), values[2]);
    else
        glStencilOp(values[0], values[1], values[2]);
    return 0;
}

int ZelOpenGLStateMachine::ApplyModification4(int index)
{
    unsigned int(&values)[4] = m_current.quadruples[index];
    if (IsNew(m_quadruples[index], values)) m_context.FlushDrawing();
    if (ZelVisuStateMachine::ApplyModification4(index)) return 1;
    if (!Take(m_quadruples[index], values)) return 0;
    glColorMask(values[0] != 0, values[1] != 0, values[2] != 0, values[3] != 0);
    return 0;
}

// --- Clipping planes are tested by the shaders ---

void ZelOpenGLStateMachine::ComputeMaxClippingPlane() { _maxClippingPlane = ClippingPlaneCount; }

int ZelOpenGLStateMachine::ApplyModificationClipping(int id)
{
    constexpr int changes = ClippingPlane::EnableChanged | ClippingPlane::EquationChanged;
    unsigned char& flags = m_clippingPlanes[id].flags;
    if (!(flags & changes)) return 1;
    flags &= ~changes;
    m_context.FlushDrawing();
    return 0;
}

int ZelOpenGLStateMachine::GetClippingPlanes(double (&equations)[ClippingPlaneCount][4]) const
{
    int count = 0;
    for (const ClippingPlane& plane : m_clippingPlanes)
        if (plane.flags & ClippingPlane::Enabled) std::copy_n(plane.equation, 4, equations[count++]);
    return count;
}

// --- What GL has ---

void ZelOpenGLStateMachine::GetParameter(int index, unsigned int* value) { *value = m_current.values[index]; }
void ZelOpenGLStateMachine::GetParameter2(int index, unsigned int* values)
{
    std::copy_n(m_current.doubles[index], 2, values);
}
void ZelOpenGLStateMachine::GetParameter3(int index, unsigned int* values)
{
    std::copy_n(m_current.triples[index], 3, values);
}
void ZelOpenGLStateMachine::GetParameter4(int index, unsigned int* values)
{
    std::copy_n(m_current.quadruples[index], 4, values);
}

void ZelOpenGLStateMachine::PushAttrib(unsigned int mask) { m_saved.push_back({mask, m_current}); }

// Through the setters, so that the next one knows what GL has.
void ZelOpenGLStateMachine::PopAttrib()
{
    if (m_saved.empty()) return;
    const Saved saved = m_saved.back();
    m_saved.pop_back();
    const Values& v = saved.values;
    const bool onlyTextures = saved.mask == TextureAttributes;
    for (int i = 0; i < ZelStateCount; ++i)
        if (!onlyTextures || (i >= ZelStateTexture1D && i <= ZelStateTexture3D)) SetParameter(i, v.values[i]);
    if (onlyTextures) return;
    for (int i = 0; i < ZelDoubleStateCount; ++i) SetParameter2(i, v.doubles[i][0], v.doubles[i][1]);
    for (int i = 0; i < ZelTripleStateCount; ++i) SetParameter3(i, v.triples[i][0], v.triples[i][1], v.triples[i][2]);
    for (int i = 0; i < ZelQuadrupleStateCount; ++i)
        SetParameter4(i, v.quadruples[i][0], v.quadruples[i][1], v.quadruples[i][2], v.quadruples[i][3]);
}

void ZelOpenGLStateMachine::PopBackTo(size_t count)
{
    if (m_saved.size() <= count) return;
    m_saved.resize(count + 1);
    PopAttrib();
}

// --- Masks ---

void ZelOpenGLStateMachine::SuspendMasks()
{
    m_context.FlushDrawing();
    m_scissor = glIsEnabled(GL_SCISSOR_TEST);
    glDisable(GL_SCISSOR_TEST);
    glColorMask(1, 1, 1, 1);
    glDepthMask(1);
    glStencilMask(~0u);
}

void ZelOpenGLStateMachine::RestoreMasks()
{
    const unsigned int* const colors = m_current.quadruples[ZelStateColorMask];
    Switch(GL_SCISSOR_TEST, m_scissor);
    glColorMask(colors[0] != 0, colors[1] != 0, colors[2] != 0, colors[3] != 0);
    glDepthMask(m_current.values[ZelStateDepthMask] != 0);
    glStencilMask(m_current.values[ZelStateStencilMask]);
}
