#include "kernel/primitives/Zel3DArrowGP.h"

#include <cmath>

std::array<ZelMathPointf, 6> Zel3DArrowGP::GetExtent() const
{
    const ZelMathVectorf direction = m_direction;
    const auto head = float(m_headLength);
    const ZelMathPointf start = m_point + direction * float(m_startOffset),
                        tip = start + direction * float(m_totalLength);
    const ZelMathVectorf aside =
        direction ^ (std::abs(direction.x) < 0.5f ? ZelMathVectorf(1, 0, 0) : ZelMathVectorf(0, 1, 0));
    const ZelMathVectorf u = ZelMathDirectionf(aside) * (head / 5), v = direction ^ u;
    const ZelMathPointf neck = tip - direction * head;
    return {start, tip, neck + u + v, neck + u - v, neck - u + v, neck - u - v};
}
