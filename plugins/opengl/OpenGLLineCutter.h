#pragma once

#include "plugins/opengl/OpenGLMatrix.h"

namespace zel {
// Follows a line from piece to piece, and tells what the window shows of each one and how far its pattern has come
// there. GL would begin the pattern anew wherever it cuts a line itself.
class OpenGLLineCutter {
public:
    // Into GL's clip space; the window in pixels; how many of them the pattern takes
    OpenGLLineCutter(const OpenGLMatrix& toClip, const float* size, int lineWidth, int period);

    struct End {
        double place; // 0 to 1 from one end of the piece to the other
        double along; // pixels from where a pattern begins
    };
    bool Cut(const float* from, const float* to, End (&ends)[2]); // false: nothing is seen of it

private:
    struct Place { // in GL's clip space
        double x, y, z, w;
    };
    Place Find(const float* point) const;
    double GetDistance(const Place& a, const Place& b) const;

    OpenGLMatrix m_toClip;
    double m_size[2], m_border[2]; // of the window; where it ends for a line of this width
    int m_period;
    float m_end[3] = {}; // of the last piece; first the line has no length
    Place m_last;        // the same
    double m_along = 0;  // pixels up to there, from where the pattern has begun last
};
}
