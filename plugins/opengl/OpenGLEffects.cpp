#include "plugins/opengl/OpenGLEffects.h"

#include "kernel/gpu/ZelShaderEffect.h"
#include "plugins/opengl/OpenGLPrograms.h"
#include "plugins/opengl/OpenGLShaders.h"

#include <cstdio>

using namespace zel;

namespace {
constexpr GLuint placeInput = 0, colorInput = 1, coordinateInput = 2;

GLuint Compile(GLenum stage, const char* name, const char* head, const char* source)
{
    const char* const pieces[] = {OpenGLPrograms::GetHead(), head, source};
    const GLuint shader = glCreateShader(stage);
    glShaderSource(shader, 3, pieces, nullptr);
    glCompileShader(shader);
    GLint compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) return shader;

    char text[1024] = "";
    glGetShaderInfoLog(shader, sizeof text, nullptr, text);
    std::fprintf(stderr, "ZelVisOpenGL: the effect %s was refused: %s\n", name, text);
    glDeleteShader(shader);
    return 0;
}

GLuint Link(const char* name, const char* source) // 0: refused
{
    const GLuint vertices = Compile(GL_VERTEX_SHADER, name, "", OpenGLShaders::EffectVertices);
    const GLuint fragments = Compile(GL_FRAGMENT_SHADER, name, OpenGLShaders::EffectHead, source);
    GLint linked = 0;
    GLuint program = glCreateProgram();
    if (vertices && fragments) {
        glAttachShader(program, vertices);
        glAttachShader(program, fragments);
        glLinkProgram(program);
        glGetProgramiv(program, GL_LINK_STATUS, &linked);
    }
    glDeleteShader(vertices); // they go with the program
    glDeleteShader(fragments);
    if (linked) return program;
    glDeleteProgram(program);
    return 0;
}
}

OpenGLEffects::~OpenGLEffects()
{
    for (const auto& [effect, program] : m_programs) glDeleteProgram(program.id);
}

bool OpenGLEffects::Use(const void* key, const char* name, const std::string& source)
{
    const auto [found, isNew] = m_programs.try_emplace(key);
    Program& program = found->second;
    if (isNew && !source.empty()) {
        program.id = Link(name, source.c_str());
        if (program.id) program.toClip = glGetUniformLocation(program.id, "toClip");
    }
    m_used = program.id ? &program : nullptr;
    m_unit = OpenGLPrograms::EffectUnit;
    glUseProgram(program.id);
    return m_used;
}

bool OpenGLEffects::Use(const ZelShaderEffect& effect)
{
    if (m_programs.contains(&effect)) return Use(&effect, effect.GetName(), {});
    const char* const own = effect.GetSource();
    return Use(&effect, effect.GetName(), *own ? std::string(own) : FindSource(effect.GetName()));
}

bool OpenGLEffects::UseSource(const char* source) { return Use(source, "of the driver", source); }

void OpenGLEffects::Set(const char* parameter, std::initializer_list<float> values)
{
    if (!m_used) return;
    const GLint place = glGetUniformLocation(m_used->id, parameter);
    switch (values.size()) {
    case 1: return glUniform1fv(place, 1, values.begin());
    case 2: return glUniform2fv(place, 1, values.begin());
    case 3: return glUniform3fv(place, 1, values.begin());
    case 4: return glUniform4fv(place, 1, values.begin());
    default: return;
    }
}

void OpenGLEffects::SetMatrix(const char* parameter, const float* matrix)
{
    if (m_used) glUniformMatrix4fv(glGetUniformLocation(m_used->id, parameter), 1, GL_FALSE, matrix);
}

void OpenGLEffects::SetTexture(const char* parameter, GLenum target, GLuint texture, GLuint sampler)
{
    if (!m_used) return;
    glActiveTexture(GL_TEXTURE0 + m_unit);
    glBindTexture(target, texture);
    glBindSampler(m_unit, sampler);
    glActiveTexture(GL_TEXTURE0);
    glUniform1i(glGetUniformLocation(m_used->id, parameter), GLint(m_unit++));
}

void OpenGLEffects::SetUnit(const char* parameter, int unit)
{
    if (m_used) glUniform1i(glGetUniformLocation(m_used->id, parameter), unit);
}

// From the caller's arrays: shapes are small, and few are drawn in a frame.
void OpenGLEffects::Draw(const Shape& shape, const float* toClip)
{
    if (!m_used) return;
    glUniformMatrix4fv(m_used->toClip, 1, GL_FALSE, toClip);
    glBindVertexArray(0);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    const auto give = [](GLuint input, int size, const float* values) {
        if (!values) return glVertexAttrib4f(input, 1, 1, 1, 1);
        glVertexAttribPointer(input, size, GL_FLOAT, GL_FALSE, 0, values);
        glEnableVertexAttribArray(input);
    };
    give(placeInput, 3, shape.places);
    give(colorInput, 4, shape.colors);
    give(coordinateInput, 2, shape.coordinates);
    if (shape.indices)
        glDrawElements(shape.primitive, GLsizei(shape.count), GL_UNSIGNED_INT, shape.indices);
    else
        glDrawArrays(shape.primitive, 0, GLsizei(shape.count));
    for (const GLuint input : {placeInput, colorInput, coordinateInput}) glDisableVertexAttribArray(input);
}
