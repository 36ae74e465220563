#pragma once

#include "platform/mathematics/ZelMathVector.h"

class ZelRender;
class ZelStreamer;

namespace zel {
// A mark of a plane that has the same size on screen at any zoom: a square around a point, or a corner.
struct PlaneSymbol {
    enum Mode : int { Square = 0, Corner = 1 }; // other values are squares, too
    int mode = Square;
    ZelMathPointf origin;
    ZelMathDirectionf firstDiagonal, secondDiagonal; // from the origin to two neighbouring corners of the square
    float size = 0;                                  // of the diagonals, in millimetres on screen

    int GetPoints(ZelRender& render, ZelMathPointf (&points)[5]) const; // answers their number
    void Draw(ZelRender& render) const;
    void Stream(ZelStreamer& streamer, bool withMode) const;
    void UnStream(ZelStreamer& streamer, bool withMode);
};
}
