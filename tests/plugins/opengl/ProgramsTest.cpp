#include "plugins/opengl/OpenGLPrograms.h"

#include "tests/plugins/opengl/OffScreen.h"

#include <gtest/gtest.h>

using namespace zel;

namespace {
// Each kind of what frames draw with nothing added to it, with each switch, with all of them and with all but one.
TEST(Programs, AreAcceptedWithAllThatFramesAskFor)
{
    using P = OpenGLPrograms;
    using S = OpenGLShape;
    constexpr unsigned any = P::Clipped | P::Sectioned | P::ShadowAlone, faces = any | P::Textured,
                       lit = any | P::Closed | P::Placed | P::Shadowed, beside = P::Compared | P::Beside,
                       thin = P::Compared | P::Thin;
    static constexpr struct {
        S shape;
        unsigned always, added;
    } kinds[] = {
        {S::Mesh, 0, faces},
        {S::Mesh, P::Clipped | P::Volume, faces},
        {S::Mesh, P::Mirror, any},
        {S::Mesh, P::Lit, lit | P::Textured},
        {S::Mesh, P::Lit | P::Sectioned | P::Volume, lit | P::Textured},
        {S::Mesh, P::Lit | P::Sectioned | P::Solids, lit | P::Volume},
        {S::Mesh, P::Lit | P::Sectioned | P::Cuts, lit | P::Volume},
        {S::Gradient, 0, any},
        {S::Sprite, 0, faces},
        {S::Point, 0, any},
        {S::Point, P::Compared, any},
        {S::Point, beside, any},
        {S::Line, 0, any},
        {S::Line, P::Compared, any},
        {S::Line, beside, any},
        {S::Line, thin, any},
        {S::Dash, 0, any},
        {S::Dash, P::Compared, any},
        {S::Dash, beside, any},
        {S::Dash, thin, any},
    };
    const OffScreen screen(4, 4);
    OpenGLPrograms programs;
    for (const auto& [shape, always, added] : kinds)
        for (unsigned one = 1; one < P::SwitchCount; one *= 2) {
            if (!(added & one)) continue;
            for (const unsigned switches : {always, always | one, always | added, always | (added & ~one)}) {
                GLint linked = 0;
                glGetProgramiv(programs.Get(shape, switches, switches & P::Lit ? 2 : 0).id, GL_LINK_STATUS, &linked);
                EXPECT_TRUE(linked) << "shape " << int(shape) << ", switches " << switches;
            }
        }
}
}
