#include "kernel/navigation/ZelViewpointIndicator.h"

#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/navigation/ZelViewpointEditor.h"

namespace {
// Null when the dialogue ends without the user, as when the indicator dies.
ZelDeviceEvent* GetDeviceEvent(ZelNotification* n)
{
    const bool isFromViewer = n && n->IsAKindOf(ZelViewerEvent::MetaObject());
    return isFromViewer ? static_cast<ZelViewerEvent*>(n)->GetDeviceEvent() : nullptr;
}
}

ZelViewpointIndicator::ZelViewpointIndicator(ZelCommand* father, const ZelString& name, ZelViewpoint& viewpoint,
                                             ZelViewpointEditor& editor)
    : ZelIndicator(father, name, viewpoint), m_editor(ZelRef<ZelViewpointEditor>::Share(&editor))
{
    m_cursorStyle = ZelVizCursor::Default;
}

ZelViewpointIndicator::~ZelViewpointIndicator() = default;

int ZelViewpointIndicator::Preactivate(ZelNotification* event, ZelManipulator* manipulator)
{
    const int taken = ZelIndicator::Preactivate(event, manipulator);
    m_editor->Activate(event); // shows its cursor
    return taken;
}

int ZelViewpointIndicator::EndPreactivate(ZelNotification* event, ZelManipulator* manipulator)
{
    m_editor->EndActivate(GetDeviceEvent(event));
    return ZelIndicator::EndPreactivate(event, manipulator);
}

int ZelViewpointIndicator::BeginManipulate(ZelNotification* event, ZelManipulator* manipulator)
{
    m_editor->BeginManipulate(GetDeviceEvent(event));
    return ZelIndicator::BeginManipulate(event, manipulator);
}

int ZelViewpointIndicator::Manipulate(ZelNotification* event, ZelManipulator* manipulator)
{
    m_editor->Manipulate(GetDeviceEvent(event));
    return ZelIndicator::Manipulate(event, manipulator);
}

int ZelViewpointIndicator::EndManipulate(ZelNotification* event, ZelManipulator* manipulator)
{
    m_editor->EndManipulate(GetDeviceEvent(event));
    return ZelIndicator::EndManipulate(event, manipulator);
}
