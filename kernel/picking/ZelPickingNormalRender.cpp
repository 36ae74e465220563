#include "kernel/picking/ZelPickingNormalRender.h"

#include "kernel/picking/ZelPickPathList.h"

ZelPickingNormalRender::ZelPickingNormalRender(const ZelSupport& support, float x, float y, float dx, float dy,
                                               ZelPickPathList& list)
    : ZelPickingRender(support, x, y, dx, dy, list)
{
    constexpr int everything = 100000000;
    list.SetMaxPickLimit(everything);
    GiveNormalsOfSurfaces();
}
