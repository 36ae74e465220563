#include "kernel/reps/Zel3DCurvedPipeRep.h"

#include "kernel/primitives/Zel3DCurvedPipeGP.h"

void Zel3DCurvedPipeRep::AddLOD(int level, ZelGraphicPrimitive* gp)
{
    if (level >= 0 && level < GetLevelCount())
        SetLevel(level, gp);
    else
        ZelGraphicPrimitive::Destroy(gp);
}

ZelTubeRep::EndRings Zel3DCurvedPipeRep::GetEndRings(int level) const
{
    const ZelGraphicPrimitive* gp = GetLevel(level);
    if (!gp->IsAKindOf(Zel3DCurvedPipeGP::MetaObject())) return {};
    const float *centerLine, *points, *startNormal, *endNormal;
    int ringCount, ringSize;
    float inverseRadius;
    static_cast<const Zel3DCurvedPipeGP*>(gp)->Get(&centerLine, &ringCount, &points, &ringSize, &startNormal,
                                                   &endNormal, &inverseRadius);
    if (ringSize == 0) return {};
    std::vector<float> rings(points, points + 3 * ringSize);
    const float* last = points + 3 * size_t(ringSize) * size_t(ringCount - 1);
    rings.insert(rings.end(), last, last + 3 * ringSize);
    return {std::move(rings),
            {{startNormal[0], startNormal[1], startNormal[2]}, {endNormal[0], endNormal[1], endNormal[2]}}};
}
