#include "plugins/opengl/OpenGLPrograms.h"

#include "plugins/opengl/OpenGLShaders.h"
#include "plugins/opengl/ZelOpenGLShaderData.h"

#include <cstddef>
#include <cstdio>
#include <iterator>
#include <string>

using namespace zel;
using namespace OpenGLShaders;

namespace {
GLuint Compile(GLenum stage, const std::string& switches, const char* source)
{
    const char* const pieces[] = {OpenGLPrograms::GetHead(), switches.c_str(), Frame, Sections, SoftShadow, source};
    const GLuint shader = glCreateShader(stage);
    glShaderSource(shader, 6, pieces, nullptr);
    glCompileShader(shader);

    GLint compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (!compiled) {
        char text[1024] = "";
        glGetShaderInfoLog(shader, sizeof text, nullptr, text);
        std::fprintf(stderr, "ZelVisOpenGL: a shader was refused: %s\n", text);
    }
    return shader;
}

void Link(OpenGLProgram& program, const std::string& switches, bool isWide)
{
    static const std::string pixels = std::string(ElementPixels) + HiddenLines;
    program.id = glCreateProgram();
    const auto attach = [&](GLenum stage, const char* source) {
        const GLuint shader = Compile(stage, switches, source);
        glAttachShader(program.id, shader);
        glDeleteShader(shader); // goes with the program
    };
    attach(GL_VERTEX_SHADER, ElementVertices);
    if (isWide) attach(GL_GEOMETRY_SHADER, WideLines);
    attach(GL_FRAGMENT_SHADER, pixels.c_str());
    glLinkProgram(program.id);

    GLint linked = 0;
    glGetProgramiv(program.id, GL_LINK_STATUS, &linked);
    if (!linked) {
        char text[1024] = "";
        glGetProgramInfoLog(program.id, sizeof text, nullptr, text);
        std::fprintf(stderr, "ZelVisOpenGL: a program was refused: %s\n", text);
        return;
    }

    glUseProgram(program.id);
    glUniformBlockBinding(program.id, glGetUniformBlockIndex(program.id, "Frame"), OpenGLPrograms::FrameBlock);
    glUniform1i(glGetUniformLocation(program.id, "image"), OpenGLPrograms::ImageUnit);
    glUniform1i(glGetUniformLocation(program.id, "texels"), OpenGLPrograms::TexelUnit);
    glUniform1i(glGetUniformLocation(program.id, "slices"), OpenGLPrograms::SliceUnit);
    glUniform1i(glGetUniformLocation(program.id, "symbols"), OpenGLPrograms::SymbolUnit);
    glUniform1i(glGetUniformLocation(program.id, "sections"), OpenGLPrograms::SectionUnit);
    for (const char* const picture : {"reflection", "solids"})
        glUniform1i(glGetUniformLocation(program.id, picture), OpenGLPrograms::MirrorUnit);
    glUniform1i(glGetUniformLocation(program.id, "surfaces"), OpenGLPrograms::SurfaceUnit);
    for (int i = 0; i < OpenGLPrograms::MaxShadows; ++i) {
        const std::string name = "shadowMap" + std::to_string(i);
        glUniform1i(glGetUniformLocation(program.id, name.c_str()), OpenGLPrograms::ShadowUnit + i);
    }
    program.source = glGetUniformLocation(program.id, "source");
    program.isPlanar = glGetUniformLocation(program.id, "isPlanar");
    program.firstTexel = glGetUniformLocation(program.id, "firstTexel");
    program.firstSlice = glGetUniformLocation(program.id, "firstSlice");
    program.window = glGetUniformLocation(program.id, "window");
    program.halfWidth = glGetUniformLocation(program.id, "halfWidth");
    program.firstInstance = glGetUniformLocation(program.id, "firstInstance");
}
}

bool OpenGLPrograms::HasPlainDepths() { return epoxy_has_gl_extension("GL_ARB_clip_control"); }

const char* OpenGLPrograms::GetHead()
{
    return HasPlainDepths() ? "#version 330 compatibility\n#define SIGNED 0.0\n"
                            : "#version 330 compatibility\n#define SIGNED 1.0\n";
}

const char* OpenGLPrograms::GetSurfaceFinder()
{
    static const std::string source =
        std::string("#define SECTIONED\n#define CUT\n") + Frame + Sections + SurfaceFinder;
    return source.c_str();
}

OpenGLPrograms::~OpenGLPrograms()
{
    for (const auto& shape : m_programs)
        for (const auto& [switches, byLights] : shape)
            for (const OpenGLProgram& program : byLights) glDeleteProgram(program.id);
}

const OpenGLProgram& OpenGLPrograms::Get(OpenGLShape shape, unsigned switches, int lights)
{
    static constexpr const char* shapes[] = {"MESH", "GRADIENT", "LINE", "DASH", "POINT", "SPRITE"};
    static constexpr const char* names[] = {"CLIPPED", "TEXTURED",  "LIT",          "PLACED", "SHADOWED",  "MIRROR",
                                            "CLOSED",  "SECTIONED", "SHADOW_ALONE", "SOLIDS", "CUTS",      "BESIDE",
                                            "VOLUME",  "COMPARED",  "THIN",         "WIDE",   "ONLY_EDGES"};
    static_assert(1u << std::size(names) == SwitchCount);
    OpenGLProgram& program = m_programs[int(shape)][switches][size_t(lights)];
    if (!program.id) {
        std::string text = "#define LIGHTS " + std::to_string(lights) + "\n#define " + shapes[int(shape)] + "\n";
        for (size_t i = 0; i < std::size(names); ++i)
            if (switches >> i & 1) text += std::string("#define ") + names[i] + "\n";
        Link(program, text, switches & Wide);
    }
    return program;
}

void OpenGLPrograms::SetVertexFormat()
{
    const auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
    constexpr GLsizei stride = sizeof(OpenGLVertex);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, stride, at(offsetof(OpenGLVertex, position)));
    glVertexAttribIPointer(1, 1, GL_UNSIGNED_INT, stride, at(offsetof(OpenGLVertex, record)));
    glVertexAttribPointer(2, 4, GL_SHORT, GL_FALSE, stride, at(offsetof(OpenGLVertex, normal)));
    for (GLuint attribute = 0; attribute < 3; ++attribute) glEnableVertexAttribArray(attribute);
}

void OpenGLPrograms::SetCoordinateFormat()
{
    glVertexAttribPointer(3, 2, GL_FLOAT, GL_FALSE, 2 * sizeof(float), nullptr);
    glEnableVertexAttribArray(3);
}
