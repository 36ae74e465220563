#include "kernel/render/ZelRepRenderDrawMgt.h"

#include "platform/threads/ZelMutex.h"

namespace {
struct Draw {
    bool taken = false;
    int uses = 0;
};
constinit ZelMutex s_lock;
constinit Draw s_draws[ZelRepRenderDrawMgt::MaxDraws];

Draw* Find(unsigned int id) { return id >= 1 && id <= ZelRepRenderDrawMgt::MaxDraws ? &s_draws[id - 1] : nullptr; }
}

unsigned int ZelRepRenderDrawMgt::PushDraw()
{
    std::scoped_lock lock(s_lock);
    for (unsigned int id = 1; id <= MaxDraws; ++id) {
        Draw& draw = *Find(id);
        if (draw.taken) continue;
        draw.taken = true;
        ++draw.uses;
        return id;
    }
    return 0;
}

void ZelRepRenderDrawMgt::PopDraw(unsigned int id)
{
    std::scoped_lock lock(s_lock);
    if (Draw* draw = Find(id)) draw->taken = false;
}

int ZelRepRenderDrawMgt::IsUsedOddTimes(unsigned int id)
{
    std::scoped_lock lock(s_lock);
    const Draw* draw = Find(id);
    return draw ? draw->uses : 0;
}
