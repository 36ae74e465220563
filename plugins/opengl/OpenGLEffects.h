#pragma once

#include <epoxy/gl.h>
#include <initializer_list>
#include <map>
#include <string>

class ZelShaderEffect;

namespace zel {
// The programs of shader effects in one context, each made at its first use. An effect is the fragment shader of a
// shape that is drawn at once. Its source knows
//     in vec3 place;          where the shape's own frame has the fragment
//     in vec4 color;          of the vertices; white without any
//     in vec2 coordinates;    of the texture
//     out vec4 result;
// and declares its parameters as uniforms, which are set by their names.
class OpenGLEffects {
public:
    OpenGLEffects() = default;
    OpenGLEffects(const OpenGLEffects&) = delete;
    OpenGLEffects& operator=(const OpenGLEffects&) = delete;
    ~OpenGLEffects(); // this and the rest with the context current

    static std::string FindSource(const char* name); // of the driver's own effects; else empty

    bool Use(const ZelShaderEffect& effect); // false: GL refuses it, and nothing may be drawn
    bool UseSource(const char* source);      // of a program of the driver's, a constant

    // Parameters of the effect in use; what it doesn't know is left out.
    void Set(const char* parameter, std::initializer_list<float> values); // up to four
    void SetMatrix(const char* parameter, const float* matrix);           // 16 values in GL's order
    void SetTexture(const char* parameter, GLenum target, GLuint texture, GLuint sampler = 0);

    void SetUnit(const char* parameter, int unit); // a texture that is bound there

    struct Shape {
        GLenum primitive = GL_TRIANGLE_STRIP;
        unsigned count = 0;                 // of the indices, if there are any; else of the vertices
        const unsigned* indices = nullptr;  // consecutive vertices without them
        const float* places = nullptr;      // three floats a vertex
        const float* colors = nullptr;      // four
        const float* coordinates = nullptr; // two
    };
    void Draw(const Shape& shape, const float* toClip); // into GL's clip space; the caller has flushed what is open

private:
    struct Program {
        GLuint id = 0;
        GLint toClip = -1;
    };
    bool Use(const void* key, const char* name, const std::string& source);

    std::map<const void*, Program> m_programs; // by effect
    const Program* m_used = nullptr;
    GLuint m_unit = 0; // of the next texture
};
}
