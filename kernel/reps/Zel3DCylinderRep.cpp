#include "kernel/reps/Zel3DCylinderRep.h"

#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DLineGP.h"

#include <algorithm>

Zel3DCylinderRep::Zel3DCylinderRep(ZelModelIdentificator& id, void* controller, const ZelMathPointf& base,
                                   const ZelMathPointf& top, float radius, const float* sag)
    : ZelTubeRep(id, controller)
{
    Modify(base, top, radius, sag);
}

Zel3DCylinderRep::Zel3DCylinderRep(const ZelMathPointf& base, const ZelMathPointf& top, float radius, const float* sag)
{
    Modify(base, top, radius, sag);
}

void Zel3DCylinderRep::Build(const float* base, const float* top, float radius, const float* sag)
{
    Modify({base[0], base[1], base[2]}, {top[0], top[1], top[2]}, radius, sag);
}

void Zel3DCylinderRep::Modify(const ZelMathPointf& base, const ZelMathPointf& top, float radius, const float* sag)
try {
    m_axis = top - base;
    const std::vector<ZelPrimitivePtr<>> former = TakeLevels();
    if (sag)
        ComputeSag(*sag, radius);
    else
        ComputeSag(radius);
    const int line = GetLevelCount() - 1;
    if (line < 1) {
        SetBoundingElement({});
        return;
    }
    SetBoundingElement(Zel3DBoundingSphere(0.5f * (base + top), std::hypot(radius, m_axis.Norm() / 2), 0));

    for (int level = 0; level < line; ++level) {
        SetLevel(level, new Zel3DCylinderGP(base.Data(), m_axis.Data(), radius, GetSags()[level]));
        if (size_t(level) + 1 < former.size())
            GetTube(level)->KeepTextures(static_cast<Zel3DCylinderGP&>(*former[size_t(level)]));
    }
    const ZelMathPointf ends[] = {base, top};
    SetLevel(line, new Zel3DLineGP(ends[0].Data(), 2, 1, ZelLineSegments));
} catch (...) { // memory is short: no levels rather than some
    ComputeSag(0);
    throw;
}

void Zel3DCylinderRep::GetEnds(ZelMathPointf& base, ZelMathPointf& top) const
{
    base = top = {};
    const int line = GetLevelCount() - 1;
    const auto* const axis = line < 0 ? nullptr : static_cast<const Zel3DLineGP*>(GetLevel(line));
    if (!axis) return; // of a radius that makes no tube
    const float* const ends = axis->GetPoints();
    base = {ends[0], ends[1], ends[2]};
    top = {ends[3], ends[4], ends[5]};
}

ZelTubeRep::EndRings Zel3DCylinderRep::GetEndRings(int level) const
{
    const float *points, *normals;
    float axis[3], unitAxis[3];
    int count;
    static_cast<Zel3DCylinderGP*>(GetLevel(level))->Get(&points, &count, &normals, axis, unitAxis);
    std::vector<float> rings(points, points + 3 * count);
    for (int i = 0; i < 3 * count; ++i) rings.push_back(points[i] + axis[i % 3]);
    return {std::move(rings), {-m_axis, m_axis}};
}

bool Zel3DCylinderRep::IsDrawnAtAll(float toleranceScale) const
{
    const auto shortest = float(toleranceScale * ZelGetDefaultTolerance().small);
    return std::max({std::abs(m_axis.x), std::abs(m_axis.y), std::abs(m_axis.z)}) > shortest;
}
