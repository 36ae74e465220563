#include "kernel/reps/MarkScope.h"

#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/supports/ZelSupport.h"

MarkScope::MarkScope(ZelRender& render, const ZelRep& rep)
    : m_render(render),
      m_isMark(!rep.KeepsAttributes() && render.GetSupport() && render.GetSupport()->GetAttributeResetMode() != 0)
{
    if (m_isMark) Inherit(ZelEndSuppression);
}

void MarkScope::Inherit(ZelInheritanceBit bit)
{
    ZelGraphicAttributeSet defaults;
    m_render.InheritAttributes(&defaults, int(bit));
}
