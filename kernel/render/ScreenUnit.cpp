#include "kernel/render/ScreenUnit.h"

#include "kernel/render/ZelRender.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <cmath>

using namespace zel;

ScreenUnit::ScreenUnit(ZelRender& render, const ZelMathPointf& point) : m_size(render.GetMMFromModelRatio(point))
{
    const auto* const view = static_cast<Zel3DViewpoint*>(render.Get3DViewpoint());
    if (!view) return;
    m_toEye = view->GetModelToEyeMatrix();
    m_fromEye = view->GetEyeToModelMatrix();
    // Depths count in the scene, not in the part.
    const float inScene = view->IsPerspective() ? (m_toEye * point).z : view->GetFocus();
    const float inPart = view->IsPerspective() ? (point - view->GetOrigin()) * view->GetSightDirection()
                                               : view->GetFocus() * m_fromEye.scaling;
    if (inScene != 0 && inPart != 0) m_size *= std::abs(inScene / inPart);
}

ZelMathVectorf ScreenUnit::Along(const ZelMathVectorf& direction) const
{
    const float length = (m_toEye * direction).Norm();
    return length > 0 ? direction * (m_size / length) : ZelMathVectorf();
}

ZelMathVectorf ScreenUnit::Beside(const ZelMathVectorf& direction) const
{
    const ZelMathVectorf along = m_toEye * direction;
    const float length = along.Norm();
    return length > 0 ? m_fromEye * ((along ^ ZelMathVectorf(0, 0, -1)) * (m_size / length)) : ZelMathVectorf();
}
