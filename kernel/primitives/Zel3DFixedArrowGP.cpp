#include "kernel/primitives/Zel3DFixedArrowGP.h"

#include "kernel/render/ScreenUnit.h"

void Zel3DFixedArrowGP::Get(ZelMathPointf& point, ZelMathDirectionf& direction, ZelMathDirectionf& second)
{
    point = m_point;
    direction = m_direction;
    second = m_second;
}

void Zel3DFixedArrowGP::FitUnits(ZelRender& render, ZelMathVectorf& along, ZelMathVectorf& aside) const
{
    const zel::ScreenUnit millimetre(render, m_point);
    along = millimetre.Along(m_direction);
    aside = millimetre.Beside(m_direction);
}
