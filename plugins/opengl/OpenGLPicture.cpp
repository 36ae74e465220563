#include "plugins/opengl/OpenGLPicture.h"

#include "plugins/opengl/OpenGLRefusal.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>
#include <cfloat>
#include <new>
#include <span>
#include <vector>

#include <epoxy/gl.h>

using namespace zel;

namespace {
// Depths that are handed out run from 0 to 1 over exactly a half of GL's: so they stay, however often they are read and
// written back. This one is 1, just behind what is farthest in the scene.
constexpr double depthOfOne = 0x3p-25;
constexpr float farthestAnswer = 1 - FLT_EPSILON / 2;
static_assert(depthOfOne < OpenGLPicture::Farthest);

GLuint MakeAttachment(GLenum attachment, GLint format, GLenum pixels, GLenum type, int width, int height)
{
    GLuint texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_RECTANGLE, texture);
    glTexImage2D(GL_TEXTURE_RECTANGLE, 0, format, width, height, 0, pixels, type, nullptr);
    glTexParameteri(GL_TEXTURE_RECTANGLE, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_RECTANGLE, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glFramebufferTexture2D(GL_FRAMEBUFFER, attachment, GL_TEXTURE_RECTANGLE, texture, 0);
    return texture;
}

void PackWithoutPadding()
{
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
}
}

OpenGLPicture::OpenGLPicture(ZelOpenGLContext& context, int width, int height, Precision precision) : m_context(context)
{
    GLint largest = 1;
    glGetIntegerv(GL_MAX_RECTANGLE_TEXTURE_SIZE, &largest);
    m_width = std::clamp(width, 1, largest);
    m_height = std::clamp(height, 1, largest);
    context.FlushDrawing();
    glActiveTexture(GL_TEXTURE0);
    glGenFramebuffers(1, &m_frameBuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, m_frameBuffer);
    const auto attach = [&] {
        if (precision == DepthsAlone) { // while it names colours that aren't there, some drivers draw nothing
            glDrawBuffer(GL_NONE);
            glReadBuffer(GL_NONE);
        } else {
            m_color = MakeAttachment(GL_COLOR_ATTACHMENT0, precision == Floats ? GL_RGBA32F : GL_RGBA8, GL_RGBA,
                                     GL_UNSIGNED_BYTE, m_width, m_height);
        }
        m_depthStencil = MakeAttachment(GL_DEPTH_STENCIL_ATTACHMENT, GL_DEPTH32F_STENCIL8, GL_DEPTH_STENCIL,
                                        GL_FLOAT_32_UNSIGNED_INT_24_8_REV, m_width, m_height);
    };
    if (IsRefusedByGL(attach)) {
        Free();
        throw std::bad_alloc();
    }
    Clear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT, {0, 0, 0, 1});
}

OpenGLPicture::~OpenGLPicture() { Free(); }

void OpenGLPicture::Free()
{
    glDeleteFramebuffers(1, &m_frameBuffer);
    const GLuint textures[] = {m_color, m_depthStencil};
    glDeleteTextures(2, textures);
}

void OpenGLPicture::Bind()
{
    m_context.FlushDrawing();
    glBindFramebuffer(GL_FRAMEBUFFER, m_frameBuffer);
}

void OpenGLPicture::Clear(unsigned int mask, const float (&color)[4], int stencil)
{
    m_context.GetStates().SuspendMasks();
    Bind();
    glClearColor(color[0], color[1], color[2], color[3]);
    glClearDepth(0);
    glClearStencil(stencil);
    glClear(mask & (GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT));
    m_context.GetStates().RestoreMasks();
}

void OpenGLPicture::CopyFrom(OpenGLPicture& source)
{
    Copy(source, GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT, GetWhole());
}

void OpenGLPicture::CopyDepthsFrom(OpenGLPicture& source)
{
    Copy(source, GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT, GetWhole()); // both are quicker than one
}

void OpenGLPicture::CopyDepthsFrom(OpenGLPicture& source, OpenGLPicture& stencil, const Part& part)
{
    Copy(source, GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT, part);
    CopyStencilFrom(stencil, part);
}

void OpenGLPicture::CopyStencilFrom(OpenGLPicture& source, const Part& part)
{
    Copy(source, GL_STENCIL_BUFFER_BIT, part);
}

void OpenGLPicture::Copy(OpenGLPicture& source, unsigned int mask, const Part& part)
{
    m_context.GetStates().SuspendMasks();
    glBindFramebuffer(GL_READ_FRAMEBUFFER, source.m_frameBuffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, m_frameBuffer);
    glBlitFramebuffer(part.left, part.bottom, part.right, part.top, part.left, part.bottom, part.right, part.top, mask,
                      GL_NEAREST);
    Bind();
    m_context.GetStates().RestoreMasks();
}

void OpenGLPicture::Show(unsigned int buffer)
{
    m_context.GetStates().SuspendMasks();
    glBindFramebuffer(GL_READ_FRAMEBUFFER, m_frameBuffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glDrawBuffer(buffer);
    glBlitFramebuffer(0, 0, m_width, m_height, 0, 0, m_width, m_height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    Bind();
    m_context.GetStates().RestoreMasks();
}

// --- Pixels ---

void OpenGLPicture::ReadColors(int x, int y, int width, int height, uint8_t* rgba)
{
    Bind();
    PackWithoutPadding();
    glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
}

void OpenGLPicture::ReadDepths(int x, int y, int width, int height, float* depths)
{
    Bind();
    PackWithoutPadding();
    glReadPixels(x, y, width, height, GL_DEPTH_COMPONENT, GL_FLOAT, depths);
    for (float& depth : std::span(depths, size_t(width) * size_t(height)))
        depth = depth > 0 ? std::clamp(float(1 - 2 * (depth - depthOfOne)), 0.f, farthestAnswer) : 1;
}

// A buffer of depths alone can't be replaced: both parts travel together.
void OpenGLPicture::WriteDepths(const float* depths)
{
    struct Value {
        float depth;
        uint32_t stencil;
    };
    std::vector<Value> values(size_t(m_width) * size_t(m_height));
    Bind();
    PackWithoutPadding();
    glReadPixels(0, 0, m_width, m_height, GL_DEPTH_STENCIL, GL_FLOAT_32_UNSIGNED_INT_24_8_REV, values.data());
    for (Value& value : values) {
        const float given = std::max(0.f, *depths++); // or no number
        // What was read here has been rounded, by 2^-25 at most, and hides nothing that was there.
        const double farther = given < farthestAnswer ? 0x1p-25 + double(given) : 1;
        value.depth = given >= 1 ? 0 : float(depthOfOne + (1 - farther) / 2);
    }
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_RECTANGLE, m_depthStencil);
    glTexSubImage2D(GL_TEXTURE_RECTANGLE, 0, 0, 0, m_width, m_height, GL_DEPTH_STENCIL,
                    GL_FLOAT_32_UNSIGNED_INT_24_8_REV, values.data());
}
