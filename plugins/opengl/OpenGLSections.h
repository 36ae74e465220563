// What section filters keep of space, as the eye sees it, in texels for the programs. Each filter below others adds its
// own space behind theirs:
//   the texel behind it, where its divisions begin to be asked, its first box, how often a line comes into it at most;
//   three rows that lead from the eye to it
//   its divisions: the plane; the parts over and under it
//   its boxes: the lowest corner and the texel behind all in it; the highest corner and the number of its own surfaces,
//   then these: the plane, and one along each side, all with what belongs to them on their positive side
#pragma once

#include "plugins/opengl/OpenGLMatrix.h"

#include <array>
#include <memory>
#include <vector>

class l_ZelVisClippingSectionsFilter;

namespace zel {
class OpenGLSections {
public:
    using Texels = std::shared_ptr<const std::vector<float>>; // null: everything is kept
    const Texels& Begin(l_ZelVisClippingSectionsFilter* filter, const OpenGLMatrix& toEye);
    const Texels& End();
    static float CountEntries(const std::vector<float>& texels); // of a line into what is kept, at most

private:
    // Many lists have the same brackets.
    struct Known {
        const l_ZelVisClippingSectionsFilter* filter;
        std::array<double, 16> toEye;
        Texels outer, all;
    };
    std::vector<Known> m_known;
    std::vector<Texels> m_open{nullptr};
};
}
