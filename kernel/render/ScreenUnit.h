#pragma once

#include "kernel/core/Zel4x4Matrix.h"

class ZelRender;

namespace zel {
// A millimetre of the screen at a point, as a length in the frame of the part that a render is in. When a matrix
// stretches the part, it has another length there in each direction.
class ScreenUnit {
public:
    ScreenUnit(ZelRender& render, const ZelMathPointf& point);
    ZelMathVectorf Along(const ZelMathVectorf& direction) const;
    ZelMathVectorf Beside(const ZelMathVectorf& direction) const; // upright on it as the eye sees it; shorter when it
                                                                  // runs towards the eye
private:
    Zel4x4Matrix m_toEye, m_fromEye;
    float m_size = 1; // in the scene
};
}
