// What the programs are given: vertices, the frame, materials and textures.
#pragma once

#include "plugins/opengl/OpenGLPrograms.h"

#include <cstddef>
#include <cstdint>
#include <epoxy/gl.h>

namespace zel {
// A vertex as the programs read it (shaders/ElementVertices.vert), streamed or stored.
struct OpenGLVertex {
    float position[3];
    uint32_t record;   // what a streamed vertex is drawn with; a stored one has the number of its slice
    int16_t normal[4]; // the last one 0 or below: none, and the surface is shaded flat
    static constexpr int16_t OfEdge = 2; // the last one, where an edge knows the outside of its solid

    void Set(const float* point, uint32_t itsRecord); // without a normal
    void SetNormal(const float* n);
    void SetLevel(int level) { normal[3] = int16_t(-level); } // without a normal: in one plane the highest is seen
};

// What all programs know about the frame, in the layout of their uniform block (shaders/Frame.glsl). Positions and
// directions are those of the eye.
struct OpenGLFrame {
    struct Light {
        float position[4];  // the last one 0: direction to a light at infinity
        float direction[4]; // of the beam; at infinity, the one in which the highlight is strongest
        float ambient[4], diffuse[4], specular[4];
        float cone[4]; // cosines of the inner and the outer angle, outer -1: no cone; number of the shadow, 0: none
        float attenuation[4];
    };
    static constexpr int MaxLights = OpenGLPrograms::MaxLights, MaxPlanes = 64;

    float projection[16];
    float toScene[16]; // from the eye
    float globalAmbient[4];
    float viewport[4]; // width, height; how far lines move towards the middle of pixels, and cuts away from the eye
    int32_t lightCount, planeCount;
    int32_t sectionCount; // texels of what sections leave
    // See the switches of programs. In views with outlines, lines are also compared with what lies beside them.
    enum Content : int32_t {
        Everything,
        SeenLines,
        HiddenLines, // 2 in Frame.glsl
        SeenOutlines,
        HiddenOutlines, // 4 there
        OnlySolids,
        OnlyCuts
    } content;
    bool LooksBesideLines() const { return content == SeenOutlines || content == HiddenOutlines; }
    bool ComparesLines() const { return content == SeenLines || content == HiddenLines || LooksBesideLines(); }
    float planes[MaxPlanes][4]; // what has a negative value is cut away
    Light lights[MaxLights];
    float shadows[OpenGLPrograms::MaxShadows][16]; // from the eye into the picture of each map
    float shadowColor[4];                          // unless transparent: surfaces show the first shadow alone
    float view[4];                                 // for cuts and lines: the lower left corner and the size in pixels
    // Of this sample, in GL's clip space; then 0: the surfaces have lines among them
    float shift[4];
    float rank;            // of faces in one place the highest is seen
    float symbolScale = 1; // pixels of symbols for one of the window
    // In space, so far. Lines and symbols in their planes lie on the highest level of their surfaces, and all but edges
    // do once there is no room for more planes.
    struct Drawings {
        static constexpr size_t Most = 32;
        float highestLevel = 0, count = 0;
        float planes[Most][4] = {};
    } drawings;
};

// How a lit surface reflects; a factor of the element's own colour, or a colour of its own.
struct OpenGLMaterial {
    float ambient[3], shininess, diffuse[3], alpha, specular[3], unused;
};

// A texture, where its coordinates come from and what it does to the surface's colour.
struct OpenGLTextureUse {
    GLuint texture = 0;
    uint8_t sampler = 0; // see GetSampler
    uint32_t mapping = 0, function = 0, blendColor = 0;
    float planes[2][4] = {};
    bool operator==(const OpenGLTextureUse&) const = default;

    // Filters and wrappings as materials have them
    static uint8_t GetSampler(int nearFilter, int farFilter, int wrapS, int wrapT)
    {
        return uint8_t(((nearFilter & 1) * 6 + farFilter % 6) * 16 + (wrapS & 3) * 4 + (wrapT & 3));
    }
    static constexpr int SamplerCount = 192;
};
}
