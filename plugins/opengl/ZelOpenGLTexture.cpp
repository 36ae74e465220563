#include "plugins/opengl/ZelOpenGLTexture.h"

#include "platform/framework/ZelShortMemory.h"
#include "platform/framework/ZelString.h"
#include "plugins/opengl/OpenGLRefusal.h"
#include "plugins/opengl/ZelOpenGLContext.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <string>

#include <epoxy/gl.h>

namespace {
struct Format {
    GLint internal;
    GLenum pixels; // each component a byte
};
Format GetGLFormat(ZelTextureFormat format)
{
    switch (format) {
    case ZelTextureOneChannel: return {GL_R8, GL_RED};
    case ZelTextureDepthAsPixels:
    case ZelTextureDepth: return {GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT};
    default: return {GL_RGBA8, GL_RGBA};
    }
}

GLint GetGLWrapping(ZelTextureWrapping wrapping, bool rectangle)
{
    switch (wrapping) {
    case ZelTextureRepeat: return rectangle ? GL_CLAMP_TO_EDGE : GL_REPEAT;
    case ZelTextureMirroredRepeat: return rectangle ? GL_CLAMP_TO_EDGE : GL_MIRRORED_REPEAT;
    case ZelTextureBorder: return GL_CLAMP_TO_BORDER;
    default: return GL_CLAMP_TO_EDGE;
    }
}

struct EffectInputs {
    std::mutex mutex;
    std::map<std::string, ZelOpenGLTexture*, std::less<>> textures;
};
EffectInputs& GetEffectInputs()
{
    static auto* const inputs = new EffectInputs; // textures end until the very end
    return *inputs;
}

void FlushDrawing()
{
    if (ZelOpenGLContext* const context = ZelOpenGLContext::GetCurrent()) context->FlushDrawing();
}
}

unsigned int ZelOpenGLTexture::GetTarget() const { return m_rectangle ? GL_TEXTURE_RECTANGLE : GL_TEXTURE_2D; }

void ZelOpenGLTexture::SetRectangleMode(int on)
{
    if (m_rectangle == (on != 0)) return;
    m_rectangle = on != 0;
    InvalidateTexture(); // a texture can't change its kind
}

void ZelOpenGLTexture::CreateTextureObject(int& texture)
{
    FlushDrawing();
    GLuint name = 0;
    glGenTextures(1, &name);
    texture = int(name);
    const GLenum target = GetTarget();
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(target, name);

    int width, height;
    GetDimension(width, height);
    const Format format = GetGLFormat(GetFormat());
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    const auto make = [&] {
        glTexImage2D(target, 0, format.internal, std::max(width, 1), std::max(height, 1), 0, format.pixels,
                     GL_UNSIGNED_BYTE, GetPixelsArray());
    };
    if (zel::IsRefusedByGL(make)) { // the next frame tries it again
        glDeleteTextures(1, &name);
        texture = 0;
        return ZelTellShortMemory();
    }
    if (GetFormat() == ZelTextureOneChannel) {
        const GLint everywhere[] = {GL_RED, GL_RED, GL_RED, GL_RED};
        glTexParameteriv(target, GL_TEXTURE_SWIZZLE_RGBA, everywhere);
    }

    // Frames are copied into it: there are no smaller levels to read from.
    const ZelVisuTextureParameters& parameters = GetTextureParameters();
    ZelTextureFilter first, second;
    parameters.GetTextureFilter(first, second);
    const GLint filter = first == ZelTextureNearest ? GL_NEAREST : GL_LINEAR;
    const GLfloat beyond = format.pixels == GL_DEPTH_COMPONENT ? 0 : 1, border[] = {beyond, beyond, beyond, 1};
    glTexParameteri(target, GL_TEXTURE_MIN_FILTER, filter);
    glTexParameteri(target, GL_TEXTURE_MAG_FILTER, filter);
    glTexParameteri(target, GL_TEXTURE_WRAP_S, GetGLWrapping(parameters.GetTextureWrapping(ZelTextureS), m_rectangle));
    glTexParameteri(target, GL_TEXTURE_WRAP_T, GetGLWrapping(parameters.GetTextureWrapping(ZelTextureT), m_rectangle));
    glTexParameterfv(target, GL_TEXTURE_BORDER_COLOR, border);
}

void ZelOpenGLTexture::BindTextureObject(int texture)
{
    FlushDrawing();
    m_bound = texture;
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GetTarget(), GLuint(texture));
}

void ZelOpenGLTexture::DeleteTextureObject(int texture) { ZelOpenGLContext::DeleteTexture(unsigned(texture)); }

// --- Copies of what was drawn ---

void ZelOpenGLTexture::CopyColorFromFrameBuffer(int x, int y, int width, int height) { Copy(x, y, width, height); }
void ZelOpenGLTexture::CopyDepthFromFrameBuffer(int x, int y, int width, int height) { Copy(x, y, width, height); }

// Which buffer is read follows from the texture's format.
void ZelOpenGLTexture::Copy(int x, int y, int width, int height)
{
    int ownWidth, ownHeight;
    GetDimension(ownWidth, ownHeight);
    width = std::min(width, ownWidth);
    height = std::min(height, ownHeight);
    if (!m_bound || width <= 0 || height <= 0) return;
    BindTextureObject(m_bound);
    glCopyTexSubImage2D(GetTarget(), 0, 0, 0, x, y, width, height);
}

// --- As an input of effects ---

void ZelOpenGLTexture::DeclareToCGFx(const ZelString& parameter, ZelVisuContext*)
{
    RemoveFromCGFx();
    EffectInputs& inputs = GetEffectInputs();
    std::scoped_lock lock(inputs.mutex);
    inputs.textures.insert_or_assign(std::string(parameter), this);
}

void ZelOpenGLTexture::RemoveFromCGFx()
{
    EffectInputs& inputs = GetEffectInputs();
    std::scoped_lock lock(inputs.mutex);
    std::erase_if(inputs.textures, [this](const auto& input) { return input.second == this; });
}

ZelOpenGLTexture* ZelOpenGLTexture::FindEffectInput(const char* parameter)
{
    EffectInputs& inputs = GetEffectInputs();
    std::scoped_lock lock(inputs.mutex);
    const auto found = inputs.textures.find(parameter);
    return found == inputs.textures.end() ? nullptr : found->second;
}
