#include "kernel/reps/RepDrawing.h"

#include "kernel/effects/ZelAdvancedHighlightCullingRender.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/threads/ZelMutex.h"

#include <cstddef>
#include <cstdint>

using namespace zel;

bool RepDrawing::FillsHighlights() const
{
    return ZelGetNoZBufferSelectionMode() != 0 || m_render.IsAKindOf(ZelAdvancedHighlightCullingRender::MetaObject());
}

bool RepDrawing::LightsUp(const ZelRep& rep) const
{
    // Over the last picture it looks as in the next one.
    const bool isOverPicture = m_render.GetSupport() && m_render.GetSupport()->IsDrawingRepPath();
    const bool isHighlight = m_render.IsHighlightForced() || rep.GetGraphicAttributes().IsHighlighted() ||
                             (m_render.IsAKindOf(ZelCullingRender::MetaObject()) &&
                              static_cast<const ZelCullingRender&>(m_render).DrawsHighlights());
    return isHighlight && !isOverPicture && !m_render.IsPicking();
}

ZelMutex& RepDrawing::GetLock(const ZelRep& rep)
{
    constexpr size_t count = 61, size = 256; // few threads, so that two of them rarely meet
    static constinit ZelMutex locks[count];
    return locks[reinterpret_cast<uintptr_t>(&rep) / size % count];
}
