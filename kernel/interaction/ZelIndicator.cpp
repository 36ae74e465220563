#include "kernel/interaction/ZelIndicator.h"

#include "kernel/viewers/ZelVizViewer.h"
#include "platform/framework/ZelEnvironment.h"

#include <cstdlib>

namespace {
bool TellsMovesAsMovesOver()
{
    static const bool answer = [] {
        const char* const value = ZelGetEnv("ZEL_MOVE_OVER");
        return value && std::atoi(value) != 0;
    }();
    return answer;
}
}

ZelIndicator::ZelIndicator(ZelCommand* father, const ZelString& name, ZelViewpoint& viewpoint, const char* mediator)
    : ZelManipulator(father, name, nullptr, CreateMediator(mediator)),
      _viewpoint(ZelRef<ZelViewpoint>::Share(&viewpoint)), m_event(ZelRef<ZelIndicateEvent>::Take(new ZelIndicateEvent))
{
    constexpr int defaultCursor = 1;
    m_cursorStyle = defaultCursor;
    if (GetMediator()) GetMediator()->SetViewpoint(&viewpoint);
}

void ZelIndicator::UpdateIndicateEvent(const ZelViewerEvent& event)
{
    ZelMathPointf nearPoint, farPoint;
    const ZelVizViewer* const viewer = event.GetVizViewer();
    if (viewer && event.GetDeviceEvent())
        viewer->ComputeModelFromDeviceEvent(nearPoint, farPoint, *_viewpoint, *event.GetDeviceEvent());
    *m_event = ZelIndicateEvent(nearPoint, farPoint, _viewpoint.Get(), &event);
}

ZelIndicateEvent* ZelIndicator::GetIndicateEvent(const ZelViewerEvent& event)
{
    UpdateIndicateEvent(event);
    return m_event.Get();
}

ZelNotification* ZelIndicator::Indicate(ZelNotification* event)
{
    if (!event || !event->IsAKindOf(ZelViewerEvent::MetaObject())) return event;
    return GetIndicateEvent(static_cast<ZelViewerEvent&>(*event));
}

// --- The dialogue ---

int ZelIndicator::Preactivate(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::Preactivate(Indicate(event), m);
}
int ZelIndicator::MoveOver(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::MoveOver(Indicate(event), m);
}
int ZelIndicator::Move(ZelNotification* event, ZelManipulator* m)
{
    if (TellsMovesAsMovesOver()) return ZelManipulator::MoveOver(Indicate(event), m);
    return ZelManipulator::Move(Indicate(event), m);
}
int ZelIndicator::EndPreactivate(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::EndPreactivate(Indicate(event), m);
}
int ZelIndicator::Activate(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::Activate(Indicate(event), m);
}
int ZelIndicator::EndActivate(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::EndActivate(Indicate(event), m);
}
int ZelIndicator::BeginManipulate(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::BeginManipulate(Indicate(event), m);
}
int ZelIndicator::Manipulate(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::Manipulate(Indicate(event), m);
}
int ZelIndicator::EndManipulate(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::EndManipulate(Indicate(event), m);
}
int ZelIndicator::Edit(ZelNotification* event, ZelManipulator* m) { return ZelManipulator::Edit(Indicate(event), m); }
int ZelIndicator::EndEdit(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::EndEdit(Indicate(event), m);
}
int ZelIndicator::Context(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::Context(Indicate(event), m);
}
int ZelIndicator::EndContext(ZelNotification* event, ZelManipulator* m)
{
    return ZelManipulator::EndContext(Indicate(event), m);
}
