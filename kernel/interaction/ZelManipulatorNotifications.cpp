#include "kernel/interaction/ZelManipulatorNotifications.h"

#include "kernel/interaction/ZelViewerEvent.h"

namespace {
ZelViewerEvent* AsViewerEvent(ZelNotification* event)
{
    return event && event->IsAKindOf(ZelViewerEvent::MetaObject()) ? static_cast<ZelViewerEvent*>(event) : nullptr;
}
}

ZelPickPath* ZelVueNotification::GetPickPath() const
{
    const ZelViewerEvent* event = AsViewerEvent(m_data);
    return event ? event->GetPickPath() : nullptr;
}

void ZelVueNotification::InitElementList()
{
    if (ZelViewerEvent* event = AsViewerEvent(m_data)) event->InitPickPathList();
}

int ZelVueNotification::MoveToNextElement()
{
    ZelViewerEvent* event = AsViewerEvent(m_data);
    return event ? event->MoveToNextPickPath() : 0;
}
