#include "kernel/selection/ZelModelForSubElement.h"

#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"

ZelGraphicPrimitive* ZelModelForSubElement::GetGraphicalObject()
{
    return ZelRef<ZelGraphicPrimitive>(m_graphicalObject).Detach();
}

int ZelModelForSubElement::IsEqual(const ZelBaseUnknown* other) const
{
    if (other && other->IsAKindOf(MetaObject())) {
        const auto* const element = static_cast<const ZelModelForSubElement*>(other);
        if (element->m_graphicalObject.Get() == m_graphicalObject.Get() && element->m_index == m_index) return 1;
    }
    return ZelBaseUnknown::IsEqual(other);
}

ZelGraphicPrimitive* ZelLightModelForSubElement::GetGraphicalObject()
{
    if (!std::exchange(m_isResolved, true)) {
        ZelRep* rep = m_rep ? m_rep->GiveRep() : nullptr;
        if (rep && rep->IsAKindOf(ZelVizSurfacicRepProxy::MetaObject())) // of a light scene: the solid has primitives
            rep = static_cast<ZelVizSurfacicRepProxy*>(rep)->SwitchToFull();
        if (rep && rep->IsAKindOf(ZelSurfacicRep::MetaObject()))
            if (ZelGraphicPrimitive* const gp = rep->GetGeomElement(GetIndex())) SetGraphicalObject(gp);
    }
    return ZelModelForSubElement::GetGraphicalObject();
}
