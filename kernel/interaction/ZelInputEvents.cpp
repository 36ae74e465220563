#include "kernel/interaction/ZelInputEvents.h"

int ZelKeyboardEvent::IsArrow(ZelMathVectorf& direction) const
{
    static constexpr ZelMathVectorf directions[] = {{-1, 0, 0}, {1, 0, 0}, {0, 1, 0},
                                                    {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
    if (_key < ZelKeyLeft || _key > ZelKeyPageDown) return 0;
    direction = directions[_key - ZelKeyLeft];
    return 1;
}
