#include "kernel/reps/BoundedRep.h"

#include "kernel/render/ZelRender.h"

#include <type_traits>

using namespace zel;

template<class Bounds> Bounds& BoundedRep<Bounds>::GetBoundingElement()
{
    if (m_bounds.IsInvalid()) {
        ComputeBoundingElement(!IsHidden());
        m_bounds.SetInvalid(0);
    }
    return m_bounds;
}

template<class Bounds> void BoundedRep<Bounds>::SetBoundingElement(const Bounds& bounds)
{
    m_bounds = bounds;
    Changed();
    SetParentsInvalid();
}

template<class Bounds> void BoundedRep<Bounds>::ResetBoundingElement()
{
    Changed();
    m_bounds.SetState(ZelBoundingElement::Empty);
    m_bounds.SetInvalid(0);
}

template<class Bounds> Bounds& BoundedRep<Bounds>::GetShowBoundingElement()
{
    if (m_bounds.IsInvalid()) {
        m_bounds.SetInvalid(0); // first: classes of applications get at their bounds here while they compute them
        ComputeBoundingElement(!IsHidden());
        m_bounds.SetInvalid(0);
    }
    return m_bounds;
}

template<class Bounds> Bounds& BoundedRep<Bounds>::GetNoshowBoundingElement(int& hidden)
{
    if (IsHidden()) hidden = 1;
    return BoundedRep::GetShowBoundingElement();
}

template<class Bounds> void BoundedRep<Bounds>::ComputeBoundingElement(int) { m_bounds.SetInvalid(0); }

template<class Bounds> void BoundedRep<Bounds>::SetInvalid()
{
    m_bounds.SetInvalid(1);
    Changed();
    SetParentsInvalid();
}

template<class Bounds> int BoundedRep<Bounds>::IsDrawableIn(ZelRender& render)
{
    if constexpr (std::is_same_v<Bounds, Zel3DBoundingSphere>)
        return render.IsDrawable(GetGraphicAttributes(), GetBoundingElement(), *this, nullptr);
    else
        return render.IsDrawable(GetGraphicAttributes(), GetBoundingElement(), *this);
}

template<class Bounds> int BoundedRep<Bounds>::OkToDraw(ZelRender& render, int& inside)
{
    if (inside)
        return render.IsDrawable(GetGraphicAttributes(), *this, nullptr) && !render.IsToSmall(GetBoundingElement());
    if (!IsDrawableIn(render) || render.IsToSmall(GetBoundingElement())) return 0;
    if (render.IsInside(GetBoundingElement())) inside = 1;
    return 1;
}

template class zel::BoundedRep<Zel3DBoundingSphere>;
template class zel::BoundedRep<Zel2DBoundingBox>;
