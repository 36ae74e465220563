#include "kernel/drawing2d/Zel2DCustomRep.h"

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/render/ZelRepRender.h"
#include "platform/framework/ZelList.h"

Zel2DCustomRep::Zel2DCustomRep(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set)
{
    Zel2DCustomRep::AddGP(gp, set);
}

Zel2DCustomRep::Zel2DCustomRep(list<ZelGraphicPrimitive>& gps, list<ZelGraphicAttributeSet>& sets)
{
    // Those without a set of their own get the default one.
    for (int i = 0; i < gps.Count(); ++i) Zel2DCustomRep::AddGP(gps[i], sets[i] ? *sets[i] : ZelGraphicAttributeSet());
}

void Zel2DCustomRep::DrawShading(ZelRender& render, int inside)
{
    if (!OkToDraw(render, inside)) return;
    const auto isVisible = [&](int i) {
        const ZelGraphicAttributeSet& set = *m_list[i].attributes;
        return render.IsDrawable(set, i) && !(render.IsShowSpace() && set.IsHidden());
    };
    const int count = m_list.GetCount();
    if (ZelRepRender::GetBoxRender(&render) && !inside) {
        int i = 0;
        while (i < count && !(isVisible(i) && m_list[i].gp->DetailCulling(&render))) ++i;
        if (i == count) return;
    }
    for (int i = 0; i < count; ++i)
        if (isVisible(i)) m_list[i].gp->Draw(render);
}
