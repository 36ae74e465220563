#pragma once

#include "plugins/opengl/ZelOpenGLMatrix.h"

struct ZelOpenGLFrame;

// Follows a line from piece to piece, and tells what the window shows of each one and how many pixels lie before it. GL
// would begin a pattern anew wherever it cuts a line itself.
class ZelOpenGLLineCutter {
public:
    ZelOpenGLLineCutter(const ZelOpenGLMatrix& toEye, const ZelOpenGLFrame& frame, int lineWidth);

    struct Part {
        double first, last; // 0 to 1 from one end of the piece to the other
        double start, end;  // in pixels along the line
    };
    bool Cut(const float* from, const float* to, Part& part); // false: nothing is seen of it

private:
    struct Place { // in GL's clip space
        double x, y, z, w;
    };
    Place Find(const float* point) const;
    double GetDistance(const Place& a, const Place& b) const;

    ZelOpenGLMatrix m_toClip;
    double m_size[2], m_border[2]; // of the window in pixels; where it ends for a line of this width
    float m_end[3] = {};           // of the last piece
    double m_length = 0;           // of the line up to there
};
