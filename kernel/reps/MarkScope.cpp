#include "kernel/reps/MarkScope.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/supports/ZelSupport.h"

using namespace zel;

static bool IsMark(const ZelRender& render, const ZelRep& rep)
{
    const ZelSupport* const support = render.GetSupport();
    return support && support->GetAttributeResetMode() && !rep.KeepsAttributes();
}

MarkScope::MarkScope(ZelRender& render, const ZelRep& rep) : m_render(render), m_isMark(IsMark(render, rep))
{
    ZelGraphicAttributeSet defaults;
    if (m_isMark) m_render.InheritAttributes(&defaults, ZelEndSuppression);
}

MarkScope::~MarkScope()
{
    ZelGraphicAttributeSet defaults;
    if (m_isMark) m_render.InheritAttributes(&defaults, ZelInheritSuppression);
}
