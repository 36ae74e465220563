#pragma once

// What a drawing render draws, as the passes of a frame set it.
enum ZelRenderMode : int {
    ZelRenderNormal = 0,
    ZelRenderDepth = 1,
    ZelRenderGroundShadow = 2,     // what stands above the ground of the environment
    ZelRenderMirrorMarks = 4,      // surfaces of mirrors, as values in the stencil
    ZelRenderReflection = 5,       // what the current mirror shows, where its value stands
    ZelRenderMirrorSmoothing = 6,  // mirrors with the effect that blurs them
    ZelRenderSceneGlow = 7,        // the highlights of faces alone
    ZelRenderBackgroundGlow = 8,   // what glows of the backgrounds, with the scene before it in black
    ZelRenderHighlight = 9,        // highlighted reps alone
    ZelRenderBlendShadow = 10,     // the shadow of the working light in place of the scene
    ZelRenderEffectOnTexture = 11, // the effects of materials, which read the texture of the pass
    ZelRenderOcclusion = 13        // a step of ambient occlusion in place of the scene
};

namespace zel {
// What a mode shows with the scene.
struct RenderContent {
    bool isPicture = false;   // the one that the user sees: for both eyes, of all samples, with effects over it
    bool backgrounds = false; // of the environment, as the next two
    bool ground = false;
    bool grid = false;
    bool reflections = false; // in mirrors and on the ground
    bool cuts = false;        // the surfaces that cuts leave on solids
};
}

constexpr zel::RenderContent ZelGetRenderContent(ZelRenderMode mode)
{
    constexpr bool yes = true;
    switch (mode) {
    case ZelRenderNormal:
        return {.isPicture = yes, .backgrounds = yes, .ground = yes, .grid = yes, .reflections = yes, .cuts = yes};
    case ZelRenderDepth: return {.ground = yes, .grid = yes, .cuts = yes};
    case ZelRenderReflection: return {.backgrounds = yes, .ground = yes, .cuts = yes};
    case ZelRenderBackgroundGlow: return {.backgrounds = yes};
    case ZelRenderBlendShadow: return {.ground = yes, .reflections = yes, .cuts = yes};
    default: return {};
    }
}
