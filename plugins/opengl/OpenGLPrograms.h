#pragma once

#include <array>
#include <cstdint>
#include <epoxy/gl.h>
#include <map>

namespace zel {
// What a program draws. The same two shaders, ElementVertices and ElementPixels, serve all of them, with switches.
enum class OpenGLShape : uint8_t {
    Mesh,     // triangles, lit or in one colour
    Gradient, // unlit triangles with a colour at each vertex, in the place of the normal
    Line,     // unlit
    Dash,     // the same with a pattern, and how far it has come in the place of the normal
    Point,    // symbols of fixed size
    Sprite,   // rectangles of pixels beside a point: images, or glyphs in the element's colour
    Count
};

// One linked program and the places of its own inputs; what all programs share lies in the frame block.
struct OpenGLProgram {
    GLuint id = 0;
    GLint source = -1, isPlanar = -1, firstTexel = -1, firstSlice = -1, firstInstance = -1, window = -1, halfWidth = -1;
};

// The programs of one context, each made at its first use.
class OpenGLPrograms {
public:
    OpenGLPrograms() = default;
    OpenGLPrograms(const OpenGLPrograms&) = delete;
    OpenGLPrograms& operator=(const OpenGLPrograms&) = delete;
    ~OpenGLPrograms(); // with the context current

    // Lit programs are made for a number of lights; Placed when one of them isn't at infinity. A software driver runs
    // all branches for all fragments, so whatever isn't needed is left out.
    enum Switch : unsigned {
        Clipped = 1, // Get has their names in the same order
        Textured = 2,
        Lit = 4,
        Placed = 8,
        Shadowed = 16,
        Mirror = 32,
        Closed = 64, // without what looks away from the eye
        Sectioned = 128,
        ShadowAlone = 256,
        Solids = 512,    // how many of them the nearest cuts lie in
        Cuts = 1024,     // the surfaces of these, with their depths in place of opacity
        Beside = 2048,   // lines are seen where a surface before them ends beside them
        Volume = 4096,   // faces of solids
        Compared = 8192, // lines and symbols are seen wherever no surface hides their middle
        Thin = 16384,    // which is all there is of lines one pixel wide
        Wide = 32768,    // lines that are wider than GL draws them
        Edges = 65536,   // no other lines
        SwitchCount = 131072
    };
    static constexpr int MaxLights = 8, MaxShadows = 4;
    const OpenGLProgram& Get(OpenGLShape shape, unsigned switches, int lights);

    // Texture units and the binding of the frame block, the same in all programs.
    enum Unit : int {
        ImageUnit = 0,
        TexelUnit = 1,
        SliceUnit = 2,
        SymbolUnit = 3,
        ShadowUnit = 4, // and the next three
        MirrorUnit = 8,
        SectionUnit = 9,
        EffectUnit = 10, // and the next five
        SurfaceUnit = 15 // of the surfaces of sections, or the depths of all, when no effect is drawn
    };
    static constexpr GLuint FrameBlock = 0;
    // Whether depths run from 0 to 1 all the way, which keeps their digits. Else GL takes them from -1 on.
    static bool HasPlainDepths();
    static const char* GetHead();          // of any shader
    static const char* GetSurfaceFinder(); // of an effect that knows the frame and its sections
    // Of the bound vertex array, from the bound buffer
    static void SetVertexFormat();
    static void SetCoordinateFormat();

private:
    using ByLights = std::array<OpenGLProgram, MaxLights + 1>;
    std::map<unsigned, ByLights> m_programs[int(OpenGLShape::Count)]; // by their switches
};
}
