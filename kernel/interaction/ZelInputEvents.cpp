#include "kernel/interaction/ZelInputEvents.h"

using namespace zel;

int ZelKeyboardEvent::IsArrow(ZelMathVectorf& direction) const
{
    static constexpr ZelMathVectorf directions[] = {{-1, 0, 0}, {1, 0, 0}, {0, 1, 0},
                                                    {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
    if (_key < ZelKeyLeft || _key > ZelKeyPageDown) return 0;
    direction = directions[_key - ZelKeyLeft];
    return 1;
}

ZelDevice* ZelGetDevice(ZelNotification& event)
{
    for (const ZelMetaClass* button :
         {ZelPressEvent::MetaObject(), ZelReleaseEvent::MetaObject(), ZelDoubleClick::MetaObject()})
        if (event.IsAKindOf(button)) return static_cast<ButtonEvent&>(event)._device;
    if (event.IsAKindOf(ZelMotionEvent::MetaObject())) return static_cast<ZelMotionEvent&>(event)._device;
    if (event.IsAKindOf(ZelWheelEvent::MetaObject())) return static_cast<ZelWheelEvent&>(event)._device;
    if (event.IsAKindOf(ZelIncrementEvent::MetaObject())) return static_cast<ZelIncrementEvent&>(event)._device;
    return nullptr;
}
