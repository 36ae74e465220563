#include "kernel/primitives/Zel3DFixedArrowGP.h"

#include "kernel/render/ZelRender.h"

void Zel3DFixedArrowGP::Get(ZelMathPointf& point, ZelMathDirectionf& direction, ZelMathDirectionf& second)
{
    point = m_point;
    direction = m_direction;
    second = m_second;
}

float Zel3DFixedArrowGP::GetUnit(ZelRender& render) const { return render.GetMMFromModelRatio(m_point); }
