#include "kernel/render/ZelUpdateActiveLightSourceRender.h"

#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/supports/ZelSupport.h"

ZelUpdateActiveLightSourceRender::ZelUpdateActiveLightSourceRender(const ZelSupport& support) : ZelRepRender(support)
{
    m_contentLevel = -1;
}

int ZelUpdateActiveLightSourceRender::DrawRepresentation(ZelRep& rep, int, void*&)
{
    if (rep.IsAKindOf(Zel3DLightSourceRep::ClassName())) {
        const int count = m_support->GetActiveLightCount() + 1;
        m_support->SetActiveLightCount(count);
        static_cast<Zel3DLightSourceRep&>(rep).SetActive(count <= ZelSupport::_MaxNbLight);
    }
    return rep.GetChildren() != nullptr;
}
