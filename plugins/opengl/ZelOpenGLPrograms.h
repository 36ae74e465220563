#pragma once

#include <cstddef>
#include <cstdint>
#include <epoxy/gl.h>

// What a program draws. The same two sources serve all of them, with switches.
enum class ZelOpenGLShape : uint8_t {
    Mesh,  // triangles, lit when their record says so
    Line,  // unlit
    Point, // symbols of fixed size
    Count
};

// One linked program and the places of its own inputs; what all programs share lies in the frame block.
struct ZelOpenGLProgram {
    GLuint id = 0;
    GLint source = -1, firstTexel = -1, firstSlice = -1, firstInstance = -1;
};

// The programs of one context, each made at its first use.
class ZelOpenGLPrograms {
public:
    ZelOpenGLPrograms() = default;
    ZelOpenGLPrograms(const ZelOpenGLPrograms&) = delete;
    ZelOpenGLPrograms& operator=(const ZelOpenGLPrograms&) = delete;
    ~ZelOpenGLPrograms(); // with the context current

    enum Switch : unsigned { Clipped = 1, Textured = 2 };
    const ZelOpenGLProgram& Get(ZelOpenGLShape shape, unsigned switches);

    // Texture units and the binding of the frame block, the same in all programs.
    enum Unit : int { ImageUnit = 0, TexelUnit = 1, SliceUnit = 2, SymbolUnit = 3 };
    static constexpr GLuint FrameBlock = 0;
    // The attributes of the bound vertex array: vertices of the bound buffer, from that byte on.
    static void SetVertexFormat(size_t firstByte);

private:
    ZelOpenGLProgram m_programs[int(ZelOpenGLShape::Count)][4];
};
